/*
 * Declares which columns the lists about processes show and where their rows come from. The
 * registry of processes reads an aggregate, while the run lists, the written cells and the page of
 * one process share a single capacity as their source. Two private arrays hold these groups and
 * are spread after the registry entry into the exported array, so a declaration added to either
 * one is exported with no further step. Everything here is plain data built once when the module
 * loads; the column helpers turn each short row into column declarations.
 */
import type { ProjectionDeclaration, ProjectionSource } from '../../../types/projection.ts';
import { ALWAYS_SHOWN, columns, compact_columns, FILL, READ_ONLY } from '../../declare-columns.ts';

/**
 * One object shared by the nine projections of the two private arrays, so changing the name
 * redirects them all at once. Since their source is identical, a projection's id and its columns
 * are what set it apart from its neighbours; two entries must not end up with the same id.
 */
const PROVENANCE: ProjectionSource = { kind: 'capacity', name: 'provenance.cell.read' };

/**
 * The three lists name the same ideas differently, so their keys can't be copied from one to
 * another. A process is `process_code` in the runs but `process_id` in the legacy logs, under the
 * same label. Models are a `text_array` named `models` in the runs and one `text` named `model` in
 * the legacy logs. An actor is plain text for a run, yet `jsonb` for a cell, as are the target and
 * the approval. The type in each row has to follow the shape of the value, not the label.
 */
const RUN_PROJECTIONS: ProjectionDeclaration[] = [
  {
    id: 'cell_provenance_runs',
    source: PROVENANCE,
    // Every timestamp of this list shows when the run was created: `created_at` stays the only one.
    columns: compact_columns(
      'settings.provenance',
      [
        ['record', 'record_ref', 'record', FILL],
        ['actor', 'text', 'run_actor'],
        ['process_code', 'text', 'process_code'],
        ['created_at', 'timestamp', 'created_at'],
        ['status', 'text', 'status'],
        ['models', 'text_array', 'models'],
        ['process_version', 'text', 'process_version'],
        ['costs', 'text', 'costs'],
        ['channel', 'text', 'channel'],
      ],
      READ_ONLY,
    ),
  },
  {
    id: 'cell_provenance_cells',
    source: PROVENANCE,
    columns: columns(
      'settings.provenance',
      [
        ['target', 'jsonb', 'target', ALWAYS_SHOWN],
        ['version', 'text', 'version'],
        ['provenance_state', 'text', 'provenance_state'],
        ['written_at', 'timestamp', 'written_at'],
        ['actor', 'jsonb', 'actor'],
        ['channel', 'text', 'channel'],
        ['approval', 'jsonb', 'approval'],
      ],
      READ_ONLY,
    ),
  },
  {
    id: 'cell_provenance_legacy_logs',
    source: PROVENANCE,
    columns: columns(
      'settings.provenance',
      [
        ['process_id', 'text', 'process_code'],
        ['created_at', 'timestamp', 'created_at'],
        ['status', 'text', 'status'],
        ['model', 'text', 'models'],
        ['run_id', 'text', 'latest_run_id'],
      ],
      READ_ONLY,
    ),
  },
];

