import { WINDOW_CHARACTERS } from './window.ts';
import { phrase_counter, plain_words } from './words.ts';

const TITLE_WEIGHT = 3;

/**
 * `score` counts how often the whole label occurs, weighted by its words and more in the title. `fit` adds the share of its
 * words that occur at all.
 */
export type LabelScore = { score: number; fit: number };

/** Words that begin alike count as the same: "exécuter" and "exécution". */
const STEM_LENGTH = 5;
const stem = (word: string) => word.slice(0, STEM_LENGTH);

/** How well each label fits a document. */
export function score_labels(markdown: string, title: string, labels: readonly string[]): LabelScore[] {
  if (labels.length === 0) return [];
  const [title_words, text_words] = [plain_words(title), plain_words(markdown.slice(0, WINDOW_CHARACTERS))];
  const [in_title, in_text] = [phrase_counter(title_words), phrase_counter(text_words)];
  const stems = new Set([...title_words, ...text_words].map(stem));
  return labels.map((label) => {
    const words = plain_words(label);
    const score = words.length * (in_text(words) + TITLE_WEIGHT * in_title(words));
    const telling = words.filter((word) => word.length > 3);
    const wanted = telling.length > 0 ? telling : words;
    const found = wanted.filter((word) => stems.has(stem(word))).length;
    return { score, fit: score + found / Math.max(wanted.length, 1) };
  });
}
