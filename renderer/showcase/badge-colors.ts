/** Lightness from 0 to 1, chroma from 0, hue in degrees. */
export type Oklch = { l: number; c: number; h: number };
type Rgb = readonly [red: number, green: number, blue: number];

/** Background, border and text as "#rrggbb", and the contrast ratio of the text on the background. */
export type BadgeColors = { fond: string; bordure: string; texte: string; contraste: number };

const TEXT_MIN_CONTRAST = 5.5;
const BORDER_MIN_CONTRAST = 1.3;
const BORDER_LIGHTNESS_STEP = 0.1;
const BORDER_RETRY_STEP = 0.02;
const BORDER_TRIES = 51;
const BORDER_CHROMA_FACTOR = 2.5;
const TEXT_CHROMA_FACTOR = 6;
const DERIVED_CHROMA_MAX = 0.14;
const LIGHT_BACKGROUND_LUMINANCE = 0.18;
const GAMUT_TOLERANCE = 0.0001;
const GAMUT_BISECTION_STEPS = 24;
const TEXT_BISECTION_STEPS = 30;
/** Below this chroma a colour is a grey, whose hue means nothing. */
const GREY_CHROMA = 0.000001;

const HEX = /^#([\da-f]{3}|[\da-f]{6})$/i;
const OKLCH = /^oklch\(\s*([\d.]+)(%?)\s+([\d.]+)\s+([\d.]+)(?:deg)?\s*(?:\/\s*[\d.]+%?\s*)?\)$/i;
const RGB = /^rgba?\(\s*(\d+)[\s,]+(\d+)[\s,]+(\d+)/i;

/** The border and text colours that follow from a background. Null when the text is not a colour of a known form. */
export function derive_badge_colors(css_color: string): BadgeColors | null {
  const parsed = parse_css_color(css_color);
  if (!parsed) return null;
  const background = clip_chroma_to_gamut(parsed);
  const fill = to_bytes(background);
  const is_light = relative_luminance(fill) > LIGHT_BACKGROUND_LUMINANCE;
  const text = text_color(background, is_light);
  return {
    fond: to_hex(fill),
    bordure: to_hex(border_color(background, is_light)),
    texte: to_hex(text),
    contraste: contrast_ratio(text, fill),
  };
}

/** The background's hue at another lightness, more saturated by `factor`. */
function shade({ c, h }: Oklch, factor: number, lightness: number): Rgb {
  return to_bytes({ l: clamp(lightness), c: Math.min(DERIVED_CHROMA_MAX, c * factor), h });
}

function border_color(background: Oklch, is_light: boolean): Rgb {
  const fill = to_bytes(background);
  const preferred = is_light ? -1 : 1;
  const candidate = (direction: number, retries: number) =>
    shade(
      background,
      BORDER_CHROMA_FACTOR,
      background.l + direction * (BORDER_LIGHTNESS_STEP + BORDER_RETRY_STEP * retries),
    );
  for (const direction of [preferred, -preferred]) {
    for (let retries = 0; retries < BORDER_TRIES; retries += 1) {
      const border = candidate(direction, retries);
      if (contrast_ratio(border, fill) >= BORDER_MIN_CONTRAST) return border;
    }
  }
  return candidate(preferred, 0);
}

/** The shade nearest to the background that is readable on it; black or white when there is none. */
function text_color(background: Oklch, is_light: boolean): Rgb {
  const fill = to_bytes(background);
  const candidate = (lightness: number) => shade(background, TEXT_CHROMA_FACTOR, lightness);
  const contrast = (lightness: number) => contrast_ratio(candidate(lightness), fill);
  const is_readable = (lightness: number) => contrast(lightness) >= TEXT_MIN_CONTRAST;
  const extreme = (is_light ? [0, 1] : [1, 0]).find(is_readable);
  if (extreme === undefined) return contrast(0) >= contrast(1) ? [0, 0, 0] : [255, 255, 255];
  return candidate(bisect(extreme, background.l, TEXT_BISECTION_STEPS, is_readable));
}

/** Returns the passing value nearest to `failing`. */
function bisect(passing: number, failing: number, steps: number, passes: (value: number) => boolean): number {
  if (steps === 0) return passing;
  const middle = (passing + failing) / 2;
  return passes(middle) ? bisect(middle, failing, steps - 1, passes) : bisect(passing, middle, steps - 1, passes);
}

/** Accepts hexadecimal colours, `oklch()` and `rgb()`; not colour names. */
export function parse_css_color(css_color: string): Oklch | null {
  const text = css_color.trim();
  const hex = HEX.exec(text)?.[1];
  if (hex) {
    const number = Number.parseInt(hex.length === 3 ? hex.replace(/./g, '$&$&') : hex, 16);
    return from_bytes([number >> 16, (number >> 8) & 255, number & 255]);
  }
  const oklch = OKLCH.exec(text);
  if (oklch) {
    const color = { l: Number(oklch[1]) / (oklch[2] ? 100 : 1), c: Number(oklch[3]), h: Number(oklch[4]) };
    return Object.values(color).every(Number.isFinite) ? color : null;
  }
  const rgb = RGB.exec(text);
  return rgb && from_bytes([Number(rgb[1]), Number(rgb[2]), Number(rgb[3])]);
}

export function format_oklch({ l, c, h }: Oklch): string {
  return `oklch(${l.toFixed(3)} ${c.toFixed(3)} ${h.toFixed(1)})`;
}

/** Lowers the chroma until the colour fits in sRGB. */
export function clip_chroma_to_gamut(color: Oklch): Oklch {
  const fits = (c: number) =>
    to_linear({ ...color, c }).every((channel) => channel >= -GAMUT_TOLERANCE && channel <= 1 + GAMUT_TOLERANCE);
  return fits(color.c) ? color : { ...color, c: bisect(0, color.c, GAMUT_BISECTION_STEPS, fits) };
}

/** WCAG 2, for channels from 0 to 255. */
export function relative_luminance([red, green, blue]: Rgb): number {
  return 0.2126 * decode(red) + 0.7152 * decode(green) + 0.0722 * decode(blue);
}

export function contrast_ratio(a: Rgb, b: Rgb): number {
  const luminances = [relative_luminance(a), relative_luminance(b)];
  return (Math.max(...luminances) + 0.05) / (Math.min(...luminances) + 0.05);
}

function clamp(value: number): number {
  return Math.min(1, Math.max(0, value));
}

function decode(byte: number): number {
  const x = byte / 255;
  return x <= 0.04045 ? x / 12.92 : ((x + 0.055) / 1.055) ** 2.4;
}

function encode(linear: number): number {
  const y = clamp(linear);
  return Math.round(255 * clamp(y <= 0.0031308 ? 12.92 * y : 1.055 * y ** (1 / 2.4) - 0.055));
}

// The coefficients below are the published matrices of the OKLab colour space.
function from_bytes(bytes: Rgb): Oklch {
  const [red, green, blue] = [decode(bytes[0]), decode(bytes[1]), decode(bytes[2])];
  const long = Math.cbrt(0.4122214708 * red + 0.5363325363 * green + 0.0514459929 * blue);
  const medium = Math.cbrt(0.2119034982 * red + 0.6806995451 * green + 0.1073969566 * blue);
  const short = Math.cbrt(0.0883024619 * red + 0.2817188376 * green + 0.6299787005 * blue);
  const l = 0.2104542553 * long + 0.793617785 * medium - 0.0040720468 * short;
  const a = 1.9779984951 * long - 2.428592205 * medium + 0.4505937099 * short;
  const b = 0.0259040371 * long + 0.7827717662 * medium - 0.808675766 * short;
  const c = Math.hypot(a, b);
  return { l, c, h: c < GREY_CHROMA ? 0 : ((Math.atan2(b, a) * 180) / Math.PI + 360) % 360 };
}

function to_linear({ l, c, h }: Oklch): Rgb {
  const a = c * Math.cos((h * Math.PI) / 180);
  const b = c * Math.sin((h * Math.PI) / 180);
  const long = (l + 0.3963377774 * a + 0.2158037573 * b) ** 3;
  const medium = (l - 0.1055613458 * a - 0.0638541728 * b) ** 3;
  const short = (l - 0.0894841775 * a - 1.291485548 * b) ** 3;
  return [
    4.0767416621 * long - 3.3077115913 * medium + 0.2309699292 * short,
    -1.2684380046 * long + 2.6097574011 * medium - 0.3413193965 * short,
    -0.0041960863 * long - 0.7034186147 * medium + 1.707614701 * short,
  ];
}

function to_bytes(color: Oklch): Rgb {
  const [red, green, blue] = to_linear(clip_chroma_to_gamut(color));
  return [encode(red), encode(green), encode(blue)];
}

function to_hex(bytes: Rgb): string {
  return `#${bytes.map((byte) => byte.toString(16).padStart(2, '0')).join('')}`;
}
