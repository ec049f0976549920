import { projection_column_descriptors } from '#renderer/core/processes/projection-columns.ts';
import type { FieldDescriptor, MetaCategory } from '#renderer/core/views/model/types.ts';
import { type TextKey, translate } from '#renderer/i18n/translate.ts';
import { AI_MODEL_REGISTRY } from '#renderer/manifest/registries/ai-models.ts';
import { AI_PROVIDER_REGISTRY } from '#renderer/manifest/registries/ai-providers.ts';
import { merge_column_presentations } from '#renderer/manifest/runtime/declared-projections.ts';
import { country_field, PLAN_VERDICT_OPTIONS } from './benchmark-fields.ts';
import { badge_option, locked_column } from './column-texts.ts';
import {
  model_lock_reason,
  model_menu_for_row,
  provider_lock_reason,
  provider_options_for_row,
} from './model-menus.ts';
import type { UsedModelRow } from './used-model-rows.ts';

export const USED_MODELS_PROJECTION = 'models_used';

const SECONDARY = { priorite_adaptative: 'secondaire' } as const;

/** A read-only column that only the Columns menu and the row panel show. */
const detail = (metaCategory: MetaCategory, group: string) => (): Partial<FieldDescriptor> => ({
  editable: false,
  defaultHidden: true,
  metaCategory,
  group,
});
const requested = detail('ia', 'resolution');
const fallback = detail('technique', 'resolution');
const observed = detail('technique', 'observed');
const collection = detail('technique', 'collection');

const PROVIDER_NAMES = AI_PROVIDER_REGISTRY.map(({ id, label }) => ({ value: id, label }));
const provider = (present: () => Partial<FieldDescriptor>) => () => ({ ...present(), enumValues: PROVIDER_NAMES });

const country = (reason: TextKey) => (column: FieldDescriptor) =>
  country_field(column.key, () => column.label, locked_column(reason, { ...SECONDARY, metaCategory: 'admin' }));

export const USED_MODEL_FIELDS = merge_column_presentations<FieldDescriptor>(
  projection_column_descriptors('settings', USED_MODELS_PROJECTION),
  {
    processus: () =>
      locked_column('settings.used_models_fields.process_reason', {
        metaCategory: 'general',
        cellTitleFor: (row: UsedModelRow) => row.process_id,
      }),
    usage: () =>
      locked_column('settings.used_models_fields.use_reason', {
        metaCategory: 'general',
        enumValues: [
          badge_option('llm', 'settings.providers_fields.usage_llm', 'neutral'),
          badge_option('embeddings', 'settings.providers_fields.usage_embeddings', 'neutral'),
          badge_option('reranker', 'settings.providers_fields.usage_reranker', 'neutral'),
        ],
      }),
    fournisseur: () => ({
      metaCategory: 'ia',
      enumValues: PROVIDER_NAMES,
      enumValuesFor: provider_options_for_row,
      lockedFor: provider_lock_reason,
    }),
    modele: () => ({
      metaCategory: 'ia',
      enumValues: AI_MODEL_REGISTRY.map(({ id }) => ({ value: id, label: id })),
      enumValuesFor: (row: UsedModelRow) => model_menu_for_row(row).options,
      enumColumnsFor: (row: UsedModelRow) => model_menu_for_row(row).columns,
      enumCustomEntry: {
        get label() {
          return translate('settings.used_models_fields.other_model');
        },
        get placeholder() {
          return translate('settings.used_models_fields.model_placeholder');
        },
      },
      lockedFor: model_lock_reason,
    }),
    cle: () =>
      locked_column('settings.used_models_fields.key_reason', {
        ...SECONDARY,
        metaCategory: 'ia',
        enumValues: [
          badge_option('propre', 'settings.used_models_fields.firm_key', 'info'),
          badge_option('plateforme', 'settings.used_models_fields.provided_by_zelu', 'neutral'),
        ],
      }),
    etat: () =>
      locked_column('settings.used_models_fields.state_reason', {
        ...SECONDARY,
        metaCategory: 'ia',
        enumValues: PLAN_VERDICT_OPTIONS,
      }),
    siege: country('settings.used_models_fields.headquarters_reason'),
    editeur: country('settings.used_models_fields.publisher_reason'),
    demande_fournisseur: provider(requested),
    demande_modele: requested,
    surcharge_fournisseur: provider(fallback),
    surcharge_modele: fallback,
    defaut_fournisseur: provider(fallback),
    defaut_modele: fallback,
    motif: requested,
    passage_fournisseur: provider(observed),
    passage_modele: observed,
    passage_date: observed,
    fonds_documents: collection,
    fonds_passages: collection,
    fonds_caracteres: collection,
    fonds_version_cible: () => locked_column('settings.used_models_fields.target_vector_space_reason', collection()),
    fonds_documents_restants: collection,
    fonds_passages_restants: collection,
    // The rows hold one sentence here, which may also be the reason why the library could not be read.
    fonds_versions: () => ({ ...collection(), type: 'text' }),
  },
);

export const CHAT_MODEL_FIELDS = ['fournisseur', 'modele', 'cle', 'etat', 'siege', 'editeur', 'motif'].map((key) => {
  const field = USED_MODEL_FIELDS.find((candidate) => candidate.key === key);
  if (field) return field;
  throw new Error(
    `modeles-utilises-fields: le champ « ${key} » attendu par le bloc du chatbot n'existe plus au registre`,
  );
});
