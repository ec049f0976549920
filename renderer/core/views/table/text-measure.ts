import { FONT_WEIGHT_SEMIBOLD } from '#renderer/ui/band-classes.ts';
import { text_width } from '../cells/text-width.ts';

/** The width of a character when nothing can be measured. */
export const CHAR_WIDTH_ESTIMATE = 8;

/** A longer text is measured up to here: no column should be as wide as a whole page of text. */
const MEASURED_CHARACTERS = 300;

/** "nom" is a name in the first column. */
export type TextMode = 'mono' | 'meta' | 'entete' | 'puce' | 'date' | 'nom';

const date_widths = new Map<string, number>();
const tokens = new Map<string, string>();

/** A design token as written on the root element; empty when it is missing or there is no page. */
function read_token(name: string): string {
  if (typeof document === 'undefined') return '';
  return getComputedStyle(document.documentElement).getPropertyValue(name).trim();
}

/** Fonts never change while the page lives, and reading a style for each text would be slow. */
function font_token(name: string, fallback: string): string {
  if (!tokens.get(name)) tokens.set(name, read_token(name));
  return tokens.get(name) || fallback;
}

function parse_length(token: string): { amount: number; unit?: string } {
  // bounded: a length of the stylesheet
  const [, amount, unit] = /^(-?\d*\.?\d+)(px|rem|em)$/.exec(read_token(token)) ?? [];
  return { amount: Number(amount), unit };
}

export function css_length_px(token: string, fallback: number): number {
  const { amount, unit } = parse_length(token);
  if (unit === 'px') return amount;
  if (unit !== 'rem') return fallback;
  const root_size = Number.parseFloat(read_token('font-size'));
  return Number.isFinite(root_size) && root_size > 0 ? amount * root_size : fallback;
}

export function em_length_px(token: string, fallback_em: number, font_size: number): number {
  const { amount, unit } = parse_length(token);
  return (unit === 'em' ? amount : fallback_em) * font_size;
}

function font_of(mode: TextMode): string {
  if (mode === 'mono') return `${font_token('--font-size-mono', '13px')} ${font_token('--font-mono', 'monospace')}`;
  const family = font_token('--font-sans', 'sans-serif');
  if (mode === 'puce' || mode === 'date') return `${font_token('--font-size-small', '13px')} ${family}`;
  const size = mode === 'nom' ? font_token('--font-size-small', '13px') : font_token('--font-size-meta', '12px');
  const font = `${size} ${family}`;
  if (mode === 'meta') return font;
  return `${font_token(FONT_WEIGHT_SEMIBOLD.jeton, String(FONT_WEIGHT_SEMIBOLD.repli))} ${font}`;
}

/** The width of a text in px. Each text is measured once for each font. */
export function measure_text_width(whole_text: string, mode: TextMode = 'mono'): number {
  const text = whole_text.slice(0, MEASURED_CHARACTERS);
  const estimate = text.length * CHAR_WIDTH_ESTIMATE;
  if (typeof document === 'undefined') return estimate;
  return (mode === 'date' ? date_width(text, font_of(mode)) : text_width(text, font_of(mode))) || estimate;
}

/** The width of the widest text, 0 without any. */
export function widest_text(texts: readonly string[], mode: TextMode): number {
  return texts.reduce((widest, text) => Math.max(widest, measure_text_width(text, mode)), 0);
}

/** A canvas cannot draw digits of equal width. The letter spacing is that of date cells. */
function date_width(text: string, font: string): number {
  const key = `${font}:${text}`;
  const known = date_widths.get(key);
  if (known !== undefined) return known;

  const probe = document.createElement('span');
  probe.style.cssText = `position:fixed;visibility:hidden;white-space:pre;font:${font};font-variant-numeric:tabular-nums;letter-spacing:-0.02em`;
  probe.textContent = text;
  document.body.append(probe);
  const { width } = probe.getBoundingClientRect();
  probe.remove();
  // While a font is loading, the width is that of its substitute.
  if (document.fonts.status === 'loaded') date_widths.set(key, width);
  return width;
}
