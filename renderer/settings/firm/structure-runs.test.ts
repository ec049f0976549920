import { expect, test } from 'vitest';
import { translate } from '#renderer/i18n/translate.ts';
import { structure_captures, structure_rows } from './structure-runs.ts';

const patterns = [{ pattern: '^Article', level: 1, count: 4 }];
const log = (id: string, document_id: string | null, metrics: unknown) => ({
  id,
  document_id,
  documents: document_id && { title: `Titre ${document_id}` },
  started_at: 'hier',
  status: 'success',
  metrics,
});

test('each document shows its latest run that has patterns', () => {
  const veto = {
    kept: 4,
    vetoed: 1,
    vetoed_titles: [{ title: 'Page 2', char_start: 9 }],
    batches_skipped: 3,
    llm_error: true,
  };
  const logs = [
    log('empty', 'a', { patterns: [] }),
    log('failed', 'b', null),
    log('latest', 'a', { patterns, method: 'regex', veto }),
    log('older', 'a', { patterns }),
    log('orphan-1', null, { patterns }),
    log('orphan-2', null, { patterns, veto: { batches_skipped: 0, llm_error: false } }),
  ];
  const rows = structure_rows(structure_captures(logs), translate);
  expect(rows.runs).toMatchObject([
    { id: 'latest', veto_rejected: 1, veto_note: expect.stringMatching(/^3 lot\(s\) non jugés.* · jugement partiel/) },
    { id: 'orphan-1', document: '(document supprimé)', method: '—', veto_kept: null },
    { id: 'orphan-2', veto_note: null },
  ]);
  expect(rows.patterns[0]).toMatchObject({ id: 'latest:0', document: 'Titre a', matched: 4, example: null });
  expect(rows.vetoed).toEqual([{ id: 'latest:veto:0', document: 'Titre a', title: 'Page 2', char_start: 9 }]);
});
