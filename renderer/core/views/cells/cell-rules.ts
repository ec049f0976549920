import type { GlyphComponent } from '#renderer/ui/icons/icon.tsx';
import { format_number } from '../model/locale-formats.ts';
import type { ValueChip } from '../model/types.ts';
import { is_record } from '../model/unknown-values.ts';

/** The transparent border keeps the text in place when an edit colours it. */
export const CELL_BOX_CLASS = 'border border-transparent px-2';

/** One line with an ellipsis. Unlike `truncate` it makes no scroll container, which is costly in every cell. */
export const ONE_LINE_CLASSES = 'min-w-0 overflow-clip text-ellipsis whitespace-nowrap';

/** Forms and record sheets ("inspector") let a value wrap; tables and cards keep it to one line. */
export type CellPlace = 'table' | 'card' | 'form' | 'inspector';

export function is_sheet_place(place: CellPlace): boolean {
  return place === 'form' || place === 'inspector';
}

const MAX_LINE_LENGTH = 600;

/** More than any line or tooltip can show, so that the browser never lays out a huge text only to hide it. */
export function clip_line(text: string): string {
  return text.length > MAX_LINE_LENGTH ? `${text.slice(0, MAX_LINE_LENGTH)}…` : text;
}

const FILE_SIZE_STEP = 1000;
const LAST_FILE_SIZE_UNIT = 3;

/** `unit` is 0 for bytes, up to 3 for gigabytes. */
export function scale_file_size(bytes: number): { value: number; unit: number } {
  let value = bytes;
  let unit = 0;
  // Compared as displayed, so that 999,999 bytes read "1 Mo" rather than "1000 Ko".
  while (unit < LAST_FILE_SIZE_UNIT && Math.abs(Number(value.toFixed(unit > 0 ? 1 : 0))) >= FILE_SIZE_STEP) {
    value /= FILE_SIZE_STEP;
    unit += 1;
  }
  return { value, unit };
}

export function format_file_size(bytes: number, unit_labels: readonly string[]): string {
  if (!Number.isFinite(bytes)) return String(bytes);
  const { value, unit } = scale_file_size(bytes);
  return `${format_number(value, { maximumFractionDigits: unit > 0 ? 1 : 0 })}\u202F${unit_labels[unit] ?? ''}`;
}

/** The normalised address when it is https, has a host and carries no credentials. */
export function safe_https_url(value: unknown): string | null {
  if (typeof value !== 'string' || !/^https:\/\//i.test(value) || !URL.canParse(value)) return null;
  const url = new URL(value);
  return url.hostname && !url.username && !url.password ? url.href : null;
}

export type RecordRef = { table: string; row_id: string; label: string | null };

export function parse_record_ref(value: unknown): RecordRef | null {
  if (!is_record(value)) return null;
  const { table, row_id, label = null } = value;
  if (typeof table !== 'string' || !table || typeof row_id !== 'string' || !row_id) return null;
  if (label !== null && typeof label !== 'string') return null;
  return { table, row_id, label: label?.trim() || null };
}

/** Outside merged columns a chip does not repeat the glyph of the field that it sits in. */
export function chip_icon(chip: ValueChip, with_origin = false): GlyphComponent | null {
  if (with_origin) return chip.icon ?? chip.iconOrigine ?? null;
  if (chip.origine !== undefined && chip.icon === chip.iconOrigine) return null;
  return chip.icon ?? null;
}

export function chip_title(chip: ValueChip, pending: boolean): string {
  const title = clip_line(chip.title ?? chip.label);
  return pending && chip.provenance ? `${title} — ${chip.provenance.detail}` : title;
}

export const CHIP_PREFIX_SEPARATOR = ' · ';

export function chip_text(chip: ValueChip): string {
  return chip.prefixe ? `${chip.prefixe}${CHIP_PREFIX_SEPARATOR}${chip.label}` : chip.label;
}

/** A key for each chip that survives reordering, so that a chip keeps its focus and its running decision. */
export function keyed_chips(chips: readonly ValueChip[]): { key: string; chip: ValueChip }[] {
  const seen = new Map<string, number>();
  return chips.map((chip) => {
    const identity = chip.key ?? (chip.origine === undefined ? chip.label : `${chip.origine}:${chip.label}`);
    const occurrence = seen.get(identity) ?? 0;
    seen.set(identity, occurrence + 1);
    return { key: `${occurrence}:${identity}`, chip };
  });
}
