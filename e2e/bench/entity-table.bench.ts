// The table of a large directory in the built application, on a back end in a process of its own.
import type { Page, Request } from 'playwright-core';
import { open_backend } from '#backend/open-backend.ts';
import { build_page } from '../../scripts/build-page.mjs';
import { open_firm, PASSWORD } from '../firms.ts';
import { identity_of } from '../sample-library.ts';
import { COMPANY_COLUMNS, explorer_entry, focused_editor, open_directory_table } from '../screens/directory.ts';
import { sign_in } from '../screens/sign-in.ts';
import type { Bench } from './bench.ts';
import { ENTITIES, write_large_directory } from './large-firm.ts';
import type { Subject } from './measure.ts';

const EMAIL = 'annuaire@cabinet.fr';
const TABLE = 'Personnes morales';
const ROW = '[data-slot="table-generee"] [data-row-id]';
const ROWS_READ = 'notebook/generated-entities';
const RUNS = 3;

type Read = { url: string; headers: Record<string, string>; body: string };

export async function subjects(bench: Bench): Promise<Subject[]> {
  const data_folder = await bench.new_data_folder();
  // Neither needs the other. The filling closes its own back end before the measured one starts on
  // the folder.
  await Promise.all([fill_directory(data_folder), build_page()]);
  const { origin } = await bench.start_back_end({ ZELU_DATA: data_folder });
  const page = await bench.new_page();
  page.setDefaultTimeout(120_000);
  await page.goto(`${origin}/app/`);
  await sign_in(page, { email: EMAIL, password: PASSWORD });

  // Replaced by an empty list at each opening; the listener looks the variable up at each request
  // and so fills the current list.
  let reads: Read[] = [];
  page.on('request', (request) => {
    const url = request.url();
    if (url.endsWith(ROWS_READ)) reads.push({ url, headers: request.headers(), body: request.postData() ?? '' });
  });

  let answered: Request[] = [];
  page.on('requestfinished', (request) => {
    if (request.resourceType() === 'fetch') answered.push(request);
  });
  /** Of the answers since the table was last opened. */
  async function kilobytes(is_counted: (address: string) => boolean): Promise<number> {
    const counted = answered.filter((request) => is_counted(request.url()));
    const sizes = await Promise.all(counted.map((request) => request.sizes()));
    return sizes.reduce((total, { responseBodySize }) => total + responseBodySize, 0) / 1000;
  }

  /** With an empty cache, and the table's code loaded by another table. */
  async function open_table(): Promise<number> {
    await page.getByRole('link', { name: 'Annuaire' }).waitFor();
    await page.reload();
    // This table has no entities, so it loads the code without putting the measured table's rows
    // in the cache.
    await (await open_directory_table(page, 'Lieux')).getByText('Aucune entité').waitFor();
    // Lets late requests of the other table finish, so they don't fall into the lists emptied
    // next.
    await page.waitForTimeout(1000);
    reads = [];
    answered = [];
    const entry = explorer_entry(page, TABLE);
    return time_until(page, () => entry.dispatchEvent('click'), ROW);
  }

  // The directory is filled with 5 in this column, and the commits write 101, 102 and so on, so
  // the awaited number is neither the filled value nor that of an earlier commit.
  let serial = 100;
  async function commit_cell(): Promise<number> {
    serial += 1;
    const row = page.locator(ROW).first();
    await row.getByRole('button', { name: 'Modifier Effectif' }).press('Enter');
    const input = focused_editor(page);
    await input.fill(String(serial));
    return time_until(page, () => input.press('Enter'), `${ROW} [data-slot="field-cell"]`, String(serial));
  }

  // Uses the second row, while the commits edit the first. The sheet counts as open once a
  // relation badge is in it.
  const open_sheet = () =>
    time_until(
      page,
      () => page.locator(ROW).nth(1).locator('[data-slot="row-actions"] button').last().dispatchEvent('click'),
      '[data-slot="meta-generee"] [data-slot="relation-badge"]',
    );

  // The order matters: the bare reads and the kilobytes use the lists that the latest opening
  // filled.
  return [
    {
      name: `opening a table of ${ENTITIES} entities`,
      unit: 'ms',
      runs: RUNS,
      sides: [
        { name: 'until its rows are drawn', measure: open_table },
        { name: 'the bare reads of its rows', measure: () => replay(page, [...reads]) },
      ],
    },
    {
      name: 'what it reads',
      unit: 'kB',
      runs: 1,
      sides: [
        { name: 'relations, provenance and all else', measure: () => kilobytes((url) => !url.endsWith(ROWS_READ)) },
        // The bare reads have sent each of these requests a second time.
        { name: 'its rows', measure: async () => (await kilobytes((url) => url.endsWith(ROWS_READ))) / 2 },
      ],
    },
    { name: 'opening a sheet in it, with its relations', unit: 'ms', measure: open_sheet },
    { name: 'committing a cell in it, until the stored value is drawn', unit: 'ms', measure: commit_cell },
  ];
}

