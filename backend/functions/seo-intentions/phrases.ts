import { INTENTION_KEYWORD_LENGTH_MAX, INTENTION_KEYWORDS_MAX } from '#contract/seo/briefs-and-publication.ts';
import { normalised_text } from '../../database/normalised-text.ts';
import { tidy } from '../../processing/run/words.ts';

const word_set = (words: string) => new Set(normalised_text(words).split(' '));

/** They stand inside a keyword ("rupture du bail"), never at its ends. */
const LINKS = word_set('de du des d l la le les à au aux en pour par sans');
/** They end a keyword: the words that only build the sentence, or say that an article is to be written. */
const BREAKS =
  word_set(`un une et ou mais donc car ni que qu qui quoi dont où quand comment pourquoi combien quel quelle
  quels quelles si ce cet cette ces c s se son sa ses leur leurs mon ma mes notre nos votre vos je j on il elle ils elles
  nous vous y ne n pas plus sur sous dans avec entre vers chez contre après avant pendant lors lorsque depuis est sont être
  ont avoir fait faire faut peut peuvent doit doivent veut voudrais aimerais écrire rédiger expliquer expliquant explique
  présenter parler savoir comprendre obtenir article billet page sujet idée cas tout tous`);
const KEYWORD_WORDS_MAX = 6;

/** Keeps the first of the texts that differ only by case, accents or punctuation, each on one line and bounded. */
export function distinct_phrases(texts: string[], length: number): string[] {
  const phrases = new Map<string, string>();
  for (const text of texts) {
    const key = normalised_text(text);
    if (key && !phrases.has(key)) phrases.set(key, tidy(text, length));
  }
  return [...phrases.values()];
}

/** The groups of words of an idea that could be searched for, the longest first. */
export function keywords_by_rules(idea: string): string[] {
  const groups: string[][] = [[]];
  for (const token of idea.toLowerCase().match(/[\p{L}\d]+(?:-[\p{L}\d]+)*['’]?|[^\s\p{L}\d]/gu) ?? []) {
    const word = normalised_text(token.replace(/-(?:t-)?(?:ils?|elles?|on|je|vous)$/, ''));
    if (word === '' || BREAKS.has(word)) groups.push([]);
    else groups.at(-1)?.push(token);
  }
  const is_content = (token: string) => !LINKS.has(normalised_text(token));
  const trimmed = (tokens: string[]) =>
    tokens.slice(tokens.findIndex(is_content), tokens.findLastIndex(is_content) + 1);
  const keywords = groups
    .map((group) => trimmed(trimmed(group).slice(0, KEYWORD_WORDS_MAX)))
    .sort((one, other) => other.length - one.length)
    .map((tokens) => tokens.join(' ').replace(/(['’]) /g, '$1'));
  return distinct_phrases(keywords, INTENTION_KEYWORD_LENGTH_MAX).slice(0, INTENTION_KEYWORDS_MAX);
}

const NUMBERING =
  /^(?:(?:article|art\.|titre|chapitre|section|partie|annexe) )?(?:[\d.]+ |(?:[\d.]+|[IVX]+|[A-H]) ?[-–—.):])[-–—.): ]*/i;
const FORMAL_HEADING =
  /^(?:par ces motifs|(?:rappel|expose) d|entre les|faits et|pieces|sommaire|table des|objet d|fait a|en foi)/;

/**
 * The headings of a document that could be the subject of an article. One with a figure or a proper noun is about the
 * client's case, and must not become a public subject.
 */
export function themes_of_headings(headings: string[]): string[] {
  return headings
    .map((heading) => heading.replace(NUMBERING, '').replace(/^sur (?=l)/i, ''))
    .filter((theme) => {
      const words = normalised_text(theme).split(' ');
      const content = words.filter((word) => !LINKS.has(word) && !BREAKS.has(word));
      return content.length >= 2 && !/\d|.\p{Lu}/u.test(theme) && !FORMAL_HEADING.test(words.join(' '));
    });
}
