/*
 * Shows the name variants of an entity in a table and lets a person add, edit, approve, reject or
 * stop them. Decisions are sent straight from a row, while additions and edits go through a dialog
 * that validates the input first. An edit is compared with the name as it was when the dialog
 * opened. If a colleague has changed the same part since, the dialog stays open and asks which
 * value to keep. Both paths report to the caller's outcomes, and this code refreshes nothing
 * itself after a success.
 */
import { type UseQueryResult, useMutation } from '@tanstack/react-query';
import { useMemo, useState } from 'react';
import {
  NAME_VARIANT_KINDS,
  type NameVariant,
  type NameVariantListResponse,
  NameVariantManageRequest,
} from '#contract/directory/natures-and-labels.ts';
import { same_value } from '#contract/kit/request-marks.ts';
import { changed_values } from '#renderer/app/clients/value-edits.ts';
import { ValueConflict, type Values } from '#renderer/app/errors/value-conflict.ts';
import { MetaFieldGroups } from '#renderer/core/records/sheet/field-groups.tsx';
import { ValueChoice } from '#renderer/core/views/cells/value-choice.tsx';
import { value_display_text } from '#renderer/core/views/model/field-text.ts';
import type { FieldDescriptor, Row } from '#renderer/core/views/model/types.ts';
import { has_changes, trim_or_null } from '#renderer/core/views/model/unknown-values.ts';
import { DataView as RowsView } from '#renderer/core/views/templates/data-view.tsx';
import type { TextKey } from '#renderer/i18n/translate.ts';
import { type Translate, useTranslate } from '#renderer/i18n/use-translate.ts';
import { Button } from '#renderer/ui/button.tsx';
import { DIALOG_BODY_BLEED_CLASSES, Dialog } from '#renderer/ui/dialog.tsx';
import { type GlyphComponent, Icon } from '#renderer/ui/icons/icon.tsx';
import { InlineAlert } from '#renderer/ui/inline-alert.tsx';
import { FormDialog } from '../creation/form-dialog.tsx';
import { decide_name_variant, name_variant_manage, update_name_variant } from './name-variant-calls.ts';

/**
 * Just the part of the query that the section uses, so a caller can supply it without a full query
 * result.
 */
export type NameVariantsRead = Pick<
  UseQueryResult<NameVariantListResponse>,
  'data' | 'isLoading' | 'isError' | 'refetch'
>;

type Action = NameVariantManageRequest['action'];
/**
 * The actions that need no input; the others pass through the editor.
 */
type Decision = { action: 'approve' | 'reject' | 'stop'; variant: NameVariant };

/**
 * Typed as a full record, so a kind added to the contract doesn't compile until it has a label
 * here.
 */
const KIND_LABELS: Record<NameVariant['kind'], TextKey> = {
  official: 'directory.name_variants.official',
  translation: 'directory.name_variants.translation',
  transliteration: 'directory.name_variants.transliteration',
  former: 'directory.name_variants.former',
  acronym: 'directory.name_variants.acronym',
  alias: 'directory.name_variants.alias',
};

/**
 * `satisfies` checks the entries but keeps the exact keys, from which variant_gestures takes its
 * return type.
 */
const GESTURES = {
  update: { label: 'directory.name_variants.update', glyph: Icon.Pencil },
  approve: { label: 'directory.name_variants.approve', glyph: Icon.Check },
  reject: { label: 'directory.name_variants.reject', glyph: Icon.X },
  stop: { label: 'directory.name_variants.stop', glyph: Icon.Square },
} as const satisfies Partial<Record<Action, { label: TextKey; glyph: GlyphComponent }>>;

/**
 * The longest list that variant_gestures returns, for a proposed manual name. It has to grow if a
 * row can ever offer more.
 */
const GESTURES_PER_ROW = 3;
/** The name's column is pinned: at its usual width it would cover the others in the inspector. */
const COLUMN_WIDTHS = { variant: 150, kind: 110, status: 110 };

/**
 * An official name offers nothing here. Only a name of manual source can be edited or stopped; one
 * from another source can be approved or rejected while it is proposed, and offers nothing once it
 * is approved.
 */
function variant_gestures({ kind, source, status }: NameVariant): (keyof typeof GESTURES)[] {
  if (kind === 'official') return [];
  const is_manual = source === 'manual';
  if (status === 'proposed') return is_manual ? ['update', 'approve', 'reject'] : ['approve', 'reject'];
  return is_manual ? ['update', 'stop'] : [];
}

/**
 * Serves both the table and the editor, which differ in the kinds that they pass: the table must
 * be able to label an official name, while the editor doesn't offer that kind. The keys have to
 * match the members of the request, because send builds it from them.
 */