async function fill_directory(data_folder: string): Promise<void> {
  const { database, origin, close } = await open_backend({ data_folder, port: 0, durable: false });
  try {
    const client = await open_firm({ origin, data_folder }, 'Cabinet de mesure', EMAIL);
    await client.functions.invoke('settings-columns/set', { body: COMPANY_COLUMNS });
    // Written and reshaped in one transaction. The update has no condition, so every entity it
    // reaches ends up in the table to be opened.
    await database.as_system(await identity_of(client), async (tx) => {
      await write_large_directory(tx);
      // All in the one table that has classification columns too.
      await tx.run(
        `update noeuds set payload = jsonb_build_object('denomination', label, 'pays', 'fr', 'effectif', 5),
           type_id = (select id from types_entites where code = 'personne_morale')`,
      );
    });
    // Statistics for the planner, as the rows came in bulk and were then rewritten.
    await database.as_owner((tx) => tx.run('analyze'));
  } finally {
    await close();
  }
}

/** On the page's clock: from the gesture's click or key to the frame that shows an element, with `text` if given. */
async function time_until(page: Page, gesture: () => Promise<void>, selector: string, text = ''): Promise<number> {
  // Arms the clock before the gesture is made, so a page that reacts at once is not missed.
  const timer = await page.evaluateHandle(
    ([wanted = '', content = '']) => {
      const elapsed = new Promise<number>((resolve) => {
        let start: number | undefined;
        const begin = () => {
          // Keeps the first event, since an Enter key on a button can bring a click after it.
          start ??= performance.now();
        };
        // Capturing on the window runs before the handlers of the elements, whose work thus falls
        // within the time.
        for (const type of ['click', 'keydown']) addEventListener(type, begin, { capture: true, once: true });
        const check = () => {
          // An empty text is contained in anything, so without one the element's presence is
          // enough.
          const is_shown = [...document.querySelectorAll(wanted)].some((found) => found.textContent.includes(content));
          // Nothing counts before the gesture, even if a matching element is there already; until
          // one is found, the page is looked at again each frame.
          if (start !== undefined && is_shown) resolve(performance.now() - start);
          else requestAnimationFrame(check);
        };
        check();
      });
      // Wrapped in an object, because a bare promise would be awaited right here, before the
      // gesture that it waits for.
      return { elapsed };
    },
    [selector, text],
  );
  await gesture();
  // Here the promise is returned bare, so this waits until the element is shown.
  return timer.evaluate(({ elapsed }) => elapsed);
}

/** Sends the table's own requests again, one after the other, and only parses their JSON. */
async function replay(page: Page, reads: Read[]): Promise<number> {
  // The reads that follow the first drawing would slow this side down.
  await page.waitForTimeout(2000);
  return page.evaluate(async (requests) => {
    const start = performance.now();
    for (const { url, headers, body } of requests) {
      const response = await fetch(url, { method: 'POST', headers, body });
      // A refusal could come back fast and make this side look quicker than it is.
      if (!response.ok) throw new Error(await response.text());
      await response.json();
    }
    return performance.now() - start;
  }, reads);
}
