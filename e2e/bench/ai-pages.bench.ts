/*
 * Measures how long two settings pages take to show their first content, for a firm with many rows
 * and for one with few. `subjects` builds the application, then fills and starts one back end for
 * each size, so none of that is timed. Each measurement signs in on a fresh page and times only
 * the step from the click on a section to the elements that its entry in `PAGES` waits for.
 */
import type { Locator, Page } from 'playwright-core';
import type { FirmTransaction } from '#backend/database/transaction.ts';
import { build_page } from '../../scripts/build-page.mjs';
import { PASSWORD } from '../firms.ts';
import { sign_in } from '../screens/sign-in.ts';
import { open_settings_menu } from '../screens/tags.ts';
import type { Bench } from './bench.ts';
import { type Subject, time_of } from './measure.ts';

/**
 * `calls / CALLS_PER_RUN` must not exceed `documents`, as each run takes a document of its own.
 * Here 100,000 / 4 gives 25,000 runs for 50,000 documents, and 200 / 4 gives 50 for 500. With
 * fewer documents, fewer calls would be written than the name of the side says.
 */
const MANY = { calls: 100_000, documents: 50_000 };
const FEW = { calls: 200, documents: 500 };
const CALLS_PER_RUN = 4;
const PASSAGES_PER_DOCUMENT = 2;
const USER = { email: 'consommation@cabinet.fr', password: PASSWORD };
const RUNS = 3;

const first_row = (page: Page, slot: string) => page.locator(`[data-slot="${slot}"] [data-row-id]`).first();

const PAGES = [
  {
    name: 'the AI usage page, from the click to its cost and first rows',
    section: 'consommation',
    counted: 'calls',
    // The cost and the rows must both be there. A figure without a euro sign doesn't count as the
    // cost.
    awaited: (page: Page) => [
      page.locator('[data-slot="stat-value"]', { hasText: '€' }),
      first_row(page, 'ai-usage-settings'),
    ],
  },
  {
    name: 'the vectorised library page, from the click to its first rows',
    section: 'rag',
    counted: 'documents',
    awaited: (page: Page) => [first_row(page, 'rag-settings')],
  },
] as const;

export async function subjects(bench: Bench): Promise<Subject[]> {
  await build_page();
  const start_firm = (size: typeof MANY) => bench.start_filled_firm(USER.email, (tx) => write_library(tx, size));
  // One after the other, and both before the first measurement, so that filling one firm doesn't
  // slow the timing of another.
  const [many, few] = [await start_firm(MANY), await start_firm(FEW)];
  return PAGES.map(({ name, section, counted, awaited }) => ({
    name,
    unit: 'ms',
    runs: RUNS,
    sides: [
      { name: `${MANY[counted]} ${counted}`, measure: () => open_page(bench, many, section, awaited) },
      { name: `${FEW[counted]}`, measure: () => open_page(bench, few, section, awaited) },
    ],
  }));
}

/**
 * The order matters: passages and runs are selected from the documents, so these have to be
 * inserted first.
 */
async function write_library(tx: FirmTransaction, { calls, documents }: typeof MANY): Promise<void> {
  // The documents lie one minute apart, so 50,000 of them reach back almost 35 days.
  await tx.run(
    `insert into documents (company_id, title, status, processed_at, created_at)
     select auth.company(), 'Document ' || n, 'processed', now(), now() - n * interval '1 minute'
     from generate_series(1, $1) as n`,
    [documents],
  );
  // The cross join gives each document the passages 0 and 1, which makes 100,000 for the large
  // firm.
  await tx.run(
    `insert into documents_chunks (company_id, document_id, index_chunk, content, tokens, embedding_version)
     select company_id, id, n, 'Un passage.', 3, 'mistral-embed-v1024' from documents, generate_series(0, $1 - 1) as n`,
    [PASSAGES_PER_DOCUMENT],
  );
  // One statement, because the ledger needs the ids of the runs that it has just inserted. Each
  // returned run is joined with the numbers 1 to 4, which gives four calls of 1000, 2000, 3000 and
  // 4000 tokens.
  await tx.run(
    `with run as (
       insert into process_runs (company_id, process_code, status, row_id, canal, started_at, finished_at, created_at)
       select company_id, 'process_knowledge', 'success', id, 'app', created_at, created_at, created_at
       from documents limit $1 returning id, row_id, created_at
     )
     insert into ai_usage_ledger (company_id, source, provider, model, prompt_tokens, run_id, document_id, created_at)
     select auth.company(), 'ingest_embeddings', 'mistral', 'mistral-embed', 1000 * n, id, row_id, created_at
     from run, generate_series(1, $2) as n`,
    [calls / CALLS_PER_RUN, CALLS_PER_RUN],
  );
}

/** In a new page, so that nothing comes from the cache. */
async function open_page(bench: Bench, origin: string, section: string, awaited: (page: Page) => Locator[]) {
  // Loading the application, signing in and opening the menu happen before the clock starts.
  const page = await bench.new_page();
  await page.goto(`${origin}/app/`);
  await sign_in(page, USER);
  await open_settings_menu(page);
  const time = await time_of(async () => {
    await page.locator(`[data-section="${section}"]`).click();
    // Waiting in turn costs nothing extra: an element that appeared in the meantime resolves at
    // once, so the total is set by the slowest. The long timeout lets a slow page give a number
    // instead of an error.
    for (const element of awaited(page)) await element.waitFor({ timeout: 120_000 });
  });
  await page.close();
  return time;
}
