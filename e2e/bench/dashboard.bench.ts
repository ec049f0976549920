/*
 * Measures a dashboard from sign-in to its first screen in a firm of 10,000 documents, for a
 * member with 60 blocks and one with 6. A temporary back end fills a data folder and closes, and a
 * second one serves that folder to the browser. `first_screen` opens a page and returns the time,
 * the kilobytes read and the share of mounted blocks together. The time's line makes these
 * openings and keeps the last for each member; the other two lines read from it, so they need the
 * time measured first.
 */
import type { SupabaseClient } from '@supabase/supabase-js';
import type { Page } from 'playwright-core';
import { open_backend } from '#backend/open-backend.ts';
import { VIEW_MENU_CALL } from '#contract/workspace/journal-and-menu.ts';
import { SAVED_VIEWS_CALL } from '#contract/workspace/saved-views.ts';
import { build_page } from '../../scripts/build-page.mjs';
import { join_firm, open_firm, PASSWORD } from '../firms.ts';
import { identity_of } from '../sample-library.ts';
import { block_figure, DASHBOARD_BLOCK, open_documentation_dashboard } from '../screens/dashboard.ts';
import { sign_in } from '../screens/sign-in.ts';
import type { Bench } from './bench.ts';
import { write_classified_documents } from './large-firm.ts';
import { type Subject, time_of } from './measure.ts';

const DOCUMENTS = 10_000;
const MANY = { blocks: 60, email: 'soixante@cabinet.fr' };
const FEW = { blocks: 6, email: 'six@cabinet.fr' };
/**
 * Six blocks, the whole count of `FEW`, so `arrange` saves no document view for that member.
 */
const FIRST_BLOCKS = [
  ...['pending_count', 'processed_count', 'failed_count', 'settings:passage_count'].map((id) => ({
    id,
    span: 3,
    rows: 5,
  })),
  ...['category_split', 'recent_documents'].map((id) => ({ id, span: 6, rows: 13 })),
];
const VIEW_TEMPLATES = ['table', 'bars', 'stat'];

type FirstScreen = Awaited<ReturnType<typeof first_screen>>;

export async function subjects(bench: Bench): Promise<Subject[]> {
  await build_page();
  const origin = await start_firm(bench);
  // Only the time needs openings of its own: the other lines read the last one.
  const last = new Map<string, FirstScreen>();
  const sides = (figure: keyof FirstScreen) => {
    const side = ({ blocks, email }: typeof MANY) => ({
      name: `${blocks} blocks`,
      async measure() {
        if (figure === 'time') last.set(email, await first_screen(bench, origin, email));
        // Not a number when no opening has been kept for this member.
        return last.get(email)?.[figure] ?? Number.NaN;
      },
    });
    return [side(MANY), side(FEW)] satisfies [unknown, unknown];
  };
  return [
    {
      name: `a dashboard on ${DOCUMENTS} documents, from signing in to its first screen`,
      unit: 'ms',
      runs: 3,
      sides: sides('time'),
    },
    { name: 'what it reads from the back end', unit: 'kB', runs: 1, sides: sides('kilobytes') },
    { name: 'the share of its blocks that is mounted', unit: '%', runs: 1, sides: sides('mounted') },
  ];
}

/** Two members of one firm, whose dashboards begin with the same blocks. Returns the back end's origin. */
async function start_firm(bench: Bench): Promise<string> {
  const data_folder = await bench.new_data_folder();
  const backend = await open_backend({ data_folder, port: 0, durable: false });
  try {
    const reachable = { origin: backend.origin, data_folder };
    const admin = await open_firm(reachable, 'Cabinet de mesure', MANY.email);
    await arrange(admin, MANY.blocks);
    await arrange(await join_firm(reachable, admin, FEW.email), FEW.blocks);
    await backend.database.as_system(await identity_of(admin), (tx) => write_classified_documents(tx, DOCUMENTS));
    // Gives the planner statistics on the rows just written in bulk.
    await backend.database.as_owner((tx) => tx.run('analyze'));
  } finally {
    // Closed before the second back end starts on the same folder, and also when the filling
    // throws.
    await backend.close();
  }
  return (await bench.start_back_end({ ZELU_DATA: data_folder })).origin;
}

