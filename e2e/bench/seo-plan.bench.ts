// The gate and the H1 proof of a large site: `npm run bench -- seo-plan --questions=<folder>`.
import { open_backend } from '#backend/open-backend.ts';
import { SEARCH_LIMIT_DEFAULT } from '#contract/documents/search.ts';
import { open_firm } from '../firms.ts';
import { identity_of } from '../sample-library.ts';
import { add_observations, add_post, add_site } from '../sample-site.ts';
import type { Bench } from './bench.ts';
import { median_time, type Subject } from './measure.ts';
import { options } from './options.ts';
import { type Engine, open_engines, read_search_set, type SearchSet, search } from './search-set.ts';

const ARTICLES = options.small ? 100 : 1000;
const ARTICLE_CHARACTERS = 6000;
const TARGETS_A_ROUND = 40;
const SITE = 'https://mesure.example';

export async function subjects(bench: Bench): Promise<Subject[]> {
  const set = read_search_set();
  if (!set) return [];
  const engines = await open_engines(bench);
  return (await Promise.all(engines.map((engine) => measure_engine(bench, engine, set)))).flat();
}

async function measure_engine(bench: Bench, engine: Engine, set: SearchSet): Promise<Subject[]> {
  // Each engine gets its own database, folder and back end, so the figures of one do not depend on
  // the rows of the other.
  const database_url = await engine.new_database();
  const data_folder = await bench.new_data_folder(database_url);
  const backend = await open_backend({ data_folder, database_url, port: 0, durable: false });
  bench.at_the_end(backend.close);
  const client = await open_firm({ origin: backend.origin, data_folder }, 'Cabinet de mesure', 'mesure@cabinet.fr');
  const firm = await identity_of(client);
  const site_id = await backend.database.as_system(firm, (tx) => add_site(tx, SITE));
  // Keeps documents of more than 2,000 characters. The set may hold fewer of them than asked for,
  // which is why the names and the observations use the length of this list and not the constant.
  const texts = set.documents.filter(({ markdown }) => markdown.length > ARTICLE_CHARACTERS / 3).slice(0, ARTICLES);
  for (const [rank, { title, markdown }] of texts.entries()) {
    const text = markdown.slice(0, ARTICLE_CHARACTERS);
    await backend.database.as_system(firm, (tx) => add_post(tx, site_id, `${SITE}/${rank}/`, title, text));
  }
  // The timing must not start while the worker is still busy with the new posts, or its work would
  // compete with the measured calls.
  await backend.worker.until_idle();
  const observations = await backend.database.as_system(firm, (tx) =>
    add_observations(tx, site_id, SITE, texts.length),
  );
  // Comes after the last write, so that the planner has statistics of the filled tables for the
  // measured queries.
  await backend.database.as_owner((tx) => tx.run('analyze'));

  async function call(path: string, body: object) {
    const { error } = await client.functions.invoke(path, { body: { site_id, ...body } });
    // The client returns a failure instead of throwing it. Without this line a refused call would
    // count as a very quick one.
    if (error) throw error;
  }
  /** No question is a query of the site, so the gate runs all three stages. */
  function over_targets(ask: (target: string) => Promise<unknown>) {
    // Each side has its own counter, so the gate and the search go through the same questions in
    // the same order: 0, 7, 14 and so on, modulo the length of the list. The counter is not reset
    // between rounds.
    let asked = 0;
    const next_target = () => set.questions[(asked++ * 7) % set.questions.length]?.question ?? '';
    return () => median_time(TARGETS_A_ROUND, () => ask(next_target()));
  }
  const size = `${engine.name}, ${texts.length} articles, ${observations} observations`;
  const h1 = (name: string, actions: string[]): Subject => ({
    ...{ name: `${size}: ${name}`, unit: 'ms' },
    // The actions of a round are sent together, so a round lasts as long as its slowest read. The
    // figure is the median of five rounds.
    measure: () => median_time(5, () => Promise.all(actions.map((action) => call('seo-h1', { action })))),
  });
  return [
    {
      name: `${size}: a target (at most 3 times a search)`,
      unit: 'ms',
      sides: [
        { name: 'the gate', measure: over_targets((cible) => call('seo-gate-check', { cible })) },
        { name: 'a search', measure: over_targets((query) => search(client, query, SEARCH_LIMIT_DEFAULT)) },
      ],
    },
    h1('the three reads of the H1 proof', ['h1_counters', 'h1_confrontation', 'h1_phantom']),
    h1('cost and return', ['article_roi']),
  ];
}
