import { lowered_text, raised_text } from '#contract/kit/raised-text.ts';
import { child, setting, type XmlElement } from './xml.ts';

const is_deleted = ({ name }: XmlElement) => name === 'del' || name === 'moveFrom';

/** A piece of text as it stands after another. Where one is a formula or a part of it, "2" and "3/12" must not become "23/12". */
export const set_apart = (before: string, piece: string) =>
  /\d$/.test(before) && /^\d/.test(piece) ? ` ${piece}` : piece;

/** A formula on one line: "145,47/143,46". */
export function formula_text(formula: XmlElement): string {
  let text = '';
  let end = '';
  let last: XmlElement | undefined;
  for (const part of formula.children) {
    if (is_deleted(part) || part.name.endsWith('Pr')) continue;
    // A number may be cut into several runs.
    const is_run_on = part.name === 'r' && last?.name === 'r';
    const written = part.name === 'r' ? run_text(part) : part_text(part);
    text += is_run_on ? written : set_apart(end, written);
    end = written || end;
    last = part;
  }
  return text;
}

const run_text = ({ children }: XmlElement) => children.map(({ name, text }) => (name === 't' ? text : '')).join('');

function part_text(part: XmlElement): string {
  const inside = (name: string) => {
    const found = child(part, name);
    return found ? formula_text(found) : '';
  };
  const above = (text: string) => (/^[\d\s]+$/.test(text) ? raised_text(text) : text && `^${one_term(text)}`);
  const below = (text: string) => (/^[\d\s]+$/.test(text) ? lowered_text(text) : text && `_${one_term(text)}`);
  const base = inside('e');
  switch (part.name) {
    case 'f':
      return `${one_term(inside('num'))}/${one_term(inside('den'))}`;
    case 'sSup':
    case 'sSub':
    case 'sSubSup':
      return `${one_term(base)}${below(inside('sub'))}${above(inside('sup'))}`;
    case 'rad':
      return `${above(inside('deg'))}√${one_term(base)}`;
    case 'nary':
      return `${setting(part, 'naryPr', 'chr') ?? '∫'}${below(inside('sub'))}${above(inside('sup'))} ${base}`;
    case 'd': {
      const sign = (name: string, usual: string) => setting(part, 'dPr', name) ?? usual;
      const parts = part.children.filter(({ name }) => name === 'e').map(formula_text);
      return sign('begChr', '(') + parts.join(sign('sepChr', '|')) + sign('endChr', ')');
    }
    case 'm':
    case 'eqArr':
      return part.children
        .filter(({ name }) => name === 'mr' || name === 'e')
        .map((line) => (line.name === 'mr' ? line.children.map(formula_text).join(' ; ') : formula_text(line)))
        .join(' ; ');
    default:
      return formula_text(part);
  }
}

/** In brackets if it has several terms: "(a+b)/2". */
export const one_term = (text: string) =>
  /^[\p{L}\p{N}\s.,€%]*$/u.test(text.trim()) || /^\([^()]*\)$/.test(text) ? text.trim() : `(${text.trim()})`;
