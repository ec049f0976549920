// The chart library draws every label whole, even over its neighbours or past the edge. These functions make them fit.
import { text_width } from '../cells/text-width.ts';
import { format_number } from '../model/locale-formats.ts';
import { is_finite_number } from '../model/unknown-values.ts';
import type { ChartTheme } from './chart-theme.ts';
import { range_with_zero } from './integer-ticks.ts';
import { MISSING_VALUE_TEXT } from './types.ts';

export const AXIS_MARGIN = { top: 8, right: 16, bottom: 28, left: 40 };
export const TICK_PADDING = 4;
export const LABEL_GAP = 8;
/** The tick line, its padding and a little air. */
export const TICK_ROOM = 12;

const MIN_LABEL_WIDTH = 56;
/** The height of a line of text. */
const MIN_TURNED_BAND = 10;
/** The part of a chart's height that turned labels may take. */
const TURNED_LABEL_SHARE = 0.5;
const MAX_LABEL_LENGTH = 120;
const MAX_VALUE_AXIS_WIDTH = 120;

export function chart_number(value: unknown): string {
  return is_finite_number(value) ? format_number(value, { maximumFractionDigits: 6 }) : MISSING_VALUE_TEXT;
}

export function label_width(text: string, { text: font }: ChartTheme): number {
  return text_width(text, `${font.fontSize}px ${font.fontFamily}`);
}

/** Cuts a text with an ellipsis to the given width; empty when not even one letter fits. */
export function fit_label(text: string, width: number, theme: ChartTheme): string {
  if (text.length <= MAX_LABEL_LENGTH && label_width(text, theme) <= width) return text;
  const letters = [...text.slice(0, MAX_LABEL_LENGTH)];
  const cut = (length: number) => `${letters.slice(0, length).join('').trimEnd()}…`;
  let length = 0;
  while (length < letters.length && label_width(cut(length + 1), theme) <= width) length += 1;
  return length === 0 ? '' : cut(length);
}

/** The left margin that holds the widest tick of a value axis. */
export function value_axis_margin(values: readonly unknown[], ticks: readonly number[] | undefined, theme: ChartTheme) {
  const { low, high } = range_with_zero(values);
  // The library's own ticks are round numbers, with at most one decimal more than the first digit of the range.
  const decimals = Math.min(6, Math.max(0, 2 - Math.floor(Math.log10(high - low || 1))));
  const options = { minimumFractionDigits: decimals, maximumFractionDigits: decimals };
  const texts = ticks?.map(chart_number) ?? [low, high].map((end) => format_number(end * 1.2, options));
  const widest = Math.max(...texts.map((text) => label_width(text, theme)));
  return Math.min(MAX_VALUE_AXIS_WIDTH, Math.max(AXIS_MARGIN.left, Math.ceil(widest) + TICK_ROOM));
}

/**
 * The axis under bars, and the margin that it needs. Labels are turned on their side when only that lets every bar
 * keep its own, as in a narrow dashboard block.
 */
export function bar_axis(
  labels: ReadonlyMap<string, string>,
  room: { width: number; height: number },
  theme: ChartTheme,
  padding: number,
) {
  const axis = band_axis(labels, room.width, theme, padding);
  const band = room.width / (labels.size + padding);
  if (axis.tickValues.length === labels.size || band < MIN_TURNED_BAND) return { axis, bottom: AXIS_MARGIN.bottom };
  const widest = Math.max(...[...labels.values()].map((label) => label_width(label.slice(0, MAX_LABEL_LENGTH), theme)));
  const length = Math.ceil(Math.min(widest, room.height * TURNED_LABEL_SHARE));
  const format = (id: string) => fit_label(labels.get(id) ?? id, length, theme);
  return { axis: { ...axis, tickRotation: -90, tickValues: [...labels.keys()], format }, bottom: length + TICK_ROOM };
}

/** A horizontal axis of equal bands: long labels are cut, and where bands are narrow only some have one. */
export function band_axis(labels: ReadonlyMap<string, string>, width: number, theme: ChartTheme, padding = 0) {
  const band = Math.max(width, 1) / Math.max(labels.size + padding, 1);
  const sample = [...labels.values()].slice(0, 100).map((label) => label.slice(0, MAX_LABEL_LENGTH));
  const needed = Math.min(MIN_LABEL_WIDTH, Math.max(0, ...sample.map((label) => label_width(label, theme))));
  const stride = Math.ceil((needed + LABEL_GAP) / band);
  // A label is centred on its band, so one too close to the end would be cut by the edge.
  const last = stride === 1 ? labels.size : labels.size - stride / 2;
  return {
    tickPadding: TICK_PADDING,
    tickRotation: 0,
    tickValues: [...labels.keys()].filter((_, index) => index % stride === 0 && index <= last),
    format: (id: string) => fit_label(labels.get(id) ?? id, stride * band - LABEL_GAP, theme),
  };
}
