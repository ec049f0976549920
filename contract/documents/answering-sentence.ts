import { without_accents } from '#contract/kit/letter-forms.ts';

/** The blank between two sentences, which doesn't follow an initial or a common abbreviation. */
const SENTENCE_END = /(?<=[.!?])(?<!(?:^|[^\p{L}])(?:\p{Lu}|MM|[Aa]rt|[Cc]f|Cass|[Cc]iv|[Ss]oc|[Cc]om)\.) (?=\p{Lu})/u;
/** The reader highlights nothing shorter. */
export const QUOTE_LENGTH_MIN = 8;
/** Words that begin alike count as the same, which is enough to choose between the sentences of one document. */
const STEM_LENGTH = 5;

/** The words of a question that say nothing of its subject, as stems. */
const ASKING =
  /^(?:quell?|quels|comme|combi|quand|pourq|date|monta|dans|pour|avec|sans|sont|cette|leurs?|entre|etre|fait|faire)$/;
/** A name tells which document is meant, not what is asked about it; so does the word before it: "la société Martin". */
// bounded: it looks back only from a letter
const NAME = /(?=\p{L})(?<=\p{L}[’' ]+)(?:\p{Ll}{4,} )?\p{Lu}[\p{L}-]+/gu;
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

/** A Markdown text as the reader shows it, line by line. */
export function plain_lines(markdown: string): string[] {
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

const bare = (text: string) => without_accents(text).toLowerCase();

const stems_of = (text: string) =>
  new Set(
    bare(text)
      .match(/\p{L}{4,}|\d+/gu)
      ?.map((word) => word.slice(0, STEM_LENGTH)),
  );

type Passage = { content: string; title?: string; heading_path?: string[] };
export type AnsweringSentence = {
  text: string;
  score: number;
  /** The sentence or its headings hold a word of the question. A letterhead that only stands in a good document doesn't. */
  is_about: boolean;
};

/**
 * Prepares a question, and returns a function that finds the sentence of a passage that answers it best. A heading is
 * chosen only where nothing else is.
 */
export function sentence_finder(question: string): (passage: Passage) => AnsweringSentence | null {
  const names = stems_of(question.match(NAME)?.join(' ') ?? '');
  const wanted = [...stems_of(question)].filter((stem) => !ASKING.test(stem));
  const figure = FIGURES.find(({ asked }) => asked.test(bare(question)))?.given;

  return ({ content, title = '', heading_path = [] }) => {
    const [titled, headed] = [stems_of(title), stems_of(heading_path.join(' '))];
    function weigh(text: string): AnsweringSentence {
      const said = stems_of(text);
      const score = wanted.reduce((sum, stem) => {
        const weight = said.has(stem) ? 1 : headed.has(stem) || titled.has(stem) ? KNOWN_WEIGHT : 0;
        return sum + weight * (names.has(stem) ? NAME_WEIGHT : 1);
      }, 0);
      const has_figure = score > 0 && figure?.test(bare(text));
      return {
        text,
        score: has_figure ? score + FIGURE_WEIGHT : score,
        is_about: wanted.some((stem) => said.has(stem) || headed.has(stem)),
      };
    }
    const sentences_of = (markdown: string) =>
      plain_lines(markdown)
        .flatMap((line) => line.split(SENTENCE_END))
        .filter((sentence) => sentence.length >= QUOTE_LENGTH_MIN);
    const of_body = sentences_of(content.replace(/^#{1,6} .*$/gm, ''));
    const [best = null] = (of_body.length > 0 ? of_body : sentences_of(content))
      .map(weigh)
      .sort((one, other) => other.score - one.score);
    return best;
  };
}
