/*
 * Declares the tables and forms about AI services: provider keys, the model chosen for a process,
 * benchmark results and usage. Each projection joins a source to columns, and the editable ones
 * add an administrator writer whose inputs take their value either from an edited column or from
 * the context given by the screen. An input read from a field has to repeat the key of a column,
 * because that key is the only link between the two. The usage tables and the benchmark share one
 * capacity and differ by selector. The three groups are joined at the end into the exported list.
 */
import type {
  ConfirmedProcessDeclaration,
  ProjectionDeclaration,
  ProjectionSource,
} from '../../../types/projection.ts';
import { columns, compact_columns, EDITABLE, FILL } from '../../declare-columns.ts';
import { admin_writer } from './admin-writer.ts';

/**
 * Prefix of the texts of the confirmation below: `${PROVIDERS}.disable` becomes
 * `settings.providers_settings.disable`. The column labels of the provider tables use another
 * prefix, `settings.providers_fields`.
 */
const PROVIDERS = 'settings.providers_settings';

/**
 * Shared by the list of keys and by the form that edits one of them, so both describe the same
 * rows. A change of selector here affects both.
 */
const PROVIDER_KEYS: ProjectionSource = { kind: 'aggregate', name: 'provider_credentials', selector: 'keys' };

/**
 * Builds a source on the single capacity `metrics_read`, where the selector names the part of the
 * answer to show. `metrics('users')` gives `{ kind: 'capacity', name: 'metrics_read', selector:
 * 'users' }`.
 */
const metrics = (selector: string): ProjectionSource => ({ kind: 'capacity', name: 'metrics_read', selector });

/** Without the platform's key, processes for which the firm has no key of its own stop working. */
const DISABLE_PLATFORM_KEY: ConfirmedProcessDeclaration = {
  id: 'platform_key_disable',
  surface: 'settings.providers.platform_key_disable',
  table: 'provider_credentials',
  guard: 'admin',
  mode: 'confirmation',
  title_key: `${PROVIDERS}.disable_platform_key_title`,
  description_key: `${PROVIDERS}.disable_platform_key_description`,
  confirm_label_key: `${PROVIDERS}.disable`,
  cancel_label_key: 'core.common.cancel',
  description_parts: [
    { key: `${PROVIDERS}.disable_platform_key_consequence` },
    { key: `${PROVIDERS}.choice_only_warning`, when: 'choice_usages', params: { usages: 'choice_usages' } },
  ],
  severity: 'destructive',
  fields: [],
  steps: [
    {
      source: { kind: 'capacity', name: 'set_cle_plateforme_ia' },
      inputs: [{ name: 'actif', from: 'context', key: 'actif', type: 'boolean' }],
    },
  ],
};

/**
 * The first projection shows the keys and carries the confirmation for disabling the platform's
 * key; it has no writer. That confirmation has no field to fill, and its one step takes `actif`
 * from the context, so the screen that opens it must supply the value. The second projection edits
 * one record: `modele`, `endpoint_url` and `libelle` come from the edited columns, and may be
 * null. The provider and `api_key` come from the context instead. The secret is therefore not a
 * column of the form, and a null is accepted for it when the other fields are saved.
 */
