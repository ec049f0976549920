/*
 * Measures what a firm's members wait for when many of them use one back end. `fill_firm` writes
 * the documents, members and tokens through a back end that it closes again; `open_office` then
 * plays the members' pages with plain HTTP calls against the back ends under measurement. One
 * office is shared by most subjects and has its library read once beforehand, while the others
 * start a new process for each run. The subjects rely on `known_revision`, which a full reading of
 * the library leaves behind.
 */
import { randomUUID } from 'node:crypto';
import { Agent, request } from 'node:http';
import { setTimeout as wait } from 'node:timers/promises';
import { issue_session } from '#backend/auth/sessions.ts';
import { open_backend } from '#backend/open-backend.ts';
import { runs_of } from '#contract/kit/lists.ts';
import { open_firm } from '../firms.ts';
import { obtain_peer } from '../peers/peer.ts';
import { create_database, open_cluster, POSTGRES } from '../peers/postgres.ts';
import { identity_of } from '../sample-library.ts';
import type { Bench } from './bench.ts';
import { write_classified_documents } from './large-firm.ts';
import { median_time, type Subject, time_of } from './measure.ts';
import { options } from './options.ts';

const DOCUMENTS = options.small ? 1000 : 10_000;
const MEMBERS = 50;
/** What the page reads at a time: the first screen, then windows, and the classification of each 50 documents. */
const FIRST_ROWS = 100;
const WINDOW = 1000;
const CLASSIFIED_TOGETHER = 50;
/** Members who open one document after the other while their colleagues open the library. */
const READERS = 5;
const BETWEEN_DOCUMENTS_MS = 50;

/** The library of a whole firm on PostgreSQL, read by the page's calls. A new process has served nobody yet. */
export async function subjects(bench: Bench): Promise<Subject[]> {
  // Without PostgreSQL there is nothing to compare, and the bench gets an empty list.
  if (!obtain_peer(POSTGRES)) return [];
  const cluster = await open_cluster({ durable: true });
  bench.at_the_end(cluster.close);
  const database_url = await create_database(cluster.url);
  const firm = await fill_firm(await bench.new_data_folder(database_url), database_url);
  // The start of the process is awaited before `open_library` sets its clock, so it never counts
  // in a figure.
  const start = async () => open_office(await bench.start_back_end(firm.environment), firm);

  const against_first = (name: string, measure: () => Promise<number>): Subject => ({
    name: `opening the library of ${DOCUMENTS} documents`,
    unit: 'ms',
    runs: 3,
    sides: [
      { name, measure },
      { name: 'one member in a new process', measure: async () => (await start()).open_library(1) },
    ],
  });
  const office = await start();
  // Sets `known_revision`. Without it `open_library_again` would compare with undefined and read
  // the whole library.
  await office.open_library(1);
  return [
    against_first('the same member again, without a change', office.open_library_again),
    against_first('another member', () => office.open_library(1)),
    against_first('12 members at once in a new process', async () => (await start()).open_library(12)),
    against_first(`${MEMBERS} members at once in a new process`, async () => (await start()).open_library(MEMBERS)),
    {
      name: 'opening a document while 12 members open the library, 95 % within',
      unit: 'ms',
      measure: async () => {
        await office.rename_document(); // Nothing that was read before counts any more.
        // The argument is evaluated first, so the 12 members are already reading when the
        // documents start to be opened.
        return office.open_documents_during(office.open_library(12));
      },
    },
    {
      name: `30 seconds of ${MEMBERS} members who do nothing`,
      unit: 'ms',
      // Each run is one poll by each member, which is what 30 seconds of idling cost; the fifth of
      // the nine sorted times counts.
      measure: () => median_time(9, office.poll),
    },
    {
      name: 'after the change of one document',
      unit: 'ms',
      runs: 3,
      sides: [
        { name: `${MEMBERS} open lists follow it`, measure: office.follow_change },
        { name: 'one member reads the whole list', measure: office.read_after_change },
      ],
    },
  ];
}

