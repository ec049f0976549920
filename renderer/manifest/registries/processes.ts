/*
 * Builds the registry of document processing steps, their sub-processes and the services around
 * them. Short rows hold what is particular to a process; at load, each row is merged with the
 * defaults of its kind and with the notice filed under its id, which gives a complete entry.
 * Launch settings come from small helpers that describe a call to a capability as data, and
 * nothing is run here. The order of the rows is kept in the registry and in the list of leaf
 * processes, so it carries meaning.
 */
import type { AiProviderId, AiUsage } from './ai-providers.ts';
import { PROCESS_NOTICES, type ProcessNotice } from './process-notices.ts';
import type { RecordExecution } from './record-execution.ts';
import { SOURCE_ROUTES, type SourceRoute } from './source-routes.ts';

/**
 * The kind selects the defaults of a row and decides whether the process can appear among the leaf
 * processes of a table. A new kind needs its own set of defaults, or the type check fails.
 */
export type ProcessKind = 'orchestrateur' | 'etape' | 'sous_processus' | 'service';
export type ProcessRequirement = 'required' | 'enrichment';

/** A working limit that is not measured yet. */
export type ProcessBound = {
  /**
   * The code alone does not tell the unit: 'tete' is 10000 words for datation_auteurs but 50000
   * characters for date_par_modele. Read the value together with its unit.
   */
  code: 'tete' | 'queue' | 'plan' | 'candidats_etiquettes';
  unite: 'mots' | 'caracteres' | 'etiquettes';
  valeur: number;
  statut: 'hypothese';
};

/** The model used for a usage when the firm chose none. */
export type ProcessDefaultModel = { usage: AiUsage; provider: AiProviderId; model: string };

/**
 * The complete form of a process, as readers of the registry get it. Missing values are already
 * replaced by null or an empty list, except for record_execution and source_routes, whose keys are
 * left out when the row has none.
 */
export type ProcessRegistryEntry = {
  id: string;
  destination: { kind: 'process'; process_id: string };
  /** Null where the process has no component version of its own. */
  current_version: string | null;
  /**
   * Set by the kind alone; a row has no field to change it.
   */
  consumers: readonly string[];
  launchers: readonly string[];
  input_tables: readonly string[];
  /**
   * The first of the modules below, also used as the prefix of the label keys.
   */
  module: string;
  kind: ProcessKind;
  /** If absent, the process can't be launched on a record. */
  record_execution?: RecordExecution;
  /** The step that runs a sub-process. Steps have none, although the orchestrator runs them. */
  parent: string | null;
  /**
   * Null for the orchestrator and the services, which keeps them out of the required and
   * enrichment work.
   */
  requirement: ProcessRequirement | null;
  libelle: string;
  libelle_court: string;
  label_key: string;
  short_label_key: string;
  labels: { en: string; fr: string };
  short_labels: { en: string; fr: string };
  texts: { en: ProcessNotice; fr: ProcessNotice };
  description_courte: string;
  description_courte_en: string;
  description_longue: string;
  description_llm: string;
  /**
   * The natures hold 'document' as soon as the process has an input table. The other field
   * describes in words an input that is not a record, such as a question.
   */
  entree: { natures: readonly string[]; hors_entite: string | null };
  entrees: readonly string[];
  sorties: readonly string[];
  /**
   * Direct dependencies only: embeddings names chunking, which names structure, which names hash.
   * They must form no cycle. The sub-processes name none; their order is given by the list of
   * children of their parent.
   */
  depends_on: readonly string[];
  /** In running order. */
  enfants: readonly string[];
  capacites: readonly string[];
  modules: readonly string[];
  /** The kinds of model that the process calls itself. */
  modeles_requis: readonly AiUsage[];
  /**
   * The usage of each default must also appear among the required ones. An empty list means that
   * no default is registered here, even if a model is required.
   */
  modeles_par_defaut: readonly ProcessDefaultModel[];
  bornes: readonly ProcessBound[];
  source_routes?: readonly SourceRoute[];
};

/** The steps that every document goes through, in order. */
export const PIPELINE_STAGES = ['hash', 'structure', 'semantic', 'chunking', 'embeddings', 'graph'] as const;
/**
 * Derived from the list above, so a stage added there is accepted by rerun_from at once. The list
 * also serves as the children of the orchestrator, so each stage must have a notice too.
 */
