/*
 * Builds the column descriptors of the AI usage tables: by use, by model, by user, recent calls
 * and processing runs. Small presentation constants are spread into one another, so a column is
 * described by naming the traits it shares, and a later spread wins over an earlier one. The
 * tables by use and by model have their columns written out here, while the other three start from
 * the columns of a declared projection and merge presentations into them. The exported lists are
 * built once, when the module loads, so the constants have to stand above them; the helper
 * functions below are hoisted.
 */
import { projection_column_descriptors } from '#renderer/core/processes/projection-columns.ts';
import type { EnumOption, FieldDescriptor } from '#renderer/core/views/model/types.ts';
import { type TextKey, translate } from '#renderer/i18n/translate.ts';
import { merge_column_presentations } from '#renderer/manifest/runtime/declared-projections.ts';
import { Icon } from '#renderer/ui/icons/icon.tsx';
import { COUNTRY_OPTIONS } from './benchmark-fields.ts';
import { badge_option, locked_column } from './column-texts.ts';

type Presentation = Partial<FieldDescriptor>;

const READ_ONLY: Presentation = { editable: false };
const HIDDEN: Presentation = { ...READ_ONLY, defaultHidden: true };
const SECONDARY: Presentation = { ...READ_ONLY, priorite_adaptative: 'secondaire' };
const VOLUME: Presentation = { ...SECONDARY, group: 'volume' };
const PRICE: Presentation = { ...SECONDARY, group: 'price' };
/**
 * Takes the read-only flag, the secondary priority and the price group from PRICE, so a change to
 * SECONDARY reaches the volume, price and cost columns alike.
 */
const COST: Presentation = { ...PRICE, numberFormat: 'currency' };
const COUNTRY: Presentation = { ...HIDDEN, group: 'countries', enumValues: COUNTRY_OPTIONS };

const GENERAL: Presentation = { metaCategory: 'general' };
/**
 * PROCESSING_MEMBER_FIELDS filters on this category. A processing column that reveals consumption
 * has to spread AI: with VOLUME or PRICE alone it would stay in the member's list.
 */
const AI: Presentation = { metaCategory: 'ia' };

export const BY_USE_FIELDS = usage_breakdown_fields('source_label', 'settings.ai_usage_fields.use');

/**
 * `priced` takes the values 'oui' and 'non' that aggregate_usage writes. As an extra field it
 * lands between the model and the token counts.
 */
export const BY_MODEL_FIELDS = usage_breakdown_fields('model', 'settings.ai_usage_fields.model', [
  field('priced', 'settings.ai_usage_fields.priced', 'enum', {
    ...PRICE,
    enumValues: [
      badge_option('oui', 'settings.ai_usage_fields.priced', 'success'),
      badge_option('non', 'settings.ai_usage_fields.unpriced', 'neutral'),
    ],
  }),
]);

export const RECENT_USAGE_FIELDS = projection_fields('ai_usage_recent', {
  created_at: READ_ONLY,
  traitement: SECONDARY,
  processus: HIDDEN,
  source_label: SECONDARY,
  model: READ_ONLY,
  pays_siege: COUNTRY,
  pays_editeur: COUNTRY,
  provider: HIDDEN,
  prompt_tokens: VOLUME,
  completion_tokens: VOLUME,
  eur: COST,
});

/**
 * aggregate_usage_by_user turns a null channel into 'non_declare', which is why that value has an
 * option of its own, with a tooltip giving the reason.
 */
export const BY_USER_FIELDS = projection_fields('ai_usage_by_user', {
  utilisateur: READ_ONLY,
  canal: {
    ...SECONDARY,
    icon: Icon.Network,
    group: 'classification',
    enumValues: [
      plain_option('app', 'settings.ai_usage_fields.application'),
      badge_option('mcp', 'settings.ai_usage_fields.assistant_mcp', 'info'),
      plain_option('api', 'settings.ai_usage_fields.api'),
      with_tooltip(
        plain_option('non_declare', 'settings.ai_usage_fields.undeclared'),
        'settings.ai_usage_fields.undeclared_reason',
      ),
    ],
  },
  appels: VOLUME,
  prompt_tokens: VOLUME,
  completion_tokens: VOLUME,
  eur: COST,
});

