/*
 * Shows the label variants of one concept in a table and lets the user add, change, approve or
 * reject them. The query feeds the rows; a row's edit action copies its variant into the form, and
 * a save sends the form with that variant. Saves and decisions go through one mutation, so they
 * share the success path, which resets the form and refreshes the table, and the error alert. The
 * user's role decides who sees the form and the row actions.
 */
import { useMutation, useQuery, useQueryClient } from '@tanstack/react-query';
import { useCallback, useMemo, useState } from 'react';
import type { ConceptLabelVariantRecord as Variant } from '#contract/directory/natures-and-labels.ts';
import { QUERY_FRESHNESS } from '#renderer/app/backend/freshness.ts';
import { useQueryKeys } from '#renderer/app/backend/query-keys.ts';
import { role_query } from '#renderer/app/clients/auth-identity.ts';
import {
  ConceptLabelCapabilityError,
  concept_labels_approve,
  concept_labels_reject,
  concept_labels_set_firm_label,
  concept_labels_variants_read,
} from '#renderer/app/clients/concept-labels.ts';
import {
  concept_label_variant_fields,
  EMPTY_LABEL_VARIANT_FORM,
  is_label_variant_form_complete,
  type LabelVariantForm,
  label_variant_form,
  label_variant_set_request,
} from '#renderer/app/clients/label-variant-form.ts';
import { refusal_sentence } from '#renderer/app/errors/capability-error.ts';
import { projection_column_descriptors } from '#renderer/core/processes/projection-columns.ts';
import { CreationFieldList } from '#renderer/core/records/sheet/field-list.tsx';
import { ViewWidget } from '#renderer/core/views/host/view-widget.tsx';
import type { FieldDescriptor } from '#renderer/core/views/model/types.ts';
import { own_entry } from '#renderer/core/views/model/unknown-values.ts';
import { type TextKey, translate } from '#renderer/i18n/translate.ts';
import { useLocale, useTranslate } from '#renderer/i18n/use-translate.ts';
import { projection_owner } from '#renderer/manifest/projection-lookups.ts';
import type { VariantConceptKind } from '#renderer/manifest/types/concept-kinds.ts';
import { read_known_firm_legal_systems } from '#renderer/modules/tables/fields/legal-systems.ts';
import { Button } from '#renderer/ui/button.tsx';
import { InlineAlert } from '#renderer/ui/inline-alert.tsx';
import { VariantActions, type VariantDecision } from './label-variant-actions.tsx';
import { GRAPH_CONTRACT_SOURCE } from './projection-sources.ts';

const PROJECTION_ID = 'concept_label_variants';
/**
 * Kept outside the component so the table receives the same object on each render.
 */
const TABLE_CONFIG = { template: 'table' };

/**
 * Refusal codes with a text of their own; `write_error_text` handles the rest.
 */
const WRITE_ERRORS: Readonly<Record<string, TextKey>> = {
  concept_label_pack_language: 'settings.concept_labels.pack_language',
  concept_label_refused: 'settings.concept_labels.refused',
  concept_label_revision_conflict: 'settings.concept_labels.revision_conflict',
  concept_label_not_proposed: 'settings.concept_labels.not_proposed',
  concept_label_invalid_input: 'settings.concept_labels.invalid_input',
  concept_label_slot_rejected: 'settings.concept_labels.slot_rejected',
  concept_label_variants_limit: 'settings.concept_labels.variants_limit',
};

/**
 * A 'set' carries nothing, because the mutation reads the form and the edited variant itself; a
 * decision names the variant of its row.
 */
type VariantWrite = { action: 'set' } | { action: VariantDecision; variant: Variant };

type ConceptLabelVariantsPanelProps = {
  kind: VariantConceptKind;
  source_id: string;
  /** Otherwise members may write too; what they save is a proposal. */
  admin_required?: boolean;
};

