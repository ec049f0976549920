// The scenes of the templates' benchmark. A step fails when its rows do not appear.
import { flushSync } from 'react-dom';
import { createRoot } from 'react-dom/client';
import { DataView as View } from '#renderer/core/views/templates/data-view.tsx';
import type { DataViewProps } from '#renderer/core/views/templates/types.ts';
import { type BenchRow, DESCRIPTORS, ROWS } from './table/rows.ts';

/**
 * The `scroller` value is the `data-slot` of the element that `scroll` moves, which differs by
 * template. `stack` makes `open` click the button of each lane once the rows are up.
 */
type Scene = { props: Partial<DataViewProps<BenchRow>>; scroller: string; stack?: boolean };

const groupRules = [{ key: 'status', grain: 'month' as const, interval: null }];
const TIMELINE: Scene = {
  props: { template: 'timeline', pivotKey: 'created', groupRules },
  scroller: 'timeline-lanes',
};
const SCENES: Record<string, Scene> = {
  board: { props: { template: 'kanban', pivotKey: 'status' }, scroller: 'list-view' },
  gallery: { props: { template: 'gallery' }, scroller: 'list-view' },
  'grouped gallery': { props: { template: 'gallery', groupRules }, scroller: 'gallery-groups' },
  timeline: TIMELINE,
  'stacked timeline': { ...TIMELINE, stack: true },
};
const SCROLL_FRAMES = 60;
const SCROLL_STEP_PX = 60;

const host = document.getElementById('root') ?? document.body;
host.style.height = '100vh';
const root = createRoot(host);

/**
 * A posted message arrives as a task of its own, after the pending microtasks, and without the
 * minimum delay that browsers put on nested timers.
 */
const next_task = () =>
  new Promise((resolve) => {
    const channel = new MessageChannel();
    channel.port1.onmessage = resolve;
    channel.port2.postMessage(null);
  });
const next_frame = () => new Promise(requestAnimationFrame);

async function until_rows_show(): Promise<void> {
  const start = performance.now();
  // True when the row's top lies strictly inside the window. In a window 800 px high, a top of 100
  // gives 300 < 400 and counts, while a top of 850 gives 450 and does not. Rows that are mounted
  // outside the view thus prove nothing.
  const is_on_screen = (row: Element) => Math.abs(row.getBoundingClientRect().top - innerHeight / 2) < innerHeight / 2;
  do {
    if (performance.now() - start > 20_000) throw new Error('No row came on screen.');
    await next_frame();
    await next_task();
  } while (![...document.querySelectorAll('[data-row-id]')].some(is_on_screen));
}

async function open({ props, stack }: Scene, count: number): Promise<number> {
  const data = ROWS.slice(0, count);
  const start = performance.now();
  // React commits before `flushSync` returns, so the time includes the whole mount. The key is the
  // row count: going from 1 row to a larger count mounts a new view instead of updating the old
  // one.
  flushSync(() =>
    root.render(
      <View
        key={count}
        descriptors={DESCRIPTORS}
        data={data}
        getRowId={(row) => row.id}
        onOpenRow={() => {}}
        onCommitCell={() => {}}
        {...props}
      />,
    ),
  );
  await until_rows_show();
  if (stack) {
    for (const button of document.querySelectorAll<HTMLElement>('[data-lane] > button'))
      flushSync(() => button.click());
    await until_rows_show();
  }
  return performance.now() - start;
}

/** From the start of a frame to the end of the rendering that its scroll event and observers caused. */
async function scroll({ scroller }: Scene): Promise<number> {
  const area = document.querySelector(`[data-slot="${scroller}"]`);
  if (!area) throw new Error('The template has no scroll area.');
  const frames: number[] = [];
  for (let frame = 1; frame <= SCROLL_FRAMES; frame += 1) {
    area.scrollTop = frame * SCROLL_STEP_PX;
    await next_frame();
    const start = performance.now();
    for (let task = 0; task < 3; task += 1) await next_task();
    // Reading a rectangle forces the pending style and layout work, so its cost falls inside the
    // measured time.
    area.getBoundingClientRect();
    frames.push(performance.now() - start);
  }
  // The browser clamps `scrollTop`, so it stays at 0 when the content does not overflow. The times
  // would then describe a still page.
  if (area.scrollTop === 0) throw new Error('The template did not scroll.');
  await until_rows_show();
  // The 95th percentile: index 57 of the 60 sorted times, which leaves only the two slowest above
  // it.
  return frames.sort((a, b) => a - b)[Math.floor(SCROLL_FRAMES * 0.95)] ?? Number.NaN;
}

async function run_scene(name: string, step: string, count: number): Promise<number> {
  const scene = SCENES[name];
  if (!scene) throw new Error(`No scene is called ${name}.`);
  // A first showing fetches the template's module, which is not what is measured.
  await open(scene, 1);
  const time = await open(scene, count);
  // `scroll` works on the view that the second `open` left mounted, so scrolling is measured with
  // the full count of rows.
  return step === 'open' ? time : scroll(scene);
}

// `run_scene` becomes global only after the font has loaded, so no scene is timed while its text
// is still waiting for it.
await document.fonts.load('13px "Inter Variable"');
Object.assign(globalThis, { run_scene });