/** `details` presents the status, the duration and the processes, which only members see by default. */
function processing_fields(details: Presentation) {
  // The options of `estimation` are the five results of estimation() in usage-rows.ts, so a new
  // result there needs an option here.
  return projection_fields('ai_processing', {
    demarre_le: { ...READ_ONLY, ...GENERAL },
    document_titre: locked_column('settings.ai_usage_fields.document_reason', GENERAL),
    statut: {
      ...details,
      enumValues: [
        badge_option('succes', 'settings.ai_usage_fields.succeeded', 'success'),
        badge_option('degrade', 'settings.ai_usage_fields.degraded', 'warning'),
        badge_option('echec', 'settings.ai_usage_fields.failed', 'error'),
        badge_option('en_cours', 'settings.ai_usage_fields.in_progress', 'info'),
      ],
    },
    duree_s: locked_column('settings.ai_usage_fields.duration_reason', details),
    processus_libelles: locked_column('settings.ai_usage_fields.processes_reason', details),
    modeles: { ...HIDDEN, ...AI, group: 'models' },
    fournisseurs: { ...HIDDEN, ...AI, group: 'models' },
    prompt_tokens: { ...VOLUME, ...AI },
    completion_tokens: { ...VOLUME, ...AI },
    eur: { ...COST, ...AI },
    estimation: {
      ...PRICE,
      ...AI,
      enumValues: [
        badge_option('estime', 'settings.ai_usage_fields.estimated', 'success'),
        badge_option('non_estimable', 'settings.ai_usage_fields.not_estimable', 'warning'),
        with_tooltip(
          badge_option('non_rattachable', 'settings.ai_usage_fields.unattributable', 'info'),
          'settings.ai_usage_fields.unattributable_reason',
        ),
        plain_option('sans_appel', 'settings.ai_usage_fields.no_model_call'),
        badge_option('attente', 'settings.ai_usage_fields.not_measured_yet', 'info'),
      ],
    },
    run_id: locked_column('settings.ai_usage_fields.processing_id_reason', {
      ...HIDDEN,
      group: 'technical',
      metaCategory: 'technique',
    }),
  });
}

export const PROCESSING_FIELDS = processing_fields({ ...HIDDEN, ...GENERAL });

/** Without tokens, costs, models and providers. */
export const PROCESSING_MEMBER_FIELDS = processing_fields({ ...READ_ONLY, ...GENERAL }).filter(
  ({ metaCategory }) => metaCategory !== AI.metaCategory,
);

/**
 * The last three keys are those of the amounts that aggregate_usage spreads into each breakdown
 * row, so renaming one means changing both sides.
 */
function usage_breakdown_fields(key: string, label: TextKey, extra: FieldDescriptor[] = []): FieldDescriptor[] {
  return [
    field(key, label, 'text', READ_ONLY),
    ...extra,
    field('prompt_tokens', 'settings.ai_usage_fields.input_tokens', 'number', VOLUME),
    field('completion_tokens', 'settings.ai_usage_fields.output_tokens', 'number', VOLUME),
    field('eur', 'settings.ai_usage_fields.estimated_cost_eur', 'number', COST),
  ];
}

/**
 * Keys of `presentations` are column names of the projection. Each presentation is wrapped in a
 * function because the merge takes functions, and that function returns the same shared object at
 * each call.
 */
function projection_fields(projection_id: string, presentations: Record<string, Presentation>): FieldDescriptor[] {
  return merge_column_presentations(
    projection_column_descriptors('settings', projection_id),
    Object.fromEntries(Object.entries(presentations).map(([key, presentation]) => [key, () => presentation])),
  );
}

function field(key: string, label: TextKey, type: FieldDescriptor['type'], rest: Presentation): FieldDescriptor {
  // `rest` comes first so that it cannot replace the key, the type or the label.
  return {
    ...rest,
    key,
    type,
    // A getter, because the lists are built at module load: the text is translated when it is
    // read, in the language of that moment. Spreading the finished descriptor would freeze the
    // label as plain text.
    get label() {
      return translate(label);
    },
  };
}

function plain_option(value: string, label: TextKey): EnumOption {
  return {
    value,
    get label() {
      return translate(label);
    },
  };
}

/**
 * Adds the tooltip to the option it receives and returns that same object. A copy by spread would
 * read the label getter once and lose later translations.
 */
function with_tooltip(option: EnumOption, tooltip: TextKey): EnumOption {
  return Object.defineProperty(option, 'title', { get: () => translate(tooltip), enumerable: true });
}
