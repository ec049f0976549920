import { type Difference, list_differences } from './list-differences.ts';

/**
 * `source` and `before` say the same in different writings, such as other list signs, padded columns or wrapped lines.
 * Returns the source with the change from `before` to `after`; everything else stays as it is written there.
 */
export function edit_source(source: string, before: string, after: string): string {
  const stretches = matching_stretches(source, before);
  const changes = text_differences(before, after).map((change) => widen_to_stretches(change, stretches));

  let text = '';
  let done = 0;
  for (const { from_a, to_a, from_b, to_b } of merge_overlaps(changes)) {
    const first = stretch_from(stretches, from_a);
    const last = stretch_up_to(stretches, to_a);
    const from = first.source_from + from_a - first.from;
    const to = from_a === to_a ? from : last.source_to + to_a - last.to;
    text += source.slice(done, from) + after.slice(from_b, to_b);
    done = to;
  }
  return text + source.slice(done);
}

/** A word that both writings have, or what stands between two of them. */
type Stretch = { from: number; to: number; source_from: number; source_to: number; is_same: boolean };

const NO_STRETCH: Stretch = { from: 0, to: 0, source_from: 0, source_to: 0, is_same: true };

function matching_stretches(source: string, before: string): Stretch[] {
  const words = split_words(before);
  const source_words = split_words(source);
  const is_same_word = (a: number, b: number) => words.texts[a] === source_words.texts[b];
  const differences = list_differences(words.texts.length, source_words.texts.length, is_same_word);

  const stretches: Stretch[] = [];
  let last = NO_STRETCH;
  const add_up_to = (to: number, source_to: number) => {
    const is_same = before.slice(last.to, to) === source.slice(last.source_to, source_to);
    last = { from: last.to, to, source_from: last.source_to, source_to, is_same };
    stretches.push(last);
  };

  let index = 0;
  let source_index = 0;
  for (const difference of [...differences, undefined]) {
    for (; index < (difference?.from_a ?? words.texts.length); index++, source_index++) {
      const start = words.starts[index] ?? 0;
      const source_start = source_words.starts[source_index] ?? 0;
      const length = words.texts[index]?.length ?? 0;
      add_up_to(start, source_start);
      add_up_to(start + length, source_start + length);
    }
    index = difference?.to_a ?? index;
    source_index = difference?.to_b ?? source_index;
  }
  add_up_to(before.length, source.length);
  return stretches;
}

function split_words(text: string): { texts: string[]; starts: number[] } {
  const texts: string[] = [];
  const starts: number[] = [];
  let start = 0;
  text.split(/([\p{L}\p{N}]+)/u).forEach((part, index) => {
    if (index % 2 === 1) {
      texts.push(part);
      starts.push(start);
    }
    start += part.length;
  });
  return { texts, starts };
}

/** The stretch that goes on after a position; at the edge of two, the second one. */
function stretch_from(stretches: Stretch[], position: number): Stretch {
  return stretches.findLast((stretch) => stretch.from <= position) ?? NO_STRETCH;
}

/** The stretch that leads to a position; at the edge of two, the first one. */
function stretch_up_to(stretches: Stretch[], position: number): Stretch {
  return stretches.find((stretch) => stretch.to >= position) ?? NO_STRETCH;
}

/** Where the writings differ there is no telling which character is which: the whole stretch is replaced. */
function widen_to_stretches(change: Difference, stretches: Stretch[]): Difference {
  const first = stretch_from(stretches, change.from_a);
  const last = stretch_up_to(stretches, change.to_a);
  const more_before = first.is_same ? 0 : change.from_a - first.from;
  const more_after = last.is_same ? 0 : last.to - change.to_a;
  return {
    from_a: change.from_a - more_before,
    from_b: change.from_b - more_before,
    to_a: change.to_a + more_after,
    to_b: change.to_b + more_after,
  };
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

/** The changes between two texts in whole words, runs of blanks and single signs, as positions in them. */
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
