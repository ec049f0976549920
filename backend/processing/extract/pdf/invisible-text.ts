import { OPS, type PDFPageProxy, Util } from 'pdfjs-dist/legacy/build/pdf.mjs';

/** A run of text as the library gives it. */
export type TextItem = { str: string; transform: number[]; width: number };

/** Nobody reads type of this size, in points. */
const TINY_MAX = 2;
/** Fewer may be marks for an electronic signature, which are often set in white. */
const WORDS_MIN = 4;
const WORD = /(?<!\S)\p{L}{2,}(?=[\s.,;:!?]|$)/gu;
const WHITE = /^#(?:f[a-f]){3}$/i;

const letters_of = (text: string) => text.normalize('NFKD').replace(/[\s\p{C}]/gu, '');
const length_of = (items: TextItem[]) => items.reduce((sum, { str }) => sum + str.length, 0);
const place_of = ({ str, transform }: TextItem) => `${transform} ${str}`;
const is_tiny = ({ transform: [, , c = 0, d = 0] }: TextItem) => Math.hypot(c, d) <= TINY_MAX;

/**
 * The runs of a page that nobody can see: tiny type and, if `checks_colours`, white type on bare paper. Where it isn't sure,
 * as when something may be painted under the type, it finds none.
 */
export async function find_invisible<Item extends TextItem>(
  page: PDFPageProxy,
  items: Item[],
  checks_colours: boolean,
): Promise<Set<Item>> {
  const white = checks_colours ? await white_on_paper(page, items) : new Set();
  const tiny = items.filter(is_tiny);
  // On a large plan that was printed small, most of the text is tiny.
  const is_plan = 2 * length_of(tiny) > length_of(items);
  const unseen = items.filter((item) => white.has(item) || (!is_plan && is_tiny(item)));
  // White letters with a dark outline are drawn twice.
  const hidden = new Set(unseen);
  const seen = new Set(items.flatMap((item) => (hidden.has(item) ? [] : place_of(item))));
  const found = unseen.filter((item) => !seen.has(place_of(item)));
  const words =
    found
      .map(({ str }) => str)
      .join(' ')
      .match(WORD) ?? [];
  return new Set(words.length >= WORDS_MIN ? found : []);
}

async function white_on_paper<Item extends TextItem>(page: PDFPageProxy, items: Item[]): Promise<Set<Item>> {
  const found = new Set<Item>();
  const { fnArray, argsArray } = await page.getOperatorList();
  const has_white = fnArray.some((operator, at) => operator === OPS.setFillRGBColor && WHITE.test(argsArray[at][0]));
  if (!has_white) return found;
  const { letters, colours, painted } = read_drawing(fnArray, argsArray, page.view);
  let place = 0;
  for (const item of items) {
    const own = letters_of(item.str);
    const end = place + own.length;
    // Both follow the order of the drawing, unless text lies off the page or runs to the left.
    if (letters.slice(place, end) !== own) return new Set();
    const is_white = own !== '' && colours.slice(place, end).every((colour) => colour === 'white');
    if (is_white && !painted.some((box) => lies_on(item, box))) found.add(item);
    place = end;
  }
  // A page of nothing but white text must have its ground from somewhere, if anything is painted on it.
  return found.size === items.filter(({ str }) => str.trim()).length && painted.some(is_area) ? new Set() : found;
}

/** Left, bottom, right and top. */
type Box = number[];

/** The box of a turned or moved page is a point or so wide. */
const is_area = ([left = 0, bottom = 0, right = 0, top = 0]: Box) => (right - left) * (top - bottom) > 100;

/** Whether the beginning, the middle or the end of a run lies in the box. */
function lies_on({ transform, width }: TextItem, [left = 0, bottom = 0, right = 0, top = 0]: Box): boolean {
  const [a = 1, b = 0, c = 0, d = 0, x = 0, y = 0] = transform;
  return [0, 0.5, 1].some((share) => {
    const along = (share * width) / (Math.hypot(a, b) || 1);
    const [at_x, at_y] = [x + along * a + c / 3, y + along * b + d / 3];
    return at_x >= left && at_x <= right && at_y >= bottom && at_y <= top;
  });
}

