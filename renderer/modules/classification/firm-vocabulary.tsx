/*
 * Shows one value list as a table, with a form to add values. Cells are edited in place:
 * commit_cell turns an edit into a change, and the update mutation sends it with the value the
 * user saw. Additions and updates end by invalidating the value list queries, which brings the
 * table up to date. Editing is locked twice over, for a whole list when the user is no
 * administrator and for single rows that the firm does not own. One error state serves both
 * mutations.
 */
import { useMutation, useQuery, useQueryClient } from '@tanstack/react-query';
import { useCallback, useMemo, useState } from 'react';
import { ZodError } from 'zod';
import { VALUE_DESCRIPTION_MAX, VALUE_LABEL_MAX } from '#contract/firm/vocabulary-values.ts';
import { useQueryKeys } from '#renderer/app/backend/query-keys.ts';
import { role_lock, role_query } from '#renderer/app/clients/auth-identity.ts';
import { edit_of, replace_values } from '#renderer/app/clients/value-edits.ts';
import { read_value_list, type ValueListValue } from '#renderer/app/clients/value-lists.ts';
import { vocabulary_add_value, vocabulary_update_value } from '#renderer/app/clients/vocabulary-values.ts';
import { ValueConflict } from '#renderer/app/errors/value-conflict.ts';
import { single_table } from '#renderer/core/views/host/single-table.ts';
import { ViewWidget } from '#renderer/core/views/host/view-widget.tsx';
import type { FieldDescriptor } from '#renderer/core/views/model/types.ts';
import { has_changes, value_text } from '#renderer/core/views/model/unknown-values.ts';
import { type TextKey, translate } from '#renderer/i18n/translate.ts';
import { type Translate, useLocale, useTranslate } from '#renderer/i18n/use-translate.ts';
import { localized } from '#renderer/manifest/runtime/localized-text.ts';
import type { VocabularyTableDeclaration } from '#renderer/manifest/types/table.ts';
import { CreationForm } from '#renderer/modules/tables/creation/creation-form.tsx';
import { Icon } from '#renderer/ui/icons/icon.tsx';
import { InlineAlert } from '#renderer/ui/inline-alert.tsx';
import { PrimaryAction } from '#renderer/ui/primary-action.tsx';
import { SettingsDataset } from '#renderer/ui/settings-dataset.tsx';

const EMPTY_DRAFT = { label: '', description: '' };
/**
 * A shared constant, because a new empty array on each render would look like new data to the
 * table while the list loads.
 */
const NO_VALUES: ValueListValue[] = [];
/** Many labels begin alike ("Société civile…"), so a narrow column would not tell them apart. */
const COLUMN_WIDTHS = { label: 380 };

export type VocabulaireGenereProps = {
  table: Pick<VocabularyTableDeclaration, 'id' | 'labels' | 'referentiel'>;
  is_admin: boolean;
};

