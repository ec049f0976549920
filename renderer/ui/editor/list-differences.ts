/** A range of the first list and the range that replaces it in the second; either may be empty. */
export type Difference = { from_a: number; to_a: number; from_b: number; to_b: number };

/** With more changes than this, everything between the first and the last one counts as changed. */
const MAX_CHANGES = 2000;

/** Diffs two lists, given their lengths and a comparison by index. */
export function list_differences(
  length_a: number,
  length_b: number,
  equal: (a: number, b: number) => boolean,
): Difference[] {
  let start = 0;
  while (start < length_a && start < length_b && equal(start, start)) start++;
  let to_a = length_a;
  let to_b = length_b;
  while (to_a > start && to_b > start && equal(to_a - 1, to_b - 1)) {
    to_a--;
    to_b--;
  }

  const whole = { from_a: start, to_a, from_b: start, to_b };
  if (start === to_a && start === to_b) return [];
  if (start === to_a || start === to_b) return [whole];
  return shortest_edit(whole, equal) ?? [whole];
}

/**
 * Myers' greedy search. A diagonal holds the pairs of positions with the same distance `a - b`.
 * `reached[n]` tells how far along the first list n changes lead on each diagonal.
 */
function shortest_edit(whole: Difference, equal: (a: number, b: number) => boolean): Difference[] | undefined {
  const { from_a, to_a, to_b } = whole;
  const reached: Int32Array[] = [];
  for (let changes = 0; changes <= MAX_CHANGES; changes++) {
    const furthest = new Int32Array(2 * changes + 1);
    for (let diagonal = -changes; diagonal <= changes; diagonal += 2) {
      let a = from_a;
      if (changes > 0) {
        const inserts = last_change_inserts(reached, changes, diagonal);
        a = inserts ? reach_on(reached, changes - 1, diagonal + 1) : reach_on(reached, changes - 1, diagonal - 1) + 1;
      }
      while (a < to_a && a - diagonal < to_b && equal(a, a - diagonal)) a++;
      furthest[diagonal + changes] = a;
      if (a >= to_a && a - diagonal >= to_b) return walk_back(reached, whole);
    }
    reached.push(furthest);
  }
  return undefined;
}

function reach_on(reached: Int32Array[], changes: number, diagonal: number): number {
  return reached[changes]?.[diagonal + changes] ?? -1;
}

/** Whether the last of these changes adds an entry of the second list, or else drops one of the first. */
function last_change_inserts(reached: Int32Array[], changes: number, diagonal: number): boolean {
  if (diagonal === -changes) return true;
  if (diagonal === changes) return false;
  return reach_on(reached, changes - 1, diagonal - 1) < reach_on(reached, changes - 1, diagonal + 1);
}

function walk_back(reached: Int32Array[], { to_a, to_b }: Difference): Difference[] {
  const differences: Difference[] = [];
  let diagonal = to_a - to_b;
  for (let changes = reached.length; changes > 0; changes--) {
    const inserts = last_change_inserts(reached, changes, diagonal);
    const end_diagonal = diagonal;
    diagonal += inserts ? 1 : -1;
    const from_a = reach_on(reached, changes - 1, diagonal);
    const change = {
      from_a,
      to_a: inserts ? from_a : from_a + 1,
      from_b: from_a - diagonal,
      to_b: (inserts ? from_a : from_a + 1) - end_diagonal,
    };

    const next = differences.at(-1);
    if (next && next.from_a === change.to_a && next.from_b === change.to_b) {
      next.from_a = change.from_a;
      next.from_b = change.from_b;
    } else {
      differences.push(change);
    }
  }
  return differences.reverse();
}