function variant_fields(t: Translate, kinds: readonly NameVariant['kind'][]): FieldDescriptor[] {
  const enumValues = kinds.map((value) => ({ value, label: t(KIND_LABELS[value]) }));
  return [
    { key: 'variant', label: t('directory.name_variants.variant'), type: 'text' },
    { key: 'kind', label: t('directory.name_variants.kind'), type: 'enum', enumValues },
    { key: 'language', label: t('directory.name_variants.language'), type: 'text' },
    { key: 'script', label: t('directory.name_variants.script'), type: 'text' },
    { key: 'valid_from', label: t('directory.name_variants.valid_from'), type: 'date' },
    { key: 'valid_to', label: t('directory.name_variants.valid_to'), type: 'date' },
  ];
}

function variant_columns(t: Translate): FieldDescriptor[] {
  // Status goes in at index 2, so the columns begin with variant, kind and status, and language
  // follows. toSpliced returns a new array.
  return variant_fields(t, ['official', ...NAME_VARIANT_KINDS]).toSpliced(2, 0, {
    key: 'status',
    label: t('directory.name_variants.status'),
    type: 'enum',
    enumValues: [
      { value: 'proposed', label: t('directory.name_variants.proposed') },
      { value: 'approved', label: t('directory.name_variants.approved') },
    ],
  });
}

type NameVariantsSectionProps = {
  node_id: string;
  variants: NameVariantsRead | undefined;
  /** Without it the variants are read-only. */
  outcomes: { on_saved: () => void; on_error: (error: Error) => void } | undefined;
};

/** The other names of an entity, and what can be done with each. */
export function NameVariantsSection({ node_id, variants, outcomes }: NameVariantsSectionProps) {
  const t = useTranslate();
  const columns = useMemo(() => variant_columns(t), [t]);
  // Undefined means that the editor is closed, a null variant that it is open for a new name, and
  // a set one that it edits that name.
  const [editor, set_editor] = useState<{ variant: NameVariant | null }>();
  // One mutation serves every row, so while a decision is under way the buttons of all rows are
  // disabled.
  const { mutate, isPending } = useMutation({
    mutationFn: ({ action, variant }: Decision) => decide_name_variant(action, variant),
    onSuccess: () => outcomes?.on_saved(),
    onError: (error) => outcomes?.on_error(error),
  });

  const row_actions = (variant: NameVariant) =>
    variant_gestures(variant).map((action) => {
      const { label, glyph: Glyph } = GESTURES[action];
      // Editing only opens the dialog; the other gestures are sent at once, without a
      // confirmation.
      const run = () => (action === 'update' ? set_editor({ variant }) : mutate({ action, variant }));
      return (
        <Button key={action} variant="icon" aria-label={t(label)} title={t(label)} disabled={isPending} onClick={run}>
          <Glyph />
        </Button>
      );
    });

  // Adding is offered only when the list has arrived and is complete. While it loads, or when it
  // was cut short, `truncated` isn't false and the button stays away.
  return (
    <section aria-label={t('directory.name_variants.title')} className="flex min-w-0 flex-col gap-2 py-2">
      {outcomes && variants?.data?.truncated === false && (
        <Button variant="secondary" size="sm" className="self-start" onClick={() => set_editor({ variant: null })}>
          {t('directory.name_variants.add')}
        </Button>
      )}
      <RowsView
        renderAllRows
        globalFilter=""
        rowSelectionEnabled={false}
        descriptors={columns}
        columnSizing={COLUMN_WIDTHS}
        data={variants?.data?.variants}
        getRowId={variant_id}
        isLoading={variants?.isLoading}
        isError={variants?.isError}
        errorMessage={t('directory.name_variants.unavailable')}
        onRetry={() => void variants?.refetch()}
        emptyTitle={t('directory.name_variants.empty')}
        rowActions={outcomes && row_actions}
        rowActionsCount={GESTURES_PER_ROW}
      />
      {editor && outcomes && (
        <NameVariantEditor node_id={node_id} {...editor} {...outcomes} on_close={() => set_editor(undefined)} />
      )}
    </section>
  );
}

/**
 * Kept outside the component, so the table receives the same function at each render.
 */
const variant_id = ({ id }: NameVariant) => id;

export type NameVariantEditorProps = {
  node_id: string;
  /** Null for a new one. */
  variant: NameVariant | null;
  on_close: () => void;
  on_saved: () => void;
  on_error: (error: Error) => void;
};

/**
 * Holds two copies of the name: `seen`, the stored state that the person started from, and
 * `values`, what the form now contains. Their difference is the edit that is sent. After a
 * conflict `seen` moves on to the colleague's version, so the next attempt is measured against
 * that.
 */
