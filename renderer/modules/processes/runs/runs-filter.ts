/*
 * Defines the fields of the run history's filter and translates the filter tree into the few
 * parameters that the back end takes. Conditions are read one by one: processes and records are
 * collected in sets, and dates narrow a range of whole days counted from 1970. Only at the end
 * does that range become timestamps in the user's zone, so the comparisons are free of clock
 * changes. A tree that cannot be expressed gives a reason for refusal instead of a partial
 * request.
 */
import type { RunFilters } from '#renderer/app/clients/cell-provenance.ts';
import { process_label } from '#renderer/core/processes/process-labels.ts';
import { MS_PER_DAY } from '#renderer/core/views/model/calendar-days.ts';
import { current_date_context, type DateContext } from '#renderer/core/views/model/date-context.ts';
import { has_valid_condition, is_condition_valid } from '#renderer/core/views/model/filter-apply.ts';
import { is_filter_group, new_condition_id } from '#renderer/core/views/model/filter-tree.ts';
import { is_relative_date, resolve_relative_date } from '#renderer/core/views/model/relative-dates.ts';
import type { FieldDescriptor, FilterOperator, FilterTree } from '#renderer/core/views/model/types.ts';
import type { TextKey } from '#renderer/i18n/translate.ts';
import type { Translate } from '#renderer/i18n/use-translate.ts';
import { PROCESS_REGISTRY } from '#renderer/manifest/registries/processes.ts';

/** The record from which the history was opened. `table_id` is the id of its table's provenance declaration. */
export type CarriedRecord = { table_id: string; row_id: string; label?: string };
export type FilterRefusal = 'impossible' | 'invalid_date' | 'unsupported';
export type RunsFilterResult = { ok: true; filters: RunFilters } | { ok: false; reason: FilterRefusal };

/**
 * Conditions carry these keys, so the field definitions and the translation must both take them
 * from here.
 */
export const RUNS_FILTER_KEYS = { document: 'record', process: 'process_id', date: 'created_at' } as const;

export const FILTER_REFUSAL_KEYS: Record<FilterRefusal, TextKey> = {
  impossible: 'core.process_runs_history.filter_impossible',
  invalid_date: 'core.process_runs_history.filter_invalid_date',
  unsupported: 'core.process_runs_history.filter_unsupported',
};

/** The first and last day that each operator keeps, counted from the day of the condition. */
const DAY_OFFSETS = new Map<FilterOperator, { lower?: number; upper?: number }>([
  ['is', { lower: 0, upper: 0 }],
  ['before', { upper: -1 }],
  ['on_or_before', { upper: 0 }],
  ['after', { lower: 1 }],
  ['on_or_after', { lower: 0 }],
]);

/** The back end takes instants from 1970 up to this one. */
const PERIOD_END = Date.UTC(2100, 0, 1);

export function runs_filter_fields(carried: CarriedRecord | null, t: Translate): FieldDescriptor[] {
  const process: FieldDescriptor = {
    key: RUNS_FILTER_KEYS.process,
    label: t('core.process_runs_history.process'),
    type: 'enum',
    enumValues: PROCESS_REGISTRY.map(({ id }) => ({ value: id, label: process_label(id) })),
    filterOperators: ['is'],
  };
  // The operators come from the table of offsets, so each one offered here can also be translated.
  const date: FieldDescriptor = {
    key: RUNS_FILTER_KEYS.date,
    label: t('core.process_runs_history.date'),
    type: 'timestamp',
    filterOperators: [...DAY_OFFSETS.keys()],
  };
  // Without a carried record there is no document to offer, so the field is left out.
  if (!carried) return [process, date];
  const document: FieldDescriptor = {
    key: RUNS_FILTER_KEYS.document,
    label: t('core.process_runs_history.document'),
    type: 'enum',
    enumValues: [{ value: carried.row_id, label: carried.label ?? t('core.process_runs_history.this_document') }],
    filterOperators: ['is'],
  };
  return [document, process, date];
}

/**
 * Replaces the top-level conditions on the document with one for this record, placed first. Groups
 * are kept untouched, and the given tree is copied, not changed.
 */
export function with_document_condition(tree: FilterTree, { row_id }: CarriedRecord): FilterTree {
  const field = RUNS_FILTER_KEYS.document;
  const others = tree.children.filter((node) => is_filter_group(node) || node.field !== field);
  return { ...tree, children: [{ id: new_condition_id(), field, operator: 'is', value: row_id }, ...others] };
}

