import { VECTOR_PLACES } from '../../providers/vector-space.ts';
import { plain_words } from './words.ts';

const STOP_WORDS = new Set(
  plain_words(`les des une aux que qui quoi dont est sont été être était sera ont avoir avait fait par pour sur sous dans
    avec sans entre vers chez son ses leur notre votre nos vos mes ces cet cette elle ils nous vous lui pas plus mais
    ainsi donc tout tous toute comme lorsque peut doit même autre`),
);
const STEM_MIN = 4;
const ENDING = /(?:issement|ement|ation|ateur|atrice|able|euse|eur|ique|ite|ive|ant|ent|ait|ee|er|ez|ir|if|e)$/;

/**
 * The vector of a text for a library without a model: each word stem is hashed to a place, with the weight
 * 1 + ln(count). It has length 1, or is all zeros for a text without words.
 */
export function lexical_vector(text: string): number[] {
  const counts = new Map<number, number>();
  for (const word of plain_words(text)) {
    if (word.length < 3 || STOP_WORDS.has(word)) continue;
    const stem = word.replace(ENDING, '');
    const place = hash(stem.length >= STEM_MIN ? stem : word) % VECTOR_PLACES;
    counts.set(place, (counts.get(place) ?? 0) + 1);
  }
  const weight = (count: number) => 1 + Math.log(count);
  const norm = Math.hypot(...[...counts.values()].map(weight));
  const vector = new Array<number>(VECTOR_PLACES).fill(0);
  for (const [place, count] of counts) vector[place] = weight(count) / norm;
  return vector;
}

/** FNV-1a. Stored vectors depend on it: another function needs another name for the lexical space. */
function hash(word: string): number {
  let value = 0x811c9dc5;
  for (let index = 0; index < word.length; index += 1) value = Math.imul(value ^ word.charCodeAt(index), 0x01000193);
  return (value ^ (value >>> 16)) >>> 0;
}