export function NameVariantEditor({ node_id, variant, on_close, on_saved, on_error }: NameVariantEditorProps) {
  const t = useTranslate();
  // A new name starts as an alias. As this is also the starting point for comparison, an untouched
  // form doesn't count as having input.
  const [seen, set_seen] = useState<Values>(variant ?? { kind: 'alias' });
  const [values, set_values] = useState<Row>(seen);
  /** A colleague has changed the same part of the name, and the person has to choose. */
  const [is_contested, set_contested] = useState(false);
  // An object and not a bare key, so that a second failure on the same field is still a new value.
  const [faulty, set_faulty] = useState<{ key: string } | null>(null);
  // Made once for each opened dialog, so sending again after a lost answer carries the same key
  // and can be recognised as the same creation.
  const [creation_key] = useState(() => crypto.randomUUID());
  const fields = useMemo(() => {
    const hints = new Map([
      ['language', t('directory.name_variants.language_hint')],
      ['script', t('directory.name_variants.script_hint')],
    ]);
    return variant_fields(t, NAME_VARIANT_KINDS).map((field) => ({
      ...field,
      editable: true,
      aide: hints.get(field.key),
    }));
  }, [t]);
  const { mutate, isPending } = useMutation({
    mutationFn: (request: NameVariantManageRequest) =>
      variant ? update_name_variant(request, seen) : name_variant_manage(request, { creation_key }),
    // The caller hears of the success before the dialog closes. After a failure it isn't closed,
    // so what was typed is kept.
    onSuccess: () => {
      on_saved();
      on_close();
    },
    // Suppose the person saw GO without a language and typed GRO, while GORS with language en is
    // now stored. The form becomes GRO with en, since only the person's own change is laid over
    // the stored name. With `seen` now at GORS and en, only the name still differs and has to be
    // chosen. Errors other than a conflict go to the caller.
    onError(error) {
      if (!(error instanceof ValueConflict)) return on_error(error);
      // What only the colleague has changed isn't for this person to decide.
      set_values((held) => ({ ...error.stored, ...changed_values(held, seen) }));
      set_seen(error.stored);
      set_contested(true);
    },
  });

  // Turns the form into a request and sends it only if it is valid. The order matters: the fault
  // is set or cleared first, and the conflict notice goes only when a request really leaves, so
  // invalid input doesn't make the choice vanish.
  function send(action: Action) {
    // The buttons are disabled meanwhile, but the form's submission and the choice between values
    // also lead here.
    if (isPending) return;
    // Texts are trimmed and empty ones become null, so a field holding only spaces counts as not
    // filled in.
    const texts = Object.fromEntries(fields.map(({ key }) => [key, trim_or_null(values[key])]));
    const { data: request, error } = NameVariantManageRequest.safeParse({
      ...texts,
      action,
      node_id,
      variant_id: variant?.id ?? null,
    });
    // The request type allows null for both members, as the decisions on a row send them so. A
    // name that is added or edited needs them, which is why they are checked here as well.
    const missing = request && (['variant', 'kind'] as const).find((key) => request[key] === null);
    // Only one field is marked at a time: the first that is missing, or else the first that the
    // schema refuses.
    const fault = missing ?? error?.issues[0]?.path[0];
    set_faulty(fault === undefined ? null : { key: String(fault) });
    if (!request || missing) return;
    set_contested(false);
    mutate(request);
  }
  // Every field in which the form differs from the stored name, after the same trimming as in
  // send: "GRO " and "GRO" count as equal. It is worked out at each render but shown only during a
  // conflict.
  const contested = fields.filter(({ key }) => !same_value(trim_or_null(values[key]), seen[key]));

  return (
    <FormDialog
      slot="name-variant-editor"
      title={t(variant ? 'directory.name_variants.update' : 'directory.name_variants.add')}
      busy={isPending}
      has_input={has_changes(values, seen)}
      faulty={faulty}
      onClose={on_close}
      // A key press in a field doesn't decide between two values.
      onSubmit={() => !is_contested && send(variant ? 'update' : 'add')}
      alerts={
        <>
          {faulty && (
            <InlineAlert tone="error" slot="variant-invalid">
              {t('directory.name_variants.invalid_input')}
            </InlineAlert>
          )}
          {is_contested && (
            <ValueChoice
              values={contested.map((field) => ({
                label: field.label,
                stored: value_display_text(field, seen[field.key]) || '—',
                mine: value_display_text(field, values[field.key]) || '—',
              }))}
              onKeepStored={() => {
                // Takes the colleague's version into the form and sends nothing. The dialog stays
                // open, and the person can go on from there or close it.
                set_values(seen);
                set_contested(false);
              }}
              onKeepMine={() => send('update')}
            />
          )}
        </>
      }
      buttons={
        <>
          <Dialog.Close asChild>
            <Button type="button" variant="secondary" disabled={isPending}>
              {t('directory.name_variants.cancel')}
            </Button>
          </Dialog.Close>
          {!variant && (
            <Button
              type="button"
              variant="secondary"
              disabled={isPending}
              onClick={({ currentTarget: { form } }) => form?.reportValidity() && send('propose')}
            >
              {t('directory.name_variants.propose')}
            </Button>
          )}
          <Button type="submit" variant="primary" disabled={isPending || is_contested}>
            {t('directory.name_variants.save')}
          </Button>
        </>
      }
    >
      <div className={DIALOG_BODY_BLEED_CLASSES}>
        <MetaFieldGroups
          regime="creation"
          typeDeTable="entites"
          filetHaut={false}
          descriptors={fields}
          row={values}
          onCommit={(key, value) => set_values((held) => ({ ...held, [key]: value }))}
        />
      </div>
    </FormDialog>
  );
}