export type PipelineStage = (typeof PIPELINE_STAGES)[number];

/**
 * Ties rows to notices at compile time: an id, parent, dependency or child that has no notice is a
 * type error. It does not prove that a row exists for that id.
 */
type ProcessId = keyof typeof PROCESS_NOTICES;

/** The fields written in a registry row; the rest is derived from them or from its kind. */
type ProcessRow = Pick<ProcessRegistryEntry, 'kind' | 'labels' | 'short_labels' | 'record_execution'> &
  Partial<
    Pick<
      ProcessRegistryEntry,
      | 'current_version'
      | 'launchers'
      | 'input_tables'
      | 'requirement'
      | 'capacites'
      | 'modules'
      | 'modeles_requis'
      | 'modeles_par_defaut'
      | 'bornes'
      | 'source_routes'
    >
  > & {
    id: ProcessId;
    parent?: ProcessId;
    depends_on?: readonly ProcessId[];
    enfants?: readonly ProcessId[];
    /** The input of a process that doesn't work on a record. */
    hors_entite?: string;
    /** The language of its description for AI agents; French by default. */
    agent_language?: 'en';
  };

/**
 * Default capabilities of steps and sub-processes. A row that gives its own list replaces this
 * one, so rows that want to add a capability spread it first.
 */
const CHAIN = ['process_ingest_message', 'reprocess_document_from_stage'];
const NOT_ON_A_RECORD: RecordExecution = { triggerable: false };
/**
 * Calls a function declared further down, which works because function declarations are hoisted.
 * The constant itself must stay above the rows that use it.
 */
const REDATING = run_on_document('redetect_document_date', { redetect_date: { value: true } });
/**
 * Shared by the rows for structure, date_par_modele, classement_categories_etiquettes and
 * themes_resume, so a change here moves all four to another default model.
 */
const DEFAULT_WRITER: ProcessDefaultModel[] = [{ usage: 'llm', provider: 'eurouter', model: 'gemma-4' }];

/** Defaults by kind of process. */
const KIND_DEFAULTS = {
  orchestrateur: { modules: ['documentation', 'seo'], consumers: [], input_tables: ['documents'], capacites: [] },
  etape: { modules: ['documentation', 'seo'], consumers: ['seo'], input_tables: ['documents'], capacites: CHAIN },
  sous_processus: { modules: ['documentation'], consumers: [], input_tables: ['documents'], capacites: CHAIN },
  service: { modules: ['documentation'], consumers: [], input_tables: [], capacites: [] },
} satisfies Record<ProcessKind, Partial<ProcessRegistryEntry>>;

/**
 * Keep the rows in running order, with sub-processes right after their parent, because the list of
 * leaf processes follows it. A sub-process is declared twice, by its own parent field and in the
 * children of that parent, and both must agree. The steps give no parent, although the
 * orchestrator lists them. The semantic row requires no model because its children declare the
 * ones they call. It is also a stage that can't be launched on a record, while its child
 * date_par_modele can, through a capability of its own.
 */
