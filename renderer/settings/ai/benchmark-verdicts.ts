/*
 * Turns raw benchmark records into the rows, scores and summaries that the AI settings display.
 * Records first go through latest_runs, which normalises them and keeps one run per key;
 * benchmark_rows then joins those runs with the firm's cost and adds a row for each stage without
 * a run. From the same runs, scores_by_scope builds a lookup of scores by process or stage. The
 * remaining exported functions work on finished rows, to filter them for one process or to find
 * the newest and oldest verdict. Nothing here keeps state between calls.
 */
import {
  BENCHMARK_METRICS,
  BENCHMARK_STAGES,
  type BenchmarkMetrics,
  type BenchmarkStage,
} from '#contract/ai/benchmarks-and-costs.ts';
import { round_eur } from '#renderer/app/clients/euro-amounts.ts';
import { process_label } from '#renderer/core/processes/process-labels.ts';
import type { Row } from '#renderer/core/views/model/types.ts';
import { is_finite_number, is_record, own_entry, value_text } from '#renderer/core/views/model/unknown-values.ts';
import { translate } from '#renderer/i18n/translate.ts';
import { model_publisher_country } from '#renderer/manifest/registries/ai-models.ts';
import { find_provider } from '#renderer/manifest/registries/ai-providers.ts';
import type { FirmAiCost } from './firm-ai-cost.ts';

/** The stage whose verdicts stand for a process. Other processes have none. */
export const PROCESS_BENCHMARK_STAGE: Readonly<Record<string, BenchmarkStage>> = {
  structure: 'structure',
  semantic: 'semantic',
  themes_resume: 'semantic',
  date_par_modele: 'semantic',
  classement_categories_etiquettes: 'semantic',
  embeddings: 'retrieval',
  recherche: 'retrieval',
  seo_gate: 'retrieval',
};

const COMMIT_LENGTH = 8;

/** A published run. A text that it lacks is empty. */
export type BenchmarkRun = ReturnType<typeof read_run>;

/** Scores by `model_key`, for each scope: "p:" and a process id, or "s:" and a stage. */
export type ScoresByScope = ReadonlyMap<string, Readonly<Record<string, number>>>;

/** The latest verdict on one model, or a stage without any. */
export type BenchmarkResultRow = {
  /**
   * The run's key, or "sans-verdict|" and the stage. It is unique as long as the runs come from
   * latest_runs.
   */
  id: string;
  stage: string;
  /**
   * Null when the verdict covers a whole stage.
   */
  process_id: string | null;
  stage_label: string;
  version_evaluee: string | null;
  verdict: 'mesure' | 'aucun';
  provider: string | null;
  provider_pays: string | null;
  model: string | null;
  model_pays: string | null;
  score: number | null;
  score_label: string;
  secondaires: string | null;
  eur_run: number | null;
  tokens_run: number | null;
  /**
   * Score per euro, null without a score or with a cost that is missing or not above zero.
   */
  ratio: number | null;
  /**
   * The firm's cost for the whole stage. It is repeated on every row of that stage, so adding up
   * the column would count it several times.
   */
  eur_cabinet: number | null;
  run_at: string | null;
  dataset_version: string | null;
  git_commit: string | null;
};

export const model_key = (provider: string, model: string) => `${provider}|${model}`;

/**
 * Zero stays a value; only what is not a finite number becomes null.
 */
const number_or_null = (value: unknown) => (is_finite_number(value) ? value : null);
const stage_metrics = (stage: string) => own_entry<BenchmarkMetrics>(BENCHMARK_METRICS, stage);
/**
 * `parts` is the number of steps in one unit: with 1000, 0.87654 becomes 877 / 1000 = 0.877.
 */
const rounded = (value: number, parts: number) => Math.round(value * parts) / parts;

/**
 * Removes the stage code when the label repeats it at the end: for `retrieval`, "Search
 * (retrieval)" becomes "Search". An undeclared stage shows its own code.
 */
export function benchmark_stage_label(stage: string): string {
  const label = stage_metrics(stage)?.libelle ?? stage;
  const suffix = ` (${stage})`;
  return label.endsWith(suffix) ? label.slice(0, -suffix.length) : label;
}