const FILLS = [OPS.fill, OPS.eoFill, OPS.fillStroke, OPS.eoFillStroke, OPS.closeFillStroke, OPS.closeEOFillStroke];
const STROKES = [OPS.stroke, OPS.closeStroke];
/** Shades, and pictures that the library draws several at a time. */
const PAINTED_ANYWHERE = [
  ...[OPS.shadingFill, OPS.rawFillPath, OPS.paintInlineImageXObjectGroup],
  ...[OPS.paintImageMaskXObjectGroup, OPS.paintImageXObjectRepeat, OPS.paintImageMaskXObjectRepeat],
];
/** A line as thick as this can be the background of a title. */
const THICK = 4;

type State = { matrix: number[]; colour: 'white' | 'other'; line_width: number; is_filled: boolean };

/** The letters of a page, the colour of each, and the boxes that are painted in any colour but white. */
function read_drawing(operators: number[], values_of: PDFValues[], whole_page: Box) {
  let letters = '';
  const colours: State['colour'][] = [];
  const painted: Box[] = [];
  const saved: State[] = [];
  let state: State = { matrix: [1, 0, 0, 1, 0, 0], colour: 'other', line_width: 1, is_filled: true };

  const transform = (matrix: ArrayLike<number>) => Util.transform(state.matrix, Array.from(matrix));
  function paint(box: ArrayLike<number>): void {
    const bounds = [Infinity, Infinity, -Infinity, -Infinity];
    Util.axialAlignedBoundingBox(box, state.matrix, bounds);
    painted.push(bounds);
  }
  function paint_path([operator, , box]: PDFValues): void {
    const [left = 0, bottom = 0, right = 0, top = 0] = box ?? [];
    const half = state.line_width / 2;
    const is_thick = state.line_width * Math.hypot(state.matrix[0] ?? 1, state.matrix[1] ?? 0) >= THICK;
    if (FILLS.includes(operator) && state.colour !== 'white') paint([left, bottom, right, top]);
    if (STROKES.includes(operator) && is_thick) paint([left - half, bottom - half, right + half, top + half]);
  }

  for (const [index, operator] of operators.entries()) {
    const values = values_of[index] ?? [];
    const [value] = values;
    switch (operator) {
      case OPS.save:
        saved.push(state);
        break;
      case OPS.paintFormXObjectBegin:
        saved.push(state);
        if (value) state = { ...state, matrix: transform(value) };
        break;
      case OPS.restore:
      case OPS.paintFormXObjectEnd:
        state = saved.pop() ?? state;
        break;
      case OPS.transform:
        state = { ...state, matrix: transform(values) };
        // A picture is a square of side 1, stretched to its size.
        paint([0, 0, 1, 1]);
        break;
      case OPS.setFillRGBColor:
        state = { ...state, colour: WHITE.test(value) ? 'white' : 'other' };
        break;
      case OPS.setFillColorN:
      case OPS.setFillTransparent:
        state = { ...state, colour: 'other' };
        break;
      case OPS.setTextRenderingMode:
        state = { ...state, is_filled: value === 0 };
        break;
      case OPS.setLineWidth:
        state = { ...state, line_width: value };
        break;
      case OPS.setGState:
        state = { ...state, line_width: new Map<string, number>(value).get('LW') ?? state.line_width };
        break;
      case OPS.beginAnnotation:
        painted.push(values[1]);
        break;
      case OPS.constructPath:
        paint_path(values);
        break;
      case OPS.showText: {
        const shown = letters_of(value.map((glyph: { unicode?: string }) => glyph.unicode ?? '').join(''));
        letters += shown;
        colours.push(...Array<State['colour']>(shown.length).fill(state.is_filled ? state.colour : 'other'));
        break;
      }
      default:
        if (PAINTED_ANYWHERE.includes(operator)) painted.push(whole_page);
    }
  }
  return { letters, colours, painted };
}

/** Each operator has values of its own kind. */
type PDFValues = Awaited<ReturnType<PDFPageProxy['getOperatorList']>>['argsArray'][number];
