import { find_ink, type Picture } from './ink.ts';

/** How a page lies on the scanner. */
export type Posture = {
  /** Quarter turns, clockwise, that set its text upright. */
  quarter_turns: number;
  /** Degrees by which its lines then still fall to the right. */
  slant: number;
  /** The usual height of a small letter, in pixels. Undefined on a page without lines of text. */
  letter_height: number | undefined;
};

/** In pixels, for a picture of 100 dots an inch. Longer runs of ink are rules, not letters. */
const LETTER_MAX = 25;
const LINE_HEIGHT = { min: 5, max: 40 };
const LINE_INK_MIN = 12;

const SLANT_MAX = 10;
/** Degrees between the slants that are tried, each time around the best one so far. */
const SLANT_STEPS = [0.5, 0.1, 0.02];
/** Two columns, or the cells of a table, don't always have their lines at the same height. */
const STRIPS = 4;
/** A scanner leaves dark edges. */
const EDGE = 3;
const POINTS_MAX = 20_000;

/** The share of its upper side in what sticks out of a line, as `measure_lines` finds it. */
const UPRIGHT_MIN = 0.5;

/**
 * From a picture of 100 dots an inch: the likely posture, and the one that the page has if its lines run along its other
 * side. A short text, or one of capitals and figures, may lie any other way.
 */
export function find_postures(picture: Picture): [likely: Posture, other: Posture] {
  const { x, y } = letter_points(picture);
  const length = Math.ceil(Math.hypot(picture.width, picture.height));
  const upright = read_lines(x, y, length);
  const sideways = read_lines(
    y.map((value) => picture.height - value),
    x,
    length,
  );
  // A column of figures has its own regular gaps, but makes fewer lines.
  const is_sideways = sideways.contrast * sideways.lines > upright.contrast * upright.lines;
  const postures = [posture_of(upright, 0), posture_of(sideways, 1)] as const;
  return is_sideways ? [postures[1], postures[0]] : [...postures];
}

const posture_of = (
  { slant, lines, rising, letter_height }: ReturnType<typeof read_lines>,
  turns: number,
): Posture => ({
  quarter_turns: turns + (lines > 0 && rising < UPRIGHT_MIN ? 2 : 0),
  slant: lines > 0 ? slant : 0,
  letter_height,
});

type Coordinates = Float32Array;

function letter_points(picture: Picture): { x: Coordinates; y: Coordinates } {
  const { width, height } = picture;
  const ink = find_ink(picture);
  erase_rules(ink, width, height);
  const places: number[] = [];
  for (let y = EDGE; y < height - EDGE; y += 1) {
    for (let x = EDGE; x < width - EDGE; x += 1) if (ink[y * width + x]) places.push(y * width + x);
  }
  const step = Math.max(1, places.length / POINTS_MAX);
  const kept = Float32Array.from(
    { length: Math.floor(places.length / step) },
    (_, index) => places[Math.floor(index * step)] ?? 0,
  );
  return { x: kept.map((place) => place % width), y: kept.map((place) => Math.floor(place / width)) };
}

/** Takes out the runs of ink that are longer than any letter, along both sides of the page. */
function erase_rules(ink: Uint8Array, width: number, height: number): void {
  const long: number[] = [];
  const look_along = (start: number, step: number, count: number) => {
    let run = 0;
    for (let index = 0; index <= count; index += 1) {
      if (index < count && ink[start + index * step]) {
        run += 1;
        continue;
      }
      if (run > LETTER_MAX) for (let back = 1; back <= run; back += 1) long.push(start + (index - back) * step);
      run = 0;
    }
  };
  for (let y = 0; y < height; y += 1) look_along(y * width, 1, width);
  for (let x = 0; x < width; x += 1) look_along(x, width, height);
  for (const place of long) ink[place] = 0;
}

/** Reads the page as if its lines ran along x: at their true slant, ink and gaps alternate most sharply. */
function read_lines(x: Coordinates, y: Coordinates, length: number) {
  let best = { slant: 0, contrast: -1 };
  for (const [index, step] of SLANT_STEPS.entries()) {
    const reach = index === 0 ? SLANT_MAX : (SLANT_STEPS[index - 1] ?? 0);
    const centre = best.slant;
    for (let slant = centre - reach; slant <= centre + reach; slant += step) {
      const contrast = contrast_of(heights_of(x, y, slant, length));
      if (contrast > best.contrast) best = { slant, contrast };
    }
  }
  return { ...best, ...measure_lines(x, y, best.slant, length) };
}

/** How much ink lies at each height, seen along the slant. */
function heights_of(x: Coordinates, y: Coordinates, slant: number, length: number, strip?: number): Uint32Array {
  const [cos, sin] = [Math.cos((slant * Math.PI) / 180), Math.sin((slant * Math.PI) / 180)];
  const heights = new Uint32Array(2 * length);
  const strip_width = length / STRIPS;
  for (let index = 0; index < x.length; index += 1) {
    const [along, across] = [x[index] ?? 0, y[index] ?? 0];
    if (strip !== undefined && Math.floor(along / strip_width) !== strip) continue;
    const height = Math.round(across * cos - along * sin + length / 2);
    heights[height] = (heights[height] ?? 0) + 1;
  }
  return heights;
}

function contrast_of(heights: Uint32Array): number {
  let sum = 0;
  for (let index = 1; index < heights.length; index += 1)
    sum += ((heights[index] ?? 0) - (heights[index - 1] ?? 0)) ** 2;
  return sum;
}

/** More letters rise above the small ones (b, d, l, É) than fall below them (g, p, q): that tells the upper side. */
function measure_lines(x: Coordinates, y: Coordinates, slant: number, length: number) {
  let [above, below] = [0, 0];
  const letter_heights: number[] = [];
  for (let strip = 0; strip < STRIPS; strip += 1) {
    const heights = heights_of(x, y, slant, length, strip);
    for (let start = 0; start < heights.length; start += 1) {
      let end = start;
      while ((heights[end] ?? 0) > 0) end += 1;
      const line = heights.subarray(start, end);
      const most = line.reduce((one, other) => Math.max(one, other), 0);
      start = end;
      if (line.length < LINE_HEIGHT.min || line.length > LINE_HEIGHT.max || most < LINE_INK_MIN) continue;
      const first = line.findIndex((ink) => ink >= most / 2);
      const last = line.findLastIndex((ink) => ink >= most / 2);
      above += line.subarray(0, first).reduce((sum, ink) => sum + ink, 0);
      below += line.subarray(last + 1).reduce((sum, ink) => sum + ink, 0);
      letter_heights.push(last - first + 1);
    }
  }
  letter_heights.sort((one, other) => one - other);
  return {
    lines: letter_heights.length,
    rising: above / Math.max(1, above + below),
    letter_height: letter_heights[Math.floor(letter_heights.length / 2)],
  };
}
