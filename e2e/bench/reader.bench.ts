/*
 * Measures how the reader, the search highlight and the editor react to the length of a document,
 * and how much memory repeated openings retain. `subjects` builds the page, fills a firm with long
 * and short samples, and returns subjects whose timings share one signed-in page. Since each of
 * those timings reloads that page first, they must not run at the same time. The memory subject
 * prepares a back end and a page of its own when it is measured. Clicks are timed inside the
 * browser by `time_click`, so the exchange with Playwright is not counted.
 */
import type { Page } from 'playwright-core';
import { open_backend } from '#backend/open-backend.ts';
import { build_page } from '../../scripts/build-page.mjs';
import { open_firm, PASSWORD } from '../firms.ts';
import { add_document, identity_of } from '../sample-library.ts';
import { LIBRARY_ROW, library_row, open_library } from '../screens/library.ts';
import { search_for } from '../screens/search.ts';
import { sign_in } from '../screens/sign-in.ts';
import type { Bench } from './bench.ts';
import type { Subject } from './measure.ts';

const EMAIL = 'lecture@cabinet.fr';
const RUNS = 5;
const OPENINGS = 100;
/** The first openings load and compile the reader's code, and are not counted. */
const FIRST_OPENINGS = 10;
const SCROLLED_FRAMES = 240;
/** Each document ends with a clause that only it has. */
const DOCUMENTS = {
  long: { title: 'Recueil', length: 4_000_000, clause: 'Le séquestre conserve le dépôt de garantie.' },
  short: { title: 'Bail', length: 40_000, clause: 'La caution renonce au bénéfice de discussion.' },
};
const EDITED = {
  long: { title: 'Mémoire', length: 540_000, clause: 'Sous toutes réserves.' },
  short: { title: 'Courrier', length: 2000, clause: 'Salutations dévouées.' },
};
const KEYS = 20;
type Sample = (typeof DOCUMENTS)['long'];

const SHOWN_TEXT = '[data-slot="document-body"] [data-slot="markdown-view"] h2';

export async function subjects(bench: Bench): Promise<Subject[]> {
  await build_page();
  const page = await open_firm_with(bench, [...Object.values(DOCUMENTS), ...Object.values(EDITED)]);

  const on_both = (name: string, measure: (page: Page, sample: Sample) => Promise<number>): Subject => ({
    name,
    unit: 'ms',
    runs: RUNS,
    sides: [
      { name: '4,000,000 characters', measure: () => measure(page, DOCUMENTS.long) },
      { name: '40,000', measure: () => measure(page, DOCUMENTS.short) },
    ],
  });
  return [
    on_both('first screen of a document, its read included', first_screen),
    on_both('longest frame while scrolling and jumping through it', longest_frame),
    on_both('from a click on a result to its highlighted last clause', to_highlight),
    {
      name: 'a key in the editor, to the next frame',
      unit: 'ms',
      runs: RUNS,
      sides: [
        { name: '540,000 characters', measure: () => key_time(page, EDITED.long) },
        { name: '2,000', measure: () => key_time(page, EDITED.short) },
      ],
    },
    {
      name: `memory gained by opening and closing ${OPENINGS} documents of 40,000 characters`,
      unit: '%',
      measure: () => growth(bench),
    },
  ];
}

/**
 * The result is exactly `length` characters long and ends with the clause. For a length of 2000
 * and a clause of 21 characters, the articles are cut at 1977, then come two line breaks and the
 * clause. Article 0 has the shortest heading, so dividing by its length always yields enough
 * articles to cut from.
 */
function contract({ length, clause }: Sample): string {
  const paragraph = `${'Le **preneur** entretient les lieux loués et répond des dégradations survenues. '.repeat(5)}\n\n`;
  const article = (at: number) => `## Article ${at}\n\n${paragraph.repeat(3)}- loyer\n- charges\n\n`;
  const articles = Array.from({ length: Math.ceil(length / article(0).length) }, (_, at) => article(at));
  return `${articles.join('').slice(0, length - clause.length - 2)}\n\n${clause}`;
}

/** A signed-in page on a back end of its own. */
async function open_firm_with(bench: Bench, samples: Sample[]): Promise<Page> {
  const data_folder = await bench.new_data_folder();
  const backend = await open_backend({ data_folder, port: 0, durable: false });
  const admin = await open_firm({ origin: backend.origin, data_folder }, 'Cabinet de mesure', EMAIL);
  await backend.database.as_system(await identity_of(admin), async (tx) => {
    for (const sample of samples) {
      // The clause is also given as the document's passage. `to_highlight` searches for this same
      // clause.
      await add_document(tx, { title: sample.title, text: contract(sample), passages: [sample.clause] });
    }
  });
  // This back end only fills the folder. It is closed before `bench` starts the measured one on
  // the same data.
  await backend.close();
  const { origin } = await bench.start_back_end({ ZELU_DATA: data_folder });
  const page = await bench.new_page();
  await page.goto(`${origin}/app/`);
  await sign_in(page, { email: EMAIL, password: PASSWORD });
  await page.locator('[data-slot="user-button"]').waitFor();
  return page;
}

/** From a click to the frame after the page shows `selector`, or a highlight when there is none. */
function time_click(button: HTMLElement | SVGElement, selector: string | null): Promise<number> {
  const start = performance.now();
  button.dispatchEvent(new MouseEvent('click', { bubbles: true }));
  return new Promise((resolve) => {
    const look = () => {
      const is_shown = selector ? document.querySelector(selector) : CSS.highlights.has('zelu-cited');
      // A frame callback runs before its frame is painted. The timer lets that frame go by before
      // the clock is read.
      if (is_shown) setTimeout(() => resolve(performance.now() - start));
      else requestAnimationFrame(look);
    };
    look();
  });
}