function read_run(record: Row) {
  const stage = value_text(record.stage);
  const process_id = value_text(record.process_id) || null;
  const provider = value_text(record.provider);
  const model = value_text(record.model);
  const metrics: Row = is_record(record.metrics) ? record.metrics : {};
  const cost: Row = is_record(record.cost) ? record.cost : {};
  // A process run is scored by its `score` metric, a stage run by the main metric declared for the
  // stage. A stage without a declaration has no score, whatever its metrics contain.
  const primary = process_id ? 'score' : stage_metrics(stage)?.principale;
  const version = value_text(record.process_version ?? record.stage_version);
  return {
    key: [stage, process_id ?? '', version, provider, model].join('|'),
    stage,
    process_id,
    provider,
    model,
    metrics,
    cost,
    version: value_text(process_id ? record.process_version : record.stage_version),
    score: primary ? number_or_null(metrics[primary]) : null,
    run_at: value_text(record.run_at),
    dataset_version: value_text(record.dataset_version),
    git_commit: value_text(record.git_commit),
  };
}

/** Keeps the most recent run of each key, in the order in which the keys first appear. On a tie the first run stays. */
function most_recent(runs: readonly BenchmarkRun[], key_of: (run: BenchmarkRun) => string): BenchmarkRun[] {
  const latest = new Map<string, BenchmarkRun>();
  for (const run of runs) {
    // Dates are compared as text, which is chronological only while they share one ISO format. A
    // run without a date has an empty text and loses to any dated run. Replacing an entry of a Map
    // keeps its place, hence the stable order.
    const kept = latest.get(key_of(run));
    if (!kept || run.run_at > kept.run_at) latest.set(key_of(run), run);
  }
  return [...latest.values()];
}

/** One run for each stage, process, evaluated version, provider and model. */
export const latest_runs = (records: readonly Row[]) => most_recent(records.map(read_run), ({ key }) => key);

/** The score of each model's most recent run, whichever version it evaluated. */
export function scores_by_scope(runs: readonly BenchmarkRun[]): ScoresByScope {
  // The prefix keeps apart a process and a stage of the same name, such as `semantic`, which is
  // both.
  const scope_of = ({ process_id, stage }: BenchmarkRun) => (process_id ? `p:${process_id}` : `s:${stage}`);
  // Unscored runs are dropped before the newest is chosen; otherwise a recent run without a score
  // would hide an older one that has one.
  const scored = runs.filter(({ score }) => score !== null);
  const scopes = new Map<string, Record<string, number>>();
  for (const run of most_recent(scored, (run) => `${scope_of(run)}|${model_key(run.provider, run.model)}`)) {
    if (run.score === null) continue;
    // Adds the model to the scores already gathered for the scope. Two models scored on the
    // process `semantic` end up as two entries under "p:semantic".
    scopes.set(scope_of(run), { ...scopes.get(scope_of(run)), [model_key(run.provider, run.model)]: run.score });
  }
  return scopes;
}

/** A row for each run, then one for each stage without a run. */
export function benchmark_rows(runs: readonly BenchmarkRun[], cost: FirmAiCost | null): BenchmarkResultRow[] {
  // A run on a process also counts for its stage, so a stage with process runs alone gets no empty
  // row.
  const unmeasured = BENCHMARK_STAGES.filter((stage) => !runs.some((run) => run.stage === stage));
  return [...runs.map((run) => result_row(run, cost)), ...unmeasured.map((stage) => no_verdict_row(stage, cost))];
}

function no_verdict_row(stage: string, cost: FirmAiCost | null): BenchmarkResultRow {
  return {
    id: `sans-verdict|${stage}`,
    stage,
    process_id: null,
    stage_label: benchmark_stage_label(stage),
    version_evaluee: null,
    verdict: 'aucun',
    provider: null,
    provider_pays: null,
    model: null,
    model_pays: null,
    score: null,
    score_label: stage_metrics(stage)?.libelle_score ?? '',
    secondaires: null,
    eur_run: null,
    tokens_run: null,
    ratio: null,
    eur_cabinet: round_eur(cost?.by_stage.get(stage) ?? null),
    run_at: null,
    dataset_version: null,
    git_commit: null,
  };
}

/**
 * Starts from the empty row of the stage, then overrides it. The order of the spreads matters: the
 * stage label, score label and firm cost come from that base, a process run replaces the two
 * labels, and the measured values come last. Empty texts become null again here.
 */
