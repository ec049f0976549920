// The tabs of a large website against those of a small one. `--small` makes the large one smaller.
import type { Page } from 'playwright-core';
import type { FirmTransaction } from '#backend/database/transaction.ts';
import { open_backend } from '#backend/open-backend.ts';
import { build_page } from '../../scripts/build-page.mjs';
import { open_firm, PASSWORD } from '../firms.ts';
import { add_document, identity_of } from '../sample-library.ts';
import { add_observations, add_site, OBSERVATIONS_AN_ARTICLE } from '../sample-site.ts';
import { sign_in } from '../screens/sign-in.ts';
import type { Bench } from './bench.ts';
import { type Subject, time_of } from './measure.ts';
import { options } from './options.ts';

const MANY_ARTICLES = options.small ? 100 : 1000;
const FEW_ARTICLES = 10;
const SITE = 'https://mesure.example';

export async function subjects(bench: Bench): Promise<Subject[]> {
  const data_folder = await bench.new_data_folder();
  // The page has to be built before the browser asks the back end for it below.
  await build_page();
  const backend = await open_backend({ data_folder, port: 0, durable: false });
  bench.at_the_end(backend.close);

  // Each site gets its own firm, user and browser page, but both firms live in one database. The
  // small site is therefore read from tables that also hold the rows of the large one, and the
  // difference shows the cost of a firm's own rows.
  async function page_of_site(articles: number): Promise<Page> {
    const email = `site-${articles}@cabinet.fr`;
    const client = await open_firm({ origin: backend.origin, data_folder }, 'Cabinet de mesure', email);
    await backend.database.as_system(await identity_of(client), (tx) => write_site(tx, articles));
    const page = await bench.new_page();
    await page.goto(`${backend.origin}/app/`);
    await sign_in(page, { email, password: PASSWORD });
    // The link to the module appears only once the user is signed in, so the page is ready for the
    // measures when this returns.
    await page.getByRole('link', { name: 'SEO' }).waitFor();
    return page;
  }
  const [many, few] = [await page_of_site(MANY_ARTICLES), await page_of_site(FEW_ARTICLES)];
  // Runs once both sites are written, so that the statistics cover the two of them.
  await backend.database.as_owner((tx) => tx.run('analyze'));

  // The number of observations is computed and not counted: the articles times the constant of the
  // sample site.
  const size = `${MANY_ARTICLES} articles, ${MANY_ARTICLES * OBSERVATIONS_AN_ARTICLE} observations`;
  const compared = (name: string, measure: (page: Page) => Promise<number>): Subject => ({
    name,
    unit: 'ms',
    sides: [
      { name: size, measure: () => measure(many) },
      { name: `${FEW_ARTICLES} articles`, measure: () => measure(few) },
    ],
  });
  return [
    compared('opening the sites, until every table has its rows', open_sites),
    compared('opening the tab of a site, until every table and counter is read', open_site),
  ];
}

/** From a page that has read nothing of the module yet. */
async function open_sites(page: Page): Promise<number> {
  await page.goto(new URL('/app/', page.url()).href);
  // Going to an address that differs only in its fragment does not load a new document. The reload
  // does, so nothing that an earlier measure left in the page's memory can shorten this one.
  await page.reload();
  const link = page.getByRole('link', { name: 'SEO' });
  await link.waitFor();
  // The clock starts when the link is there, which leaves the loading of the application out of
  // the figure.
  return time_of(async () => {
    // Dispatches the event directly: an ordinary Playwright click first waits for the element to
    // be visible and stable, and that wait would count as time of the application.
    await link.dispatchEvent('click');
    await until_read(page, 'seo-gsc-perf-table');
  });
}

async function open_site(page: Page): Promise<number> {
  // Brings the page to the list of sites from a fresh load. Its own time is dropped, as only the
  // opening of one site is measured here.
  await open_sites(page);
  const button = page.locator('[data-slot="seo-sites-table"]').getByRole('button', { name: /^Ouvrir/ });
  return time_of(async () => {
    await button.first().dispatchEvent('click');
    await until_read(page, 'seo-roi-table');
  });
}

async function until_read(page: Page, table_slot: string): Promise<void> {
  // The function runs inside the page and cannot see variables of this module, so the slot is
  // handed over as an argument.
  await page.waitForFunction((slot) => {
    // An error thrown here ends the wait at once, so a failed read is neither timed as a success
    // nor left to run into the timeout.
    if (document.querySelector('[data-slot="dataview-error"]')) throw new Error('A read failed.');
    const counter = document.querySelector('[data-slot="seo-h1-panel"] [data-slot="badge"]');
    const is_loading = document.querySelector('[data-slot^="seo-"] [data-slot="dataview-loading"]') !== null;
    // Three conditions hold together: the table exists, no table of the module is loading, and the
    // counter no longer ends with the dash it shows before its value. A view without that counter
    // passes the last one.
    return document.querySelector(`[data-slot="${slot}"]`) && !is_loading && !counter?.textContent.endsWith('—');
  }, table_slot);
}

/** One article in twenty shares a query with its neighbour, and one in ten has a finding. */
async function write_site(tx: FirmTransaction, articles: number): Promise<void> {
  const site_id = await add_site(tx, SITE);
  for (let rank = 0; rank < articles; rank += 1) {
    const document_id = await add_document(tx, { title: `Article ${rank}` });
    // The rank becomes the source reference, and the findings below are chosen by its last digit.
    const link = { site_id, document_id, source_ref: String(rank), page_url: `${SITE}/${rank}/` };
    await tx.insert('seo_site_articles', { ...link, fetched_at: new Date().toISOString() });
  }
  // References ending in 0 match, so 10 articles give one finding (article 0) and 1,000 give 100.
  // The articles must be inserted first, because the findings are selected from them.
  await tx.run(
    `insert into seo_rin_findings
       (company_id, site_id, document_id, scan_run_id, content_hash, interdit_type, detecteur, extrait, localisation)
     select company_id, site_id, document_id, site_id, '', 'superlatif', 'regle', 'Le meilleur cabinet de la ville', '{}'
     from seo_site_articles where source_ref like '%0'`,
  );
  await add_observations(tx, site_id, SITE, articles);
}
