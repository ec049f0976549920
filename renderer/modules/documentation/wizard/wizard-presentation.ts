import { estimate_tokens } from '#contract/ai/benchmarks-and-costs.ts';
import type { ConfirmedProcess } from '#renderer/core/processes/types.ts';
import { field_top_group } from '#renderer/core/views/model/field-groups.ts';
import { group_label } from '#renderer/core/views/model/group-paths.ts';
import type { Translate } from '#renderer/i18n/use-translate.ts';
import type { ProcessFormField } from '#renderer/manifest/types/projection.ts';
import type { CreationPresentation, ProcessDraftSummary } from '#renderer/modules/processes/dialog/dialog-props.ts';
import { DOCUMENT_FIELDS } from '../data/document-fields.ts';
import { DOCUMENT_DATE_MIN, document_date_max } from './row-validation.ts';

export type WizardFacts = {
  process: ConfirmedProcess;
  draft: Pick<ProcessDraftSummary, 'ready_count' | 'characters'>;
  admin: boolean;
  are_matters_loading: boolean;
};

/** How the wizard words and arranges the dialog when documents are added. */
export function batch_presentation(t: Translate, facts: WizardFacts): CreationPresentation {
  const { ready_count: count, characters } = facts.draft;
  const summary = t('documentation.ingest_wizard.batch_summary', { count });
  return {
    ...shared_presentation(t, facts),
    disposition: 'assistant',
    title: t('documentation.ingest_wizard.add_documents_title'),
    description: t('documentation.ingest_wizard.batch_rule'),
    submit_label: t('documentation.ingest_wizard.add_batch', { count }),
    decision_labels: {
      column: t('documentation.ingest_wizard.action_label'),
      add: t('documentation.ingest_wizard.add'),
      import_distinct: t('documentation.ingest_wizard.add_separate'),
      selection: t('documentation.ingest_wizard.action_selection'),
      selection_hint: t('documentation.ingest_wizard.action_selection_hint'),
      undecided: t('documentation.ingest_wizard.action_placeholder'),
    },
    process_labels: {
      title: t('documentation.ingest_wizard.processes_title'),
      files: t('documentation.ingest_wizard.files_title'),
      result: (result) => t('documentation.ingest_wizard.result_label', { result }),
      reuse_note: t('settings.process_settings.reuse_note'),
    },
    table: {
      width: 'var(--dialog-large-w)',
      name_label: t('documentation.lot_import_fields.file_name'),
      name_short_label: t('documentation.lot_import_fields.file_short'),
      state_label: t('documentation.lot_import_fields.status'),
      ready_label: t('documentation.lot_import_fields.state_pending'),
      refused_label: t('documentation.lot_import_fields.state_discarded'),
      remove_label: t('documentation.lot_import_table.remove'),
    },
    preview_title_field: 'title',
    drop_label: t('documentation.ingest_wizard.drag_files_or_folder'),
    directory_error: t('documentation.ingest_wizard.folder_read_error'),
    footer: characters ? `${summary} · ${volume_text(t, characters, facts.admin)}` : summary,
  };
}

/** The wizard's texts when the text of the document called `title` is replaced. */
export function version_presentation(t: Translate, facts: WizardFacts, title: string): CreationPresentation {
  return {
    ...shared_presentation(t, facts),
    description: t('documentation.ingest_wizard.version_replaced', { title }),
    note: t('documentation.ingest_wizard.version_relations_preserved'),
    initial_metadata: true,
    submit_text: true,
    help_label: t('documentation.ingest_plan_panel.processes_title'),
    source_add_label: t('documentation.ingest_wizard.stage_text'),
    footer: volume_text(t, facts.draft.characters, facts.admin),
  };
}

function shared_presentation(t: Translate, { process, are_matters_loading }: WizardFacts): CreationPresentation {
  const groups = (process.rows_input?.fields ?? []).map((field) => {
    const key = group_of(field);
    return [field.key, { key, label: group_label(key) }];
  });
  return {
    groups: Object.fromEntries(groups),
    relations: {
      table_search: true,
      loading_slot: 'ingest-relations-chargement',
      unavailable_slot: 'ingest-relations-contrat-illisible',
      empty_slot: 'ingest-relations-indisponible',
      pending_slot: 'ingest-relations-dossiers-en-attente',
      pending_label: are_matters_loading ? t('documentation.ingest_wizard.folders_loading') : undefined,
      creating_label: t('documentation.ingest_wizard.creating_folder'),
    },
    browse_label: t('documentation.ingest_wizard.browse'),
    overflow_label: t('documentation.ingest_wizard.over_cap'),
    required_fields: ['title'],
    field_options: { document_date: { date_min: DOCUMENT_DATE_MIN, date_max: document_date_max() } },
    pending_label: t('documentation.ingest_wizard.adding'),
    enriching_label: t('documentation.ingest_wizard.checking'),
    footer_slot: 'ingest-plan-volume',
    close_question: {
      title: t('documentation.ingest_wizard.close_batch_title'),
      description: t('documentation.ingest_wizard.close_batch_description'),
      keep: t('documentation.ingest_wizard.close_batch_cancel'),
      discard: t('documentation.ingest_wizard.close_batch_confirm'),
    },
  };
}

/** A field is in the same group as on a document's sheet. */
function group_of({ key, client_value, relation }: ProcessFormField): string {
  if (client_value) return 'technical';
  if (relation) return 'relations';
  const field = DOCUMENT_FIELDS.find((candidate) => candidate.key === key);
  return field ? field_top_group(field) : 'general';
}

function volume_text(t: Translate, characters: number | undefined, admin: boolean): string {
  if (characters === undefined) return t('documentation.ingest_plan_panel.volume_after_extraction');
  if (characters === 0) return t('documentation.ingest_plan_panel.volume_empty');
  return admin
    ? t('documentation.ingest_plan_panel.volume_measured', { tokens: estimate_tokens(characters) })
    : t('documentation.ingest_plan_panel.volume_measured_characters', { characters });
}