/** The page of one process offers the list of countries for every "enum": states and verdicts are texts here. */
const PROCESS_PAGE_PROJECTIONS: ProjectionDeclaration[] = [
  {
    id: 'process_page',
    source: PROVENANCE,
    columns: columns(
      'settings.process_page_fields',
      [
        ['libelle', 'text', 'name'],
        ['id', 'text', 'code'],
        ['description_llm', 'text_multiline', 'description'],
        ['owner', 'text_array', 'owner'],
        ['consumers', 'text_array', 'consumption'],
        ['launchers', 'text_array', 'launch'],
        ['input', 'text_array', 'input'],
        ['entrees', 'text_array', 'reads'],
        ['sorties', 'text_array', 'outputs'],
        ['current_version', 'text', 'version'],
      ],
      READ_ONLY,
    ),
  },
  {
    id: 'process_page_models',
    source: PROVENANCE,
    columns: columns(
      'settings.process_page',
      [
        ['usage', 'text', 'usage', ALWAYS_SHOWN],
        ['choice_provider', 'text', 'choice_provider'],
        ['choice_model', 'text', 'choice_model'],
        ['provider', 'text', 'provider'],
        ['model', 'text', 'model'],
        ['origin', 'text', 'origin'],
        ['verdict', 'text', 'verdict'],
        ['locked', 'boolean', 'locked'],
        ['lock_reason', 'text', 'lock_reason'],
        ['reason', 'text', 'reason'],
        ['provider_country', 'enum', 'provider_country'],
        ['inference_country', 'enum', 'inference_country'],
        ['model_country', 'enum', 'model_country'],
      ],
      READ_ONLY,
    ),
  },
  {
    id: 'process_page_summary',
    source: PROVENANCE,
    columns: columns(
      'settings.process_page',
      [
        ['retained_count', 'number', 'visible_count'],
        ['running_count', 'number', 'running_count'],
        ['excluded_cost_count', 'number', 'excluded_cost_count'],
        ['latest_at', 'timestamp', 'latest_at'],
        ['latest_status', 'text', 'latest_status'],
        ['freshness', 'text', 'freshness'],
        ['read_at', 'timestamp', 'read_at'],
        ['current_version', 'text', 'current_version'],
        ['tariff_version', 'text', 'price_version'],
      ],
      READ_ONLY,
    ),
  },
  {
    id: 'process_page_costs',
    source: PROVENANCE,
    columns: columns(
      'settings.process_page',
      [
        ['currency', 'text', 'cost_code'],
        ['numerator', 'text', 'total_cost'],
        ['denominator', 'number', 'cost_count'],
        ['amount', 'text', 'amount'],
      ],
      READ_ONLY,
    ),
  },
  {
    id: 'process_page_runs',
    source: PROVENANCE,
    columns: columns(
      'settings.process_page',
      [
        ['created_at', 'timestamp', 'created_at', ALWAYS_SHOWN],
        ['status', 'text', 'status'],
        ['process_version', 'text', 'process_version'],
        ['freshness', 'text', 'freshness'],
        ['models_text', 'text_array', 'models_text'],
        ['costs_text', 'text_array', 'costs_text'],
        ['cost_status', 'text', 'cost_status'],
        ['credential', 'text', 'credential'],
      ],
      READ_ONLY,
    ),
  },
  {
    id: 'process_page_run_models',
    source: PROVENANCE,
    columns: columns(
      'settings.process_page',
      [
        ['provider', 'text', 'provider'],
        ['model', 'text', 'model'],
        ['provider_country', 'enum', 'provider_country'],
        ['inference_country', 'enum', 'inference_country'],
        ['model_country', 'enum', 'model_country'],
        ['prompt_tokens', 'number', 'settings.ai_usage_fields.input_tokens'],
        ['completion_tokens', 'number', 'settings.ai_usage_fields.output_tokens'],
      ],
      READ_ONLY,
    ),
  },
];

/**
 * The registry comes first, followed by the two groups in their own order. It is the one
 * declaration here that passes no READ_ONLY, and its `nature` is an enum, whereas the enums of the
 * process page are its country columns. Most labels are short names under
 * `settings.process_fields`; `declarant` and `consommateurs` give a whole key instead, because
 * their texts belong to the group used by `process_page`. Renaming `owner` or `consumption` in
 * that group therefore affects this list as well.
 */
export const PROCESS_PROJECTIONS: readonly ProjectionDeclaration[] = [
  {
    id: 'processes',
    source: { kind: 'aggregate', name: 'process_registry', selector: 'processes' },
    columns: compact_columns('settings.process_fields', [
      ['libelle', 'text', 'process'],
      ['nature', 'enum', 'nature'],
      ['id', 'text', 'technical_id'],
      ['role', 'text', 'role', FILL],
      ['description', 'text_multiline', 'description'],
      ['entrees', 'text_multiline', 'inputs'],
      ['sorties', 'text_multiline', 'outputs'],
      ['modele_requis', 'text_array', 'required_model'],
      ['dependances', 'text_array', 'dependencies'],
      ['modules', 'text_array', 'modules'],
      ['declarant', 'text_array', 'settings.process_page_fields.owner'],
      ['consommateurs', 'text_array', 'settings.process_page_fields.consumption'],
      ['capacites', 'text_array', 'supporting_capabilities'],
      ['source_routes', 'text_array', 'source_routes'],
    ]),
  },
  ...RUN_PROJECTIONS,
  ...PROCESS_PAGE_PROJECTIONS,
];
