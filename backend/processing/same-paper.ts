import { without_accents } from '#contract/kit/letter-forms.ts';

/** Only the beginnings of the texts are compared. */
export const COMPARED_LENGTH = 4000;
const LOOKALIKES: Readonly<Record<string, string>> = { 0: 'o', 1: 'l', i: 'l', 5: 's', 8: 'b' };

/**
 * Whether two readings of scans are of one paper. Receipts and standard letters differ only in a name, a date or an
 * amount: there a second reading has nothing, or nearly the same letters. Signatures, at the end, are read as anything.
 */
export function is_same_paper(one: string, other: string): boolean {
  return !replaced_words(words_of(one), words_of(other)).some((replaced) => {
    const [before, after] = [drawn(replaced[0]), drawn(replaced[1])];
    // "2025" and "2026" have most of their figures in common.
    if (replaced.every((text) => /\d/.test(text)) && figures_of(before) !== figures_of(after)) return true;
    return replaced.every(is_long) && !looks_alike(before, after);
  });
}

/** Shorter words are lost or added by any reading, but May is a month. */
const is_long = (text: string) => text.length >= 4 || text === 'mai';

/** Whether one of these texts is another reading of the same paper. */
export const find_same_paper = (text: string, others: readonly string[]) =>
  others.some((other) => is_same_paper(text, other));

const words_of = (text: string) =>
  without_accents(text.slice(0, COMPARED_LENGTH), 'NFKD')
    .toLowerCase()
    .match(/[a-z0-9]+/g) ?? [];

const drawn = (text: string) => text.replace(/[01i58]/g, (sign) => LOOKALIKES[sign] ?? sign);

/** Of a drawn text, what may be a figure. */
const figures_of = (text: string) => text.replace(/[^olsb\d]/g, '');

/** Whether more than two thirds of the letters are the same. */
const looks_alike = (one: string, other: string) =>
  3 * common_parts([...one], [...other])(0, 0) > 2 * Math.max(one.length, other.length);

/** What stands between the words that both texts have in common, in their order. What follows the last one is left out. */
function replaced_words(one: string[], other: string[]): [string, string][] {
  const common_from = common_parts(one, other);
  const replaced: [string, string][] = [];
  let [before, after] = ['', ''];
  let [place, other_place] = [0, 0];
  while (common_from(place, other_place) > 0) {
    if (one[place] === other[other_place]) {
      replaced.push([before, after]);
      [before, after] = ['', ''];
      place += 1;
      other_place += 1;
    } else if (common_from(place + 1, other_place) >= common_from(place, other_place + 1)) {
      before += one[place];
      place += 1;
    } else {
      after += other[other_place];
      other_place += 1;
    }
  }
  return replaced;
}

/** Returns a function that tells how many parts the rests of two lists have in common, in their order. */
function common_parts(one: string[], other: string[]): (place: number, other_place: number) => number {
  const width = other.length + 1;
  const counts = new Uint16Array((one.length + 1) * width);
  const common_from = (place: number, other_place: number) => counts[place * width + other_place] ?? 0;
  for (let place = one.length - 1; place >= 0; place -= 1) {
    for (let other_place = other.length - 1; other_place >= 0; other_place -= 1) {
      counts[place * width + other_place] =
        one[place] === other[other_place]
          ? common_from(place + 1, other_place + 1) + 1
          : Math.max(common_from(place + 1, other_place), common_from(place, other_place + 1));
    }
  }
  return common_from;
}
