import { country_name_fr } from '#contract/ai/data-residency.ts';
import { format_unit_price } from '#renderer/app/clients/euro-amounts.ts';
import { current_price_list, model_price } from '#renderer/app/clients/model-prices.ts';
import { DEFAULT_DATE_PATTERN, format_display_date } from '#renderer/core/views/model/date-patterns.ts';
import type { EnumOption } from '#renderer/core/views/model/types.ts';
import { own_entry } from '#renderer/core/views/model/unknown-values.ts';
import { get_locale, normalise_locale } from '#renderer/i18n/locale.ts';
import { type TextKey, translate } from '#renderer/i18n/translate.ts';
import { type AiModelEntry, provider_models } from '#renderer/manifest/registries/ai-models.ts';
import { find_provider } from '#renderer/manifest/registries/ai-providers.ts';
import { Icon } from '#renderer/ui/icons/icon.tsx';
import type { SelectColumnCell, SelectColumns } from '#renderer/ui/select-columns.tsx';
import { model_key } from './benchmark-verdicts.ts';
import { row_provider, type UsedModelRow } from './used-model-rows.ts';

const MISSING = '—';
const QUOTED_MISSING = `«\u00a0${MISSING}\u00a0»`;
const SCORE_DECIMALS = { least: 3, most: 8 };

const COLUMNS = ['input', 'output', 'score'] as const;
type Column = (typeof COLUMNS)[number];

const HEADERS: Record<Column, { label: TextKey; title: TextKey }> = {
  input: { label: 'settings.used_models_fields.input', title: 'settings.used_models_fields.input_help' },
  output: { label: 'settings.used_models_fields.output', title: 'settings.used_models_fields.output_help' },
  score: { label: 'settings.used_models_fields.score', title: 'settings.used_models_fields.score_help' },
};

/** A model with its prices per million tokens and its score. */
type Candidate = Record<Column, number | null> & { model: AiModelEntry; verified_on: string | undefined };

export type ModelMenu = { options: readonly EnumOption[]; columns: SelectColumns | null };

export function provider_options_for_row(row: UsedModelRow): EnumOption[] {
  return row.fournisseurs_disponibles.map(({ id, cle }) => {
    const entry = find_provider(id);
    const origin = cle === 'propre' ? 'settings.used_models_fields.your_key' : 'settings.used_models_fields.zelu_key';
    return {
      value: id,
      label: translate('settings.used_models_fields.provider_option', {
        provider: entry?.label ?? id,
        country: entry ? ` (${entry.siege})` : '',
        origin: translate(origin),
      }),
      icon: Icon.Flag,
      ...(entry && {
        title: translate('settings.used_models_fields.headquarters_named', { country: country_name_fr(entry.siege) }),
      }),
    };
  });
}

export function provider_lock_reason({ verrou, fournisseurs_disponibles }: UsedModelRow): string | null {
  if (verrou) return verrou;
  return fournisseurs_disponibles.length === 0 ? translate('settings.used_models_fields.no_usable_provider') : null;
}

export function model_lock_reason(row: UsedModelRow): string | null {
  const lock = provider_lock_reason(row);
  return lock ?? (row_provider(row) ? null : translate('settings.used_models_fields.choose_provider'));
}

/** Every render of the table asks each row for its menu. */
const MENUS = new WeakMap<UsedModelRow, { locale: string; prices: unknown; menu: ModelMenu }>();

export function model_menu_for_row(row: UsedModelRow): ModelMenu {
  const [locale, prices] = [get_locale(), current_price_list()];
  const kept = MENUS.get(row);
  if (kept?.locale === locale && kept.prices === prices) return kept.menu;
  const menu = build_model_menu(row);
  MENUS.set(row, { locale, prices, menu });
  return menu;
}

function build_model_menu(row: UsedModelRow): ModelMenu {
  const models = provider_models(row_provider(row) ?? '', row.usage);
  const candidates = sort_model_options(models.map((model) => candidate_of(model, row)));
  const shown = COLUMNS.filter((column) => candidates.some((candidate) => candidate[column] !== null));
  if (shown.length === 0) return { options: candidates.map(model_option), columns: null };
  return {
    options: candidates.map((candidate) => {
      const cells = model_option_cells(candidate, row);
      return { ...model_option(candidate), columns: shown.map((column) => cells[column]) };
    }),
    columns: {
      label: translate('settings.used_models_fields.model'),
      headers: shown.map((column) => ({
        label: translate(HEADERS[column].label),
        title: translate(HEADERS[column].title),
      })),
      caption: model_menu_caption(row, candidates, shown),
    },
  };
}

function candidate_of(model: AiModelEntry, row: UsedModelRow): Candidate {
  const price = model_price(model.fournisseur, model.id);
  return {
    model,
    input: price?.prompt_per_1m ?? null,
    output: price?.completion_per_1m ?? null,
    score: own_entry(row.benchmarks_scores, model_key(model.fournisseur, model.id)) ?? null,
    verified_on: price?.verifie_le,
  };
}