/** The labels of one concept by language and legal system, with the form that adds or changes one of the firm's. */
export function ConceptLabelVariantsPanel({ kind, source_id, admin_required = false }: ConceptLabelVariantsPanelProps) {
  const t = useTranslate();
  const locale = useLocale();
  const keys = useQueryKeys();
  const client = useQueryClient();
  const [form, set_form] = useState(EMPTY_LABEL_VARIANT_FORM);
  // Null while the form describes a new variant; otherwise the variant as it was when editing
  // began.
  const [edited, set_edited] = useState<Variant | null>(null);
  const [write_error, set_write_error] = useState<Error | null>(null);

  const role = useQuery(role_query(keys));
  // False while the role is loading as well as after a failure, so nobody can write until the role
  // is known.
  const has_role = role.isSuccess && Boolean(role.data);
  const is_admin = has_role && role.data === 'admin';
  // An admin may write in either case; a member only when `admin_required` is false.
  const may_write = has_role && (is_admin || !admin_required);

  const queryKey = keys.concept_label_variants(kind, source_id);
  const { data, isPending, isError, refetch } = useQuery({
    queryKey,
    staleTime: QUERY_FRESHNESS.liste,
    // The signal lets the query library abort a read that is no longer needed.
    queryFn: ({ signal }) => concept_labels_variants_read({ kind, source_id }, signal),
  });

  /** Null starts a new variant. */
  const edit = useCallback((variant: Variant | null) => {
    // Variant, form and error change together, so the form never shows one variant while a save
    // targets another, and an old error does not linger.
    set_edited(variant);
    set_form(variant ? label_variant_form(variant) : EMPTY_LABEL_VARIANT_FORM);
    set_write_error(null);
  }, []);

  const write = useMutation({
    mutationFn: (order: VariantWrite) => {
      if (order.action === 'set') {
        return concept_labels_set_firm_label(label_variant_set_request(kind, source_id, form, edited));
      }
      // The revision shown in the row goes with the decision, so one taken on an outdated row can
      // be refused as a conflict.
      const { legal_system, language, revision } = order.variant;
      const decide = order.action === 'approve' ? concept_labels_approve : concept_labels_reject;
      return decide({ kind, source_id, legal_system, language, expected_revision: revision });
    },
    // Runs after saves and decisions alike. The table's refresh is awaited, which keeps the
    // mutation pending, and the save button disabled, until the new rows are in. The graph
    // projection settings are refreshed in the background, since nothing in this panel waits for
    // them.
    onSuccess: async () => {
      edit(null);
      await client.invalidateQueries({ queryKey });
      void client.invalidateQueries({ queryKey: keys.projectionSettings(GRAPH_CONTRACT_SOURCE, locale) });
    },
    // Also runs for a failed approval or rejection, so the alert under the table shows those
    // errors too.
    onError: (error) => set_write_error(error),
  });

  /** Resolves a revision conflict by loading the edited variant's current state into the form. */
  async function reload(): Promise<void> {
    // `refetch` resolves even when the read fails, hence the check: on failure the form and the
    // alert stay as they were.
    const result = await refetch();
    if (!result.isSuccess) return;
    // Replaces the typed text with the stored values and takes over the new revision for the next
    // save. If the variant is gone, the form returns to creation.
    if (edited) edit(result.data.variants.find(({ variant_id }) => variant_id === edited.variant_id) ?? null);
    else set_write_error(null);
  }

  // biome-ignore lint/correctness/useExhaustiveDependencies: new descriptors redraw the labels in the current language
  const columns = useMemo(
    () => projection_column_descriptors(projection_owner(PROJECTION_ID), PROJECTION_ID),
    [locale],
  );
  // Each row keeps all the variant's own fields, because the row actions, row id and row label
  // read them. The two added columns hold codes, not translated text.
  const rows = useMemo(
    () =>
      (data?.variants ?? []).map((variant) => ({
        ...variant,
        status_label: variant.review_status,
        origin_label: variant.origin,
      })),
    [data],
  );
  // Taken out of the mutation because this function keeps its identity, while the mutation object
  // changes between renders and would rebuild the row actions each time.
  const { mutateAsync } = write;
  const row_actions = useCallback(
    (variant: Variant) => {
      // Rejects again with a readable sentence, so the caller still sees a failure and has a
      // message to show.
      const decide = (action: VariantDecision) =>
        mutateAsync({ action, variant }).catch((error: Error) => Promise.reject(new Error(write_error_text(error))));
      // A variant without a company is never editable here. For the others, an admin may edit any
      // status, while a member with write access may edit a proposed or rejected one but not an
      // approved one.
      const editable = may_write && variant.company_id !== null && (is_admin || variant.review_status !== 'approved');
      return (
        <VariantActions
          variant={variant}
          onDecide={is_admin ? decide : undefined}
          onEdit={editable ? () => edit(variant) : undefined}
        />
      );
    },
    [may_write, is_admin, mutateAsync, edit],
  );
  const retry = useCallback(() => void refetch(), [refetch]);

  // The role alert waits until the role query has settled, so it does not flash during loading.
  // The table stays readable without a role; only the form and the row actions depend on it. The
  // save button's text tells a member that the result will be a proposal.
  return (
    <section data-slot="concept-label-variants" className="flex min-w-0 flex-col gap-3 p-3">
      <p className="text-small text-text-secondary">{t('settings.concept_labels.description')}</p>
      {!role.isPending && !has_role && (
        <ReloadAlert
          slot="concept-label-role-error"
          text={t('settings.concept_labels.rights_error')}
          onReload={role.refetch}
        />
      )}
      <ViewWidget
        title={t('settings.concept_labels.title')}
        headingLevel="h5"
        config={TABLE_CONFIG}
        descriptors={columns}
        data={rows}
        getRowId={variant_id_of}
        rowIdentityLabel={label_of}
        isLoading={isPending}
        isError={isError}
        errorMessage={t('settings.concept_labels.error')}
        onRetry={retry}
        emptyTitle={t('settings.concept_labels.empty')}
        rowActions={row_actions}
        rowActionsCount={2}
        bodyHeight="auto"
        largeurs_adaptatives
      />
      {write_error && (
        <ReloadAlert slot="concept-label-write-error" text={write_error_text(write_error)} onReload={reload} />
      )}
      {may_write && (
        <div data-slot="concept-label-form" className="flex flex-col gap-2">
          <div className="flex items-center justify-between gap-2">
            <h6 className="text-small font-semibold text-text-primary">
              {t(edited ? 'settings.concept_labels.edit' : 'settings.concept_labels.create')}
            </h6>
            <Button variant="tertiary" size="sm" onClick={() => edit(null)}>
              {t('settings.concept_labels.create')}
            </Button>
          </div>
          <VariantFields
            columns={columns}
            form={form}
            locked={edited !== null}
            onChange={(key, text) => set_form((current) => ({ ...current, [key]: text }))}
          />
          <Button
            variant="primary"
            size="sm"
            className="self-end"
            disabled={write.isPending || !is_label_variant_form_complete(form)}
            onClick={() => write.mutate({ action: 'set' })}
          >
            {t(is_admin ? 'settings.concept_labels.save' : 'settings.concept_labels.propose')}
          </Button>
        </div>
      )}
    </section>
  );
}

