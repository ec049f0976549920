/*
 * Checks in a browser how cell origins are read, cached and shown. The batch test counts the calls
 * to `fetch`, the failure test makes `fetch` reject and then retries, and the last tests cover the
 * comparison with the shown value and the button for the run. `Lines` stands for a sheet: it reads
 * the origins of its targets and draws one line per distinct cell inside a group.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import type { CellProvenanceTarget, ProvenanceCell } from '#contract/workspace/cell-provenance.ts';
import { render_screen } from '#e2e/component/render-screen.tsx';
import { open_firm } from '#e2e/component/test-firm.ts';
import { QUERY_CLIENT } from '#renderer/app/root/query-client.ts';
import {
  attach_cell_provenance,
  type CellOrigin,
  cell_provenance_key,
  cell_provenance_targets,
  reconcile_cell_origin,
  useCurrentCellProvenance,
} from './cell-provenance.ts';
import { CellProvenanceGroup, CellProvenanceLine } from './cell-provenance-line.tsx';
import { ProcessRunSelectContext } from './process-run-select.ts';
import { useCellProvenanceHistory } from './provenance-history.ts';

/**
 * Only 'title' ends up with targets: the 450 rows below lead to 450 cells read, not 900.
 */
const FIELDS = attach_cell_provenance('documents', [
  { key: 'title', label: 'Titre', type: 'text' },
  { key: 'untraced', label: 'Autre', type: 'text' },
]);
const titles_of = (row_ids: string[]) => cell_provenance_targets(FIELDS, row_ids);
const new_ids = (length: number) => Array.from({ length }, () => crypto.randomUUID());

function Lines({ targets }: { targets: readonly CellProvenanceTarget[] }) {
  const origins = useCurrentCellProvenance(targets);
  // The targets may repeat a cell, and React needs distinct keys among siblings.
  const keys = [...new Set(targets.map(cell_provenance_key))];
  return (
    <CellProvenanceGroup>
      {keys.map((key) => (
        <CellProvenanceLine key={key} origin={origins.get(key)} />
      ))}
    </CellProvenanceGroup>
  );
}

/**
 * With one entry to a page, the button shows the current value and moves to the next page, or back
 * if there is a previous one.
 */
function History({ target }: { target: CellProvenanceTarget }) {
  const { data, pagination } = useCellProvenanceHistory({ mode: 'history', target, limit: 1 }, 'member');
  return (
    <button type="button" onClick={pagination.hasPrevious ? pagination.onPrevious : pagination.onNext}>
      {data?.cells[0]?.value}
    </button>
  );
}

// The spies replace the shared `window.fetch`, so one left in place would reach the next test.
afterEach(() => void vi.restoreAllMocks());

test('cells are read in batches, once each, and the unavailable ones share one notice', async () => {
  const network = vi.spyOn(window, 'fetch');
  const reads = () =>
    network.mock.calls.filter(([url]) => String(url).includes('cell-provenance')).map(([, init]) => init);
  const sizes = () => reads().map((init) => JSON.parse(String(init?.body)).targets.length);
  // The text of the whole page must equal the notice, which proves both that it appears once and
  // that the 450 lines draw nothing themselves.
  const settled = () => expect.poll(() => document.body.textContent.trim()).toBe('Origine indisponible');
  const rows = new_ids(450);

  const screen = await render_screen(<Lines targets={titles_of([...rows, ...rows.slice(0, 5)])} />);
  await settled();
  // 455 targets with five repeats leave 450 cells, in batches of 200, 200 and 50. The default sort
  // compares numbers as text, which is why 50 comes last.
  expect(sizes().sort()).toEqual([200, 200, 50]);
  // The batches of one list go out as separate requests but carry the same group id.
  expect(new Set(reads().map((init) => new Headers(init?.headers).get('x-read-group-id'))).size).toBe(1);

  network.mockClear();
  // This list forms a batch that was never read, yet three of its four cells are cached one by
  // one, so the request holds just the new one.
  await screen.rerender(<Lines targets={titles_of([...rows.slice(0, 3), ...new_ids(1)])} />);
  await expect.poll(sizes).toEqual([1]);
  await settled();
  // Invalidation also reaches the entries of the single cells, so all four are requested again.
  await QUERY_CLIENT.invalidateQueries();
  expect(sizes()).toEqual([1, 4]);
});

