import { without_direction_marks } from '#contract/kit/text-limits.ts';
import { normalised_text } from '../../database/normalised-text.ts';

/** The words of a text without accents, case and plural endings, as the SQL function `mots` makes them. */
export function plain_words(text: string): string[] {
  const singular = normalised_text(text)
    .replace(/\b(b|trav|vitr|cor|em|soupir|vant)aux\b/g, '$1ail')
    .replace(/eaux\b/g, 'eau')
    .replace(/(?<=\w\w)aux\b/g, 'al')
    .replace(/(?<=\w\w\w)[sx]\b/g, '');
  return singular ? singular.split(' ') : [];
}

/** Returns a function that counts how often a sequence of words occurs among these. */
export function phrase_counter(words: readonly string[]): (phrase: readonly string[]) => number {
  const places = new Map<string, number[]>();
  for (const [place, word] of words.entries()) {
    const known = places.get(word);
    if (known) known.push(place);
    else places.set(word, [place]);
  }
  return (phrase) =>
    places.get(phrase[0] ?? '')?.filter((place) => phrase.every((word, index) => words[place + index] === word))
      .length ?? 0;
}

/** Shorter excerpts would be found in any text. */
const EXCERPT_MIN = 8;

/** Models shorten what they copy: "le loyer […] est dû", "(...)". */
const OMISSION = /[[(]?(?:…|\.{3,})[\])]?/;

/**
 * Returns a function that tells whether an excerpt appears in the text, whatever its case, accents, blanks ("1 920 €")
 * and punctuation. The parts of a shortened one must follow each other.
 */
export function excerpt_checker(text: string): (excerpt: string) => boolean {
  const without_blanks = (part: string) => part.replaceAll(' ', '');
  const known = without_blanks(normalised_text(text));
  return (excerpt) => {
    const parts = excerpt.split(OMISSION).map(normalised_text).filter(Boolean);
    let end = 0;
    return (
      parts.some((part) => part.length >= EXCERPT_MIN) &&
      parts.every((part) => {
        const wanted = without_blanks(part);
        const start = known.indexOf(wanted, end);
        end = start + wanted.length;
        return start >= 0;
      })
    );
  };
}

/** The place of an excerpt in the text, whatever its punctuation and blanks; of a shortened one, that of its longest part. */
export function find_excerpt(text: string, excerpt: string): { start: number; end: number } | undefined {
  const [longest = ''] = excerpt.split(OMISSION).sort((one, other) => other.length - one.length);
  const words = longest.match(/[\p{L}\p{N}]+/gu);
  // The last word may have been cut, with a text that was too long.
  const found = words && new RegExp(`(?<!\\p{L})${words.join('[^\\p{L}\\p{N}]+')}`, 'iu').exec(text);
  return found ? { start: found.index, end: found.index + found[0].length } : undefined;
}

/** Cuts a text without splitting a surrogate pair, half of which the database would refuse. */
export const cut = (text: string, length: number) => text.slice(0, length).replace(/[\uD800-\uDBFF]$/, '');

/** A text from a model or an excerpt as it can be stored: on one line, bounded, without control characters. */
export const tidy = (text: string, length: number) =>
  cut(
    without_direction_marks(text)
      .replace(/[\s\p{Cc}\p{Cs}]+/gu, ' ')
      .trim(),
    length,
  );
