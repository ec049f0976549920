import { CONVERSE_QUOTE_LENGTH_MAX } from '#contract/documents/model-outputs.ts';
import { without_accents } from '#contract/kit/letter-forms.ts';

/** "[2]", "[2, 5]", "[2-5]", "[passage 2]" or "【2】", with the blank before it. */
const MARKERS = /( ?)[[【](?:passages? ?)?(\d{1,3}(?: ?(?:[,;–-]|et) ?\d{1,3})*)[\]】]/gi;
/** The end of a text that the next piece may turn into a marker. */
const MARKER_START = / ?(?:[[【][\d,; –[【pasegt-]{0,60})?$/i;
/** The blank between two sentences, which doesn't follow an initial or a common abbreviation. */
const SENTENCE_END = /(?<=[.!?])(?<!(?:^|[^\p{L}])(?:\p{Lu}|MM|[Aa]rt|[Cc]f|Cass|[Cc]iv|[Ss]oc|[Cc]om)\.) (?=\p{Lu})/u;
/** Deeper markers in markers are no slip of a model. */
const NESTED_MAX = 10;
/** The reader highlights nothing shorter. */
const QUOTE_LENGTH_MIN = 8;
/** Words that begin alike count as the same, which is enough to choose between the sentences of one passage. */
const STEM_LENGTH = 5;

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

/** A Markdown text as the reader shows it, line by line. */
function plain_lines(markdown: string): string[] {
  return markdown
    .split('\n')
    .filter((line) => !/^\s*(?:```|[-|:][-|: ]*$|$)/.test(line))
    .map((line) =>
      line
        .replace(/^\s*(?:#{1,6}|>+|[-*+]|\d+\.)\s+/, '')
        .replace(/!?\[([^[\]]*)\]\([^()]*\)/g, '$1')
        .replace(/\\([^\w\s]|_)|\[\^\w+\]:?|[*`]+|(\|)/g, (_match, escaped, bar) => escaped ?? (bar ? ' ' : ''))
        .replace(/[ \t]+/g, ' ')
        .trim(),
    )
    .filter(Boolean);
}

function stems_of(text: string): Set<string> {
  const bare = without_accents(text).toLowerCase();
  return new Set(bare.match(/\p{L}{4,}|\d+/gu)?.map((word) => word.slice(0, STEM_LENGTH)));
}

/** The sentence of a passage that shares most words with a text. A heading is chosen only where nothing else is. */
export function best_sentence(passage: string, about: string): string | null {
  const wanted = stems_of(about);
  const sentences_of = (markdown: string) =>
    plain_lines(markdown)
      .flatMap((line) => line.split(SENTENCE_END))
      .filter((sentence) => sentence.length >= QUOTE_LENGTH_MIN);
  const of_body = sentences_of(passage.replace(/^#{1,6} .*$/gm, ''));
  const [best] = (of_body.length > 0 ? of_body : sentences_of(passage))
    .map((sentence) => ({ sentence, shared: [...stems_of(sentence)].filter((stem) => wanted.has(stem)).length }))
    .sort((one, other) => other.shared - one.shared);
  return best ? cut_at_word(best.sentence, CONVERSE_QUOTE_LENGTH_MAX) : null;
}

/** At most `max` units of a text, ending with a whole word where there is one. */
export function cut_at_word(text: string, max: number): string {
  if (text.length <= max) return text;
  const blank = text.lastIndexOf(' ', max);
  return text.slice(0, blank > 0 ? blank : max).replace(/[\uD800-\uDBFF]$/, '');
}

/** The quote as the passage has it, or null when a model made it up. */
export function checked_quote(passage: string, quote: string): string | null {
  const text = plain_lines(passage).join(' ');
  // Both replacements keep the length, so that a position in one text holds in the other.
  const comparable = (value: string) => value.replace(/[’‘]/g, "'").replace(/\s/g, ' ');
  const wanted = comparable(plain_lines(quote).join(' '));
  const start = comparable(text).indexOf(wanted);
  return wanted.length >= QUOTE_LENGTH_MIN && start >= 0 ? text.slice(start, start + wanted.length) : null;
}
