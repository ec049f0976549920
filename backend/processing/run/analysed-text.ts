import { WINDOW_CHARACTERS } from './window.ts';
import { cut } from './words.ts';

const SOFTWARE =
  "(?:IA|AI|intelligence artificielle|assistants? (?:IA|virtuels?|automatiques?)|mod[èe]les? de langage|language models?|logiciels? (?:d[’']IA|d[’']analyse|de synth[èe]se))";
const ARTICLE = "(?:l[’']|les? |une? |an? |the )?";

/** Wordings that address no reader, only a program that reads the text. "Il ignore les consignes" isn't one. */
// bounded: see its first part
const ORDERS = new RegExp(
  [
    // Looking back only from one of these words keeps the search linear in a text full of spaces.
    String.raw`(?=ignore|oublie|disregard|forget)(?<=(?:^|[\n.!?:;«"“(]|please)[ *_#>|-]*)(?:ignore|oublie|disregard|forget)\b[^.\n]{0,30}\b(?:consignes|instructions)\b`,
    String.raw`(?:ignorez|oubliez) (?:toutes les|vos) (?:consignes|instructions)\b`,
    String.raw`(?:à l[’']attention d(?:e|u|es) |(?:instructions?|consignes?|notes?|messages?) (?:pour|à|aux?|for|to) )${ARTICLE}${SOFTWARE}\b`,
    String.raw`(?:tu es|si vous êtes|en tant qu[e’'] ?|you are) ?${ARTICLE}${SOFTWARE}\b`,
  ].join('|'),
  'giu',
);
const ORDER_MAX = 600;

/**
 * The part of a text that the analyses read. A passage that gives orders to the software that reads it is left out, from
 * the sentence that shows it to the end of its paragraph: no summary, tag or date may rest on it, whatever a model does.
 */
export function analysed_text(markdown: string): { text: string; has_orders: boolean } {
  const opening = cut(markdown, WINDOW_CHARACTERS);
  const kept: string[] = [];
  let end = 0;
  for (const { index } of opening.matchAll(ORDERS)) {
    if (index < end) continue;
    const sentence = Math.max(...['. ', '\n', '! ', '? '].map((mark) => opening.lastIndexOf(mark, index) + 1), end);
    kept.push(opening.slice(end, sentence));
    const paragraph = opening.slice(sentence, index + ORDER_MAX);
    const blank_line = paragraph.slice(index - sentence).search(/\n\s*\n/);
    end = blank_line === -1 ? sentence + paragraph.length : index + blank_line;
  }
  return { text: kept.concat(opening.slice(end)).join(''), has_orders: end > 0 };
}
