// Reading a site from a real WordPress until its articles are searchable. `--small` takes 120 posts instead of 1,000.
import { open_backend } from '#backend/open-backend.ts';
import { call_as } from '../call-as.ts';
import { open_firm } from '../firms.ts';
import { obtain_peer } from '../peers/peer.ts';
import { open_wordpress, WORDPRESS } from '../peers/wordpress.ts';
import type { Bench } from './bench.ts';
import { type Subject, time_of } from './measure.ts';
import { options } from './options.ts';

const POSTS = options.small ? 120 : 1000;
const CHANGED = 5;

export async function subjects(bench: Bench): Promise<Subject[]> {
  // Without the WordPress peer there is nothing to measure, and the file yields no subjects.
  if (!obtain_peer(WORDPRESS)) return [];
  const wp = await open_wordpress();
  bench.at_the_end(wp.close);
  const ids = await wp.add_posts(POSTS);
  const data_folder = await bench.new_data_folder();
  const backend = await open_backend({ data_folder, port: 0 });
  bench.at_the_end(backend.close);
  const client = await open_firm({ ...backend, data_folder }, 'Cabinet de mesure', 'mesure@cabinet.fr');
  const { site } = await call_as(client, 'seo-site-connect', { url: wp.url, name: 'Site', ...wp.accounts.editor });
  const { site_id } = site;

  async function time_refresh(): Promise<number> {
    // Clears the date of the last refresh before each run, so that the second run is not treated
    // as following a recent one.
    await backend.database.as_owner((tx) => tx.run('update seo_sites set refreshed_at = null'));
    const time = await time_of(async () => {
      const answer = await call_as(client, 'seo-site-refresh', { site_id });
      // If nothing were queued, the worker would be idle at once and the time would mean nothing.
      if (!answer.queued) throw new Error(`No refresh was queued: ${JSON.stringify(answer)}`);
      // The call answers as soon as the work is queued; waiting for the worker puts the actual
      // reading into the time.
      await backend.worker.until_idle();
    });
    const articles = await call_as(client, 'seo-read/seo-site-articles', { site_id });
    // Checked outside the clock: an incomplete reading fails here and does not pass for a fast
    // one.
    if (articles.length !== POSTS) throw new Error(`${articles.length} articles were read.`);
    return time;
  }

  // Filled by the measure of the second refresh, which has to run both in sequence. The side
  // called "the first" only returns this value, so it must stay behind the other in the list, with
  // a single run; measured first, it would give 0.
  let first_ms = 0;
  async function time_second_refresh(): Promise<number> {
    first_ms = await time_refresh();
    // The posts are changed between the two timed refreshes, so these requests to WordPress are in
    // neither figure.
    for (const id of ids.slice(0, CHANGED)) await wp.rest(`/posts/${id}`, { content: `<p>Texte revu ${id}.</p>` });
    return time_refresh();
  }

  return [
    {
      ...{ name: `refresh of ${POSTS} posts`, unit: 'ms', runs: 1 },
      sides: [
        { name: `the second, after ${CHANGED} changes`, measure: time_second_refresh },
        { name: 'the first', measure: () => first_ms },
      ],
    },
  ];
}
