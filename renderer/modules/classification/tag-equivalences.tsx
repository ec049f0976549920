/*
 * Lists label equivalences page by page and sends the decisions made on them. A row button either
 * sends its action at once or stores it in `confirming`, which opens a dialog that sends it on
 * confirmation. One mutation serves the three actions through the `ACTIONS` table. Its success
 * closes the dialog and invalidates the affected queries, so rows are read again and not edited in
 * place.
 */
import { useMutation, useQuery, useQueryClient } from '@tanstack/react-query';
import { createElement, useCallback, useMemo, useState } from 'react';
import { EQUIVALENCES_PAGE_SIZE } from '#contract/classification/tag-merges.ts';
import { type QueryKeys, useQueryKeys } from '#renderer/app/backend/query-keys.ts';
import {
  etiquettes_equivalences_decider,
  etiquettes_equivalences_lister,
  etiquettes_equivalences_revoquer,
} from '#renderer/app/clients/tag-merges.ts';
import { refresh_after_decision } from '#renderer/core/records/relations/decision-refresh.ts';
import { useReadState } from '#renderer/core/views/host/use-read-state.ts';
import { ViewWidget } from '#renderer/core/views/host/view-widget.tsx';
import type { FieldDescriptor } from '#renderer/core/views/model/types.ts';
import type { TextKey } from '#renderer/i18n/translate.ts';
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { DestructiveConfirmDialog } from '#renderer/ui/destructive-confirm-dialog.tsx';
import { Icon } from '#renderer/ui/icons/icon.tsx';
import { ReadFailure } from '#renderer/ui/read-failure.tsx';
import { RowButton } from '#renderer/ui/row-button.tsx';
import { SettingsDataset } from '#renderer/ui/settings-dataset.tsx';
import { useServerPages } from './server-pages.tsx';
import { ConfirmationFailure } from './tag-controls.tsx';
import { type EquivalenceRow, to_equivalence_row } from './tag-rows.ts';
import { type TagTable, useTagTable } from './tag-tables.ts';

const TABLE: TagTable = {
  resourceKind: 'settings:etiquettes-equivalences',
  slug: 'defaut',
  name: 'settings.tags_settings.equivalences_heading',
};

/**
 * Field, heading and type of each column, in display order. `keyof EquivalenceRow` turns a
 * misspelt or removed field into a compile error.
 */
const TAG_EQUIVALENCE_COLUMNS: readonly [keyof EquivalenceRow, TextKey, FieldDescriptor['type']][] = [
  ['alias', 'settings.tags_settings.equivalence_alias', 'text'],
  ['target', 'settings.tags_settings.equivalence_target', 'text'],
  ['reason', 'settings.tags_settings.equivalence_reason', 'text_multiline'],
  ['origin', 'settings.tags_settings.equivalence_origin', 'text'],
  ['details', 'settings.tags_settings.equivalence_details', 'text'],
];

/**
 * What each action needs to be drawn and sent. Approval and rejection share one call and differ
 * only in its boolean. `named` is the accessible label, which receives the alias and target so
 * that the same button on two rows can be told apart.
 */
const ACTIONS = {
  approuver: {
    glyph: Icon.Check,
    name: 'settings.tags_settings.approve',
    named: 'settings.tags_settings.approve_named',
    failure: 'settings.tags_settings.decision_error',
    send: (id: string) => etiquettes_equivalences_decider(id, true),
  },
  rejeter: {
    glyph: Icon.X,
    name: 'settings.tags_settings.reject',
    named: 'settings.tags_settings.reject_named',
    failure: 'settings.tags_settings.decision_error',
    send: (id: string) => etiquettes_equivalences_decider(id, false),
  },
  revoquer: {
    glyph: Icon.Trash,
    name: 'settings.tags_settings.revoke',
    named: 'settings.tags_settings.revoke_named',
    failure: 'settings.tags_settings.revocation_error',
    send: etiquettes_equivalences_revoquer,
  },
} as const;

/** The phrases are the same in every language. A rejection is sent without confirmation. */
const CONFIRMATIONS = {
  approuver: {
    title: 'settings.tags_settings.approve_confirm',
    description: 'settings.tags_settings.approve_description',
    look: { confirmPhrase: 'APPROUVER', confirmIcon: null, confirmVariant: 'primary' },
  },
  revoquer: {
    title: 'settings.tags_settings.revoke_confirm',
    description: 'settings.tags_settings.revoke_description',
    look: { confirmPhrase: 'REVOQUER' },
  },
} as const;

/**
 * A new entry in `ACTIONS` widens this type by itself. If it is to be confirmed it also needs an
 * entry in `CONFIRMATIONS`, because `confirming` accepts only those keys.
 */
type Action = keyof typeof ACTIONS;
type Decision<A extends Action = Action> = { id: string; action: A };

/**
 * `code` serves the cache key alone; the call itself takes just the page.
 */
const equivalences_query = (keys: QueryKeys, code: string, page: number) => ({
  queryKey: keys.valeursClassification.equivalences.page(code, page),
  queryFn: () => etiquettes_equivalences_lister(page),
});

const equivalence_name = ({ alias, target }: EquivalenceRow) => `${alias} → ${target}`;