/** The best score first, then the lowest input price; what is unknown comes last. */
function sort_model_options(candidates: Candidate[]): Candidate[] {
  const compare = (a: number, b: number) => Number(a > b) - Number(a < b);
  return candidates.sort(
    (a, b) =>
      compare(b.score ?? -Infinity, a.score ?? -Infinity) ||
      compare(a.input ?? Infinity, b.input ?? Infinity) ||
      a.model.id.localeCompare(b.model.id, normalise_locale(get_locale())),
  );
}

const model_option = ({ model: { id, editeur } }: Candidate): EnumOption => ({
  value: id,
  label: `${id} (${editeur})`,
  icon: Icon.Flag,
  title: translate('settings.used_models_fields.publisher_named', { country: country_name_fr(editeur) }),
  textValue: id,
});

function model_option_cells(candidate: Candidate, row: UsedModelRow): Record<Column, SelectColumnCell> {
  return {
    input: price_cell(candidate, candidate.input, 'settings.used_models_fields.price_title_input'),
    output: price_cell(candidate, candidate.output, 'settings.used_models_fields.price_title_output'),
    score: score_cell(candidate.score, row),
  };
}

const is_self_hosted_provider = (id: string) => find_provider(id)?.hebergement === null;

const missing_cell = (title: string, spoken: TextKey) => ({ text: MISSING, title, spoken: translate(spoken) });

function price_cell({ model, verified_on }: Candidate, price: number | null, title: TextKey): SelectColumnCell {
  if (price !== null) {
    const amount = format_unit_price(price);
    const day = verified_on && format_display_date(verified_on, DEFAULT_DATE_PATTERN);
    const date = day ? translate('settings.used_models_fields.price_date_suffix', { date: day }) : '';
    return { text: amount, title: translate(title, { amount, date }) };
  }
  if (is_self_hosted_provider(model.fournisseur)) {
    const not_billed = translate('settings.used_models_fields.not_billed');
    return missing_cell(not_billed, 'settings.used_models_fields.not_billed_short');
  }
  const unknown = translate('settings.used_models_fields.unknown_price');
  return missing_cell(unknown, 'settings.used_models_fields.unknown_price_short');
}

function score_cell(score: number | null, row: UsedModelRow): SelectColumnCell {
  const step = row.benchmarks_etape;
  if (score === null) {
    const title = step
      ? translate('settings.used_models_fields.not_measured_step', { step })
      : translate('settings.used_models_fields.not_measured_process');
    return missing_cell(title, 'settings.used_models_fields.not_measured_short');
  }
  const text = format_score(score);
  const title = translate('settings.used_models_fields.score_title', {
    metric: row.benchmarks_metrique || translate('settings.used_models_fields.score'),
    score: text,
    step: step ? translate('settings.used_models_fields.score_step_suffix', { step }) : '',
  });
  return { text, title };
}

/** Three decimals, or as many more as it takes for a score not to read 0. */
export function format_score(score: number): string {
  for (let decimals = SCORE_DECIMALS.least; decimals <= SCORE_DECIMALS.most; decimals += 1) {
    const text = score.toFixed(decimals);
    // bounded: the digits of a score
    if (Number(text) !== 0) return text.replace(/\.?0+$/, '');
  }
  return String(score);
}

function model_menu_caption(row: UsedModelRow, candidates: Candidate[], shown: Column[]): string {
  const has_gap = (column: Column) => shown.includes(column) && candidates.some((entry) => entry[column] === null);
  const gaps = gaps_key(has_gap('input') || has_gap('output'), has_gap('score'));
  const parts = [
    shown.some((column) => column !== 'score') && translate('settings.used_models_fields.price_caption'),
    shown.includes('score') && score_caption(row),
    gaps && translate(gaps, { dash: QUOTED_MISSING }),
  ];
  return `${parts.filter(Boolean).join(' · ')}.`;
}

function score_caption({ benchmarks_metrique: metric, benchmarks_etape: step }: UsedModelRow): string {
  if (metric && step) return translate('settings.used_models_fields.score_caption_metric', { metric, step });
  if (metric) return translate('settings.used_models_fields.score_caption_metric_only', { metric });
  if (step) return translate('settings.used_models_fields.score_caption_step', { step });
  return translate('settings.used_models_fields.score');
}

function gaps_key(lacks_price: boolean, lacks_score: boolean): TextKey | null {
  if (lacks_price && lacks_score) return 'settings.used_models_fields.not_priced_or_measured';
  if (lacks_price) return 'settings.used_models_fields.not_priced';
  return lacks_score ? 'settings.used_models_fields.not_measured' : null;
}
