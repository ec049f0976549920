import type { DrawnPage } from './draw-page.ts';
import type { Reading } from './engine.ts';
import type { Picture } from './ink.ts';

/** In inches. A ruled line is longer than any stroke of a letter, and thin. */
const LENGTH_MIN = 0.5;
const THICKNESS_MAX = 0.04;
/** Of a line's edges, in pixels. */
const BLUR = 2;
/** The shade from which the white paper of a drawn page begins. */
const PAPER = 170;

/** The same page without its ruled lines, or undefined if it has none. */
export function without_rules(drawn: DrawnPage): DrawnPage | undefined {
  const { width, height, pixels } = drawn.picture;
  const picture = { width, height, pixels: pixels.slice() };
  const [length, thickness] = [LENGTH_MIN * drawn.dpi, THICKNESS_MAX * drawn.dpi];
  const across = erase_lines(picture.pixels, { step: 1, size: width, beside: width, lanes: height }, length, thickness);
  const down = erase_lines(picture.pixels, { step: width, size: height, beside: 1, lanes: width }, length, thickness);
  return across || down ? { ...drawn, picture } : undefined;
}

/** The rows or the columns of a picture: how far the next pixel is, and the next lane. */
type Lanes = { step: number; size: number; beside: number; lanes: number };

function erase_lines(pixels: Uint8Array, { step, size, beside, lanes }: Lanes, length: number, thickness: number) {
  const ink = pixels.map((shade) => (shade < PAPER ? 1 : 0));
  let has_lines = false;
  for (let lane = 1; lane < lanes - 1; lane += 1) {
    let start = lane * beside;
    const end = start + size * step;
    for (let at = start; at <= end; at += step) {
      // A line that is a little askew goes on in the next lane.
      if (at < end && (ink[at] || ink[at - beside] || ink[at + beside])) continue;
      if (at - start >= length * step) {
        has_lines = true;
        for (let place = start; place < at; place += step) erase_across(pixels, ink, place, beside, thickness);
      }
      start = at + step;
    }
  }
  return has_lines;
}

/** Where a letter touches the line, the ink is thicker, and stays. */
function erase_across(pixels: Uint8Array, ink: Uint8Array, at: number, beside: number, thickness: number): void {
  let [from, to] = [at, at];
  while (ink[from - beside] && to - from <= thickness * beside) from -= beside;
  while (ink[to + beside] && to - from <= thickness * beside) to += beside;
  if (to - from > thickness * beside) return;
  for (let place = from - BLUR * beside; place <= to + BLUR * beside; place += beside) pixels[place] = 255;
}

/** The share of a picture's ink that stands outside the words that were read. */
export function unread_share({ width, pixels }: Picture, { blocks }: Reading): number {
  const ink = pixels.map((shade) => (shade < PAPER ? 1 : 0));
  const count = () => ink.reduce((sum, inked) => sum + inked, 0);
  const all = count();
  for (const { bbox } of blocks.flat().flatMap(({ words }) => words)) {
    for (let y = bbox.y0; y < bbox.y1; y += 1) ink.fill(0, y * width + bbox.x0, y * width + bbox.x1);
  }
  return all && count() / all;
}