const PROCESS_ROWS: ProcessRow[] = [
  {
    id: 'process_knowledge',
    kind: 'orchestrateur',
    current_version: '2.2.1',
    launchers: ['seo'],
    enfants: PIPELINE_STAGES,
    record_execution: rerun_from('hash'),
    capacites: [
      'enqueue_ingest_document',
      'enqueue_ingest_pdf',
      'enqueue_ingest_docx',
      'enqueue_ingest_batch',
      'enqueue_document_service',
      'republish_document',
      'restore_document',
      'reprocess_document',
      'reprocess_document_from_stage',
      'process_ingest_message',
      'pipeline_plan',
    ],
    labels: { fr: 'Traitement du document', en: 'Document processing' },
    short_labels: { fr: 'traitement', en: 'processing' },
  },
  {
    id: 'hash',
    kind: 'etape',
    requirement: 'required',
    current_version: '1.0.0',
    enfants: ['source_extraction'],
    record_execution: rerun_from('hash'),
    labels: { fr: 'Préparation', en: 'Preparation' },
    short_labels: { fr: 'préparation', en: 'preparation' },
  },
  {
    id: 'source_extraction',
    kind: 'sous_processus',
    parent: 'hash',
    requirement: 'required',
    record_execution: NOT_ON_A_RECORD,
    capacites: ['enqueue_ingest_document', 'enqueue_ingest_pdf', 'enqueue_ingest_docx'],
    source_routes: SOURCE_ROUTES,
    agent_language: 'en',
    labels: { fr: 'Routeur d’extraction par source', en: 'Source extraction router' },
    short_labels: { fr: 'routage de source', en: 'source routing' },
  },
  {
    id: 'structure',
    kind: 'etape',
    requirement: 'required',
    current_version: '1.5.0',
    depends_on: ['hash'],
    record_execution: rerun_from('structure'),
    modeles_requis: ['llm'],
    modeles_par_defaut: DEFAULT_WRITER,
    labels: { fr: 'Extraction du plan', en: 'Outline extraction' },
    short_labels: { fr: 'plan', en: 'outline' },
  },
  {
    id: 'semantic',
    kind: 'etape',
    requirement: 'enrichment',
    current_version: '6.0.3',
    depends_on: ['hash', 'structure'],
    enfants: ['datation_auteurs', 'date_par_modele', 'classement_categories_etiquettes', 'themes_resume'],
    record_execution: NOT_ON_A_RECORD,
    capacites: [...CHAIN, 'redetect_document_date'],
    labels: { fr: 'Orchestration interne des traitements', en: 'Internal orchestration of processing' },
    short_labels: { fr: 'Analyse du document', en: 'Document analysis' },
  },
  {
    id: 'datation_auteurs',
    kind: 'sous_processus',
    parent: 'semantic',
    requirement: 'enrichment',
    current_version: '1.1.0',
    record_execution: NOT_ON_A_RECORD,
    bornes: [bound('tete', 10000, 'mots'), bound('queue', 5000, 'mots')],
    labels: { fr: 'Datation et auteurs du document', en: 'Document dating and authors' },
    short_labels: { fr: 'datation et auteurs', en: 'dating and authors' },
  },
  {
    id: 'date_par_modele',
    kind: 'sous_processus',
    parent: 'semantic',
    requirement: 'enrichment',
    current_version: '1.1.0',
    record_execution: REDATING,
    capacites: [...CHAIN, 'redetect_document_date'],
    modeles_requis: ['llm'],
    modeles_par_defaut: DEFAULT_WRITER,
    bornes: [bound('tete', 50000, 'caracteres')],
    labels: { fr: 'Datation du document par le modèle', en: 'Document dating by the model' },
    short_labels: { fr: 'datation par le modèle', en: 'dating by the model' },
  },
  {
    id: 'classement_categories_etiquettes',
    kind: 'sous_processus',
    parent: 'semantic',
    requirement: 'enrichment',
    current_version: '1.6.0',
    record_execution: NOT_ON_A_RECORD,
    modeles_requis: ['llm'],
    modeles_par_defaut: DEFAULT_WRITER,
    bornes: [bound('tete', 50000, 'caracteres'), bound('candidats_etiquettes', 40, 'etiquettes')],
    labels: { fr: 'Classement par Catégories et Étiquettes', en: 'Classification by Categories and Tags' },
    short_labels: { fr: 'classement', en: 'classification' },
  },
  {
    id: 'themes_resume',
    kind: 'sous_processus',
    parent: 'semantic',
    requirement: 'enrichment',
    current_version: '2.0.3',
    record_execution: NOT_ON_A_RECORD,
    modeles_requis: ['llm'],
    modeles_par_defaut: DEFAULT_WRITER,
    bornes: [bound('tete', 50000, 'caracteres'), bound('plan', 5000, 'caracteres')],
    labels: { fr: 'Thèmes et résumé', en: 'Themes and summary' },
    short_labels: { fr: 'thèmes et résumé', en: 'themes and summary' },
  },
  {
    id: 'chunking',
    kind: 'etape',
    requirement: 'required',
    current_version: '1.2.1',
    depends_on: ['structure'],
    record_execution: rerun_from('chunking'),
    labels: { fr: 'Découpage', en: 'Chunking' },
    short_labels: { fr: 'découpage', en: 'chunking' },
  },
  {
    id: 'embeddings',
    kind: 'etape',
    requirement: 'required',
    current_version: '1.2.3',
    depends_on: ['chunking'],
    record_execution: rerun_from('embeddings'),
    modeles_requis: ['embeddings'],
    labels: { fr: 'Vectorisation', en: 'Vectorization' },
    short_labels: { fr: 'vecteurs', en: 'vectors' },
  },
  {
    id: 'graph',
    kind: 'etape',
    requirement: 'enrichment',
    current_version: '2.3.0',
    depends_on: ['semantic', 'chunking'],
    record_execution: rerun_from('graph'),
    labels: { fr: 'Mise en graphe', en: 'Graph building' },
    short_labels: { fr: 'graphe', en: 'graph' },
  },
  {
    id: 'recherche',
    kind: 'service',
    depends_on: ['embeddings', 'graph'],
    hors_entite: 'Une question posée par l’utilisateur ou par un agent',
    record_execution: NOT_ON_A_RECORD,
    capacites: ['search_hybrid'],
    modeles_requis: ['embeddings', 'reranker'],
    labels: { fr: 'Recherche dans le fonds', en: 'Library search' },
    short_labels: { fr: 'recherche', en: 'search' },
  },
  {
    id: 'converse',
    kind: 'service',
    depends_on: ['recherche'],
    hors_entite: 'Une question posée dans le fil de la conversation',
    record_execution: NOT_ON_A_RECORD,
    capacites: ['converse'],
    modeles_requis: ['llm'],
    labels: { fr: 'Assistant de conversation', en: 'Conversation assistant' },
    short_labels: { fr: 'conversation', en: 'conversation' },
  },
  {
    id: 'seo_documents',
    kind: 'service',
    modules: ['seo'],
    depends_on: ['structure'],
    input_tables: ['documents'],
    capacites: ['seo_document_fanout'],
    modeles_requis: ['llm'],
    labels: { fr: 'Thèmes d’un document', en: 'Themes of a document' },
    short_labels: { fr: 'thèmes', en: 'themes' },
  },
  {
    id: 'seo_gate',
    kind: 'service',
    modules: ['seo'],
    depends_on: ['embeddings'],
    hors_entite: 'Une intention éditoriale et le site du cabinet',
    capacites: ['seo_gate_check'],
    modeles_requis: ['embeddings'],
    labels: { fr: 'Porte de couverture', en: 'Coverage gate' },
    short_labels: { fr: 'porte', en: 'gate' },
  },
  {
    id: 'seo_intentions',
    kind: 'service',
    modules: ['seo'],
    hors_entite: 'Un mot-clé, ou une idée écrite en une phrase',
    capacites: ['seo_intention_create'],
    modeles_requis: ['llm'],
    labels: { fr: 'Intentions SEO', en: 'SEO intentions' },
    short_labels: { fr: 'intentions', en: 'intentions' },
  },
  {
    id: 'seo_rin',
    kind: 'service',
    modules: ['seo'],
    depends_on: ['structure'],
    input_tables: ['documents'],
    capacites: ['seo_rin_audit_document', 'seo_rin_audit_site'],
    modeles_requis: ['llm'],
    labels: { fr: 'Audit RIN du parc', en: 'RIN audit of the site portfolio' },
    short_labels: { fr: 'audit RIN', en: 'RIN audit' },
  },
];

