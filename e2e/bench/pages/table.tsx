// The steps of the table's benchmark. Each is timed until the expected rows are painted; other rows make it fail.
import { type BenchRow, ROWS } from './table/rows.ts';

/**
 * Only the chosen grid's module is loaded, so the other's code can't weigh on the figures. `ours`
 * is undefined for the peer, and the steps that go through `ours` have no effect there.
 */
const ours = location.search === '?zelu' ? await import('./table/our-grid.tsx') : undefined;
const { GRID } = ours ?? (await import('./table/peer-grid.ts'));

/** The last row that is in view. */
const LAST_VISIBLE = 29;
/**
 * 150 frames of 72 px are 10 800 px: three rows of 24 px a frame, 450 rows in all.
 */
const SCROLL_FRAMES = 150;
const SCROLL_STEP_PX = 72;

const host = document.getElementById('root') ?? document.body;
host.style.height = '100vh';

const french = new Intl.Collator('fr', { sensitivity: 'base', numeric: true });
const by_title = ROWS.toSorted((a, b) => french.compare(a.title, b.title));
const by_amount = ROWS.toSorted((a, b) => a.amount - b.amount);
/**
 * Starts from `by_amount` because the search steps follow `sort_number`, whose order still holds.
 */
const found = (query: string) =>
  by_amount.filter((row) =>
    [row.title, row.client, row.city, row.areas, row.tags].join().toLowerCase().includes(query),
  );

/** Resolves just after the next frame was painted, with what `read` saw in that frame. */
function after_paint<Seen>(read: () => Seen): Promise<Seen> {
  // The frame callback runs before painting. A message posted from it is handled as a task of its
  // own, after the frame.
  return new Promise((resolve) =>
    requestAnimationFrame(() => {
      const channel = new MessageChannel();
      channel.port1.onmessage = () => resolve(read());
      channel.port2.postMessage(null);
    }),
  );
}

/**
 * Gives work left over from the step before time to end, so that it isn't charged to the next one.
 */
const rest = () => new Promise((resolve) => setTimeout(resolve, 250));

/**
 * Looks once per frame, so the time includes the wait for that frame's painting. `is_done` should
 * be false beforehand, or the first frame already ends the step.
 */
async function time_until(action: () => unknown, is_done: () => boolean): Promise<number> {
  await rest();
  const start = performance.now();
  action();
  while (!(await after_paint(is_done))) {
    if (performance.now() - start > 20_000) throw new Error(`The grid never showed the result of ${action}.`);
  }
  return performance.now() - start;
}

/**
 * Compares the first and last visible titles only. If fewer than 30 rows are expected, both sides
 * of the second comparison must be undefined: no row may be left at that position.
 */
const shows = (rows: readonly BenchRow[]) => () =>
  GRID.title_at(0) === rows[0]?.title && GRID.title_at(LAST_VISIBLE) === rows[LAST_VISIBLE]?.title;

/** From the scroll event to the end of painting: between two frames of a fluid grid the screen's own rhythm would hide all differences. */
async function scroll(): Promise<number> {
  const scroller = GRID.scroller();
  if (!scroller) throw new Error('The grid has no scroll area.');
  await rest();
  let start = 0;
  const mark = () => {
    // The first caller in a frame sets the clock, either the scroll event or the frame callback; 0
    // means not yet set.
    start ||= performance.now();
  };
  // Scroll events of an element don't bubble, so the window only gets them while capturing.
  addEventListener('scroll', mark, true);
  const frames: number[] = [];
  for (let frame = 1; frame <= SCROLL_FRAMES; frame += 1) {
    start = 0;
    scroller.scrollTop = frame * SCROLL_STEP_PX;
    // Requested before the callback of `after_paint`, so `start` is set by then even if no scroll
    // event came.
    requestAnimationFrame(mark);
    frames.push(await after_paint(() => performance.now() - start));
  }
  removeEventListener('scroll', mark, true);
  // 10 800 / 24 + 29 = 479, the row that must now be the last visible one.
  const reached = (SCROLL_FRAMES * SCROLL_STEP_PX) / 24 + LAST_VISIBLE;
  if (GRID.title_at(reached) !== ROWS[reached]?.title) throw new Error('The grid did not follow the scrolling.');
  // Back to the top, because the following steps look at the first rows.
  await time_until(() => scroller.scrollTo({ top: 0 }), shows(ROWS));
  // Index 142 of 150 sorted frames, the 95th percentile.
  return frames.sort((a, b) => a - b)[Math.floor(SCROLL_FRAMES * 0.95)] ?? Number.NaN;
}

const element = (selector: string) => document.querySelector<HTMLElement>(selector);

/**
 * Meant to run in this order on one page, as each step builds on the sort, filter or focus that
 * the one before left.
 */
const STEPS: Record<string, () => Promise<number>> = {
  open: () => time_until(() => GRID.open(host), shows(ROWS)),
  scroll,
  sort_text: () => time_until(() => GRID.sort({ key: 'title', desc: false }), shows(by_title)),
  sort_number: () => time_until(() => GRID.sort({ key: 'amount', desc: false }), shows(by_amount)),
  first_letter: () => time_until(() => GRID.search('v'), shows(found('v'))),
  next_letter: () => time_until(() => GRID.search('va'), shows(found('va'))),
  filter() {
    // Clearing the search renders at once and before the clock starts, so only the filter is
    // timed.
    ours?.show({ globalFilter: '' });
    const children = [{ id: 'pages', field: 'pages', operator: 'gt' as const, value: 200 }];
    const filter = () => ours?.show({ filterTree: { id: 'root', conjunction: 'and', children } });
    return time_until(filter, shows(by_amount.filter(({ pages }) => pages > 200)));
  },
  group() {
    ours?.show({ filterTree: undefined });
    const group = () => ours?.show({ groupRules: [{ key: 'created', grain: 'month', interval: null }] });
    return time_until(group, () => element('[data-slot="group-row"]') !== null);
  },
  edit() {
    ours?.show({ groupRules: undefined });
    const edit = () => element('[data-slot="field-edit-trigger"]')?.click();
    return time_until(edit, () => document.activeElement instanceof HTMLTextAreaElement);
  },
  commit() {
    // Works on the text field that `edit` left focused. `insertText` raises input events as typing
    // does, which a plain assignment to its value would not.
    document.execCommand('selectAll');
    document.execCommand('insertText', false, 'Titre corrigé');
    const enter = new KeyboardEvent('keydown', { key: 'Enter', bubbles: true });
    const commit = () => document.activeElement?.dispatchEvent(enter);
    // The rows are still sorted by amount, so the new title leaves the row at position 0.
    return time_until(commit, () => GRID.title_at(0) === 'Titre corrigé');
  },
};

// Both sides start with the font that a signed-in user already has.
await document.fonts.load('13px "Inter Variable"');
Object.assign(globalThis, { run_step: (name: string) => STEPS[name]?.() });
