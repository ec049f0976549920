import { decided_date, find_notice, type Notice } from './find-notice.ts';
import { type LabelScore, score_labels } from './label-scores.ts';
import { lexical_vector } from './lexical-vector.ts';
import { type Clues, read_clues } from './mentions.ts';
import { build_outline, type Candidate, find_candidates, type Heading } from './outline.ts';
import { cut_passages, type Passage } from './passages.ts';
import { searched_text, vector_literal } from './vectors.ts';
import { tidy } from './words.ts';
import type { DetectedDate } from './written-dates.ts';

/** A line that may be a heading, with the beginning of what follows it. */
export type GuessedHeading = Pick<Heading, 'title' | 'char_start'> & { following: string };
type Pattern = { pattern: string; level: number; count: number; example: string };

export type Survey = {
  outline: Heading[];
  headings: {
    found: number;
    guessed: number;
    patterns: Pattern[];
    /** The first of the guessed ones, for a model to judge. */
    to_judge: GuessedHeading[];
  };
  notice: Notice;
  date: DetectedDate | undefined;
  passages: Passage[];
  /** The lexical vector of each passage, as the database reads an array. */
  vectors: string[];
  clues: Clues;
  /** For each of the firm's labels. */
  scores: LabelScore[];
};

export type SurveyQuestion = {
  title: string;
  page_starts: readonly number[];
  /** The stored outline, if it was made from this text. */
  outline: Heading[] | null;
  /** Where the guessed headings begin that a model has struck out. */
  struck_out?: readonly number[];
  labels: readonly string[];
};

const JUDGED_MAX = 200;
const CONTEXT_CHARACTERS = 100;

/** All that the processes of a run need to know of a text, in one go: it is sent to another process only once. */
export function survey(markdown: string, question: SurveyQuestion): Survey {
  const { title, page_starts, struck_out = [], labels } = question;
  const candidates = question.outline ? [] : find_candidates(markdown);
  const guessed = candidates.filter(({ is_guessed }) => is_guessed);
  const headings = candidates.filter(({ char_start }) => !struck_out.includes(char_start));
  const outline = question.outline ?? build_outline(markdown, headings);
  const passages = cut_passages(markdown, outline, page_starts);
  const notice = find_notice(markdown);
  return {
    outline,
    headings: {
      found: candidates.length,
      guessed: guessed.length,
      patterns: patterns_of(candidates),
      to_judge: guessed.slice(0, JUDGED_MAX).map(({ title, char_start, char_end }) => {
        const following = tidy(markdown.slice(char_end, char_end + CONTEXT_CHARACTERS), CONTEXT_CHARACTERS);
        return { title, char_start, following };
      }),
    },
    notice,
    date: decided_date(notice),
    passages,
    vectors: passages.map((passage) => vector_literal(lexical_vector(searched_text(passage)))),
    clues: read_clues(markdown),
    scores: score_labels(markdown, title, labels),
  };
}

function patterns_of(candidates: readonly Candidate[]): Pattern[] {
  const patterns = new Map<string, Pattern>();
  for (const { pattern, level, title } of candidates) {
    const known = patterns.get(pattern) ?? { pattern, level, count: 0, example: title };
    patterns.set(pattern, { ...known, count: known.count + 1 });
  }
  return [...patterns.values()];
}
