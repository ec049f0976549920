/*
 * Measures what open tabs cost the application: the time of a switch, the memory of a blank tab
 * and the requests of a window left alone. One firm is opened on one back end, and two pages sign
 * in to it, one with few tabs and one with many. The measurements share these two pages, so a
 * figure can be compared between them.
 */
import type { Page } from 'playwright-core';
import { build_page } from '../../scripts/build-page.mjs';
import { open_firm, PASSWORD } from '../firms.ts';
import { sign_in } from '../screens/sign-in.ts';
import type { Bench } from './bench.ts';
import type { Subject } from './measure.ts';

const FEW_TABS = 2;
const MANY_TABS = 40;
const SWITCHES = 80;
const MINUTE_MS = 60_000;

export async function subjects(bench: Bench): Promise<Subject[]> {
  // The page must be built and the back end must answer before anyone signs in; neither step waits
  // for the other.
  const [back_end] = await Promise.all([bench.start_back_end(), build_page()]);
  const email = 'onglets@cabinet.fr';
  await open_firm(back_end, 'Cabinet de mesure', email);

  async function page_with_tabs(count: number): Promise<Page> {
    const page = await bench.new_page();
    await page.goto(`${back_end.origin}/app/`);
    await sign_in(page, { email, password: PASSWORD });
    await page.getByText('Aucune consultation récente').waitFor();
    // Counting starts at 1 for the tab that is already there, so 40 tabs take 39 clicks. A
    // dispatched event needs no visible, unobstructed button.
    for (let open = 1; open < count; open += 1) await page.locator('[data-slot="new-tab"]').dispatchEvent('click');
    return page;
  }
  const [few, many] = await Promise.all([page_with_tabs(FEW_TABS), page_with_tabs(MANY_TABS)]);

  return [
    {
      name: 'one tab switch',
      unit: 'ms',
      sides: [
        { name: `among ${MANY_TABS} tabs`, measure: () => switch_time(many) },
        { name: `among ${FEW_TABS}`, measure: () => switch_time(few) },
      ],
    },
    {
      name: 'memory of one blank tab',
      unit: 'kB',
      // The subtraction cancels what both pages hold whatever their tabs. The rest is divided by
      // the 38 extra tabs, then turned from bytes into kB.
      measure: async () => ((await heap_bytes(many)) - (await heap_bytes(few))) / (MANY_TABS - FEW_TABS) / 1024,
    },
    {
      name: `requests of a window with ${MANY_TABS} tabs, left alone`,
      unit: '/min',
      measure: () => idle_requests(many),
    },
  ];
}

/** From the click to the finished layout, averaged over several rounds through all the tabs. */
function switch_time(page: Page): Promise<number> {
  return page.evaluate(async (switches) => {
    const tabs = document.querySelectorAll<HTMLElement>('[data-slot="workspace-tab"] [role="tab"]');
    let total = 0;
    for (let done = 0; done < switches; done += 1) {
      const start = performance.now();
      // The remainder leads back to the first tab: 80 switches make two rounds of 40 tabs, or 40
      // rounds of two.
      tabs[done % tabs.length]?.click();
      // React renders a click in a microtask.
      await Promise.resolve();
      // Reading a box forces the browser to finish the pending layout, so its cost falls within
      // the measured time. The wait for a frame comes after the sum and isn't counted.
      document.body.getBoundingClientRect();
      total += performance.now() - start;
      await new Promise(requestAnimationFrame);
    }
    return total / switches;
  }, SWITCHES);
}

async function heap_bytes(page: Page): Promise<number> {
  const session = await page.context().newCDPSession(page);
  // Without a collection first, garbage still waiting to be freed would count as memory of the
  // tabs.
  await session.send('HeapProfiler.collectGarbage');
  return (await session.send('Runtime.getHeapUsage')).usedSize;
}

async function idle_requests(page: Page): Promise<number> {
  let requests = 0;
  page.on('request', (request) => {
    // The bell polls the recent runs whatever tabs are open.
    if (!request.postData()?.includes('"projection":"operations"')) requests += 1;
  });
  await page.waitForTimeout(MINUTE_MS);
  return requests;
}