type Firm = Awaited<ReturnType<typeof fill_firm>>;

/**
 * Returns what the measured back ends and their callers need: document ids in list order, the
 * type's id, one token per member and the environment that leads to the same data. Port 0 lets the
 * system choose a free one.
 */
async function fill_firm(data_folder: string, database_url: string) {
  const backend = await open_backend({ data_folder, database_url, port: 0, durable: false });
  try {
    const client = await open_firm({ origin: backend.origin, data_folder }, 'Cabinet de mesure', 'mesure@cabinet.fr');
    const { company_id, user_id } = await identity_of(client);
    const { documents, type_id } = await backend.database.as_system({ company_id, user_id }, async (tx) => {
      await write_classified_documents(tx, DOCUMENTS);
      // The page's answers aren't parsed later, so this order stands in for them: a slice of
      // `documents` is taken as the rows of the window at the same offset. The id settles ties
      // between equal dates.
      const rows = await tx.rows<{ id: string }>(
        'select id from documents where deleted_at is null order by created_at desc, id',
      );
      const type = await tx.one<{ id: string }>(
        `select id from types_entites where code = 'document' and company_id is null`,
      );
      return { documents: rows.map(({ id }) => id), type_id: type.id };
    });
    const tokens = await backend.database.as_owner(async (tx) => {
      const issued: string[] = [];
      for (let member = 0; member < MEMBERS; member += 1) {
        // A random address keeps the members distinct. PostgreSQL reads the text 'now' as the
        // current time.
        const user = await tx.insert('auth.users', { email: `${randomUUID()}@cabinet.fr`, email_confirmed_at: 'now' });
        await tx.insert('companies_roles', { company_id, user_id: user.id, role: 'membre' });
        issued.push((await issue_session(backend, tx, user.id)).access_token);
      }
      // Renews the planner's statistics after the mass insert, so that the measured queries aren't
      // planned on those of a nearly empty database.
      await tx.run('analyze');
      return issued;
    });
    const environment = { ZELU_DATA: data_folder, ZELU_DATABASE_URL: database_url };
    return { documents, type_id, tokens, environment };
  } finally {
    // Runs on failure too, and before any measured back end opens the same folder and database.
    await backend.close();
  }
}