/** The labels that resolve to a tag, or are proposed to: an administrator approves, rejects or revokes them. */
export function TagEquivalences({ code }: { code: string }) {
  const t = useTranslate();
  const keys = useQueryKeys();
  const client = useQueryClient();
  // Counted from 0: the first page is 0, and `useServerPages` offers a previous page only above
  // that.
  const [page, set_page] = useState(0);
  // Both the open state of the dialog and the decision it will send. The dialog compares this
  // object by identity with the mutation's `variables`, so it repeats a failure only for the very
  // object that was sent. Reopening the same row creates a new object and starts without the old
  // error.
  const [confirming, set_confirming] = useState<Decision<keyof typeof CONFIRMATIONS> | null>(null);
  const read = useQuery(equivalences_query(keys, code, page));
  const table = useTagTable(TABLE);
  const read_state = useReadState(read, 'settings.tags_settings.equivalences_error');
  // `t` is a dependency because `to_equivalence_row` uses it to build the row, so a change of
  // language rebuilds the rows without a new read.
  const rows = useMemo(() => (read.data?.propositions ?? []).map((one) => to_equivalence_row(one, t)), [read.data, t]);
  const descriptors = useMemo(
    () => TAG_EQUIVALENCE_COLUMNS.map(([key, label, type]) => ({ key, label: t(label), type, editable: false })),
    [t],
  );
  // `isSuccess` keeps a page that is loading or has failed from counting as empty. Once the last
  // row of page 2 has been decided and the page reread, it is empty and offers the way back to
  // page 1.
  const pages = useServerPages({
    page,
    set_page,
    size: EQUIVALENCES_PAGE_SIZE,
    order: 'settings.tags_settings.equivalences_order',
    has_next: read.data?.suite_disponible ?? false,
    is_fetching: read.isFetching,
    is_empty: read.isSuccess && rows.length === 0,
  });

  const { mutate, isPending, error, variables } = useMutation({
    mutationFn: async ({ id, action }: Decision) => ACTIONS[action].send(id),
    onSuccess() {
      // Closes the dialog before the list is reread. `isPending` stays true until the promise
      // returned below settles, which keeps the row buttons disabled meanwhile.
      set_confirming(null);
      // This refresh and the next one are not waited for, so they do not prolong the pending
      // state.
      void refresh_after_decision(client, keys);
      void client.invalidateQueries({ queryKey: keys.valeursClassification.fusion.root(code) });
      // Awaited, so that the decided row cannot be decided again before it is redrawn.
      return client.invalidateQueries({ queryKey: keys.valeursClassification.equivalences.root(code) });
    },
  });

  const row_actions = useCallback(
    ({ id, alias, target, statut }: EquivalenceRow) => {
      // Only a proposal can be approved or rejected; a row in another state can only be revoked.
      // Two is therefore the largest number of buttons, as `rowActionsCount` states.
      const offered: Action[] = statut === 'proposee' ? ['approuver', 'rejeter'] : ['revoquer'];
      return offered.map((action) => (
        <RowButton
          key={action}
          aria-label={t(ACTIONS[action].named, { alias, target })}
          tooltip={t(ACTIONS[action].name)}
          disabled={isPending}
          onPress={() => (action === 'rejeter' ? mutate({ id, action }) : set_confirming({ id, action }))}
        >
          {createElement(ACTIONS[action].glyph)}
        </RowButton>
      ));
    },
    [isPending, mutate, t],
  );

  // With no decision to confirm the dialog is closed but still rendered, so it needs some valid
  // texts; those of approval fill in.
  const action = confirming?.action ?? 'approuver';
  const { title, description, look } = CONFIRMATIONS[action];
  // Follows the action last sent, not the one being confirmed. If a rejection failed and a
  // revocation is then opened, the page still reports the failed decision with its own message.
  // Before the first send `variables` is undefined and the dialog's action is used.
  const failure = ACTIONS[variables?.action ?? action].failure;
  // A rejection has no dialog, so `ReadFailure` under the table is where its failure appears.
  // While a decision is pending, `onOpenChange` ignores requests to close, which keeps the dialog
  // there to show a failure.
  return (
    <div data-slot="tag-equivalences" className="flex flex-col gap-3">
      <SettingsDataset resourceKind={TABLE.resourceKind}>
        <ViewWidget
          {...table}
          {...read_state}
          {...pages}
          descriptors={descriptors}
          data={rows}
          rowIdentityLabel={equivalence_name}
          rowActions={row_actions}
          rowActionsCount={2}
          emptyTitle={t('settings.tags_settings.no_equivalences_page')}
          renderAllRows
        />
        <ReadFailure message={failure} read={{ error }} />
      </SettingsDataset>
      <DestructiveConfirmDialog
        {...look}
        open={confirming !== null}
        onOpenChange={() => isPending || set_confirming(null)}
        title={t(title)}
        description={t(description)}
        details={error && variables === confirming && <ConfirmationFailure message={failure} error={error} />}
        confirmLabel={t(ACTIONS[action].name)}
        pending={isPending}
        onConfirm={() => confirming && mutate(confirming)}
      />
    </div>
  );
}