/** One value list: the platform's values, which are read-only, and the firm's own, which administrators edit. */
export function VocabulaireGenere({ table, is_admin }: VocabulaireGenereProps) {
  const t = useTranslate();
  const keys = useQueryKeys();
  const client = useQueryClient();
  const [adding, set_adding] = useState(false);
  const [draft, set_draft] = useState(EMPTY_DRAFT);
  // Stays the same when a submission fails, so a retry of the open form sends the same key. Only
  // empty_form replaces it.
  const [creation_key, set_creation_key] = useState(() => crypto.randomUUID());
  const [error, set_error] = useState<string | null>(null);
  const label = localized(table.labels);

  const list = useQuery({
    queryKey: keys.firmVocabulary(table.referentiel, useLocale()),
    // The signal lets the query library abort a read that is no longer needed. The locale is in
    // the key, so each language has its own cached list.
    queryFn: ({ signal }) => read_value_list(table.referentiel, signal),
  });
  const values = list.data ?? NO_VALUES;
  // Forms and table cells offer these values too.
  const refresh = () => Promise.all(keys.valueListRoots.map((queryKey) => client.invalidateQueries({ queryKey })));

  // Draft and key change together, so each newly opened form starts with a key of its own.
  function empty_form() {
    set_draft(EMPTY_DRAFT);
    set_creation_key(crypto.randomUUID());
  }
  const addition = useMutation({
    mutationFn: vocabulary_add_value,
    onMutate: () => set_error(null),
    // Waits for the refetch before closing: the new value is then in the table, and the mutation
    // stays pending meanwhile, which keeps the submit button disabled.
    onSuccess: async () => {
      await refresh();
      set_adding(false);
      empty_form();
    },
    // The form stays open with its draft, so the user can correct the text and submit again.
    onError: (failure) => set_error(failure_text(failure, 'app.vocabulary.add_failed')),
  });
  // mutateAsync returns a promise that rejects on failure, which lets the cell that made the edit
  // learn the outcome.
  const { mutateAsync: update } = useMutation({
    mutationFn: ({ seen, change }: { seen: ValueListValue; change: ValueChange }) =>
      replace_values(`value ${table.id} ${seen.code}`, edit_of(seen, change), (_values, marks) =>
        vocabulary_update_value({ table_id: table.id, code: seen.code, ...change }, marks),
      ),
    onMutate: () => set_error(null),
    // After a refusal too: a colleague may have changed the value.
    onSettled: refresh,
    onError: (failure) => {
      // The cell shows a conflict itself.
      if (!(failure instanceof ValueConflict)) set_error(failure_text(failure, 'app.vocabulary.update_failed'));
    },
  });

  // Sends nothing for a value of another origin than 'cabinet' or for a column that cell_change
  // does not know: both give undefined. Ticking 'actif' on one of the firm's values sends { actif:
  // true }.
  const commit_cell = useCallback(
    (seen: ValueListValue, key: string, value: unknown) => {
      const change = seen.origine === 'cabinet' && cell_change(key, value);
      return change ? update({ seen, change }) : undefined;
    },
    [update],
  );
  const view = useMemo(
    () => single_table(`settings:vocabulaire:${table.id}`, 'defaut', () => label, { columnSizing: COLUMN_WIDTHS }),
    [table.id, label],
  );
  const role = useQuery(role_query(keys));
  // The role query only chooses the wording; is_admin decides whether there is a lock at all.
  // Until the role is read, role_lock may explain why, and admin_only is the text for the
  // remaining cases.
  const role_text = (!role.isSuccess && role_lock(role)) || 'app.vocabulary.admin_only';
  const lock = is_admin ? undefined : t(role_text);
  const descriptors = useMemo(() => value_fields(t, lock), [t, lock]);
  const { refetch } = list;
  const retry = useCallback(() => void refetch(), [refetch]);

  const add_to = t('app.vocabulary.add_to', { table: label });
  // A label of spaces alone keeps the submit button disabled, while a blank description is allowed
  // and goes out as undefined.
  const add_action = is_admin && (
    <CreationForm
      ligne_declaree
      slot="vocabulaire-creation"
      type_de_table="vocabulaire"
      open={adding}
      onOpenChange={(open) => {
        // Opening and closing both discard the draft, but only opening clears the error. One that
        // is still set when the form closes therefore moves to the alert above the table.
        set_adding(open);
        empty_form();
        if (open) set_error(null);
      }}
      trigger={
        <PrimaryAction aria-label={add_to} title={add_to}>
          <Icon.Plus />
        </PrimaryAction>
      }
      title={t('app.vocabulary.add_value')}
      aria_label={add_to}
      submit_label={t('app.vocabulary.add')}
      champs={[
        { key: 'label', label: t('app.vocabulary.label'), type: 'text', group: 'general', creation: 'requis' },
        {
          key: 'description',
          label: t('app.vocabulary.description'),
          type: 'text',
          group: 'general',
          creation: 'facultatif',
        },
      ]}
      row={draft}
      has_input={has_changes(draft)}
      busy={addition.isPending}
      changer_brouillon={(key, value) => set_draft((current) => ({ ...current, [key]: value_text(value) }))}
      enregistrer={() =>
        addition.mutate({
          table_id: table.id,
          label: draft.label,
          description: draft.description.trim() || undefined,
          creation_key,
        })
      }
      disabled={addition.isPending || draft.label.trim() === ''}
      error={error}
    />
  );

  // Inside the dataset, so that a full-screen tab shows it too.
  const alert = error && !adding && (
    <InlineAlert tone="error" slot="vocabulaire-erreur" className="shrink-0">
      {error}
    </InlineAlert>
  );
  // The count joins the title only once the list has been read; before that it would claim 0
  // values. Users who are not administrators get no commit handler, in addition to the locked
  // descriptors.
  return (
    <section data-slot="vocabulaire-genere" className="flex flex-col gap-3">
      <SettingsDataset resourceKind={view.resourceKind}>
        {alert}
        <ViewWidget
          {...view}
          title={list.data ? `${label} (${values.length})` : label}
          headingLevel="h4"
          descriptors={descriptors}
          data={values}
          getRowId={code_of}
          rowIdentityLabel={label_of}
          isLoading={list.isPending}
          isError={list.isError}
          errorMessage={list.error?.message}
          onRetry={retry}
          emptyTitle={t('app.vocabulary.empty_title')}
          emptyDescription={t('app.vocabulary.empty_description')}
          onCommitCell={is_admin ? commit_cell : undefined}
          primaryAction={add_action}
          largeurs_adaptatives
        />
      </SettingsDataset>
      <p className="text-small text-text-secondary">{t('app.vocabulary.active_hint')}</p>
    </section>
  );
}

