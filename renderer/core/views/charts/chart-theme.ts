const SIX_DIGIT_HEX = /^#[0-9a-f]{6}$/i;
const PIXELS_PER_REM = 16;
const FADED_OPACITY = 0.4;

export const HEAT_MIN_OPACITY = 0.3;

/** The chart library's theme, from the design tokens in force on the element. */
export function chart_theme(element: Element) {
  const primary = resolve_css_color(element, '--color-text-primary');
  const secondary = resolve_css_color(element, '--color-text-secondary');
  const line = { stroke: resolve_css_color(element, '--color-border-subtle'), strokeWidth: 1 };
  const font = {
    fontSize: css_px_value(element, '--font-size-meta', 12),
    fontFamily: token_text(element, '--font-sans'),
  };
  return {
    text: { ...font, fill: secondary },
    axis: {
      ticks: { line, text: { ...font, fill: secondary } },
      legend: { text: { ...font, fill: primary } },
      domain: { line },
    },
    grid: { line },
    labels: { text: { ...font, fill: primary } },
    tooltip: {
      container: {
        ...font,
        background: resolve_css_color(element, '--color-surface-elevated'),
        color: primary,
        boxShadow: token_text(element, '--shadow-md'),
      },
    },
  };
}

export type ChartTheme = ReturnType<typeof chart_theme>;

/** A token's colour in the canvas's normal form ("#fff" gives "#ffffff"); empty when the token is not set. */
export function resolve_css_color(element: Element, token: string): string {
  const raw = token_text(element, token);
  const context = raw === '' ? null : document.createElement('canvas').getContext('2d');
  if (!context) return raw;
  context.fillStyle = raw;
  return String(context.fillStyle);
}

export function root_color(token: string): string {
  return resolve_css_color(document.documentElement, token);
}

export function css_px_value(element: Element, token: string, fallback: number): number {
  const text = token_text(element, token);
  const pixels = Number.parseFloat(text) * (text.endsWith('rem') ? PIXELS_PER_REM : 1);
  return Number.isFinite(pixels) && pixels > 0 ? Math.round(pixels) : fallback;
}

export function fade_hex_color(color: string): string {
  return with_opacity(color, FADED_OPACITY);
}

/** The lowest values stay visible: the opacity never falls below `HEAT_MIN_OPACITY`. */
export function heat_color(base: string, intensity: number): string {
  return with_opacity(base, Math.min(1, Math.max(HEAT_MIN_OPACITY, intensity)));
}

/** Any form other than six-digit hexadecimal is returned unchanged. */
function with_opacity(color: string, opacity: number): string {
  const alpha = Math.round(opacity * 255).toString(16);
  return SIX_DIGIT_HEX.test(color) ? color + alpha.padStart(2, '0') : color;
}

function token_text(element: Element, token: string): string {
  return getComputedStyle(element).getPropertyValue(token).trim();
}