function result_row(run: BenchmarkRun, cost: FirmAiCost | null): BenchmarkResultRow {
  const { process_id, provider, model, score } = run;
  const euros = number_or_null(run.cost.eur_estimate);
  // Sums whichever counts are present: 1200 and 300 give 1500, and 1200 alone gives 1200. With
  // neither, the result is null, and the length test also protects the reduce, which throws on an
  // empty list without an initial value.
  const tokens = [run.cost.prompt_tokens, run.cost.completion_tokens].filter(is_finite_number);
  return {
    ...no_verdict_row(run.stage, cost),
    ...(process_id && {
      process_id,
      stage_label: process_label(process_id),
      score_label: translate('settings.benchmarks_settings.average_score_attempted'),
    }),
    id: run.key,
    version_evaluee: run.version || null,
    verdict: 'mesure',
    provider,
    provider_pays: find_provider(provider)?.siege ?? null,
    model,
    model_pays: model_publisher_country(model, null)?.code ?? null,
    score: score === null ? null : rounded(score, 1000),
    secondaires: tracked_measures(run),
    eur_run: round_eur(euros),
    tokens_run: tokens.length === 0 ? null : tokens.reduce((sum, count) => sum + count),
    ratio: score !== null && euros !== null && euros > 0 ? rounded(score / euros, 10) : null,
    run_at: run.run_at || null,
    dataset_version: run.dataset_version || null,
    git_commit: run.git_commit.slice(0, COMMIT_LENGTH) || null,
  };
}

/**
 * Process runs give a sentence of outcome counts, stage runs a list such as "a = 0.8 · b = —". A
 * missing measure shows a dash, while a measured 0 shows 0.
 */
function tracked_measures({ process_id, stage, metrics }: BenchmarkRun): string | null {
  const measure = (name: string) => String(number_or_null(metrics[name]) ?? '—');
  if (process_id) {
    return translate('settings.benchmarks_settings.benchmark_outcomes', {
      successes: measure('reussis'),
      attempts: measure('tentes'),
      abstentions: measure('abstentions'),
      failures: measure('echecs_modele'),
    });
  }
  const declared = stage_metrics(stage);
  // The main metric is left out because it already fills the score column. If no other metric is
  // declared, the joined text is empty and the result is null.
  const names = declared?.suivies.filter((name) => name !== declared.principale) ?? [];
  return names.map((name) => `${name} = ${measure(name)}`).join(' · ') || null;
}

/** The verdicts on a process itself, and those on its whole stage. */
export function process_verdicts(rows: readonly BenchmarkResultRow[], process_id: string): BenchmarkResultRow[] {
  // A process without a stage gives undefined, which matches no row, so the list is empty. For
  // `themes_resume`, the rows kept are those of stage `semantic` whose process_id is null or
  // `themes_resume`; those of its sibling processes are dropped.
  const stage = own_entry(PROCESS_BENCHMARK_STAGE, process_id);
  return rows.filter(
    (row) => row.stage === stage && row.verdict === 'mesure' && (row.process_id ?? process_id) === process_id,
  );
}

/** `read_time` is when the runs were read, in milliseconds; 0 when they never were. */
export function verdict_summary(rows: readonly BenchmarkResultRow[], read_time: number) {
  let last: BenchmarkResultRow | undefined;
  let oldest: BenchmarkResultRow | undefined;
  for (const row of rows) {
    // Rows without a run have no date and take no part in either search. On equal dates the
    // earlier row in the list is kept.
    if (!row.run_at) continue;
    if (!last?.run_at || row.run_at > last.run_at) last = row;
    if (!oldest?.run_at || row.run_at < oldest.run_at) oldest = row;
  }
  // Without a dated row the parse gives NaN, which the finite test below turns into a null age. A
  // run dated after the read, as when clocks differ, gives an age of 0 and not a negative one.
  const age = read_time - Date.parse(oldest?.run_at ?? '');
  return {
    last,
    oldest,
    oldest_age: read_time > 0 && Number.isFinite(age) ? Math.max(0, age) : null,
    without_verdict: rows.filter(({ verdict }) => verdict === 'aucun').length,
  };
}