/**
 * Computed once at load, so the constants read by the rows and by complete_entry must be
 * initialised above this line.
 */
export const PROCESS_REGISTRY: readonly ProcessRegistryEntry[] = PROCESS_ROWS.map(complete_entry);

/** The processes that can run on the records of a table and run no other process themselves. */
export function leaf_processes_for_table(table_id: string): string[] {
  // Four conditions must hold together. For 'documents', hash is dropped because it has a child,
  // and source_extraction is kept in its place. A service such as seo_documents reads the same
  // table but is dropped by its kind. A table that no process reads gives an empty list.
  return PROCESS_REGISTRY.filter(
    ({ kind, requirement, enfants, input_tables }) =>
      (kind === 'etape' || kind === 'sous_processus') &&
      requirement !== null &&
      enfants.length === 0 &&
      input_tables.includes(table_id),
  ).map(({ id }) => id);
}

/**
 * Turns a row into a full entry, with three sources: the row itself, the defaults of its kind and
 * the notice of its id. The result shares arrays and objects with them, CHAIN for instance, so
 * entries must be treated as read-only.
 */
function complete_entry(row: ProcessRow): ProcessRegistryEntry {
  const { id, kind, labels, short_labels, record_execution, source_routes } = row;
  const defaults = KIND_DEFAULTS[kind];
  // A default applies only where the row leaves the field undefined. A list in the row replaces
  // the default whole, without merging, and an empty list written in a row would be kept as it is.
  const { modules = defaults.modules, input_tables = defaults.input_tables, capacites = defaults.capacites } = row;
  const { texts, description_courte, description_courte_en, description_longue } = PROCESS_NOTICES[id];
  // The order of the modules matters here. Steps list 'documentation' first, so hash gets the key
  // 'documentation.process.hash.label', while seo_gate gets 'seo.process.seo_gate.label'. Swapping
  // the modules would change the translation keys.
  const module = modules[0] ?? '';
  // The French label carries the id in brackets, as in 'Préparation (hash)', except for the
  // orchestrator, which keeps the plain label. The inputs and outputs come from the French notice,
  // while the description for agents follows agent_language. The two conditional spreads add no
  // key when the row has no value, so an absent setting stays absent instead of becoming an
  // undefined property.
  return {
    id,
    destination: { kind: 'process', process_id: id },
    current_version: row.current_version ?? null,
    consumers: defaults.consumers,
    launchers: row.launchers ?? [],
    input_tables,
    module,
    kind,
    ...(record_execution && { record_execution }),
    parent: row.parent ?? null,
    requirement: row.requirement ?? null,
    libelle: kind === 'orchestrateur' ? labels.fr : `${labels.fr} (${id})`,
    libelle_court: short_labels.fr,
    label_key: `${module}.process.${id}.label`,
    short_label_key: `${module}.process.${id}.short_label`,
    labels,
    short_labels,
    texts,
    description_courte,
    description_courte_en,
    description_longue,
    description_llm: texts[row.agent_language ?? 'fr'].description,
    entree: { natures: input_tables.length > 0 ? ['document'] : [], hors_entite: row.hors_entite ?? null },
    entrees: texts.fr.inputs,
    sorties: texts.fr.outputs,
    depends_on: row.depends_on ?? [],
    enfants: row.enfants ?? [],
    capacites,
    modules,
    modeles_requis: row.modeles_requis ?? [],
    modeles_par_defaut: row.modeles_par_defaut ?? [],
    bornes: row.bornes ?? [],
    ...(source_routes && { source_routes }),
  };
}

