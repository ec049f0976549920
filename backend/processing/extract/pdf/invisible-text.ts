import { is_hidden_text } from '../blocks.ts';
import { type Box, type Drawing, is_area, type Mark, places_in, type TextItem } from './drawing.ts';

/** Nobody reads type of this size, in points. */
export const TINY_MAX = 2;

const length_of = (items: TextItem[]) => items.reduce((sum, { str }) => sum + str.length, 0);
const place_of = ({ str, transform }: TextItem) => `${transform} ${str}`;
const is_tiny = ({ transform: [, , c = 0, d = 0] }: TextItem) => Math.hypot(c, d) <= TINY_MAX;

/**
 * The runs of a page that nobody can see: tiny type and, if given the drawing, type that is white or transparent on bare
 * paper, covered, clipped or in a layer that is off. Where it isn't sure, as when something may be painted under the type, it
 * finds none.
 */
export function find_invisible<Item extends TextItem>(items: Item[], drawing: Drawing | undefined): Set<Item> {
  const white = drawing ? unseen_in_drawing(items, drawing) : new Set();
  const tiny = items.filter(is_tiny);
  // On a large plan that was printed small, most of the text is tiny.
  const is_plan = 2 * length_of(tiny) > length_of(items);
  const unseen = items.filter((item) => white.has(item) || (!is_plan && is_tiny(item)));
  if (unseen.length === 0) return new Set();
  // White letters with a dark outline are drawn twice.
  const hidden = new Set(unseen);
  const seen = new Set(items.flatMap((item) => (hidden.has(item) ? [] : place_of(item))));
  const found = unseen.filter((item) => !seen.has(place_of(item)));
  return new Set(is_hidden_text(found.map(({ str }) => str)) ? found : []);
}

function unseen_in_drawing<Item extends TextItem>(items: Item[], drawing: Drawing): Set<Item> {
  const { marks, painted, drawn, covers } = drawing;
  const found = new Set<Item>();
  if (!marks.some(({ look, clip }) => look !== 'seen' || clip) && covers.length === 0) return found;
  for (const [item, { start, end }] of places_in(drawing, items) ?? []) {
    if (start === end) continue;
    const middle = points_of(item, 1 / 3);
    const lies_on = (box: Box) => middle.some((point) => holds(box, point));
    // From the foot of its small letters to their top: of a line that is half covered, the other half can be read.
    const body = covers.length > 0 ? [...points_of(item, 0.1), ...points_of(item, 0.5)] : [];
    const size = Math.hypot(item.transform[2] ?? 0, item.transform[3] ?? 0);
    const is_unseen = ({ look, clip, order }: Mark) =>
      look === 'off' ||
      (look === 'pale' && !painted.some(lies_on)) ||
      (look === 'unpainted' && !drawn.some(lies_on)) ||
      (clip !== undefined && !lies_on(grown(clip, size))) ||
      covers.some((cover) => cover.order > order && body.every((point) => holds(cover.box, point)));
    if ([...new Set(marks.slice(start, end))].every(is_unseen)) found.add(item);
  }
  // A page of nothing but white text must have its ground from somewhere, if anything is painted on it.
  return found.size === items.filter(({ str }) => str.trim()).length && painted.some(is_area) ? new Set() : found;
}

const grown = ([left = 0, bottom = 0, right = 0, top = 0]: Box, by: number) => [
  ...[left - by, bottom - by],
  ...[right + by, top + by],
];

/** The beginning, the middle and the end of a run, at a height in parts of the type size. */
function points_of({ transform, width }: TextItem, height: number): [number, number][] {
  const [a = 1, b = 0, c = 0, d = 0, x = 0, y = 0] = transform;
  return [0, 0.5, 1].map((share) => {
    const along = (share * width) / (Math.hypot(a, b) || 1);
    return [x + along * a + height * c, y + along * b + height * d];
  });
}

const holds = ([left = 0, bottom = 0, right = 0, top = 0]: Box, [x, y]: [number, number]) =>
  x >= left && x <= right && y >= bottom && y <= top;