/**
 * Defined outside the component, so the table receives the same two functions on every render.
 */
const code_of = ({ code }: ValueListValue) => code;
const label_of = ({ label }: ValueListValue) => label;

/**
 * The fields built with of_firm must be the ones that cell_change handles. An editable column
 * without a branch there would accept input and send nothing.
 */
function value_fields(t: Translate, lockedReason: string | undefined): FieldDescriptor[] {
  const of_firm = {
    group: 'general',
    editable: true,
    // Decides row by row: undefined leaves the cell open, a text locks it and gives the reason.
    lockedFor: ({ origine }: ValueListValue) =>
      origine === 'cabinet' ? undefined : t('app.vocabulary.system_value_locked'),
  };
  const technical = { group: 'technical', editable: false };
  const fields: FieldDescriptor[] = [
    { key: 'label', label: t('app.vocabulary.label'), type: 'text', ...of_firm },
    { key: 'description', label: t('app.vocabulary.description'), type: 'text', ...of_firm },
    { key: 'actif', label: t('app.vocabulary.active'), type: 'boolean', ...of_firm },
    {
      key: 'origine',
      label: t('app.vocabulary.origin'),
      type: 'enum',
      group: 'general',
      editable: false,
      enumValues: [
        { value: 'systeme', label: t('app.vocabulary.origin_system') },
        { value: 'cabinet', label: t('app.vocabulary.origin_firm') },
      ],
    },
    { key: 'code', label: t('app.vocabulary.code'), type: 'text', ...technical },
    { key: 'created_at', label: t('app.vocabulary.created_on'), type: 'timestamp', ...technical },
    { key: 'updated_at', label: t('app.vocabulary.updated_on'), type: 'timestamp', ...technical },
  ];
  // A general lock makes every column read-only with one reason. The row test is removed, so that
  // it cannot give a different reason for the platform's values.
  if (!lockedReason) return fields;
  return fields.map((field) => ({ ...field, editable: false, lockedReason, lockedFor: undefined }));
}

type ValueChange = NonNullable<ReturnType<typeof cell_change>>;

/**
 * Returns only the edited property, or undefined for a read-only column. A description of "  note
 * " becomes "note" and a blank one becomes null; the label keeps its spaces. For 'actif', anything
 * other than true counts as false.
 */
function cell_change(key: string, value: unknown) {
  if (key === 'label') return { label: value_text(value) };
  if (key === 'description') return { description: value_text(value).trim() || null };
  return key === 'actif' ? { actif: value === true } : undefined;
}

/** A contract's own message is a technical report in English: a refused text is explained by its limits instead. */
function failure_text(failure: Error, fallback: TextKey): string {
  if (!(failure instanceof ZodError)) return failure.message || translate(fallback);
  // Only the first issue is explained: a path starting with 'label' gives the label text with its
  // limit. An issue with no path, or on another field, falls back to the general text.
  const field = failure.issues[0]?.path[0];
  if (field === 'label') return translate('app.vocabulary.invalid_label', { max: VALUE_LABEL_MAX });
  if (field === 'description') return translate('app.vocabulary.invalid_description', { max: VALUE_DESCRIPTION_MAX });
  return translate(fallback);
}
