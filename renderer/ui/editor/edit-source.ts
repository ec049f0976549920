import { type Difference, list_differences } from './list-differences.ts';

/** How far a change extends: not at all, to the surrounding white space, or to the line ends. */
export const EDIT_REACHES = [null, /\s/, /\n/];

/**
 * `source` and `before` are the same content in different Markdown styles (list markers, padded columns, wrapped
 * lines). Applies the change from `before` to `after` to the source, and leaves the rest of it untouched.
 */
export function edit_source(source: string, before: string, after: string, reach: RegExp | null): string {
  const stretches = matching_stretches(source, before);
  const changes = text_differences(before, after)
    .map((change) => (reach ? widen_to(reach, change, before) : change))
    .map((change) => widen_to_stretches(change, stretches));

  let text = '';
  let done = 0;
  for (const { from_a, to_a, from_b, to_b } of merge_overlaps(changes)) {
    const from = start_in_source(source, before, stretches, { from_a, to_a });
    const to = from_a === to_a ? from : source_end(stretches, to_a);
    text += source.slice(done, from) + after.slice(from_b, to_b);
    done = to;
  }
  return text + source.slice(done);
}

/** A range that is either identical in both texts, or differs between them. */
type Stretch = { from: number; to: number; source_from: number; source_to: number; is_same: boolean };

const NO_STRETCH: Stretch = { from: 0, to: 0, source_from: 0, source_to: 0, is_same: true };

/** Matches words first, since they are rarely ambiguous, then the punctuation and white space between them. */
function matching_stretches(source: string, before: string): Stretch[] {
  const stretches: Stretch[] = [];
  const add = (to: number, source_to: number, is_same: boolean) => {
    const { to: from, source_to: source_from } = stretches.at(-1) ?? NO_STRETCH;
    if (to > from || source_to > source_from) stretches.push({ from, to, source_from, source_to, is_same });
  };
  const add_signs_up_to = (end: number, source_end: number) => {
    const { to: start, source_to: source_start } = stretches.at(-1) ?? NO_STRETCH;
    const is_same_sign = (a: number, b: number) => before[start + a] === source[source_start + b];
    for (const { from_a, to_a, from_b, to_b } of list_differences(
      end - start,
      source_end - source_start,
      is_same_sign,
    )) {
      add(start + from_a, source_start + from_b, true);
      add(start + to_a, source_start + to_b, false);
    }
    add(end, source_end, true);
  };

  const words = split_words(before);
  const source_words = split_words(source);
  const is_same_word = (a: number, b: number) => words[a]?.text === source_words[b]?.text;
  let source_index = 0;
  let index = 0;
  const add_words_up_to = (end: number) => {
    for (; index < end; index++, source_index++) {
      const word = words[index];
      const source_word = source_words[source_index];
      if (!word || !source_word) continue;
      add_signs_up_to(word.from, source_word.from);
      add(word.from + word.text.length, source_word.from + word.text.length, true);
    }
  };
  for (const { from_a, to_a, to_b } of list_differences(words.length, source_words.length, is_same_word)) {
    add_words_up_to(from_a);
    index = to_a;
    source_index = to_b;
  }
  add_words_up_to(words.length);
  add_signs_up_to(before.length, source.length);
  return stretches;
}

function split_words(text: string): { text: string; from: number }[] {
  return Array.from(text.matchAll(/[\p{L}\p{N}]+/gu), (match) => ({ text: match[0], from: match.index }));
}

function widen_to(border: RegExp, change: Difference, before: string): Difference {
  const { from_a, to_a, from_b, to_b } = change;
  let start = from_a;
  while (before[start - 1] === ' ') start--;
  while (start > 0 && !border.test(before[start - 1] ?? '')) start--;
  let end = to_a;
  while (before[end] === ' ') end++;
  while (end < before.length && !border.test(before[end] ?? '')) end++;
  return { from_a: start, to_a: end, from_b: from_b - (from_a - start), to_b: to_b + (end - to_a) };
}

