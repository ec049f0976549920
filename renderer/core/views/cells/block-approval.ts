import { runs_of } from '#contract/kit/lists.ts';
import { error_text } from '#renderer/app/errors/capability-error.ts';
import type { ApprovalAction, ValueChip } from '../model/types.ts';
import { first_block_operations, values_with_gesture } from './proposal-rules.ts';

export const APPROVAL_BLOCK_SIZE_DEFAULT = 100;

export type GestureRunResult = {
  /** Values decided, of the `total` concerned. */
  faits: number;
  total: number;
  /** Where the run stopped, and why. */
  echec?: { libelle: string; message: string };
};

export function failure_message(error: unknown, fallback: string): string {
  return error_text(error).trim() || fallback;
}

const ids_of = (value: ValueChip) => value.provenance?.ids_en_bloc ?? [];

export function can_run_in_blocks(values: readonly ValueChip[], gesture: ApprovalAction): boolean {
  const concerned = values_with_gesture(values, gesture);
  return (
    concerned.length > 0 &&
    first_block_operations(values)?.en_bloc !== undefined &&
    concerned.every((value) => ids_of(value).length > 0)
  );
}

/** Packs values into blocks of at most `max_ids` distinct ids. A value is never split: a larger one stands alone. */
export function split_into_blocks(values: readonly ValueChip[], max_ids: number): ValueChip[][] {
  const blocks: ValueChip[][] = [];
  let ids = new Set<string>();
  for (const value of values) {
    const block = blocks.at(-1);
    ids = new Set([...ids, ...ids_of(value)]);
    if (block && ids.size <= max_ids) {
      block.push(value);
    } else {
      blocks.push([value]);
      ids = new Set(ids_of(value));
    }
  }
  return blocks;
}

/** One call at a time; stops at the first failure and counts whole blocks only. */
export async function run_gesture_in_blocks(
  values: readonly ValueChip[],
  gesture: ApprovalAction,
  fallback: string,
): Promise<GestureRunResult> {
  const concerned = values_with_gesture(values, gesture);
  const total = concerned.length;
  const operations = first_block_operations(values);
  let faits = 0;
  if (!operations?.en_bloc) return { faits, total };

  const size = Math.max(1, operations.taille_bloc ?? APPROVAL_BLOCK_SIZE_DEFAULT);
  for (const block of split_into_blocks(concerned, size)) {
    const ids = [...new Set(block.flatMap(ids_of))];
    try {
      for (const run of runs_of(ids, size)) await operations.en_bloc(gesture, run);
    } catch (error) {
      return { faits, total, echec: { libelle: block[0]?.label ?? '', message: failure_message(error, fallback) } };
    }
    faits += block.length;
  }
  return { faits, total };
}

export async function run_gesture_one_by_one(
  values: readonly ValueChip[],
  gesture: ApprovalAction,
  fallback: string,
): Promise<GestureRunResult> {
  const concerned = values_with_gesture(values, gesture);
  const total = concerned.length;
  for (const [faits, value] of concerned.entries()) {
    try {
      await value.provenance?.[gesture]?.({ differe: true });
    } catch (error) {
      return { faits, total, echec: { libelle: value.label, message: failure_message(error, fallback) } };
    }
  }
  return { faits: total, total };
}