/** The back end filters on one document, one process and a range of dates; any other tree is refused. */
export function runs_filter_to_request(
  tree: FilterTree,
  fields: readonly FieldDescriptor[],
  context: DateContext = current_date_context(),
): RunsFilterResult {
  // Even a single valid condition under "or" is refused, while an "or" without valid conditions
  // passes as no filter.
  if (tree.conjunction !== 'and' && has_valid_condition(fields, tree)) return refuse('unsupported');

  // Sets let the same value appear twice without a conflict; a second distinct value makes the
  // request impossible.
  const processes = new Set<string>();
  const records = new Set<string>();
  let lower = Number.NEGATIVE_INFINITY;
  let upper = Number.POSITIVE_INFINITY;
  for (const node of tree.children) {
    if (is_filter_group(node)) {
      // A nested group is refused as soon as it holds a valid condition; otherwise it has no
      // effect and is skipped.
      if (has_valid_condition(fields, node)) return refuse('unsupported');
      continue;
    }
    // A condition that fails this check adds no restriction and does not refuse the whole tree.
    if (!is_condition_valid(fields, node)) continue;
    const value = is_relative_date(node.value) ? resolve_relative_date(node.value, context) : node.value;
    if (typeof value !== 'string') return refuse('unsupported');

    if (node.field === RUNS_FILTER_KEYS.process) processes.add(value);
    else if (node.field === RUNS_FILTER_KEYS.document) records.add(value);
    else if (node.field === RUNS_FILTER_KEYS.date) {
      const day = parse_filter_day(value);
      if (day === undefined) return refuse('invalid_date');
      const offsets = DAY_OFFSETS.get(node.operator);
      if (!offsets) return refuse('unsupported');
      // Bounds can only tighten. "Before 5 March" gives 4 March as the last day; adding "before 1
      // June" proposes 31 May, and the minimum keeps 4 March.
      if (offsets.lower !== undefined) lower = Math.max(lower, day + offsets.lower);
      if (offsets.upper !== undefined) upper = Math.min(upper, day + offsets.upper);
    } else return refuse('unsupported');
  }
  if (processes.size > 1 || records.size > 1 || lower > upper) return refuse('impossible');

  // Null means that there is no bound, undefined that the bound lies outside the accepted period.
  // The next test depends on this difference.
  const from = Number.isFinite(lower) ? day_bound_timestamp(lower, false, context.timeZone) : null;
  const to = Number.isFinite(upper) ? day_bound_timestamp(upper, true, context.timeZone) : null;
  if (from === undefined || to === undefined) return refuse('invalid_date');
  // At most one process is left at this point; with none, this is undefined.
  const [process_id] = processes;
  // Spreading false, null or undefined adds no key, so a tree without conditions gives an empty
  // object. The history relies on absent keys to tell whether a filter applies.
  return {
    ok: true,
    filters: {
      ...(records.size > 0 && { records: [...records] }),
      ...(process_id && { process_id }),
      ...(from && { from }),
      ...(to && { to }),
    },
  };
}

function refuse(reason: FilterRefusal): RunsFilterResult {
  return { ok: false, reason };
}

/** The number of days since 1970-01-01. Undefined unless the text is a real date from 1970 to 2099. */
export function parse_filter_day(text: string): number | undefined {
  // An impossible date such as 2024-02-30 either fails to parse or rolls over to 1 March,
  // depending on the engine. The range test rejects NaN, and must come first because toISOString
  // throws on it; comparing the text catches the rollover.
  const instant = Date.parse(`${text}T00:00:00Z`);
  return is_in_period(instant) && day_text(instant) === text ? instant / MS_PER_DAY : undefined;
}

/** The first or last instant of a local day, with its offset. Undefined outside the back end's period. */
export function day_bound_timestamp(day: number, end: boolean, zone: string): string | undefined {
  // The end is one millisecond before the next day starts, not 24 hours after this one, so days of
  // 23 or 25 hours come out right.
  const instant = end ? day_start(day + 1, zone) - 1 : day_start(day, zone);
  // Both tests count: 1 January 1970 is an accepted day, but in Paris it starts at 23:00 UTC the
  // day before and is refused.
  if (!is_in_period(day * MS_PER_DAY) || !is_in_period(instant)) return undefined;
  const offset = zone_offset(instant, zone);
  // Adding the offset makes toISOString print local time. The cut at 19 characters drops the
  // milliseconds and the Z, which the fraction and the offset then replace.
  const wall_clock = new Date(instant + offset.ms).toISOString().slice(0, 19);
  return `${wall_clock}${end ? '.999999' : ''}${offset.text}`;
}

/** Tries the offsets of the day before and of the day after, since the clocks may change around midnight. */
function day_start(day: number, zone: string): number {
  // Local midnight written as if it were UTC; subtracting an offset gives a candidate for the real
  // instant.
  const midnight = day * MS_PER_DAY;
  const candidates = [-MS_PER_DAY, MS_PER_DAY].map((shift) => midnight - zone_offset(midnight + shift, zone).ms);
  // Keeps candidates whose local time has reached midnight and takes the earliest. For 31 March
  // 2024 in Paris, +01:00 gives 23:00 UTC, which is local midnight, and +02:00 gives 22:00 UTC,
  // still 23:00 local, so it is dropped.
  return Math.min(...candidates.filter((instant) => instant + zone_offset(instant, zone).ms >= midnight));
}

function zone_offset(instant: number, timeZone: string): { text: string; ms: number } {
  const name = new Intl.DateTimeFormat('en', { timeZone, timeZoneName: 'longOffset' }).format(instant);
  // The formatted name holds text such as GMT+01:00. For a zero offset it is plain GMT, hence the
  // fallback.
  const text = /[+-]\d\d:\d\d/.exec(name)?.[0] ?? '+00:00';
  // Midnight at +01:00 is 3,600,000 ms before the epoch, so the sign is turned to make eastern
  // offsets positive.
  return { text, ms: -Date.parse(`1970-01-01T00:00:00${text}`) };
}

/**
 * The end is exclusive, and NaN fails both comparisons.
 */
const is_in_period = (instant: number) => instant >= 0 && instant < PERIOD_END;
const day_text = (instant: number) => new Date(instant).toISOString().slice(0, 10);
