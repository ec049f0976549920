import type { RelationApplicableType } from '#contract/directory/relation-reads.ts';
import { source_entry_name } from '#renderer/core/processes/process-files.ts';
import { describe_message } from '#renderer/i18n/translate.ts';
import type { Translate } from '#renderer/i18n/use-translate.ts';
import { nature_codes_with_flag } from '#renderer/manifest/module-lookups.ts';
import { MODULE_MANIFEST } from '#renderer/manifest/modules/index.ts';
import type { RowDecision } from '#renderer/manifest/runtime/row-decision.ts';
import type {
  CreationPresentation,
  ProcessusConfirmeDeclareProps,
  SourceAdapter,
} from '#renderer/modules/processes/dialog/dialog-props.ts';
import type { RelationServices } from '#renderer/modules/processes/dialog/relation-targets.ts';
import type { INGEST_STATES } from '../address-states.ts';

/**
 * Derived from the runtime list, so a state added there widens this union without an edit here.
 */
export type IngestState = (typeof INGEST_STATES)[number];

/**
 * Plays three parts: the document that a duplicate points to, the one being republished, and the
 * result of writing the first file.
 */
export const EXISTING_DOCUMENT_ID = '11111111-1111-4111-a111-111111111111';
export const SECOND_DOCUMENT_ID = '22222222-2222-4222-a222-222222222222';
export const CREATED_MATTER_ID = '33333333-3333-4333-a333-333333333333';
export const PASTED_NOTE =
  '# Note de consultation\n\nLe client souhaite connaître les conditions de résiliation de son bail.';

/**
 * Offers two choices. The 'decisions' state spreads this object and widens the choices in the
 * copy, which leaves the shared constant as it is for the write that reports a duplicate.
 */
export const DUPLICATE: RowDecision = {
  state: 'duplicate',
  reason_code: 'duplicate',
  choices: ['skip', 'import_anyway'],
  existing_id: EXISTING_DOCUMENT_ID,
};

/**
 * Membership selects the batch process, adds the table to the form and, except for 'lot_200',
 * stages two files.
 */
const BATCH_STATES: readonly IngestState[] = ['depot', 'decisions', 'reprise', 'lot_200'];
const DOCUMENTATION_NATURES = MODULE_MANIFEST.find(({ id }) => id === 'documentation')?.declared_natures ?? [];
/**
 * Keeps one nature at most. If the manifest has no documentation module, the fallback list is
 * empty and so is this one.
 */
const TARGET_NATURES = nature_codes_with_flag(DOCUMENTATION_NATURES, 'is_graph_pivot').slice(0, 1);

const markdown_file = (name: string, text: string) => new File([text], name, { type: 'text/markdown' });

export function ingest_fixture_files(state: IngestState): File[] {
  if (state === 'vide' || state === 'texte') return [];
  // 'lot_200' is a batch state as well, so without this early return it would fall through to the
  // pair of files at the end.
  if (state === 'lot_200') {
    return Array.from({ length: 200 }, (_, index) => markdown_file(`document-${index + 1}.md`, `# ${index + 1}`));
  }
  if (!BATCH_STATES.includes(state)) return [markdown_file('piece-du-dossier.md', '# Pièce du dossier')];
  // In 'decisions' the first file has no content, which fits the refusal for an empty file that
  // prepare_import places at index 0. The word 'seconde' in the other name is what the stub writer
  // looks for to tell the two files apart.
  return [
    markdown_file('premiere-piece.md', state === 'decisions' ? '' : '# Première pièce'),
    markdown_file('seconde-piece.md', '# Seconde pièce'),
  ];
}

/**
 * Serves both as seeded query data and as the answer of charger_types, so the two sources agree.
 * The type_code and sens must match those of the proposal built for the 'relations' state.
 */
export function applicable_relations_fixture(t: Translate) {
  const type: RelationApplicableType = {
    type_code: 'piece_du_dossier',
    sens: 'sortant',
    label_forward: t('documentation.document_fields.matter_document_chip'),
    label_reverse: t('documentation.document_fields.matters'),
    type_description: t('documentation.ingest_wizard.version_relations_preserved'),
    categorie_code: 'rattachement_documentaire',
    categorie_label: t('documentation.lot_import_fields.relationships'),
    natures_cibles: TARGET_NATURES,
    origine: 'systeme',
  };
  return { types: [type], categories: [] };
}

