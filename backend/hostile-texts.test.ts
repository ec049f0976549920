import { describe, expect, test } from 'vitest';
import { entity_designation } from '#contract/directory/designations.ts';
import { RelationColumnRequest } from '#contract/directory/relation-reads.ts';
import { normalised_text } from './database/normalised-text.ts';
import { open_marker_filter } from './functions/converse/citations.ts';
import { read_html } from './processing/extract/read-html.ts';
import { open_reader_pool } from './processing/extract/reader-pool.ts';
import { analysed_text } from './processing/run/analysed-text.ts';
import { precision_of } from './processing/run/date-by-model.ts';
import { scan_markdown } from './processing/run/markdown-lines.ts';
import { find_by_rules } from './processing/seo/rin-rules.ts';
import type { TextJob } from './processing/text-jobs.ts';
import type { TextReader } from './processing/work-on-text.ts';
import { open_reasoning_filter } from './providers/reasoning.ts';

const LENGTH = 600_000;
/** Generous, for a busy machine: each of these took from a minute to hours while its time grew with the square. */
const LIMIT_MS = 40_000;

/** Unicode's normalisation sorts these, by comparing each with all the others. */
const LOOSE_ACCENTS = `a${'\u0300'.repeat(LENGTH / 2)}${'\u0316'.repeat(LENGTH / 2)}`;

const HALF_CLAIMS = ['nous ', 'nous garantissons a ', '★', 'Merci ', 'Aa Aa', 'laissez 5 étoiles ', 'plus a a que '];

/** The analyses read the beginning of each. */
const BLANKS = Array<string>(30).fill(`#${' '.repeat(LENGTH)}`);

test.each<[string, () => unknown]>([
  ['a line of backticks', () => scan_markdown(`Bonjour\n\n${'`'.repeat(LENGTH)} x\``)],
  ['accents without letters', () => normalised_text(LOOSE_ACCENTS)],
  [
    'a term made of accents',
    () => {
      const asked = { ressource: 'documents', table: 'natural_persons', operation: 'contient', terme: LOOSE_ACCENTS };
      return RelationColumnRequest.safeParse(asked);
    },
  ],
  ['a date in words in a long sentence', () => precision_of('2025-03-12', `${'mot '.repeat(LENGTH / 4)}deux mil`)],
  ['spaces inside a name', () => entity_designation({ nom: `A${' '.repeat(LENGTH)}B` })],
  ['citations inside citations', () => open_marker_filter(5).push('['.repeat(LENGTH / 4) + '99]'.repeat(LENGTH / 4))],
  ['an answer of nothing but blanks', () => Array(LENGTH).fill('   ').forEach(open_reasoning_filter().push)],
  ['half a claim, repeated', () => HALF_CLAIMS.map((claim) => find_by_rules(claim.repeat(LENGTH / claim.length)))],
  ['spaces where an order could begin', () => BLANKS.map(analysed_text)],
  ['lists inside lists', () => read_html(Buffer.from('<ul><li>a'.repeat(8000)))],
  ['elements inside elements, without text', () => read_html(Buffer.from('<span>'.repeat(50_000)))],
  ['tables inside tables', () => read_html(Buffer.from('<table><tr><td>a'.repeat(4000)))],
])('the back end isn’t held up by %s', (_, read) => {
  const start = performance.now();
  read();
  expect(performance.now() - start).toBeLessThan(LIMIT_MS);
});

describe('the reader processes get to the end of', () => {
  const readers = open_reader_pool();
  const SIGNS = [...' \t\n\r\u00a0"«»“’*`~_#[]()<>|–=+.:;,!?/\\&%0aÉ★-'];
  const PROSE = 'Le preneur verse au bailleur le loyer du trimestre, sans délai ni réserve.\n';
  const LINE_OF_STARS = `${'*'.repeat(70)}\n`;
  type Sample = { name: string; text(): string };
  const in_prose = (sign: string, lines: number, length: number): Sample => ({
    name: `${JSON.stringify(sign)} in prose`,
    text: () => PROSE.repeat(lines) + sign.repeat(length) + PROSE.repeat(lines),
  });
  const around_words = (sign: string, length: number): Sample => ({
    name: `${JSON.stringify(sign)} around words`,
    text: () => `${sign.repeat(length)}Le bail${sign.repeat(length)}`,
  });
  const honest: Sample = {
    name: 'prose with lines of stars',
    text: () => PROSE.repeat(20_000) + (PROSE + LINE_OF_STARS).repeat(500) + PROSE.repeat(20_000),
  };

  /** The names of the texts that a job doesn't end with. Several firms keep several processes at work. */
  async function unfinished(samples: Sample[], work: (text: string, firm: string) => Promise<unknown>) {
    const waiting = samples.values();
    const faults: string[] = [];
    async function work_for(firm: string) {
      for (const { name, text } of waiting) await work(text(), firm).catch(() => faults.push(name));
    }
    await Promise.all(['one', 'two', 'three', 'four'].map(work_for));
    return faults;
  }

  /** Each job of the table needs its line. */
  const JOBS: { [Job in TextJob]: (read: TextReader) => Promise<unknown> } = {
    survey: (read) => read('survey', { title: 'Bail', page_starts: [], outline: null, labels: ['loyer du bail'] }),
    find_names: (read) => read('find_names', ['jean martin', 'a a', 'bail']),
    score_labels: (read) => read('score_labels', 'Bail', ['loyer du bail']),
    read_opening: (read) => read('read_opening'),
    check_excerpts: (read) => read('check_excerpts', [PROSE]),
    find_notice: (read) => read('find_notice'),
    is_of_another: (read) => read('is_of_another', '2026-03-12', '12 mars 2026'),
    find_same_paper: (read) => read('find_same_paper', [PROSE.repeat(50)]),
    review_claims: (read) => read('review_claims', []),
    find_excerpts: (read) => read('find_excerpts', [PROSE]),
    compare_post: (read) => read('compare_post', PROSE),
    mark_passages: (read) => read('mark_passages'),
    render_article: (read) => read('render_article', { marker: 'zelu', title: 'Bail', keyword: 'bail' }),
  };

  test.each(Object.entries(JOBS))('%s on runs of any sign', async (_, work) => {
    const samples = SIGNS.flatMap((sign) => [around_words(sign, 200_000), in_prose(sign, 2500, 200_000)]);
    const faults = await unfinished([...samples, honest], (text, firm) =>
      work((job, ...given) => readers.work({ firm }, job, text, ...given)),
    );
    expect(faults).toEqual([]);
  });

  test('plain texts with runs of any sign', async () => {
    const samples = SIGNS.map((sign) => in_prose(sign, 10_000, 500_000));
    const faults = await unfinished([...samples, honest], (text, firm) =>
      readers.read({ format: 'plain_text', bytes: Buffer.from(text) }, { firm }),
    );
    expect(faults).toEqual([]);
  });
});
