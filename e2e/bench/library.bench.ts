/*
 * Measures how fast the library opens and how long the full list takes to arrive behind its first
 * rows. Each firm gets its own filled back end and a page that is signed in once, then left blank
 * between measurements. A measurement loads the application in that page again, without signing
 * in. The opening helpers are exported, and other benches can use them with their own number of
 * documents.
 */
import type { Page } from 'playwright-core';
import type { FirmTransaction } from '#backend/database/transaction.ts';
import { build_page } from '../../scripts/build-page.mjs';
import { PASSWORD } from '../firms.ts';
import { LIBRARY_ROW, open_library } from '../screens/library.ts';
import { sign_in } from '../screens/sign-in.ts';
import type { Bench } from './bench.ts';
import { write_classified_documents } from './large-firm.ts';
import { type Subject, time_of } from './measure.ts';

const FEW_DOCUMENTS = 100;
const MANY_DOCUMENTS = 50_000;
const EMAIL = 'fonds@cabinet.fr';

export async function subjects(bench: Bench): Promise<Subject[]> {
  await build_page();
  // The firms are opened one after the other, before any time is taken.
  const [few, many] = [await open_firm_of(bench, FEW_DOCUMENTS), await open_firm_of(bench, MANY_DOCUMENTS)];
  return [
    {
      name: 'a warm start to the first rows of the library',
      unit: 'ms',
      sides: [
        { name: `${MANY_DOCUMENTS} documents`, measure: () => warm_start(many) },
        { name: `${FEW_DOCUMENTS}`, measure: () => warm_start(few) },
      ],
    },
    {
      name: `reading all of ${MANY_DOCUMENTS} documents behind the first rows`,
      unit: 'ms',
      measure: () => whole_read(many),
    },
  ];
}

type OpenFirm = { page: Page; address: string };

/** A signed-in page on a back end of its own. */
export async function open_firm_of(bench: Bench, documents: number): Promise<OpenFirm> {
  // Binds the number of documents, as the back end's filling step passes nothing but the
  // transaction.
  const write = (tx: FirmTransaction) => write_classified_documents(tx, documents);
  const address = `${await bench.start_filled_firm(EMAIL, write)}/app/`;
  const page = await bench.new_page();
  await page.goto(address);
  await sign_in(page, { email: EMAIL, password: PASSWORD });
  await open_library(page);
  // The library has been opened once by now, which makes later starts warm ones. Leaving it ends
  // its requests, so an idle firm doesn't weigh on the other's figures.
  await page.goto('about:blank');
  return { page, address };
}

/**
 * Expects a page from open_firm_of: without its session, the library wouldn't open. It returns at
 * the first row, while the rest of the list may still be loading.
 */
export async function show_first_rows({ page, address }: OpenFirm): Promise<void> {
  await page.goto(address);
  await open_library(page);
  await page.locator(LIBRARY_ROW).first().waitFor();
}

async function warm_start(firm: OpenFirm): Promise<number> {
  const time = await time_of(() => show_first_rows(firm));
  // Stops the rest of the read, which would slow the other side down.
  await firm.page.goto('about:blank');
  return time;
}

/**
 * The clock starts after the first rows are shown, so the start itself isn't counted. Of 50,000
 * documents 1,000 are in the trash, which leaves the 49,000 awaited here, written with or without
 * a space.
 */
async function whole_read(firm: OpenFirm): Promise<number> {
  await show_first_rows(firm);
  // One document in fifty is in the trash.
  return time_of(() =>
    firm.page
      .getByText(/sur 49\s?000/)
      .first()
      .waitFor({ timeout: 600_000 }),
  );
}
