import { without_accents } from '#contract/kit/letter-forms.ts';
import { needs_heading, OMISSION, type Sentence, sentences_of } from './text-blocks.ts';

/** The reader highlights nothing shorter. */
export const QUOTE_LENGTH_MIN = 8;
/**
 * Words that begin alike count as the same, which is enough to choose between the sentences of one document. Between two
 * long words five letters would say too little: "interjeté" is not "intérêts".
 */
const STEM_LENGTH = 5;
const LONG_WORD = 8;

/** The words of a question that say nothing of its subject, as stems. */
const ASKING =
  /^(?:quell?|quels|comme|combi|quand|pourqu|date|montan?|dans|pour|avec|sans|sont|cette|leurs?|entre|etre|fait|faire)$/;
/** A name tells which document is meant, not what is asked about it; so does the word before it: "la société Martin". */
// bounded: it looks back only from a letter
const NAME = /(?=\p{L})(?<=\p{L}[’' ]+|\bM\. )(?:\p{Ll}{4,} )?\p{Lu}[\p{L}-]+/gu;
const NAME_WEIGHT = 0.2;
/** What the title and the headings say is known when the sentence is read. */
const KNOWN_WEIGHT = 0.5;
/** The questions that are answered by a figure, and what it looks like. */
const FIGURES = [
  { asked: /\b(?:montant|prix|cout|somme)/, given: /\d\s?(?:€|euros?\b|%)/ },
  { asked: /\bcombien/, given: /\d/ },
  { asked: /\b(?:quand|date|delai|duree)/, given: /\b\d{4}\b|\b(?:jours?|semaines?|mois|ans?|annees?)\b/ },
];
const FIGURE_WEIGHT = 0.5;
/** What somebody owes is seldom said by the words of the question, or beside a name: "Solde débiteur : 1 933,08 €". */
const DEBT = {
  asked: /\bcombien (?:.{1,60} )?doi(?:t|vent)\b/,
  given: /\b(?:soldes?|rest\w{1,4} (?:du|a payer)|net a payer|redevable|devoir|doi(?:t|vent))\b.{0,80}\d/,
};
/** Less than a word of the question: "Combien doit durer l’essai ?" isn't about money. */
const DEBT_WEIGHT = 0.5;

const bare = (text: string) => without_accents(text).toLowerCase();

const is_long = (word: string) => word.length >= LONG_WORD;

/** A long word keeps one letter more, so that "appliquer" is still "application". */
const stem_of = (word: string) =>
  is_long(word) ? word.slice(0, STEM_LENGTH + 1).replace(/q$/, 'c') : word.slice(0, STEM_LENGTH);

/** A number whose thousands are set apart: "28 931,22" is also "28931,22". Where "118 250" is two numbers, they stay words too. */
const GROUPED_NUMBER = /(?<![\d,.])\d{1,3}(?:[ .\u00a0\u2009\u202f]\d{3}){1,3}(?!\d)/g;

function words_of(text: string): string[] {
  const whole = (text.match(GROUPED_NUMBER) ?? []).map((number) => number.replace(/\D/g, ''));
  return [...(bare(text).match(/\p{L}{4,}|\d+/gu) ?? []), ...whole];
}
const stems_of = (text: string) => new Set(words_of(text).map(stem_of));

/** The words of a text. `has` takes a stem; a long and a short word are compared by the letters of the short one. */
function open_words(text: string) {
  const words = words_of(text);
  const stems = new Set(words.map(stem_of));
  const beginnings = new Set(words.filter(is_long).map((word) => word.slice(0, STEM_LENGTH)));
  return {
    has: (stem: string) =>
      stems.has(stem) || (stem.length > STEM_LENGTH ? stems : beginnings).has(stem.slice(0, STEM_LENGTH)),
  };
}

type Passage = { content: string; title?: string; heading_path?: string[] };
export type AnsweringSentence = Sentence & {
  score: number;
  /** The sentence or its headings hold a word of the question. A letterhead that only stands in a good document doesn't. */
  is_about: boolean;
  /** The passage's own text holds a word of the question, not only its title and headings. */
  is_in_text: boolean;
};

/**
 * Prepares a question, and returns a function that finds the sentence of a passage that answers it best. A heading is
 * chosen only where nothing else is.
 */
export function sentence_finder(question: string): (passage: Passage) => AnsweringSentence | null {
  const names = stems_of(question.match(NAME)?.join(' ') ?? '');
  const figure = FIGURES.find(({ asked }) => asked.test(bare(question)))?.given;
  const debt = DEBT.asked.test(bare(question)) ? DEBT.given : undefined;
  const wanted = [...stems_of(question)].filter((stem) => !ASKING.test(stem) && !(debt && /^doi/.test(stem)));

  return ({ content, title = '', heading_path = [] }) => {
    const [titled, headed] = [open_words(title), open_words(heading_path.join(' '))];
    function weigh(sentence: Sentence) {
      const text = sentence.opening + sentence.text;
      const said = open_words(text);
      const above = open_words(sentence.columns);
      const says_debt = debt?.test(bare(text)) ?? false;
      const says_some = says_debt || wanted.some((stem) => said.has(stem) || above.has(stem));
      const score = wanted.reduce(
        (sum, stem) => {
          const weight = said.has(stem) ? 1 : [above, headed, titled].some(({ has }) => has(stem)) ? KNOWN_WEIGHT : 0;
          return sum + weight * (names.has(stem) ? NAME_WEIGHT : 1);
        },
        says_debt ? DEBT_WEIGHT : 0,
      );
      const has_figure = score > 0 && figure?.test(bare(text));
      return {
        ...sentence,
        score: has_figure ? score + FIGURE_WEIGHT : score,
        is_about: says_some || wanted.some(headed.has),
        says_some,
      };
    }
    const all = sentences_of(content);
    const sentences = all.filter(({ text }) => text.length >= QUOTE_LENGTH_MIN);
    const column_names = new Set(all.map(({ columns, block }) => columns && block.lead));
    const of_body = sentences.filter(({ block }) => block.kind !== 'heading' && !column_names.has(block));
    const weighed = (of_body.length > 0 ? of_body : sentences).map(weigh);
    const [best] = weighed.toSorted((one, other) => other.score - one.score);
    if (!best) return null;
    const { says_some: _own, ...answer } = best;
    answer.opening += answer.columns;
    const heading = heading_path.at(-1);
    // Under "The manager may not:", "sell a building" would say the opposite alone.
    if (heading && heading !== title && needs_heading(best.block)) {
      answer.opening = `${heading.replace(/\s?:$/, '')} : ${OMISSION} ${answer.opening}`;
    }
    return { ...answer, is_in_text: wanted.length === 0 || weighed.some(({ says_some }) => says_some) };
  };
}
