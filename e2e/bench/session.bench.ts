/*
 * Measures a user's session from the sign-in page to the signed-in one, then the rate of
 * authenticated reads and the memory of both sides. The subjects share one browser page and one
 * back end, so their order matters: the first leaves the sign-in form on screen, the second fills
 * it in, and the memory figures come last. The reads use a separate client and do not touch the
 * page.
 */
import { spawnSync } from 'node:child_process';
import type { Page } from 'playwright-core';
import { build_page } from '../../scripts/build-page.mjs';
import { make_client, open_firm, PASSWORD } from '../firms.ts';
import type { Bench } from './bench.ts';
import { type Subject, time_of } from './measure.ts';

const READS = 500;
const READERS = 8;

export async function subjects(bench: Bench): Promise<Subject[]> {
  // The result of the build is not needed, but its end is: no page may be loaded before it.
  const [back_end, page] = await Promise.all([bench.start_back_end(), bench.new_page(), build_page()]);
  const { origin } = back_end;
  const email = 'mesure@cabinet.fr';
  await open_firm(back_end, 'Cabinet de mesure', email);
  const sign_in_button = page.getByRole('button', { name: 'Se connecter' });
  return [
    {
      name: 'sign-in page',
      unit: 'ms',
      measure: () =>
        time_of(async () => {
          await page.goto(`${origin}/app/`);
          await sign_in_button.waitFor();
        }),
    },
    {
      name: 'from sign-in to the signed-in page',
      unit: 'ms',
      // Needs the sign-in form on screen, as the subject above leaves it. The fields are filled
      // before the clock starts, so only the sign-in itself counts.
      measure: async () => {
        await page.getByLabel('Adresse e-mail', { exact: true }).fill(email);
        await page.getByLabel('Mot de passe', { exact: true }).fill(PASSWORD);
        return time_of(async () => {
          await sign_in_button.click();
          await page.locator('[data-slot="nouvel-onglet"]').waitFor();
        });
      },
    },
    {
      name: 'signed-in reads of the back end',
      unit: '/s',
      measure: async () => {
        const client = make_client(origin);
        await client.auth.signInWithPassword({ email, password: PASSWORD });
        // One reader waits for each answer before it asks again, so at most eight reads are under
        // way at a time.
        const read_often = async () => {
          for (let read = 0; read < READS; read += 1) {
            const { error } = await client.from('companies').select('name');
            if (error) throw error;
          }
        };
        const elapsed = await time_of(() => Promise.all(Array.from({ length: READERS }, read_often)));
        // The elapsed time is in milliseconds, hence the factor: 4,000 reads in 2,000 ms make
        // 2,000 a second.
        return (READS * READERS * 1000) / elapsed;
      },
    },
    { name: 'memory of the page at rest', unit: 'MB', measure: () => page_memory(page) },
    { name: 'memory of the back end at rest', unit: 'MB', measure: () => process_memory(back_end.pid) },
  ];
}

async function page_memory(page: Page): Promise<number> {
  const session = await page.context().newCDPSession(page);
  // Objects that are no longer in use would otherwise count, and the figure would depend on when
  // the last collection happened.
  await session.send('HeapProfiler.collectGarbage');
  const { usedSize } = await session.send('Runtime.getHeapUsage');
  return usedSize / 2 ** 20;
}

function process_memory(pid: number): number {
  // The equals sign after the column name leaves out the header, so the output is a bare number of
  // kilobytes.
  const { stdout } = spawnSync('ps', ['-o', 'rss=', '-p', String(pid)], { encoding: 'utf8' });
  return Number(stdout) / 1024;
}
