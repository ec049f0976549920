/*
 * Adds a batch of text files to a library and measures both the batch and the work that goes on
 * meanwhile. Two firms, one large and one small, time the batch from the click to its notice. In
 * the large firm, a further batch with delayed sends is observed once: its list requests are
 * recorded, then redrawn rows, typing and scrolling are measured during it and again at rest. Four
 * subjects draw on that one observation. The pages are shared, so each run loads the library
 * afresh.
 */
import { randomUUID } from 'node:crypto';
import { setTimeout as sleep } from 'node:timers/promises';
import type { Page, Request } from 'playwright-core';
import {
  DOCUMENTS_CHANGES_CALL,
  DOCUMENTS_PAGE_CALL,
  type DocumentsPageRequest,
} from '#contract/documents/document-reads.ts';
import { build_page } from '../../scripts/build-page.mjs';
import { library_row } from '../screens/library.ts';
import type { Bench } from './bench.ts';
import { open_firm_of, show_first_rows } from './library.bench.ts';
import { type Subject, time_of } from './measure.ts';

const FILES = 200;
const FEW_DOCUMENTS = 100;
const MANY_DOCUMENTS = 10_000;
const PATIENCE = { timeout: 600_000 };
/** Each send is held back this long, so that the batch outlasts the measurements. */
const SEND_DELAY_MS = 2000;
const WATCHED_POLLS = 2;
/** A document from before the batch. With three digits, the search would also find a new file's milliseconds. */
const OLD_TITLE = '1777';
/**
 * Each round presses four keys, which makes 40 timings.
 */
const TYPING_ROUNDS = 10;
const SCROLLED_FRAMES = 300;

type Fluidity = { key: number; frame: number };

export async function subjects(bench: Bench): Promise<Subject[]> {
  await build_page();
  const [many, few] = [await open_firm_of(bench, MANY_DOCUMENTS), await open_firm_of(bench, FEW_DOCUMENTS)];
  const timed = (documents: number, firm: typeof many) => ({
    name: `into ${documents} documents`,
    async measure() {
      // The page was left blank by the previous use, and the library must be loaded before its
      // button can be clicked. This load isn't part of the time.
      await show_first_rows(firm);
      await start_batch(firm.page);
      const time = await time_of(() => end_notice(firm.page).waitFor(PATIENCE));
      // Stops the polling, which would slow the other side down.
      await firm.page.goto('about:blank');
      return time;
    },
  });

  // The promise itself is kept, not its result, so that callers who come before the end wait for
  // the same batch instead of starting a second one.
  let observation: ReturnType<typeof observe_batch> | undefined;
  function observed() {
    observation ??= show_first_rows(many).then(() => observe_batch(many.page));
    return observation;
  }
  const during_and_after = (name: string, figure: keyof Fluidity): Subject => ({
    name,
    unit: 'ms',
    runs: 1,
    sides: [
      { name: 'during the batch', measure: async () => (await observed()).during[figure] },
      { name: 'at rest', measure: async () => (await observed()).at_rest[figure] },
    ],
  });

  return [
    {
      name: `requests of a poll of ${MANY_DOCUMENTS} documents that overlap another poll`,
      unit: '%',
      measure: async () => (await observed()).overlapping,
    },
    {
      name: `unchanged rows drawn again in ${WATCHED_POLLS} polls`,
      unit: '%',
      measure: async () => (await observed()).redrawn,
    },
    during_and_after('a key in the table’s search, 95th percentile', 'key'),
    during_and_after('a frame while scrolling the table, 95th percentile', 'frame'),
    {
      name: `a batch of ${FILES} texts, from the click to its notice`,
      unit: 'ms',
      runs: 1,
      sides: [timed(MANY_DOCUMENTS, many), timed(FEW_DOCUMENTS, few)],
    },
  ];
}

const end_notice = (page: Page) => page.getByText(`${FILES} documents ajoutés`, { exact: true });
const search_field = (page: Page) => page.locator('[data-slot="quick-search"] input');
/**
 * For 40 sorted values this takes index 38, the second largest; for 300, index 285. Without values
 * it gives 0. The given array keeps its order.
 */
const percentile_95 = (values: number[]) => values.toSorted((a, b) => a - b)[Math.floor(values.length * 0.95)] ?? 0;

async function start_batch(page: Page): Promise<void> {
  // Random contents make each file new to the firm, even when the same names were sent in an
  // earlier batch.
  const files = Array.from({ length: FILES }, (_, index) => ({
    name: `piece-${index}.txt`,
    mimeType: 'text/plain',
    buffer: Buffer.from(Array.from({ length: 50 }, () => randomUUID()).join(' ')),
  }));
  await page.getByRole('button', { name: 'Ajouter des documents' }).first().click();
  await page.locator('#ingest-dialog-file').setInputFiles(files);
  await page.getByRole('button', { name: `Ajouter (${FILES})` }).click(PATIENCE);
}

