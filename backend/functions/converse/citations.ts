import { QUOTE_LENGTH_MIN, sentence_finder } from '#contract/documents/answering-sentence.ts';
import { CONVERSE_QUOTE_LENGTH_MAX } from '#contract/documents/model-outputs.ts';
import { OMISSION, type Sentence, sentences_of } from '#contract/documents/text-blocks.ts';
import { find_excerpt } from '../../processing/run/words.ts';

/** "[2]", "[2, 5]", "[2-5]", "[^2]", "[passage 2]", "(passage 2)" or "【2】", with the blank before it. */
const MARKERS = /( ?)(?:[[【]\^?(?:passages? ?)?|\(passages? )(\d{1,3}(?: ?(?:[,;–-]|et) ?\d{1,3})*)[\]】)]/gi;
/** The end of a text that the next piece may turn into a marker. */
const MARKER_START = / ?(?:[[【(][\d,; –^[【pasegt-]{0,60})?$/i;
/** Deeper markers in markers are no slip of a model. */
const NESTED_MAX = 10;

/** None is above `max`: "[1-999]" is short, but would make a long list. */
function numbers_of(range: string, max: number): number[] {
  const [first = 0, last = first] = range.split(/[–-]/).map(Number);
  return Array.from({ length: Math.min(last, max) - first + 1 }, (_, step) => first + step);
}

/** Passes a streamed answer on without the markers that name no passage, and notes those that do. */
export function open_marker_filter(passage_count: number) {
  const cited = new Set<number>();
  let held = '';

  function keep_real(_match: string, blank: string, list: string): string {
    const numbers = list.split(/[,;]|et/i).flatMap((range) => numbers_of(range, passage_count));
    const real = numbers.filter((marker) => marker >= 1);
    for (const marker of real) cited.add(marker);
    return real.length === 0 ? '' : blank + real.map((marker) => `[${marker}]`).join('');
  }

  /** Removing a marker can join what stood around it into another one, as in "[[99]7]". */
  function with_real_markers(text: string): string {
    let [previous, kept] = ['', text];
    for (let pass = 0; kept !== previous && pass < NESTED_MAX; pass += 1) {
      [previous, kept] = [kept, kept.replace(MARKERS, keep_real)];
    }
    return kept;
  }

  return {
    cited,
    /** Returns the text that can be shown now. A marker split between two chunks is held back until it is complete. */
    push(piece: string): string {
      const text = with_real_markers(held + piece);
      const end = text.search(MARKER_START);
      held = text.slice(end);
      return text.slice(0, end);
    },
    /** What was still held back when the answer ended. */
    rest: () => held,
  };
}

export const without_markers = (text: string) => text.replace(MARKERS, '');

/** The sentence of a passage that answers a question best. */
export function best_sentence(
  passage: Parameters<ReturnType<typeof sentence_finder>>[0],
  question: string,
): string | null {
  const best = sentence_finder(question)(passage);
  return best && bounded_quote(best);
}

/** What leads on to a sentence takes no more than half of the room. */
function bounded_quote({ opening, text }: Pick<Sentence, 'opening' | 'text'>): string {
  const quote = opening + text;
  if (quote.length <= CONVERSE_QUOTE_LENGTH_MAX) return quote;
  const half = CONVERSE_QUOTE_LENGTH_MAX / 2;
  if (opening.length > half) return bounded_quote({ opening: `${shortened(opening, half)} `, text });
  return shortened(quote, CONVERSE_QUOTE_LENGTH_MAX);
}

const shortened = (text: string, max: number) => `${cut_at_word(text, max - OMISSION.length - 2)} ${OMISSION}`;

/** At most `max` units of a text, ending with a whole word where there is one. */
export function cut_at_word(text: string, max: number): string {
  if (text.length <= max) return text;
  const blank = text.lastIndexOf(' ', max);
  return text.slice(0, blank > 0 ? blank : max).replace(/[\uD800-\uDBFF]$/, '');
}

/**
 * The sentences of the passage that a model quotes from, or null when it made the words up. They are whole: of "Il n’est pas
 * établi que le bail est nul", the end alone says the opposite.
 */
export function checked_quote(passage: string, quote: string): string | null {
  const sentences = sentences_of(passage);
  const text = text_of(sentences);
  // Both replacements keep the length, so that a position in one text holds in the other.
  const comparable = (value: string) => value.replace(/[’‘]/g, "'").replace(/\s/g, ' ');
  const wanted = comparable(text_of(sentences_of(quote)));
  const start = comparable(text).indexOf(wanted);
  const place = start >= 0 ? { start, end: start + wanted.length } : find_excerpt(text, quote);
  if (!place || place.end - place.start < QUOTE_LENGTH_MIN) return null;
  let end = -1;
  const quoted = sentences.filter((sentence) => {
    const from = end + 1;
    end = from + sentence.text.length;
    return from < place.end && end > place.start;
  });
  const [{ opening, columns } = { opening: '', columns: '' }] = quoted;
  return bounded_quote({ opening: opening + columns, text: text_of(quoted) });
}

const text_of = (sentences: Sentence[]) => sentences.map(({ text }) => text).join(' ');
