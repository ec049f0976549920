import type { RinFindingInput } from '#contract/seo/coverage-and-findings.ts';
import { find_excerpt } from '../run/words.ts';
import { find_by_rules } from './rin-rules.ts';

/** What a model has found in this or an earlier version of a text. */
export type EarlierFinding = Omit<RinFindingInput, 'localisation'>;

/**
 * Combines the findings of the rules with those of a model, from this or an earlier version. A model's finding is kept as
 * long as its extract is still in the text. Counts the words too.
 */
export function review_claims(
  markdown: string,
  earlier: readonly EarlierFinding[],
  by_model: readonly RinFindingInput[] = [],
): { findings: RinFindingInput[]; words: number } {
  const still_valid = earlier.flatMap((finding) => {
    const start = markdown.indexOf(finding.extrait);
    return start === -1 ? [] : { ...finding, localisation: { start, end: start + finding.extrait.length } };
  });
  const findings = find_by_rules(markdown);
  for (const finding of [...still_valid, ...by_model]) {
    if (!findings.some((known) => is_same_claim(known, finding))) findings.push(finding);
  }
  return { findings, words: markdown.split(/\s+/).filter((word) => /[\p{L}\d]/u.test(word)).length };
}

const is_same_claim = (one: RinFindingInput, other: RinFindingInput) =>
  one.interdit_type === other.interdit_type &&
  one.localisation.start < other.localisation.end &&
  other.localisation.start < one.localisation.end;

/** Where a model's excerpts stand in a text, and how the text has them. */
export const find_excerpts = (text: string, excerpts: readonly string[]) =>
  excerpts.map((excerpt) => {
    const place = find_excerpt(text, excerpt);
    return place && { place, words: text.slice(place.start, place.end) };
  });
