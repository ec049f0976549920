/** Enough for every label on screen; beyond it a font's widths are forgotten rather than kept for ever. */
const MAX_CACHED_TEXTS = 20_000;

const widths_by_font = new Map<string, Map<string, number>>();
const font_listeners = new Set<() => void>();
let context: CanvasRenderingContext2D | null | undefined;

/** The width of a text in px, measured once and without laying out the page. `font` is a CSS font shorthand. */
export function text_width(text: string, font: string): number {
  let widths = widths_by_font.get(font);
  const known = widths?.get(text);
  if (known !== undefined) return known;

  context ??= open_context();
  if (!context) return 0;
  if (!widths || widths.size >= MAX_CACHED_TEXTS) {
    widths = new Map();
    widths_by_font.set(font, widths);
  }
  context.font = font;
  const { width } = context.measureText(text);
  widths.set(text, width);
  return width;
}

/** Widths measured before a web font arrived are those of its fallback: `listener` is told to measure again. */
export function on_text_widths_reset(listener: () => void): void {
  font_listeners.add(listener);
}

function open_context(): CanvasRenderingContext2D | null {
  document.fonts.addEventListener('loadingdone', () => {
    widths_by_font.clear();
    for (const listener of font_listeners) listener();
  });
  return document.createElement('canvas').getContext('2d');
}