const PROVIDER_PROJECTIONS: ProjectionDeclaration[] = [
  {
    id: 'provider_keys',
    source: PROVIDER_KEYS,
    columns: columns('settings.providers_fields', [
      ['fournisseur', 'text', 'provider'],
      ['siege', 'enum', 'headquarters'],
      ['usages', 'text_array', 'usages'],
      ['libelle', 'text', 'name'],
      ['cle', 'text', 'key'],
      ['hebergement', 'enum', 'inference'],
      ['etat', 'enum', 'status'],
      ['created_at', 'timestamp', 'created'],
      ['modele', 'text', 'default_model'],
      ['endpoint_url', 'text', 'endpoint'],
      ['updated_at', 'timestamp', 'updated'],
    ]),
    confirmed_process: DISABLE_PLATFORM_KEY,
  },
  {
    id: 'provider_credential_record',
    source: PROVIDER_KEYS,
    columns: columns('settings.providers_fields', [
      ['libelle', 'text', 'name', EDITABLE],
      ['modele', 'text', 'default_model', EDITABLE],
      ['endpoint_url', 'text', 'endpoint', EDITABLE],
    ]),
    writer: admin_writer({
      operation: 'record',
      source: { kind: 'edge', name: 'configure-provider', action: 'set_tenant_provider_credential' },
      inputs: [
        { name: 'provider', type: 'string', from: 'context', key: 'provider' },
        { name: 'model', type: 'string', from: 'field', key: 'modele', nullable: true },
        { name: 'endpoint_url', type: 'string', from: 'field', key: 'endpoint_url', nullable: true },
        { name: 'libelle', type: 'string', from: 'field', key: 'libelle', nullable: true },
        { name: 'api_key', type: 'string', from: 'context', key: 'api_key', nullable: true },
      ],
    }),
  },
];

/**
 * In `models_used` only the provider and the model can be edited; `process_id` and `usage` come
 * from the context and say which process the choice applies to. The names change on the way: the
 * column `fournisseur` is sent as `provider` and `modele` as `model`. Neither input is nullable,
 * so clearing a choice does not go through this writer; a separate action, `reset_process_model`,
 * gives a process its default model back. `benchmark_results` has no writer. Its firm cost column
 * uses the fourth item of the row to add a shorter label.
 */
const MODEL_PROJECTIONS: ProjectionDeclaration[] = [
  {
    id: 'models_used',
    source: { kind: 'aggregate', name: 'process_models', selector: 'plan' },
    columns: compact_columns('settings.used_models_fields', [
      ['processus', 'text', 'process', FILL],
      ['usage', 'enum', 'use'],
      ['fournisseur', 'enum', 'provider', EDITABLE],
      ['modele', 'enum', 'model', EDITABLE],
      ['cle', 'enum', 'key'],
      ['etat', 'enum', 'state'],
      ['siege', 'enum', 'headquarters'],
      ['editeur', 'enum', 'publisher'],
      ['demande_fournisseur', 'text', 'requested_provider'],
      ['demande_modele', 'text', 'requested_model'],
      ['surcharge_fournisseur', 'text', 'platform_provider'],
      ['surcharge_modele', 'text', 'platform_model'],
      ['defaut_fournisseur', 'text', 'default_provider'],
      ['defaut_modele', 'text', 'default_model'],
      ['motif', 'text', 'reason'],
      ['passage_fournisseur', 'text', 'last_run_provider'],
      ['passage_modele', 'text', 'last_run_model'],
      ['passage_date', 'timestamp', 'last_run'],
      ['fonds_documents', 'number', 'vectorized_documents'],
      ['fonds_passages', 'number', 'vectorized_passages'],
      ['fonds_caracteres', 'number', 'vectorized_characters'],
      ['fonds_version_cible', 'text', 'target_vector_space'],
      ['fonds_documents_restants', 'number', 'documents_to_revectorize'],
      ['fonds_passages_restants', 'number', 'passages_to_revectorize'],
      ['fonds_versions', 'text_array', 'vector_spaces'],
    ]),
    writer: admin_writer({
      operation: 'process',
      source: { kind: 'edge', name: 'process-models', action: 'set_process_model' },
      inputs: [
        { name: 'process_id', type: 'string', from: 'context', key: 'process_id' },
        { name: 'usage', type: 'string', from: 'context', key: 'usage' },
        { name: 'provider', type: 'string', from: 'field', key: 'fournisseur' },
        { name: 'model', type: 'string', from: 'field', key: 'modele' },
      ],
    }),
  },
  {
    id: 'benchmark_results',
    source: metrics('benchmark_runs'),
    columns: columns('settings.benchmark_fields', [
      ['stage_label', 'text', 'process'],
      ['version_evaluee', 'text', 'evaluated_version'],
      ['verdict', 'enum', 'verdict'],
      ['provider', 'text', 'provider'],
      ['provider_pays', 'enum', 'headquarters'],
      ['model', 'text', 'model'],
      ['model_pays', 'enum', 'publisher'],
      ['score', 'number', 'primary_score'],
      ['score_label', 'text', 'metric'],
      ['secondaires', 'text', 'tracked_metrics'],
      ['eur_run', 'number', 'run_cost'],
      ['tokens_run', 'number', 'run_tokens'],
      ['ratio', 'number', 'score_per_euro'],
      [
        'eur_cabinet',
        'number',
        'actual_firm_cost',
        { short_label_key: 'settings.benchmark_fields.actual_firm_cost_short' },
      ],
      ['run_at', 'timestamp', 'run_date'],
      ['dataset_version', 'text', 'dataset_version'],
      ['git_commit', 'text', 'commit'],
    ]),
  },
];

