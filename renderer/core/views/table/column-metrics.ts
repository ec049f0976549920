import type { FieldType } from '#renderer/manifest/types/field-type.ts';
import { format_field_number } from '../cells/value-formats.ts';
import { format_date_pattern } from '../model/date-patterns.ts';
import type { DatePattern, FieldDescriptor, Row } from '../model/types.ts';
import { column_content, enum_cell_labels } from './column-content.ts';
import { css_length_px, em_length_px, measure_text_width, widest_text } from './text-measure.ts';

const HEADER_ICON_WIDTH = 18;
const HEADER_PADDING = 40;
const FLOOR_HEADER_PADDING = 48;
const MULTI_CHIP_EXTRA = 40;
const DATE_PADDING = 48;
const CHIP_PADDING = 48;
const TIMESTAMP_FLOOR_MIN = 140;
const BORDER = 1;
const ROUNDING = 1;

/** Caps what chips add to a column's floor; a wider chip gets a tooltip instead. */
export const CHIP_WIDTH_CAP = 200;

export type ColumnSize = { size: number; minSize: number; maxSize?: number };

const OTHER_TYPE_SIZE: ColumnSize = { size: 150, minSize: 80 };
const TYPE_SIZES: Partial<Record<FieldType, ColumnSize>> = {
  text: { size: 320, minSize: 120 },
  text_multiline: { size: 320, minSize: 120 },
  text_array: { size: 240, minSize: 120 },
  uuid: { size: 240, minSize: 120 },
  date: { size: 160, minSize: 100 },
  timestamp: { size: 160, minSize: 100 },
};

export function default_column_size(type: FieldType): ColumnSize {
  return TYPE_SIZES[type] ?? OTHER_TYPE_SIZE;
}

function spacings() {
  return {
    unit: css_length_px('--spacing', 3.5),
    half: css_length_px('--spacing-0_5', 2),
    one: css_length_px('--spacing-1', 4),
    two: css_length_px('--spacing-2', 8),
  };
}

/** A generous estimate of a header's label. */
export function header_label_width(label: string, with_icon = true, padding = HEADER_PADDING): number {
  return Math.ceil(measure_text_width(label.toUpperCase())) + (with_icon ? HEADER_ICON_WIDTH : 0) + padding;
}

export type HeaderOptions = {
  avec_icone?: boolean;
  triable?: boolean;
  /** The header holds the select-all box. */
  selection?: boolean;
  /** The number of state markers. */
  temoins?: number;
};

/** The exact width that a header needs, part by part. */
export function header_width(label: string, options: HeaderOptions = {}): number {
  const { avec_icone = true, triable = true, selection = false, temoins = 0 } = options;
  const { unit, half, one, two } = spacings();
  const icon = 3.5 * unit;
  const markers = Math.max(0, Math.trunc(temoins));
  const letter_spacing = em_length_px('--tracking-wide', 0.025, css_length_px('--font-size-meta', 12));
  const parts = [
    2 * two,
    selection ? 4 * unit + two : 0,
    avec_icone ? icon + one : 0,
    measure_text_width(label.toUpperCase(), 'entete') + label.length * letter_spacing,
    triable ? one + icon : 0,
    markers > 0 ? one + markers * icon + (markers - 1) * half : 0,
    one + css_length_px('--row-btn-size', 24),
    ROUNDING,
  ];
  return Math.ceil(parts.reduce((sum, part) => sum + part));
}

export function chip_width(label: string): number {
  return measure_text_width(label, 'puce') + CHIP_PADDING;
}

/** The widest numbers of a column, as its cells write them. */
export function number_texts(descriptor: FieldDescriptor, rows: readonly Row[]): string[] {
  const unit = descriptor.numberUnit ? `\u202f${descriptor.numberUnit}` : '';
  const { numbers } = column_content(descriptor, rows);
  return numbers.map((value) => format_field_number(value, descriptor.numberFormat) + unit);
}

/** The borders and paddings of a cell. */
export function cell_chrome_width(): number {
  return 2 * BORDER + 2 * css_length_px('--spacing-2', 8);
}

/** The width that the values of a compact column need. */
export function content_width(descriptor: FieldDescriptor, rows: readonly Row[], date_width: number): number {
  const { unit, one } = spacings();
  const cell_chrome = cell_chrome_width();
  const plain = (texts: readonly string[]) =>
    texts.length === 0 ? 0 : Math.ceil(widest_text(texts, 'puce')) + cell_chrome + ROUNDING;
  const chips = (labels: readonly string[]) =>
    labels.length === 0 ? 0 : Math.ceil(widest_text(labels, 'meta')) + cell_chrome + 2 * BORDER + 3 * one + ROUNDING;

  const { type } = descriptor;
  if (type === 'boolean') return 0;
  if (type === 'number') return plain(number_texts(descriptor, rows));
  if (type === 'enum') {
    const labels = enum_cell_labels(descriptor, rows);
    if (!descriptor.inCellSelect) return chips(labels);
    return Math.ceil(widest_text(labels, 'puce')) + cell_chrome + one + 4 * unit + ROUNDING;
  }
  const content = column_content(descriptor, rows);
  if (type === 'date' || type === 'timestamp') return content.has_value ? date_width : 0;
  return type === 'text_array' ? chips(content.items) : plain([...content.texts, ...content.numbers.map(String)]);
}

export type FloorOptions = { avec_icone?: boolean; libelles_chips?: readonly string[]; plusieurs_puces?: boolean };

/** The width under which a column is no longer comfortable to read. */
export function column_floor(type: FieldType, label: string, options: FloorOptions = {}): number {
  const { avec_icone = true, libelles_chips = [], plusieurs_puces = false } = options;
  const has_chips = (type === 'enum' || type === 'text_array') && libelles_chips.length > 0;
  const chips = has_chips ? Math.ceil(widest_text(libelles_chips, 'puce')) + CHIP_PADDING : 0;
  return Math.max(
    type === 'timestamp' ? TIMESTAMP_FLOOR_MIN : default_column_size(type).minSize,
    header_label_width(label, avec_icone, FLOOR_HEADER_PADDING),
    Math.min(CHIP_WIDTH_CAP, chips + (type === 'text_array' && plusieurs_puces ? MULTI_CHIP_EXTRA : 0)),
  );
}

export type DateWidths = { date_heure: number; date: number };

/** The widest date, with and without its time, that a pattern can write. Months differ when they are named. */
export function date_text_widths(pattern: DatePattern): DateWidths {
  const absolute = { ...pattern, relative: false };
  const days = Array.from({ length: 12 }, (_, month) => `2026-${String(month + 1).padStart(2, '0')}-28T23:59`);
  const width = (with_time: boolean) => {
    const texts = days.map((day) => format_date_pattern(day, absolute, with_time));
    return Math.ceil(widest_text(texts, 'date') + DATE_PADDING);
  };
  return { date_heure: width(true), date: width(false) };
}
