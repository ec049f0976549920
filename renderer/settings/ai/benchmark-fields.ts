/*
 * Describes how the benchmark columns, the country columns and the plan verdict badges are
 * presented in the AI settings tables. The benchmark descriptors start from the declared
 * projection, and a presentation per column is merged over them to set groups, default visibility,
 * options and titles. Labels that depend on the language are written as getters, so they are
 * worked out when read and not when the module loads.
 */
import { COUNTRY_NAMES_FR } from '#contract/ai/data-residency.ts';
import { projection_column_descriptors } from '#renderer/core/processes/projection-columns.ts';
import type { EnumOption, FieldDescriptor } from '#renderer/core/views/model/types.ts';
import { translate } from '#renderer/i18n/translate.ts';
import { merge_column_presentations } from '#renderer/manifest/runtime/declared-projections.ts';
import { country_options } from '#renderer/ui/country-options.ts';
import { badge_option } from './column-texts.ts';

/** The firm's actual AI cost is summed over this many days. */
export const FIRM_COST_WINDOW_DAYS = 30;

export const COUNTRY_CODES = Object.keys(COUNTRY_NAMES_FR);
export const COUNTRY_OPTIONS: readonly EnumOption[] = country_options(COUNTRY_CODES);

/**
 * The first argument is the code carried by the data and must match it exactly; the second is a
 * translation key and the third the badge tone.
 */
export const PLAN_VERDICT_OPTIONS: readonly EnumOption[] = [
  badge_option('admis', 'settings.benchmark_fields.override_accepted', 'success'),
  badge_option('defaut', 'settings.benchmark_fields.platform_default', 'neutral'),
  badge_option('refuse', 'settings.benchmark_fields.override_rejected', 'error'),
  badge_option('sans_effet', 'settings.benchmark_fields.no_effect', 'warning'),
  badge_option('sans_modele', 'settings.benchmark_fields.no_model', 'neutral'),
  badge_option('byok', 'settings.benchmark_fields.firm_byok', 'info'),
  badge_option('sans_cle', 'settings.benchmark_fields.no_key', 'error'),
  badge_option('choisi', 'settings.benchmark_fields.firm_choice', 'success'),
  badge_option('aucun', 'settings.benchmark_fields.no_model_available', 'neutral'),
];

/** A read-only column of country codes. Getters of `extra` stay getters. */
export function country_field(
  key: string,
  label: string | (() => string),
  extra: Partial<FieldDescriptor> = {},
): FieldDescriptor {
  const field: FieldDescriptor = {
    key,
    // Accepts fixed text or a function. The function runs again at each read of the label, so a
    // translated label follows the current language.
    get label() {
      return typeof label === 'string' ? label : label();
    },
    type: 'enum',
    editable: false,
    enumValues: COUNTRY_OPTIONS,
  };
  // Copies property descriptors because a spread would call each getter once and freeze its
  // result. Keys present in `extra` replace those set above, including `editable` and
  // `enumValues`.
  return Object.defineProperties(field, Object.getOwnPropertyDescriptors(extra));
}

/**
 * These are functions so that each column gets an object of its own, not one shared with its
 * neighbours.
 */
const quality = () => ({ group: 'quality' });
const hidden_quality = () => ({ group: 'quality', defaultHidden: true });
const price = () => ({ group: 'price' });
const audit_trail = () => ({ group: 'audit_trail' });

export const BENCHMARK_RESULT_FIELDS = merge_column_presentations<FieldDescriptor>(
  projection_column_descriptors('settings', 'benchmark_results'),
  {
    stage_label: () => ({
      group: 'quality',
      // Picks the most specific identifier: the process id for a run on a process, the stage for a
      // run on a stage, whose process_id is null.
      cellTitleFor: ({ process_id, stage }) => [process_id, stage].find((id) => typeof id === 'string'),
    }),
    version_evaluee: quality,
    // The two options cover the two values that BenchmarkResultRow allows; a new verdict value
    // needs an option here too.
    verdict: () => ({
      group: 'quality',
      enumValues: [
        badge_option('mesure', 'settings.benchmark_fields.measured', 'success'),
        badge_option('aucun', 'settings.benchmark_fields.no_verdict', 'neutral'),
      ],
    }),
    provider: quality,
    provider_pays: () => ({ group: 'quality', enumValues: COUNTRY_OPTIONS }),
    // Nothing to override: the model column keeps its declared presentation.
    model: () => ({}),
    model_pays: () => ({ enumValues: COUNTRY_OPTIONS }),
    score: quality,
    score_label: hidden_quality,
    secondaires: hidden_quality,
    eur_run: price,
    tokens_run: price,
    ratio: price,
    eur_cabinet: () => ({
      group: 'price',
      // The number of days comes from the same constant as the usage query, so the heading and the
      // summed window cannot disagree.
      get label() {
        return translate('settings.benchmark_fields.actual_firm_cost', { days: FIRM_COST_WINDOW_DAYS });
      },
    }),
    run_at: audit_trail,
    dataset_version: audit_trail,
    git_commit: audit_trail,
  },
);
