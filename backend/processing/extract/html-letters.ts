import { has_only_numbers, lowered_text, raised_text } from '#contract/kit/raised-text.ts';
import { is_hidden_text } from './blocks.ts';

type Node = {
  nodeType: number;
  nodeName: string;
  nodeValue: string | null;
  firstChild: Node | null;
  nextSibling: Node | null;
};
/** The little of the DOM that the reader uses: the back end is compiled without the browser's types. */
export type Element = Node & {
  textContent: string | null;
  parentElement: Element | null;
  previousElementSibling: Element | null;
  nextElementSibling: Element | null;
  firstElementChild: Element | null;
  children: ArrayLike<Element>;
  getAttribute(name: string): string | null;
  closest(selector: string): Element | null;
  querySelector(selector: string): Element | null | undefined;
  querySelectorAll(selector: string): ArrayLike<Element>;
};

/** How the letters inside an element look. */
type Look = {
  position: 'super' | 'sub' | 'baseline';
  is_white: boolean;
  is_tiny: boolean;
  /** It takes its room on the page, but shows nothing there. */
  is_blank: boolean;
  /** Something is painted under them, or around them: white ones can be seen. */
  has_ground: boolean;
};

const TEXT = 3;
const ELEMENT = 1;
/** In pixels or points. Nobody reads type of this size. */
const TINY_MAX = 2;
const WHITE = /^(?:white\b|#(?:fff|(?:f[a-f]){3})(?![\da-f])|rgba?\(\s*255[\s,]+255[\s,]+255\b)/i;
const NO_GROUND = /^(?:none|transparent|initial|inherit|unset)\b/i;
/** White letters may stand out from these, or from what they are laid over. */
const OUTLINES = ['text-shadow', '-webkit-text-stroke', '-webkit-text-fill-color', 'background-clip', 'filter'];
/** A page may show its parts one by one, as it is read. */
const MOVEMENTS = ['transition', 'transform', 'animation', 'animation-name'];

const POSITIONS = new Map<string, Look['position']>([
  ['SUP', 'super'],
  ['super', 'super'],
  ['SUB', 'sub'],
  ['sub', 'sub'],
  ['baseline', 'baseline'],
]);

const is_painted = (ground: string) =>
  !(WHITE.test(ground) || NO_GROUND.test(ground)) || /url\(|gradient/i.test(ground);

/**
 * Makes raised and lowered numbers characters of their own, and takes out the text that nobody sees on the page, which it
 * returns. `is_left_out` tells the elements that aren't on the page at all. Where it isn't sure, as with stylesheets, it leaves the text.
 */
export function read_looks(root: Element, is_left_out: (element: Element) => boolean): string {
  const css = Array.from(root.querySelectorAll('style'), ({ textContent }) => textContent ?? '').join('\n');
  const has_sheets = css !== '' || Boolean(root.querySelector('link[rel~="stylesheet"]'));
  const grounds = Array.from(
    css.matchAll(/background(?:-color|-image)?\s*:\s*([^;}]+)/gi),
    ([, ground = '']) => ground,
  );
  // The classes of a post belong to its site's stylesheet, which isn't there.
  const may_have_ground =
    (css === '' && Boolean(root.querySelector('[class]'))) ||
    Boolean(root.querySelector('link[rel~="stylesheet"], [style*="absolute"], [style*="fixed"]')) ||
    grounds.some(is_painted) ||
    /absolute|fixed/.test(css);

  const hidden: Node[] = [];
  let before = '';
  let shown = 0;
  const plain = { position: 'baseline' as const, is_white: false, is_tiny: false, is_blank: false };
  const paper: Look = { ...plain, has_ground: may_have_ground };
  const open: { node: Node | null; look: Look }[] = [
    { node: root.firstChild, look: root.parentElement ? look_of(root.parentElement, paper, false) : paper },
  ];
  for (let next = open.pop(); next; next = open.pop()) {
    const { node, look } = next;
    if (!node) continue;
    open.push({ node: node.nextSibling, look });
    if (node.nodeType === ELEMENT && is_element(node) && !is_left_out(node)) {
      open.push({ node: node.firstChild, look: look_of(node, look, has_sheets) });
    }
    const text = node.nodeValue ?? '';
    if (node.nodeType !== TEXT || !text.trim()) continue;
    if (look.is_blank || look.is_tiny || (look.is_white && !look.has_ground)) hidden.push(node);
    else shown += text.length;
    if (look.position === 'super') node.nodeValue = raised_text(text);
    if (look.position === 'sub' && /\d$/.test(before)) node.nodeValue = lowered_text(text);
    before = text;
  }
  const texts = hidden.map(({ nodeValue }) => (nodeValue ?? '').trim());
  // Most of a text isn't hidden: a site's own stylesheet may give its white letters a dark page.
  if (texts.join('').length > shown || !is_hidden_text(texts)) return '';
  for (const node of hidden) node.nodeValue = '';
  return texts.join(' ');
}

const is_element = (node: Node): node is Element => 'getAttribute' in node;

/** What an element inherits and what it states. A stylesheet may state something else for what is inside. */
function look_of(element: Element, around: Look, has_sheets: boolean): Look {
  const look = has_sheets ? { ...around, is_white: false, is_tiny: false } : { ...around };
  const style = read_style(element.getAttribute('style') ?? '');
  const colour = style.get('color') ?? element.getAttribute('color');
  const ground = ['background', 'background-color', 'background-image'].flatMap((name) => style.get(name) ?? []);
  const grounds = [...ground, element.getAttribute('bgcolor') ?? [], element.getAttribute('background') ?? []].flat();
  if (colour) look.is_white = WHITE.test(colour);
  if (grounds.some(is_painted) || OUTLINES.some((name) => style.has(name))) look.has_ground = true;

  const position = POSITIONS.get(style.get('vertical-align') ?? element.nodeName);
  if (position) look.position = has_only_numbers(element.textContent ?? '') ? position : 'baseline';
  const size = style.get('font-size');
  if (size) look.is_tiny = Number(/^([\d.]+)(?:px|pt)?$/.exec(size)?.[1] ?? Infinity) <= TINY_MAX;
  if (!MOVEMENTS.some((name) => style.has(name))) {
    const visibility = style.get('visibility');
    if (visibility) look.is_blank = visibility === 'hidden';
    if (Number(style.get('opacity') ?? 1) === 0) look.is_blank = true;
  }
  return look;
}

/** What an element's own style states, in small letters. */
export const read_style = (style: string) =>
  new Map(
    style.split(';').map((setting): [string, string] => {
      const [name = '', ...value] = setting.split(':');
      const stated = value.join(':').replace('!important', '');
      return [name.trim().toLowerCase(), stated.trim().toLowerCase()];
    }),
  );