/** Replays the chain from a step, the step included. */
function rerun_from(from_stage: PipelineStage): RecordExecution {
  // For 'chunking', the launch sends the id of the row as document_id, 'chunking' as from_stage
  // and true as reprocess. The orchestrator and hash both start from 'hash', so they share the
  // same launch settings.
  return run_on_document('reprocess_document_from_stage', {
    from_stage: { value: from_stage },
    reprocess: { value: true },
  });
}

/**
 * Describes a launch on one row of the documents table. An input is either read from the row, with
 * a source, or fixed in advance, with a value. The constants are spread after document_id, so one
 * with that name would replace the row id. The capability must belong to a verb that declares the
 * same table, row argument and confirmation; the types accept any string, and the tests check the
 * match.
 */
function run_on_document(capability: string, constants: Record<string, { value: string | boolean }>): RecordExecution {
  return {
    triggerable: true,
    capability,
    applicability: { table: 'documents' },
    input: { document_id: { source: 'row_id' }, ...constants },
    confirmation: 'cost',
  };
}

/**
 * The number comes before the unit in the arguments: bound('plan', 5000, 'caracteres') gives a
 * limit of 5000 characters. The status is the same for each limit, as none is recorded as
 * measured.
 */
function bound(code: ProcessBound['code'], valeur: number, unite: ProcessBound['unite']): ProcessBound {
  return { code, unite, valeur, statut: 'hypothese' };
}
