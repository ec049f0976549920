/*
 * Compares a database server with the embedded engine behind the same back end, on reads and
 * renames per second and on how long a small read waits during a long write. `open_measured_firm`
 * fills a firm, starts a back end on it and returns the requests to measure as closures that share
 * its token, category and serial number. `per_second` and `read_during_long_write` run these for
 * either firm. Without the server peer there are no subjects at all.
 */
import { open_backend } from '#backend/open-backend.ts';
import { open_firm } from '../firms.ts';
import { obtain_peer } from '../peers/peer.ts';
import { create_database, open_cluster, POSTGRES } from '../peers/postgres.ts';
import { add_document, identity_of } from '../sample-library.ts';
import type { Bench } from './bench.ts';
import { type Comparison, type Subject, time_of } from './measure.ts';

const DOCUMENTS = 1000;
/** How many assignments the long write moves to another category. */
const MOVED = 5000;
const ROUND_MS = 1000;
const CLIENTS = [1, 8, 32];

type Firm = Awaited<ReturnType<typeof open_measured_firm>>;

/** The same back end on both engines, each in a process of its own and with durable commits. */
export async function subjects(bench: Bench): Promise<Subject[]> {
  if (!obtain_peer(POSTGRES)) return [];
  const cluster = await open_cluster({ durable: true });
  bench.at_the_end(cluster.close);
  const server = await open_measured_firm(bench, await create_database(cluster.url));
  const embedded = await open_measured_firm(bench, undefined);

  const on_both = (name: string, unit: Comparison['unit'], measure: (firm: Firm) => Promise<number>): Comparison => ({
    name,
    unit,
    sides: [
      { name: 'server', measure: () => measure(server) },
      { name: 'embedded', measure: () => measure(embedded) },
    ],
  });
  const wait_against_write = (name: string, firm: Firm): Comparison => {
    let write_ms = 0;
    const measure_wait = async () => {
      const round = await read_during_long_write(firm);
      // Kept for the other side, which reports this round's write rather than making one of its
      // own, and so gives 0 until a wait has been measured.
      write_ms = round.write_ms;
      return round.longest_read_ms;
    };
    return {
      name: `${name}: a small read during a long write`,
      unit: 'ms',
      sides: [
        { name: 'longest wait', measure: measure_wait },
        { name: 'the write', measure: () => write_ms },
      ],
    };
  };

  for (const firm of [server, embedded]) await per_second(8, firm.read_page); // Warms up connections and code.
  return [
    ...CLIENTS.map((clients) =>
      on_both(`reads of 50 documents, ${clients} at a time`, '/s', (firm) => per_second(clients, firm.read_page)),
    ),
    ...CLIENTS.map((clients) =>
      on_both(`renames of a document, ${clients} at a time`, '/s', (firm) => per_second(clients, firm.rename)),
    ),
    wait_against_write('server', server),
    wait_against_write('embedded', embedded),
  ];
}

async function per_second(clients: number, request: () => Promise<unknown>): Promise<number> {
  const start = performance.now();
  let count = 0;
  async function client() {
    // A request is counted once it is answered, and none is started after the round's time is up.
    for (; performance.now() - start < ROUND_MS; count += 1) await request();
  }
  await Promise.all(Array.from({ length: clients }, client));
  // Requests under way at the end are waited for and counted, so the real duration divides: 300
  // answers in 1,200 ms make 250 a second.
  return (count * 1000) / (performance.now() - start);
}

async function read_during_long_write(firm: Firm) {
  let is_writing = true;
  let longest_read_ms = 0;
  // Ends the reading loop below, also when the write fails.
  const write = time_of(firm.move_assignments).finally(() => {
    is_writing = false;
  });
  async function read_meanwhile() {
    // One read at a time. The last one is finished and counted even when the write ends before it,
    // so a read blocked by the write shows its full wait.
    while (is_writing) longest_read_ms = Math.max(longest_read_ms, await time_of(firm.read_small));
  }
  const [write_ms] = await Promise.all([write, read_meanwhile()]);
  return { write_ms, longest_read_ms };
}

async function open_measured_firm(bench: Bench, database_url: string | undefined) {
  const data_folder = await bench.new_data_folder(database_url);
  // Filled and closed first, before the measured process starts on the same data.
  const filled = await fill_firm(data_folder, database_url);
  const { origin } = await bench.start_back_end({ ZELU_DATA: data_folder, ZELU_DATABASE_URL: database_url ?? '' });

  async function call(path: string, body: object) {
    const headers = { authorization: `Bearer ${filled.token}` };
    const response = await fetch(`${origin}/functions/v1/${path}`, {
      method: 'POST',
      headers,
      body: JSON.stringify(body),
    });
    // Reading the whole body keeps its transfer within the time of the request.
    const text = await response.text();
    if (!response.ok) throw new Error(`${path}: ${text}`);
    return text;
  }

  let { category_id } = filled;
  let serial = 0;
  return {
    read_page: () => call('documents-read/documents-page', { view_mode: 'active', offset: 0, limit: 50 }),
    read_small: () => call('settings-read/team', {}),
    rename() {
      serial += 1;
      // Goes round the 1,000 documents, so renames sent together touch different ones; the serial
      // number also makes each title new.
      const document_id = filled.documents[serial % DOCUMENTS];
      return call('documentation/modifier-metadata', { document_id, title: `Titre ${serial}` });
    },
    async move_assignments() {
      serial += 1;
      const { id } = JSON.parse(
        await call('classement/create-category', { label: `Mesure ${serial}`, description: '' }),
      );
      // Deleting a category with another to take over its contents is what moves the 5,000
      // assignments in one request.
      await call('classement/delete-category', { category_id, reattach_to_id: id, confirmation: 'SUPPRIMER' });
      // The next write starts from the category that now holds the assignments. It is set only
      // after the deletion has succeeded.
      category_id = id;
    },
  };
}

/** A firm with documents, and persons that are all in one category. */
async function fill_firm(data_folder: string, database_url: string | undefined) {
  const backend = await open_backend({ data_folder, database_url, port: 0, durable: false });
  try {
    const client = await open_firm({ origin: backend.origin, data_folder }, 'Cabinet de mesure', 'mesure@cabinet.fr');
    const filled = await backend.database.as_system(await identity_of(client), async (tx) => {
      const documents: string[] = [];
      while (documents.length < DOCUMENTS)
        documents.push(await add_document(tx, { title: `Pièce ${documents.length}` }));
      const category = await tx.insert('taxonomie_categories', { label: 'Mesure' });
      // A single statement creates the 5,000 persons and assigns each, as the second insert reads
      // the ids that the first returns.
      await tx.run(
        `with person as (
           insert into noeuds (company_id, type_id, label, label_norm)
           select auth.company(), types_entites.id, 'Personne ' || rank, 'personne ' || rank
           from types_entites, generate_series(1, $2::integer) as rank where code = 'personne_physique' returning id
         )
         insert into classement_categories (company_id, noeud_id, categorie_id, libelle, provenance)
         select auth.company(), id, $1, 'Mesure', 'manuelle' from person`,
        [category.id, MOVED],
      );
      return { documents, category_id: category.id };
    });
    await backend.database.as_owner((tx) => tx.run('analyze'));
    // The token is read before the back end closes, and is then sent to the process started later
    // on the same data.
    return { ...filled, token: (await client.auth.getSession()).data.session?.access_token };
  } finally {
    await backend.close();
  }
}
