import { expect, test } from 'vitest';
import type { BlockOperations, ValueChip } from '../model/types.ts';
import { type ApprobationRelations, bind_block_approvals } from './approval-context.ts';
import { can_run_in_blocks, run_gesture_in_blocks, run_gesture_one_by_one } from './block-approval.ts';

const ids = (prefix: string, count: number) => Array.from({ length: count }, (_, index) => `${prefix}${index}`);

/** Proposals with these ids, whose owner records the size of each call and fails the n-th. */
function proposals(id_lists: string[][], failing_call = 0) {
  const calls: unknown[] = [];
  async function record(call: unknown) {
    if (calls.push(call) === failing_call) throw new Error('Refusé.');
  }
  const lot: BlockOperations = { debut() {}, fin: async () => {}, en_bloc: (_action, sent) => record(sent.length) };
  const values = id_lists.map<ValueChip>((ids_en_bloc, index) => ({
    label: `v${index}`,
    provenance: { detail: '', proposee: true, ids_en_bloc, lot, approuver: record },
  }));
  return { values, calls, lot };
}

test.each([
  ['250 values', ids('a', 250).map((id) => [id]), [100, 100, 50]],
  ['one value of 250 ids', [ids('a', 250)], [100, 100, 50]],
  ['values that share ids', [ids('a', 90), ids('a', 95), ids('b', 6)], [95, 6]],
])('%s are sent in blocks of at most 100 distinct ids', async (_name, id_lists, sizes) => {
  const { values, calls } = proposals(id_lists);
  const total = id_lists.length;
  expect(await run_gesture_in_blocks(values, 'approuver', '')).toEqual({ faits: total, total });
  expect(calls).toEqual(sizes);
});

test('a failure stops the run, which counts whole blocks only', async () => {
  const { values, calls } = proposals([['a'], ids('b', 150), ['c']], 3);
  const echec = { libelle: 'v1', message: 'Refusé.' };
  expect(await run_gesture_in_blocks(values, 'approuver', '')).toEqual({ faits: 1, total: 3, echec });
  expect(calls).toEqual([1, 100, 50]);
});

test('one value without ids sends every value alone, without a refresh in between', async () => {
  const { values, calls } = proposals([['a'], [], ['c']], 2);
  expect(can_run_in_blocks(values, 'approuver')).toBe(false);
  expect(await run_gesture_one_by_one(values, 'approuver', '')).toMatchObject({ faits: 1, echec: { libelle: 'v1' } });
  expect(calls).toEqual([{ differe: true }, { differe: true }]);
});

test('relations get the decisions of the context only when the user may decide and they bring none', async () => {
  const { values: own, lot } = proposals([['a']]);
  const decided: unknown[] = [];
  const decide = async (...call: unknown[]) => decided.push(call);
  const context: ApprobationRelations = {
    peut: true,
    occupe: true,
    approuver: decide,
    refuser: decide,
    annonce_refus() {},
    lot,
  };
  const relation: ValueChip = { label: 'r', provenance: { detail: '', proposee: true, ids_en_bloc: ['r1', 'r2'] } };

  expect(bind_block_approvals(own, context)).toBe(own);
  expect(bind_block_approvals([relation], { ...context, peut: false })[0]?.provenance).toEqual({
    ...relation.provenance,
    occupe: true,
  });
  await bind_block_approvals([relation], context)[0]?.provenance?.refuser?.({ differe: true });
  expect(decided).toEqual([[['r1', 'r2'], { differe: true }]]);
});