/** The firm's members, each with a page of their own on this back end. */
function open_office({ origin }: { origin: string }, { documents, type_id, tokens }: Firm) {
  const members = tokens.map((token) => open_member(origin, token));
  type Call = (typeof members)[number];

  // Two calls for each run of 50, one after the other: a window of 1000 documents costs 20 runs,
  // so 40 calls. The document ids serve as node ids in the second call.
  async function read_classification(call: Call, document_ids: string[]) {
    for (const ids of runs_of(document_ids, CLASSIFIED_TOGETHER)) {
      await call('classement/classification-data', { projection: 'document_nodes', document_ids: ids, type_id });
      await call('classement/classification-data', { projection: 'classifications', node_ids: ids, offset: 0 });
    }
  }
  const read_rows = (call: Call, offset: number, limit: number) =>
    call('documents-read/documents-page', { view_mode: 'active', offset, limit });
  // The revision is that of the rows, not of the classification calls that follow.
  async function read_window(call: Call, offset: number, limit: number) {
    const revision = await read_rows(call, offset, limit);
    await read_classification(call, documents.slice(offset, offset + limit));
    return revision;
  }
  // The revision of the window that was read last, shared by all members of this office.
  let known_revision: string | undefined;
  async function read_library(call: Call) {
    await read_window(call, 0, FIRST_ROWS);
    // Starts at 0 again, so the first screen's rows are read twice. With 10 000 documents the
    // offsets run from 0 to 10 000: eleven windows, the last one beyond the final document.
    for (let offset = 0; offset <= documents.length; offset += WINDOW) {
      known_revision = await read_window(call, offset, WINDOW);
    }
  }
  async function open_document(call: Call) {
    const document_id = documents[Math.floor(Math.random() * documents.length)] ?? '';
    await call('documents-read/document-view', { document_id });
    await read_classification(call, [document_id]);
  }

  async function rename_document() {
    const [call] = members;
    // A random title makes each call a real change, even when the same document is renamed again
    // and again.
    await call?.('documentation/modifier-metadata', { document_id: documents[0], title: randomUUID() });
  }

  return {
    /** How long it takes until the last of these members has the whole list. */
    open_library: (count: number) => time_of(() => Promise.all(members.slice(0, count).map(read_library))),
    /** The page reads no further than the first window if the library has the same revision. */
    open_library_again: () =>
      time_of(async () => {
        const [call] = members;
        // Without a change this costs a single call for 1000 rows and no classification.
        if (call && (await read_rows(call, 0, WINDOW)) !== known_revision) await read_library(call);
      }),
    /** What each open page asks every 30 seconds. */
    poll: () =>
      Promise.all(members.map((call) => call('documents-read/activity', { projection: 'operations', limit: 50 }))),
    async follow_change() {
      const [first] = members;
      if (!first) return 0;
      // Read before the renaming, so that the change lies after it. An etag is sent in double
      // quotes, which `since` must not contain: "abc" becomes abc.
      const since = (await read_rows(first, 0, WINDOW))?.replaceAll('"', '');
      await rename_document();
      return time_of(() =>
        Promise.all(
          members.map(async (call) => {
            await call('documents-read/documents-changes', { view_mode: 'active', since });
            // The first document is the one that `rename_document` changes, so each page reads
            // again only what changed.
            await read_classification(call, documents.slice(0, 1));
          }),
        ),
      );
    },
    async read_after_change() {
      // Stays outside the clock: only the reading after it is timed.
      await rename_document();
      return time_of(() => Promise.all(members.slice(0, 1).map(read_library)));
    },
    rename_document,
    // Expects `work` to be running already. Each reader opens at least one document, because
    // `is_over` is still false when its loop begins.
    async open_documents_during(work: Promise<unknown>) {
      const times: number[] = [];
      let is_over = false;
      // The last five of 50 members, so none of them is among the first 12 who open the library.
      const reading = members.slice(-READERS).map(async (call) => {
        while (!is_over) {
          times.push(await time_of(() => open_document(call)));
          await wait(BETWEEN_DOCUMENTS_MS);
        }
      });
      // Set on failure as well; otherwise the readers' loops would never end.
      await work.finally(() => {
        is_over = true;
      });
      // Lets the last openings finish, so that they count and don't run into the next subject.
      await Promise.all(reading);
      // Of 200 sorted times this is the one at index 190: 95 % of them are below it.
      return times.toSorted((a, b) => a - b)[Math.floor(times.length * 0.95)] ?? 0;
    },
  };
}

/** A call returns the revision that its answer names. Answers aren't parsed: fifty pages don't share one processor. */
function open_member(origin: string, token: string) {
  // An agent for each member: connections are kept between that member's calls and not shared with
  // the others.
  const agent = new Agent({ keepAlive: true });
  const headers = { authorization: `Bearer ${token}`, 'content-type': 'application/json' };
  return (path: string, body: object) =>
    new Promise<string | undefined>((resolve, reject) => {
      const sent = request(`${origin}/functions/v1/${path}`, { agent, method: 'POST', headers }, (response) => {
        // A later resolve has no effect after this. The body is drained either way: 'end' doesn't
        // come for a body that nobody reads.
        if (response.statusCode !== 200) reject(new Error(`${path}: ${response.statusCode}`));
        response
          .on('error', reject)
          .on('end', () => resolve(response.headers.etag))
          .resume();
      });
      sent.on('error', reject).end(JSON.stringify(body));
    });
}
