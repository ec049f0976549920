// Fills a library with passages, written straight into the database and without vectors: the word search reads none.
// `search-speed.bench.ts` runs it in several processes at once, because the embedded engine uses a single core.
import '../this-machine-only.mjs';
import { once } from 'node:events';
import { open_backend } from '#backend/open-backend.ts';
import { open_firm } from '../firms.ts';
import { identity_of } from '../sample-library.ts';
import { read_search_set, type SearchSet } from './search-set.ts';

const PASSAGE_CHARACTERS = 1000;
const PASSAGES_A_WRITE = 1000;
const ANALYSE_EVERY = 10;

export type PassagesToWrite = { data_folder: string; database_url: string | undefined; email: string; size: number };
type Made = { title: string; passages: string[] };

const [order] = await once(process, 'message');
process.once('disconnect', () => process.exit(1));
const search_set = read_search_set();
if (search_set) await write_passages(search_set, order);
process.exit(0);

async function write_passages(set: SearchSet, { data_folder, database_url, email, size }: PassagesToWrite) {
  const backend = await open_backend({ data_folder, database_url, port: 0, durable: false });
  const client = await open_firm({ origin: backend.origin, data_folder }, 'Cabinet de mesure', email);
  const firm = await identity_of(client);
  let writes = 0;
  for (const batch of batches_of(set, size)) {
    await backend.database.as_system(firm, (tx) =>
      tx.run(
        `with made as materialized (
           select gen_random_uuid() as id, * from jsonb_to_recordset($1) as made (title text, passages text[])
         ), document as (
           insert into documents (id, company_id, title, status) select id, auth.company(), title, 'processed' from made
           returning id
         )
         insert into documents_chunks (company_id, document_id, index_chunk, content, tokens)
         select auth.company(), id, rank - 1, content, length(content) / 4
         from document join made using (id), unnest(passages) with ordinality as passage (content, rank)`,
        [batch],
      ),
    );
    // Plans made for empty tables would make each further write slower.
    if (writes++ % ANALYSE_EVERY === 0) await backend.database.as_owner((tx) => tx.run('analyze documents'));
  }
  await backend.database.as_owner((tx) => tx.run('analyze'));
  await backend.close();
}

/** Goes through the set as often as it takes. Each passage ends with its own number, so that no two are the same. */
function* batches_of({ documents }: SearchSet, size: number): Generator<Made[]> {
  const cut = new RegExp(`\\S[^]{0,${PASSAGE_CHARACTERS}}(?!\\S)`, 'g');
  let batch: Made[] = [];
  let count = 0;
  let written = 0;
  for (let turn = 0; count < size; turn += 1) {
    const { title = '', markdown = '' } = documents[(turn * 7919) % documents.length] ?? {};
    const passages = (markdown.match(cut) ?? []).slice(0, size - count).map((text) => `${text} n${count++}`);
    batch.push({ title, passages });
    if (count - written < PASSAGES_A_WRITE && count < size) continue;
    yield batch;
    batch = [];
    written = count;
  }
}