/** Characters can't be mapped inside a range that differs, so the whole range is replaced. */
function widen_to_stretches(change: Difference, stretches: Stretch[]): Difference {
  const cut_at = (position: number) =>
    stretches.find((stretch) => !stretch.is_same && stretch.from < position && position < stretch.to);
  const first = cut_at(change.from_a);
  const last = cut_at(change.to_a);
  const more_before = first ? change.from_a - first.from : 0;
  const more_after = last ? last.to - change.to_a : 0;
  return {
    from_a: change.from_a - more_before,
    from_b: change.from_b - more_before,
    to_a: change.to_a + more_after,
    to_b: change.to_b + more_after,
  };
}

/** Maps a start position to the source, after any source-only text at that point. */
function source_start(stretches: Stretch[], position: number): number {
  const stretch = stretches.find(({ from, to }) => from <= position && position < to);
  return stretch ? stretch.source_from + position - stretch.from : (stretches.at(-1)?.source_to ?? 0);
}

/** Maps an end position to the source, before any source-only text at that point. */
function source_end(stretches: Stretch[], position: number): number {
  const stretch = stretches.find(({ from, to }) => from < position && position <= to);
  return stretch ? stretch.source_to + position - stretch.to : 0;
}

/**
 * Inserted text is placed next to the word, punctuation or line start that it touches, skipping source-only white
 * space.
 */
function start_in_source(
  source: string,
  before: string,
  stretches: Stretch[],
  { from_a, to_a }: Pick<Difference, 'from_a' | 'to_a'>,
): number {
  const last = before[from_a - 1] ?? '\n';
  const end_of_last = source_end(stretches, from_a);
  if (last === '\n' || (from_a === to_a && /\S/.test(last))) return end_of_last;
  const extra = source.slice(end_of_last, source_start(stretches, from_a));
  return end_of_last + extra.length - extra.trimStart().length;
}

function merge_overlaps(changes: Difference[]): Difference[] {
  const merged: Difference[] = [];
  for (const change of changes) {
    const last = merged.at(-1);
    if (last && change.from_a < last.to_a) {
      last.to_a = Math.max(last.to_a, change.to_a);
      last.to_b = Math.max(last.to_b, change.to_b);
    } else {
      merged.push({ ...change });
    }
  }
  return merged;
}

/** The differences between two texts, as positions, at the granularity of words, white-space runs and punctuation. */
function text_differences(a: string, b: string): Difference[] {
  const shorter = Math.min(a.length, b.length);
  let start = 0;
  while (start < shorter && a[start] === b[start]) start++;
  while (start > 0 && /[\p{L}\p{N}]/u.test(a[start - 1] ?? '')) start--;
  let tail = 0;
  while (tail < shorter - start && a.at(-1 - tail) === b.at(-1 - tail)) tail++;
  while (tail > 0 && /[\p{L}\p{N}]/u.test(a.at(-tail) ?? '')) tail--;

  const parts_a = split_parts(a, start, a.length - tail);
  const parts_b = split_parts(b, start, b.length - tail);
  const is_same_part = (i: number, j: number) => parts_a.texts[i] === parts_b.texts[j];
  return list_differences(parts_a.texts.length, parts_b.texts.length, is_same_part).map((change) => ({
    from_a: parts_a.starts[change.from_a] ?? a.length,
    to_a: parts_a.starts[change.to_a] ?? a.length,
    from_b: parts_b.starts[change.from_b] ?? b.length,
    to_b: parts_b.starts[change.to_b] ?? b.length,
  }));
}

/** The last start is the end of the last part. */
function split_parts(text: string, from: number, to: number): { texts: string[]; starts: number[] } {
  const texts = text.slice(from, to).match(/[\p{L}\p{N}]+|\s+|[^\p{L}\p{N}\s]/gu) ?? [];
  const starts = [from];
  for (const part of texts) starts.push((starts.at(-1) ?? 0) + part.length);
  return { texts, starts };
}