/** Works in the library while a slow batch goes on, then once more when it has ended. */
async function observe_batch(page: Page) {
  // The route reads this variable at each request. Setting it to zero later lets the following
  // sends through at once, while those already held back finish their wait.
  let send_delay = SEND_DELAY_MS;
  await page.route('**/ingest-document', (route) => sleep(send_delay).then(() => route.continue()));
  const windows: ListWindow[] = [];
  // The listener is set before the batch starts, so that no poll of the batch is missed.
  page.on('request', (request) => {
    const window = list_window(request);
    if (window) windows.push(window);
  });

  await start_batch(page);
  // The dialog must be gone before the table behind it can be used.
  await page.locator('[data-slot="ingest-dialog"]').waitFor({ state: 'detached', ...PATIENCE });
  await page.getByRole('button', { name: 'Retirer toutes les conditions' }).click(PATIENCE);
  await page.getByRole('button', { name: 'Rechercher dans le tableau' }).click();
  const redrawn = await redrawn_share(page);
  const during = await fluidity(page);
  // Had the batch ended already, the figures “during the batch” would partly describe a library at
  // rest.
  if (await end_notice(page).isVisible()) throw new Error('The batch ended before the measurements.');

  send_delay = 0;
  await end_notice(page).waitFor(PATIENCE);
  // Taken as soon as the notice is there, so that the share covers the requests up to the end of
  // the batch.
  const overlapping = overlapping_share(windows);
  // The polling ends when the last document has been processed.
  for (let seen = 0; seen < windows.length; await sleep(6000)) seen = windows.length;
  // The loop above goes on until six seconds pass without a new list request, so no polling
  // disturbs this second measurement.
  const at_rest = await fluidity(page);
  // The same page serves the timed batch into the large firm, which must not go through this
  // route.
  await page.unrouteAll();
  return { redrawn, overlapping, during, at_rest };
}

type ListWindow = Pick<DocumentsPageRequest, 'offset' | 'limit'>;

/** A poll asks what has changed, or reads the list window by window. */
function list_window(request: Request): ListWindow | undefined {
  // A request for changes counts as a window at offset 0, so it starts a poll just as the first
  // window of the list does. Other requests give undefined and are ignored.
  if (request.url().endsWith(DOCUMENTS_CHANGES_CALL.path)) return { offset: 0, limit: 0 };
  return request.url().endsWith(DOCUMENTS_PAGE_CALL.path) ? request.postDataJSON() : undefined;
}

/** A poll reads its windows in order. A window that neither starts a poll nor follows the last belongs to another. */
function overlapping_share(windows: ListWindow[]): number {
  // Since the first window is cut off, the index in the filter points at the window before. With a
  // limit of 100 and offsets 0, 100, 0, 200, the last should have followed at 100: one stray of
  // four, or 25%.
  const strays = windows.slice(1).filter(({ offset }, index) => {
    const previous = windows[index];
    return previous && offset > 0 && offset !== previous.offset + previous.limit;
  });
  return (100 * strays.length) / windows.length;
}

/** React replaces the props that it keeps on an element whenever it draws it, even when the page does not change. */
async function redrawn_share(page: Page): Promise<number> {
  // The search keeps a document that the batch doesn't touch in view, so a new props object on its
  // row means needless drawing.
  await search_field(page).fill(OLD_TITLE);
  await library_row(page, OLD_TITLE).waitFor(PATIENCE);
  await next_poll(page);
  // The handle keeps a function alive in the page, together with the rows and their props from
  // this moment. Elements couldn't be carried over to Node and compared there by identity.
  const count_redrawn = await page.evaluateHandle(() => {
    const props_of = (row: Element) => Object.entries(row).find(([key]) => key.startsWith('__reactProps'))?.[1];
    const rows = [...document.querySelectorAll('[data-slot="documents-table"] [data-slot="data-row"]')];
    const before = rows.map(props_of);
    // Without rows the share would be zero divided by zero.
    if (!before[0]) throw new Error('No row to watch.');
    return () => rows.filter((row, index) => !row.isConnected || props_of(row) !== before[index]).length / rows.length;
  });
  for (let poll = 0; poll < WATCHED_POLLS; poll += 1) await next_poll(page);
  return 100 * (await count_redrawn.evaluate((share) => share()));
}

/**
 * Resolves when the first request of a poll is sent, without waiting for its answer.
 */
function next_poll(page: Page) {
  return page.waitForRequest((request) => list_window(request)?.offset === 0, PATIENCE);
}

async function fluidity(page: Page): Promise<Fluidity> {
  await search_field(page).fill('');
  const keys: number[] = [];
  const next_frame = () => page.evaluate(() => new Promise(requestAnimationFrame));
  for (let round = 0; round < TYPING_ROUNDS; round += 1) {
    // Two digits are typed and removed again, so each round starts from an empty search and covers
    // both narrowing and widening.
    for (const key of ['7', '7', 'Backspace', 'Backspace']) {
      // The time runs from the key press to the next frame of the page, so work that blocks the
      // page counts.
      keys.push(await time_of(() => page.keyboard.press(key).then(next_frame)));
      await sleep(100);
    }
  }
  const scroller = page.locator('[data-slot="documents-table"] [data-slot="grid-scroll"]');
  const frames = await scroller.evaluate(async (element, count) => {
    const times: number[] = [];
    let last = await new Promise(requestAnimationFrame);
    for (let frame = 0; frame < count; frame += 1) {
      // Twenty frames go down by 30 pixels and twenty go back up, so the table moves within 600
      // pixels instead of running to its end.
      element.scrollTop += frame % 40 < 20 ? 30 : -30;
      const now = await new Promise(requestAnimationFrame);
      // The callbacks receive the frame's timestamp: the difference is the length of a frame, and
      // a long one shows a frame that came late.
      times.push(now - last);
      last = now;
    }
    return times;
  }, SCROLLED_FRAMES);
  return { key: percentile_95(keys), frame: percentile_95(frames) };
}
