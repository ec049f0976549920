import type { Picture } from './ink.ts';

/** In inches: the side of a dot, and the way from one dot to the next. Closer dots make a rule, which the engine knows. */
const DOT_MAX = 0.035;
const STEP = { min: 0.024, max: 0.12 };
/** The steps of a row are equal but for a scan's blur: within so many pixels, or this share. */
const UNEVEN = { pixels: 2, share: 0.25 };
/** Fewer may be an ellipsis. */
const DOTS_MIN = 6;
/** Shades. A dot is as dark as ink; the letters of a pale text don't fall apart into dots, and blur doesn't join dots. */
const INK = 170;
const PALE_INK = 195;

/** The end of a row of dots, in pixels: what follows belongs to what is before. */
export type LeaderEnd = { x: number; y: number };
type Dot = { left: number; right: number; top: number; bottom: number };

/** Takes out the rows of dots that lead to a figure: the engine makes words of them, and of what stands at their ends. */
export function erase_leaders({ width, pixels }: Picture, dpi: number): LeaderEnd[] {
  const { dots, dot_at } = find_dots(width, pixels, DOT_MAX * dpi);
  const has_ink = (x: number, y: number) => (pixels[y * width + x] ?? 255) < PALE_INK;
  const next_dot = ({ right, top, bottom }: Dot) => {
    const y = Math.round((top + bottom) / 2);
    let x = right + 1;
    while (x < right + STEP.max * dpi && !has_ink(x, y)) x += 1;
    return dots[dot_at[y * width + x] ?? -1];
  };
  /** The dots of an "i" and those of a shaded field have ink above or below. */
  const is_alone = ({ left, right, top, bottom }: Dot) => {
    const x = Math.round((left + right) / 2);
    for (let near = 1; near <= 2 * (bottom - top + 1); near += 1) {
      if (has_ink(x, top - near) || has_ink(x, bottom + near)) return false;
    }
    return true;
  };
  const ends: LeaderEnd[] = [];
  const seen = new Set<Dot>();
  for (const first of dots.toSorted((one, other) => one.left - other.left)) {
    if (seen.has(first)) continue;
    const row = [first];
    let last = first;
    for (let dot = next_dot(first); dot && !seen.has(dot); last = dot, dot = next_dot(dot)) {
      const usual = (dot.left - first.left) / row.length;
      if (Math.abs(dot.left - last.left - usual) > Math.max(UNEVEN.pixels, UNEVEN.share * usual)) break;
      row.push(dot);
      seen.add(dot);
    }
    const is_rule = last.left - first.left < STEP.min * dpi * (row.length - 1);
    if (is_rule || row.length < DOTS_MIN || row.filter(is_alone).length < row.length / 2) continue;
    for (const { left, right, top, bottom } of row) {
      for (let y = top; y <= bottom; y += 1) pixels.fill(255, y * width + left, y * width + right + 1);
    }
    ends.push({ x: last.right, y: last.bottom });
  }
  return ends;
}

/** The small spots of ink, and the index of the one at each place: -1 for none. */
function find_dots(width: number, pixels: Uint8Array, side_max: number) {
  const dots: Dot[] = [];
  const dot_at = new Int32Array(pixels.length).fill(-1);
  const unseen = pixels.map((shade) => (shade < PALE_INK ? 1 : 0));
  const steps = [1, width - 1, width, width + 1].flatMap((step) => [-step, step]);
  for (let start = unseen.indexOf(1); start >= 0; start = unseen.indexOf(1, start + 1)) {
    unseen[start] = 0;
    const places = [start];
    const dot = { left: width, right: 0, top: Math.floor(start / width), bottom: 0 };
    let darkest = 255;
    for (const place of places) {
      dot.left = Math.min(dot.left, place % width);
      dot.right = Math.max(dot.right, place % width);
      dot.bottom = Math.max(dot.bottom, Math.floor(place / width));
      darkest = Math.min(darkest, pixels[place] ?? 255);
      for (const step of steps) {
        if (!unseen[place + step]) continue;
        unseen[place + step] = 0;
        places.push(place + step);
      }
    }
    const side = Math.max(dot.right - dot.left, dot.bottom - dot.top) + 1;
    if (darkest >= INK || side > side_max) continue;
    for (const place of places) dot_at[place] = dots.length;
    dots.push(dot);
  }
  return { dots, dot_at };
}
