/*
 * Compares two table grids step by step in the browser, and measures a few further steps for one
 * of them alone. A single run opens a new page, performs the steps in order and returns all their
 * figures at once. The runs are kept in a shared store: the subject measured first fills it, and
 * the later ones read their own step from it. The order of the returned subjects therefore
 * matters, above all for the steps without a counterpart, which never start a run.
 */
import type { Bench } from './bench.ts';
import type { Measurement, Subject } from './measure.ts';

type Side = 'zelu' | 'ag-grid';
type Figures = Record<string, number>;

const RUNS = 5;

/** The steps of `pages/table.tsx`, in the order in which they run. */
const COMPARED = {
  open: 'table of 50,000 rows: first rows on screen',
  scroll: 'scrolling, work of the 95th percentile frame',
  sort_text: 'sorting a text column in French order',
  sort_number: 'sorting numbers',
  first_letter: 'quick search, first letter',
  next_letter: 'quick search, next letter',
};
const OURS_ONLY = { filter: 'a filter', group: 'a grouping', edit: 'opening an editor', commit: 'storing an edit' };

export async function subjects(bench: Bench): Promise<Subject[]> {
  const address = await bench.serve_page('table.tsx');

  /** All steps in a new page. Memory is what the grid holds after the compared steps, without the rows themselves. */
  async function run(side: Side): Promise<Figures> {
    const page = await bench.new_page();
    const devtools = await page.context().newCDPSession(page);
    const heap = async () => {
      // Garbage is collected before each reading, so that the difference between two readings is
      // memory still held.
      await devtools.send('HeapProfiler.collectGarbage');
      const { usedSize, backingStorageSize } = await devtools.send('Runtime.getHeapUsage');
      // Adds the buffers that live outside the script heap, such as those of typed arrays. The
      // result is in millions of bytes.
      return (usedSize + backingStorageSize) / 1e6;
    };
    const figures: Figures = {};
    const measure = async (steps: object) => {
      // One step at a time and in the order of the keys, since each step finds the table as the
      // previous one left it.
      for (const step of Object.keys(steps)) figures[step] = await page.evaluate<number>(`run_step('${step}')`);
    };
    await page.goto(`${address}?${side}`);
    await page.waitForFunction('globalThis.run_step !== undefined');
    const before = await heap();
    await measure(COMPARED);
    figures.memory = (await heap()) - before;
    // Comes after the second memory reading, so that steps the other grid does not perform stay
    // out of the comparison.
    if (side === 'zelu') await measure(OURS_ONLY);
    await page.close();
    return figures;
  }

  // The first line makes the runs, the two sides in turns; the other lines read the same runs.
  const runs: Record<Side, Figures[]> = { zelu: [], 'ag-grid': [] };
  function side(name: Side, step: string) {
    // Each subject has its own position in the shared runs. While "open" is measured, position 0
    // is empty and a run is made; "scroll" also begins at 0 and finds that run there. A step
    // without a figure gives NaN.
    let index = 0;
    const measure = async () => {
      const figures = runs[name][index] ?? (await run(name));
      runs[name][index++] = figures;
      return figures[step] ?? Number.NaN;
    };
    return { name, measure };
  }
  const compare = (step: string, name: string, unit: 'ms' | 'MB'): Subject => ({
    name,
    unit,
    runs: RUNS,
    sides: [side('zelu', step), side('ag-grid', step)],
  });
  const ours = (step: string, name: string): Measurement => ({
    name,
    unit: 'ms',
    // Reads the stored runs only when called, after the compared subjects have filled them. The
    // map makes a new array, so sorting leaves the store in its order. Of five figures, index 5 >>
    // 1 = 2 is the median; with no runs the result is NaN.
    measure: () =>
      runs.zelu.map((figures) => figures[step] ?? Number.NaN).sort((a, b) => a - b)[RUNS >> 1] ?? Number.NaN,
  });

  return [
    ...Object.entries(COMPARED).map(([step, name]) => compare(step, name, 'ms')),
    compare('memory', 'script memory', 'MB'),
    ...Object.entries(OURS_ONLY).map(([step, name]) => ours(step, name)),
  ];
}