/**
 * Three views of usage at different grains: recent records, processings and users. They take their
 * labels from the same group, so `prompt_tokens` reads the same in the three tables, and editing
 * that text changes them together. Different columns can also share a label: `created_at` in the
 * first and `demarre_le` in the second both use `date`. Each table marks one text column with
 * `FILL`, the one that names the row. None has a writer or an editable column.
 */
const USAGE_PROJECTIONS: ProjectionDeclaration[] = [
  {
    id: 'ai_usage_recent',
    source: metrics('usage'),
    columns: compact_columns('settings.ai_usage_fields', [
      ['created_at', 'timestamp', 'date'],
      ['traitement', 'text', 'processing', FILL],
      ['processus', 'text', 'process'],
      ['source_label', 'text', 'use'],
      ['model', 'text', 'model'],
      ['pays_siege', 'enum', 'headquarters'],
      ['pays_editeur', 'enum', 'publisher'],
      ['provider', 'text', 'provider'],
      ['prompt_tokens', 'number', 'input_tokens'],
      ['completion_tokens', 'number', 'output_tokens'],
      ['eur', 'number', 'estimated_cost_eur'],
    ]),
  },
  {
    id: 'ai_processing',
    source: metrics('processings'),
    columns: compact_columns('settings.ai_usage_fields', [
      ['demarre_le', 'timestamp', 'date'],
      ['document_titre', 'text', 'document', FILL],
      ['statut', 'enum', 'processing_status'],
      ['duree_s', 'number', 'duration_seconds'],
      ['processus_libelles', 'text_array', 'process'],
      ['modeles', 'text_array', 'models'],
      ['fournisseurs', 'text_array', 'providers'],
      ['prompt_tokens', 'number', 'input_tokens'],
      ['completion_tokens', 'number', 'output_tokens'],
      ['eur', 'number', 'estimated_cost_eur'],
      ['estimation', 'enum', 'estimate'],
      ['run_id', 'uuid', 'processing_id'],
    ]),
  },
  {
    id: 'ai_usage_by_user',
    source: metrics('users'),
    columns: compact_columns('settings.ai_usage_fields', [
      ['utilisateur', 'text', 'user', FILL],
      ['canal', 'enum', 'channel'],
      ['appels', 'number', 'calls'],
      ['prompt_tokens', 'number', 'input_tokens'],
      ['completion_tokens', 'number', 'output_tokens'],
      ['eur', 'number', 'estimated_cost_eur'],
    ]),
  },
];

/**
 * Joins the groups into one level, providers first, then models, then usage. Their ids end up side
 * by side, so a new projection needs an id that none of the three groups already uses.
 */
export const AI_PROJECTIONS: readonly ProjectionDeclaration[] = [
  ...PROVIDER_PROJECTIONS,
  ...MODEL_PROJECTIONS,
  ...USAGE_PROJECTIONS,
];