/**
 * Both readers live outside the component so that their identity is stable across renders.
 */
const variant_id_of = ({ variant_id }: Variant) => variant_id;
const label_of = ({ label }: Variant) => label;

/**
 * Goes from the most specific text to the most general. The code `concept_label_not_proposed` gets
 * its own text from the map; another capability refusal gets its refusal sentence, if there is
 * one; anything else, such as a plain network error, gets the general save error.
 */
function write_error_text(error: Error): string {
  const refusal = error instanceof ConceptLabelCapabilityError ? error : undefined;
  const known = refusal && own_entry(WRITE_ERRORS, refusal.code);
  if (known) return translate(known);
  return (refusal && refusal_sentence(refusal)) ?? translate('settings.concept_labels.save_error');
}

type VariantFieldsProps = {
  columns: readonly FieldDescriptor[];
  form: LabelVariantForm;
  /** An existing variant keeps its language and legal system. */
  locked: boolean;
  /**
   * Reports one field at a time; the panel merges it into the current form, so quick successive
   * changes do not overwrite each other.
   */
  onChange: (key: string, text: string) => void;
};

function VariantFields({ columns, form, locked, onChange }: VariantFieldsProps) {
  const t = useTranslate();
  const locale = useLocale();
  // The key includes the locale, so a change of language reads the list again under its own cache
  // entry.
  const systems = useQuery({
    queryKey: useQueryKeys().firmLegalSystems(locale),
    staleTime: QUERY_FRESHNESS.referentiel,
    queryFn: ({ signal }) => read_known_firm_legal_systems(locale, signal),
  });
  // The list is empty both before it has loaded and when the firm has no systems, so `isSuccess`
  // is passed along to tell the two apart.
  const fields = concept_label_variant_fields(columns, locked, systems.data ?? [], systems.isSuccess, {
    other_language: t('settings.concept_labels.other_language'),
    any_system: t('settings.concept_labels.any_system'),
  });
  // The form holds text only, so a cleared or non-text value is stored as an empty string.
  return (
    <CreationFieldList
      descriptors={fields}
      row={form}
      onCommit={(key, value) => onChange(key, typeof value === 'string' ? value : '')}
    />
  );
}

/**
 * Calls `onReload` without arguments, so the click event does not reach `role.refetch` as its
 * options. The result is ignored: the alert goes away only when its parent stops rendering it.
 */
function ReloadAlert({ slot, text, onReload }: { slot: string; text: string; onReload: () => unknown }) {
  const t = useTranslate();
  const action = (
    <Button variant="tertiary" size="sm" onClick={() => onReload()}>
      {t('settings.concept_labels.reload')}
    </Button>
  );
  return (
    <InlineAlert tone="error" slot={slot} action={action}>
      {text}
    </InlineAlert>
  );
}