/** By the keyboard's way, because resting the pointer on a row reads its document ahead. */
async function open_from_library(page: Page, title: string): Promise<number> {
  const row = library_row(page, title);
  await row.locator('button').first().focus();
  return row.locator('button[aria-label*="nouvel onglet"]').evaluate(time_click, SHOWN_TEXT);
}

/** Reloads first, so that the document is not in the page's cache. */
async function first_screen(page: Page, { title }: Sample): Promise<number> {
  await page.reload();
  await open_library(page);
  await library_row(page, title).waitFor();
  // The pause keeps work that the reload started from running into the timed click.
  await page.waitForTimeout(500);
  return open_from_library(page, title);
}

async function longest_frame(page: Page, sample: Sample): Promise<number> {
  await first_screen(page, sample);
  await page.waitForTimeout(500);
  return page.locator('[data-slot="document-body"]').evaluate(async (body, frames) => {
    let longest = 0;
    // The promise resolves with the frame's timestamp, so `now - last` is the gap between two
    // frames, whatever ran in between.
    let last = await new Promise(requestAnimationFrame);
    for (let frame = 1; frame <= frames; frame += 1) {
      // Every 40th frame jumps and the others move on by 120 px. With 240 frames, frame 40 lands
      // at 40/280 of the height, a seventh, and frame 240 at six sevenths. The height is read
      // again at each jump because it may change as the content is laid out.
      body.scrollTop = frame % 40 === 0 ? (body.scrollHeight * frame) / (frames + 40) : body.scrollTop + 120;
      const now = await new Promise(requestAnimationFrame);
      longest = Math.max(longest, now - last);
      last = now;
    }
    return longest;
  }, SCROLLED_FRAMES);
}

async function to_highlight(page: Page, { title, clause }: Sample): Promise<number> {
  // Highlights belong to the loaded document, so the reload removes those of an earlier run, which
  // `time_click` would otherwise take for the new one.
  await page.reload();
  await search_for(page, clause);
  return page.locator('[data-slot="search-result"]').getByRole('button', { name: title }).evaluate(time_click, null);
}

/** The mean time of a key. Nothing is saved. */
async function key_time(page: Page, sample: Sample): Promise<number> {
  await first_screen(page, sample);
  await page.getByRole('button', { name: 'Éditer le corps du document' }).click();
  const paragraph = page.locator('.editor-text p').first();
  await paragraph.click();
  return paragraph.evaluate(async (element, keys) => {
    const painted = () => new Promise((resolve) => requestAnimationFrame(() => setTimeout(resolve)));
    const { length } = element.textContent;
    // Lets the frame of the click that placed the caret go by, so that the first key does not pay
    // for it.
    await painted();
    const start = performance.now();
    for (let key = 0; key < keys; key += 1) {
      // Inserts through the browser's own editing path, from inside the page, so no key waits for
      // a message from Playwright.
      document.execCommand('insertText', false, 'a');
      await painted();
    }
    // The paragraph must have grown by exactly one character for each key. Otherwise the time
    // would be that of an editor that ignored some of them.
    if (element.textContent.length !== length + keys) throw new Error('The keys did not reach the editor');
    return (performance.now() - start) / keys;
  }, KEYS);
}

async function growth(bench: Bench): Promise<number> {
  // Numbering from 1000 gives all 110 titles four digits, `Acte 1000` to `Acte 1109`. No title is
  // then contained in another, which the partial match on the tab's button label below depends on.
  const samples = Array.from({ length: FIRST_OPENINGS + OPENINGS }, (_, index) => ({
    title: `Acte ${1000 + index}`,
    length: DOCUMENTS.short.length,
    clause: `Fait en ${index + 2} exemplaires.`,
  }));
  const page = await open_firm_with(bench, samples);
  const session = await page.context().newCDPSession(page);
  async function heap_after(first: number, count: number): Promise<number> {
    for (let index = first; index < first + count; index += 1) {
      const row = page.locator(`${LIBRARY_ROW}[data-index="${index}"]`);
      await row.scrollIntoViewIfNeeded();
      // The title is read from the row because the order of the list need not be the order in
      // which the documents were added.
      const title = await row.getByText(/^Acte \d+$/).innerText();
      await open_from_library(page, title);
      await page.locator(`[data-slot="workspace-tab"] button[aria-label*="${title}"]`).dispatchEvent('click');
    }
    // Without a collection first, objects that are already unreachable would count as retained
    // memory.
    await session.send('HeapProfiler.collectGarbage');
    return (await session.send('Runtime.getHeapUsage')).usedSize;
  }
  await open_library(page);
  // Shows all the rows on one page, so that each `data-index` up to 109 can be reached.
  await page.getByRole('combobox', { name: 'Lignes par page' }).click();
  await page.getByRole('option', { name: 'Tout' }).click();
  // The first ten openings set the base, then rows 10 to 109 are opened, so no document is opened
  // twice. A heap that goes from 50 MB to 52 MB gives 4.
  const before = await heap_after(0, FIRST_OPENINGS);
  return ((await heap_after(FIRST_OPENINGS, OPENINGS)) / before - 1) * 100;
}