/** Fills the user's dashboard up with saved views of the documents. */
async function arrange(client: SupabaseClient, count: number): Promise<void> {
  const call = async (path: string, body: object) => {
    const { data, error } = await client.functions.invoke(path, { body });
    // The client returns a refusal instead of throwing it, and a view that failed to save would
    // leave the dashboard short of blocks.
    if (error) throw error;
    return data;
  };
  const save = (resource_kind: string, name: string, config: object) =>
    call(VIEW_MENU_CALL.path, {
      kind: 'view',
      object_id: 'system:view:create',
      action_id: 'view-save',
      scope: 'perso',
      resource_kind,
      name,
      config,
    });
  // For 60 blocks the ranks run from 6 to 59, which makes 54 views, 18 of each template.
  for (let rank = FIRST_BLOCKS.length; rank < count; rank += 1) {
    const template = VIEW_TEMPLATES[rank % VIEW_TEMPLATES.length];
    await save('documents', `Vue ${rank}`, {
      template,
      chartCategoryKey: 'status',
      sorts: [{ key: 'title', desc: false }],
    });
  }
  // The blocks need the ids of the views, which are read back here in one call, so this comes
  // after the saving.
  const views: { id: string }[] = await call(SAVED_VIEWS_CALL.path, { projection: 'list', resource_kind: 'documents' });
  const blocks = [...FIRST_BLOCKS, ...views.map(({ id }) => ({ id: `view:${id}`, span: 6, rows: 13 }))];
  await save('dashboard:documentation', 'Disposition du tableau de bord', { blocks });
}

/** In a new page, so that nothing comes from the cache. */
async function first_screen(bench: Bench, origin: string, email: string) {
  const page = await bench.new_page();
  page.setDefaultTimeout(300_000);
  const sizes: Promise<number>[] = [];
  // Sizes come asynchronously, so their promises are collected here and awaited once the screen is
  // there. Scripts, styles and images have other resource types and don't count.
  page.on('requestfinished', (request) => {
    if (request.resourceType() === 'fetch')
      sizes.push(request.sizes().then(({ responseBodySize }) => responseBodySize));
  });
  await page.goto(`${origin}/app/`);
  const time = await time_of(async () => {
    await sign_in(page, { email, password: PASSWORD });
    await open_documentation_dashboard(page);
    await wait_for_first_screen(page);
  });
  const mounted = await page.locator(`${DASHBOARD_BLOCK}:has([data-slot="widget"])`).count();
  const placed = await page.locator(DASHBOARD_BLOCK).count();
  // Counts the requests that had finished by now; what the page reads later is left out.
  const bytes = (await Promise.all(sizes)).reduce((total, size) => total + size, 0);
  await page.close();
  // With 15 of 60 placed blocks holding a widget, the share is 25.
  return { time, kilobytes: bytes / 1000, mounted: (100 * mounted) / placed };
}

async function wait_for_first_screen(page: Page): Promise<void> {
  // One document in fifty is in the trash.
  await block_figure(page, 'processed_count')
    .filter({ hasText: /9\s?800/ })
    .waitFor();
  await page.locator('[data-dash-block="category_split"] [data-testid^="bar.item"]').first().waitFor();
  // Skeletons below the window's lower edge may stay. A page without any skeleton passes at once,
  // which is why the figure and the bars are awaited first.
  await page.waitForFunction(() =>
    [...document.querySelectorAll('[data-dash-block] [data-slot="skeleton"]')].every(
      (skeleton) => skeleton.getBoundingClientRect().top >= innerHeight,
    ),
  );
}