/** The properties of the import dialog that depend only on the state and the language. */
export function ingest_dialog_props(state: IngestState, t: Translate) {
  const is_republication = state === 'republication';
  const is_classification = state === 'classification';
  // Used unless the state is 'republication', which has its own process and is not a batch state.
  const first_import = BATCH_STATES.includes(state) ? 'document_ingest_batch' : 'document_ingest_single';
  // Two categories are preset, which already fills the maxSelected of 2 below. The same state also
  // sets the lockedReason of that field.
  const preset_categories = is_classification ? { categories_primary: ['contentieux', 'conseil'] } : undefined;
  // The satisfies check verifies these properties while keeping their precise types. Partial is
  // needed because the host adds the rest, such as the open flag, the slot and the process
  // adapters.
  return {
    process_id: is_republication ? 'document_republish' : first_import,
    context: { entry: {}, ...(is_republication && { document_id: EXISTING_DOCUMENT_ID }) },
    creation: creation_presentation(state, t),
    initial_row_values: is_republication ? { title: 'Version du document' } : preset_categories,
    retry_label: t('ui.error_state.retry'),
    source_adapters: { prepare_import: prepare_import(state) },
    relation_services: relation_services(t),
    field_states: {
      categories: {
        maxSelected: 2,
        capDisplay: 'hard',
        dynamicOptions: [
          { value: 'contentieux', label: 'Contentieux' },
          { value: 'conseil', label: 'Conseil' },
        ],
        lockedReason: is_classification ? t('documentation.ingest_wizard.classification_unreadable') : undefined,
      },
      tags: { maxSelected: 10, capSoft: 5, capDisplay: 'soft' },
    },
  } satisfies Partial<ProcessusConfirmeDeclareProps>;
}

function creation_presentation(state: IngestState, t: Translate): CreationPresentation {
  // Built for any state but attached only for the batch ones. The remove label receives the text
  // '{name}' as its name, so it keeps a placeholder instead of a file name.
  const table = {
    width: 'var(--dialog-large-w)',
    name_label: t('documentation.lot_import_fields.file_name'),
    name_short_label: t('documentation.lot_import_fields.file_short'),
    state_label: t('documentation.lot_import_fields.status'),
    ready_label: t('documentation.lot_import_fields.state_pending'),
    refused_label: t('documentation.lot_import_fields.state_discarded'),
    remove_label: t('documentation.lot_import_table.remove', { name: '{name}' }),
  };
  // Used in the proposal's label and in its target, so the text on offer and the node it stands
  // for carry the same name.
  const designation = `${t('documentation.document_fields.matter_chip')} A`;
  const proposal = {
    key: 'dossier-propose',
    field: 'relations',
    label: `${t('documentation.document_fields.matter_document_chip')} · ${designation}`,
    reason: t('documentation.ingest_wizard.proposal_reason'),
    value: {
      type_code: 'piece_du_dossier',
      sens: 'sortant',
      cible: { noeud_id: SECOND_DOCUMENT_ID, nature_code: 'dossier', designation },
    },
  };
  // Spreading false adds no key, so table, note and proposals are absent, not undefined, in states
  // that do not use them.
  return {
    initial_metadata: true,
    submit_text: true,
    required_fields: ['title'],
    browse_label: t('documentation.ingest_wizard.browse'),
    source_add_label: t('documentation.ingest_wizard.stage_text'),
    ...(BATCH_STATES.includes(state) && { table }),
    ...(state === 'republication' && { note: t('documentation.ingest_wizard.version_relations_preserved') }),
    ...(state === 'relations' && { proposals: [proposal] }),
  };
}

function prepare_import(state: IngestState): SourceAdapter {
  const refused: RowDecision = {
    state: 'refused',
    reason_code: 'source_refused',
    detail_message: describe_message('documentation.lot_import_table.empty_file_reason'),
  };
  // In 'decisions' index 0 is refused and index 1 is a duplicate with three choices. Later
  // indexes, and all rows in other states, find nothing in the list and fall back to 'ready'.
  const decisions: RowDecision[] =
    state === 'decisions' ? [refused, { ...DUPLICATE, choices: ['skip', 'import_anyway', 'republish'] }] : [];
  return async (sources) => ({
    rows: sources.map((source, index) => {
      const label = source_entry_name(source);
      // Cuts the last extension only: 'seconde-piece.md' becomes 'seconde-piece', and a label
      // without a dot stays whole. The title must keep the word 'seconde', because ingest_document
      // sorts its writes by it.
      const title = label.replace(/\.[^.]+$/, '');
      return { source, label, values: { title }, decision: decisions[index] ?? { state: 'ready' } };
    }),
  });
}

/**
 * Lookups succeed at once, but the searches find no target. This leaves creating a new matter as
 * the way to fill a relation, which is the path that add_new_matter takes.
 */
function relation_services(t: Translate): RelationServices {
  const no_target = { cibles: [], tronque: false };
  return {
    charger_types: async () => ({ ok: true, value: applicable_relations_fixture(t) }),
    chercher_cibles: async () => ({ ok: true, value: no_target }),
    chercher_table: async () => ({
      ok: true,
      value: { ...no_target, ligne: { nature: 'document', noeud_id: null }, degradations: [] },
    }),
  };
}
