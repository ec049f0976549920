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

function matching_stretches(source: string, before: string): Stretch[] {
  const words = [...before.matchAll(WORDS)];
  const source_words = [...source.matchAll(WORDS)];
  const is_same_word = (a: number, b: number) => words[a]?.[0] === source_words[b]?.[0];
  const differences = list_differences(words.length, source_words.length, is_same_word);

  const stretches: Stretch[] = [];
  let at = 0;
  let source_at = 0;
  const add_up_to = (to: number, source_to: number) => {
    const is_same = before.slice(at, to) === source.slice(source_at, source_to);
    stretches.push({ from: at, to, source_from: source_at, source_to, is_same });
    at = to;
    source_at = source_to;
  };

  let index = 0;
  let source_index = 0;
  for (const difference of [...differences, undefined]) {
    for (; index < (difference?.from_a ?? words.length); index++, source_index++) {
      const word = words[index];
      const source_word = source_words[source_index];
      if (!word || !source_word) continue;
      add_up_to(word.index, source_word.index);
      add_up_to(word.index + word[0].length, source_word.index + word[0].length);
    }
    index = difference?.to_a ?? words.length;
    source_index = difference?.to_b ?? source_words.length;
  }
  add_up_to(before.length, source.length);
  return stretches;
}

/** The stretch that goes on after a position; at the edge of two, the second one. */
function stretch_from(stretches: Stretch[], position: number): Stretch {
  return stretches.findLast((stretch) => stretch.from <= position) ?? NO_STRETCH;
}

/** The stretch that leads to a position; at the edge of two, the first one. */
function stretch_up_to(stretches: Stretch[], position: number): Stretch {
  return stretches.find((stretch) => stretch.to >= position) ?? NO_STRETCH;
}

const WORDS = /[\p{L}\p{N}]+/gu;
const NO_STRETCH: Stretch = { from: 0, to: 0, source_from: 0, source_to: 0, is_same: true };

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
  const parts_a = split_text(a);
  const parts_b = split_text(b);
  const start_of = (parts: RegExpExecArray[], index: number, text: string) => parts[index]?.index ?? text.length;
  return list_differences(parts_a.length, parts_b.length, (i, j) => parts_a[i]?.[0] === parts_b[j]?.[0]).map(
    ({ from_a, to_a, from_b, to_b }) => ({
      from_a: start_of(parts_a, from_a, a),
      to_a: start_of(parts_a, to_a, a),
      from_b: start_of(parts_b, from_b, b),
      to_b: start_of(parts_b, to_b, b),
    }),
  );
}

function split_text(text: string): RegExpExecArray[] {
  return [...text.matchAll(/[\p{L}\p{N}]+|\s+|[^\p{L}\p{N}\s]/gu)];
}