test('a failed read is tried again from its line, and a history is paged', async () => {
  const firm = await open_firm();
  const document_id = await firm.add_document({ title: 'Bail' });
  for (const title of ['Bail 1', 'Bail 2']) await firm.call('documentation/modifier-metadata', { document_id, title });
  const targets = titles_of([document_id]);
  // The page is first rendered empty, before `fetch` is made to fail, so that the failure hits the
  // read of the origins.
  const screen = await render_screen(null, { firm });

  const network = vi.spyOn(window, 'fetch').mockRejectedValue(new TypeError('Failed to fetch'));
  await screen.rerender(<Lines targets={targets} />);
  await expect.element(page.getByText('Lecture de l’origine en échec')).toBeVisible();
  // `fetch` has to work again before the click, or the retry would fail as well.
  network.mockRestore();
  await page.getByRole('button', { name: 'Réessayer' }).click();
  await expect.element(page.getByText('Origine tracée')).toBeVisible();

  await screen.rerender(targets.map((target) => <History key="history" target={target} />));
  // The newest value comes first. The first click moves on to 'Bail 1', the second goes back, and
  // the third finds 'Bail 2' again.
  for (const name of ['Bail 2', 'Bail 1', 'Bail 2']) await page.getByRole('button', { name }).click();
});

/**
 * A ready origin recorded with the value '2024-03-01', which the cases below compare with what is
 * shown.
 */
function known(more: Partial<ProvenanceCell>): CellOrigin {
  const none = { state: 'unavailable' } as const;
  const cell: ProvenanceCell = {
    target: { table_id: 't', row_id: 'r', field_id: 'f' },
    provenance_state: 'known',
    value_state: 'included',
    value: '2024-03-01',
    version: 1,
    event_id: null,
    written_at: null,
    channel: null,
    actor: none,
    credential: none,
    process_run: none,
    audit: none,
    approval: none,
    current: true,
    ...more,
  };
  return { state: 'ready', cell };
}

// A date with a precision matches by its date alone. A truncated value cannot be compared, so its
// origin is dropped even though the texts are equal. An 'unknown_legacy' origin makes no claim
// about the value and passes whatever is shown.
test.each<[Partial<ProvenanceCell>, unknown, CellOrigin['state']]>([
  [{}, { date: '2024-03-01', precision: 'jour' }, 'ready'],
  [{}, '2024-03-02', 'unavailable'],
  [{ value_state: 'truncated' }, '2024-03-01', 'unavailable'],
  [{ provenance_state: 'unknown_legacy' }, 'another value', 'ready'],
])('an origin %j shown as %j is %s', (cell, shown, state) => {
  expect(reconcile_cell_origin(known(cell), shown).state).toBe(state);
});

test('the run of a value is offered only where a host can open it', async () => {
  const select = vi.fn();
  // The same line is drawn twice, with and without a host. The click below needs exactly one
  // matching button, so it would fail if both lines offered one.
  const line = <CellProvenanceLine origin={known({ process_run: { state: 'available', id: 'run' } })} />;
  await render_screen(
    <>
      {line}
      <ProcessRunSelectContext value={{ select }}>{line}</ProcessRunSelectContext>
    </>,
  );
  await page.getByRole('button', { name: 'Voir le passage' }).click();
  // The partial match leaves out `permission_scope`, which is random.
  expect(select.mock.calls).toMatchObject([[{ record: { table_id: 't', row_id: 'r' }, process_run_id: 'run' }]]);
});
