import { field_value } from '../model/field-descriptor.ts';
import type { DateDisplay, FieldDescriptor, Row } from '../model/types.ts';
import { value_text } from '../model/unknown-values.ts';

/** Measuring 50,000 texts would take seconds; the widest one is among those with the most characters. */
const LONGEST_KEPT = 100;

const DATE_AND_TIME = /(?:\d{4}-\d{2}-\d{2}|\d{1,2}[/.]\d{1,2}[/.]\d{4})[ ,T]+\d{1,2}:\d{2}/;

/** What the widths of a column depend on, gathered in one pass over the rows. */
export type ColumnContent = {
  /** The longest text values, longest first; the same holds for `numbers` and `items`. */
  texts: readonly string[];
  numbers: readonly number[];
  /** The texts found inside list values. */
  items: readonly string[];
  has_value: boolean;
  has_several_items: boolean;
  has_date_and_time: boolean;
};

type ColumnReader<Result> = (descriptor: FieldDescriptor, rows: readonly Row[]) => Result;

/** Reads a column once for each list of rows, so that resizing the table does not read the rows again. */
function cached<Result>(read: ColumnReader<Result>): ColumnReader<Result> {
  const results = new WeakMap<readonly Row[], WeakMap<FieldDescriptor, Result>>();
  return (descriptor, rows) => {
    const of_rows = results.get(rows) ?? new WeakMap<FieldDescriptor, Result>();
    results.set(rows, of_rows);
    const result = of_rows.get(descriptor) ?? read(descriptor, rows);
    of_rows.set(descriptor, result);
    return result;
  };
}

export const column_content = cached(read_column);

function read_column(descriptor: FieldDescriptor, rows: readonly Row[]): ColumnContent {
  const [texts, numbers, items] = [longest_texts(), longest_texts(), longest_texts()];
  let [lowest, highest] = [Number.POSITIVE_INFINITY, Number.NEGATIVE_INFINITY];
  let [has_value, has_several_items, has_date_and_time] = [false, false, false];
  for (const row of rows) {
    const value = field_value(descriptor, row);
    has_value ||= value !== null && value !== undefined;
    if (typeof value === 'string') {
      texts.add(value);
      has_date_and_time ||= descriptor.type === 'text' && value.includes(':') && DATE_AND_TIME.test(value);
    } else if (typeof value === 'number' && Number.isFinite(value)) {
      numbers.add(String(value));
      lowest = Math.min(lowest, value);
      highest = Math.max(highest, value);
    } else if (Array.isArray(value)) {
      has_several_items ||= value.length > 1;
      for (const item of value) if (typeof item === 'string') items.add(item);
    }
  }
  return {
    texts: texts.list(),
    // Once decimals are rounded, the extremes may be the widest.
    numbers: [...numbers.list().map(Number), lowest, highest].filter(Number.isFinite),
    items: items.list(),
    has_value,
    has_several_items,
    has_date_and_time,
  };
}

function longest_texts(): { add(text: string): void; list(): string[] } {
  let kept = new Set<string>();
  let too_short = -1;
  const list = () => [...kept].sort((a, b) => b.length - a.length).slice(0, LONGEST_KEPT);
  return {
    list,
    add(text) {
      if (text.length <= too_short || kept.add(text).size < 2 * LONGEST_KEPT) return;
      const longest = list();
      too_short = longest.at(-1)?.length ?? -1;
      kept = new Set(longest);
    },
  };
}

export function looks_like_datetime(descriptor: FieldDescriptor, rows: readonly Row[], display: DateDisplay): boolean {
  if (descriptor.type === 'timestamp') return display === 'datetime';
  return descriptor.type === 'text' && column_content(descriptor, rows).has_date_and_time;
}

/** The labels that the cells of an enum column show, with the select's placeholder when some cell is empty. */
export const enum_cell_labels = cached(read_enum_labels);

function read_enum_labels(descriptor: FieldDescriptor, rows: readonly Row[]): string[] {
  const labels = longest_texts();
  const placeholder = descriptor.inCellSelect?.placeholder;
  for (const row of rows) {
    const value = value_text(field_value(descriptor, row) ?? '');
    if (value === '') {
      if (placeholder) labels.add(placeholder);
      continue;
    }
    const is_chosen = (option: { value: string }) => option.value === value;
    const option = descriptor.enumValuesFor?.(row)?.find(is_chosen) ?? descriptor.enumValues?.find(is_chosen);
    labels.add(option?.label ?? value);
  }
  return labels.list();
}
