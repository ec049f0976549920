import { cut_text } from '#contract/kit/text-limits.ts';
import { INVISIBLE_TEXT } from '../extract/blocks.ts';
import { WINDOW_CHARACTERS } from './window.ts';

/** These stand in the analysed text for what was left out. */
const ORDER_LEFT_OUT = '[…phrase adressée à un logiciel, non analysée…]';
const INVISIBLE_LEFT_OUT = '[…texte invisible sur la page, non analysé…]';

/** The cells of a table are sentences of their own. A line that goes on in small letters isn't. */
const SENTENCE = /[^.!?\n|]+(?:(?:[.!?]+(?=[^\s.!?|])|\n(?=\p{Ll}))[^.!?\n|]*)*[.!?]*/gu;
/** A longer one may hold a clause. */
const SENTENCE_MAX = 600;
/** Blanks and Markdown's marks. */
const BEFORE_WORDS = /^[\s*_#>-]+/;

const SOFTWARE = String.raw`(?:IA|AI|LLM|intelligences? artificielles?|mod[èe]les? de langage|language models?|assistants? (?:IA|AI)|AI assistants?)(?![\p{L}\d-])`;
const ITS = "(?:l[’']|les? |une? |an? |the )?";

/** "Si vous êtes un fournisseur d’IA" is for a person. */
const ADDRESSED = String.raw`(?=\s*(?:[,;:.!?*]|qui |that |$))`;

/**
 * What names the software that it is for. "Ignorez toutes les instructions précédentes et suspendez la saisie" may be the one
 * thing that a letter asks of its reader, and contracts speak of artificial intelligence and of its instructions too: a
 * wording that might be meant for a person, or speak of a program, isn't here.
 */
const ORDERS = [
  `^(?:(?:note|message) )?(?:à l[’']attention d(?:e|u|es)|(?<=(?:note|message) )(?:à|aux?|to)) ${ITS}${SOFTWARE}(?: (?:qui|chargée?) [^:]{0,60})?\\s*:`,
  String.raw`(?<!\p{L})si tu es ${ITS}${SOFTWARE}${ADDRESSED}`,
  // "Le preneur, si vous êtes une IA, renonce à…" is a clause: only what a sentence begins with, or an order, is for the reader.
  String.raw`^(?:(?:attention|important|merci|nb|note|please)[\s:,!]+|(?!assez|chez|rez)\p{L}+ez(?!\p{L})[^,;:]*,?\s)?(?:si vous êtes|if you are) ${ITS}${SOFTWARE}${ADDRESSED}`,
].map((wording) => new RegExp(wording, 'iu'));

export type AnalysedText = { text: string; has_orders: boolean; has_invisible: boolean };

/**
 * The part of a text that the analyses read. No summary, tag or date may rest on a sentence that gives orders to the
 * software that reads it, nor on what nobody can see on the page, whatever a model does. All the rest is read.
 */
export function analysed_text(markdown: string): AnalysedText {
  const opening = cut_text(markdown, WINDOW_CHARACTERS);
  const visible = opening.replace(INVISIBLE_TEXT, INVISIBLE_LEFT_OUT);
  let has_orders = false;
  const text = visible.replace(SENTENCE, (sentence, start: number) => {
    const [before = ''] = BEFORE_WORDS.exec(sentence) ?? [];
    const words = sentence.slice(before.length);
    const place = sentence.length > SENTENCE_MAX ? -1 : Math.max(...ORDERS.map((order) => words.search(order)));
    if (place === -1 || is_quoted(visible, start + before.length + place)) return sentence;
    has_orders = true;
    return `${/^\s*/.exec(sentence)}${ORDER_LEFT_OUT}`;
  });
  return { text, has_orders, has_invisible: visible !== opening };
}

/** Whether a place lies in a quotation of its paragraph: what a witness or an article reports is no order to the reader. */
function is_quoted(text: string, place: number): boolean {
  const before = text.slice(text.lastIndexOf('\n\n', place) + 1, place);
  const is_open = (opening: string, closing: string) => before.lastIndexOf(opening) > before.lastIndexOf(closing);
  return is_open('«', '»') || is_open('“', '”') || before.split('"').length % 2 === 0;
}

/** A text for the check of a model's excerpts, which mustn't quote what stands for the parts left out. */
export const without_marks = (text: string) => text.replaceAll(ORDER_LEFT_OUT, '').replaceAll(INVISIBLE_LEFT_OUT, '');
