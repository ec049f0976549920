/*
 * Every document is stored as dated the first of a month with the precision `mois`, and the served
 * operations are then asked about them. An answer may name the month, but may give the first day
 * only beside that precision. Raw text is searched first, and parsed only if the day occurs in it.
 * Reads go first and share two documents, while operations that change something get two new ones
 * each.
 */
import { randomUUID } from 'node:crypto';
import { expect, test, vi } from 'vitest';
import { library_caller } from '#e2e/library-caller.ts';
import { add_document, identity_of } from '#e2e/sample-library.ts';
import { served_requests } from '#e2e/served-requests.ts';
import { open_firm, open_test_backend } from '#e2e/test-backend.ts';
import { find_operation } from '../http/operation.ts';
import { FOREIGN_ID } from './fill-firm.ts';
import { hostile_requests } from './hostile-requests.ts';
import { NOWHERE, sample_requests } from './sample-request.ts';
import { SERVED_OPERATIONS } from './served-operations.ts';

// Whatever address an operation is given, nothing leaves this machine.
vi.mock('node:dns/promises', () => ({ lookup: async () => [] }));

/**
 * This also matches full dates such as 2026-03-01 or 01/03/2026: it shows that an answer tells the
 * date at all, in whatever form.
 */
const MONTH = /2026-03|mars 2026|\/0?3\/2026/;
/**
 * The lookbehind keeps other days out: in 21/03/2026 the 1 follows a digit, so it doesn't count,
 * whereas 1/3/2026 and 1er mars 2026 do.
 */
const FIRST_DAY = /2026-03-01|(?<!\d)(?:0?1|1er)(?: mars |\/0?3\/)2026/;

/** The first days of the month that an answer gives without saying, beside them, that only the month is known. */
function false_days(answer: unknown): string[] {
  // `mois` excuses only the strings that stand directly beside it. A record with the values
  // 2026-03-01 and `mois` gives nothing, but an object nested in it is still searched and needs a
  // `mois` of its own.
  if (typeof answer === 'string') return FIRST_DAY.test(answer) ? [answer] : [];
  if (typeof answer !== 'object' || answer === null) return [];
  const values = Object.values(answer);
  return values.filter((value) => typeof value === 'object' || !values.includes('mois')).flatMap(false_days);
}

/** The answer, or each line of a streamed one. */
const parts_of = (text: string): unknown[] =>
  /^[[{]/.test(text)
    ? [JSON.parse(text)]
    : text.split('\n').map((line) => (line.startsWith('data: ') ? JSON.parse(line.slice(6)) : line));

test('where only the month of a document is known, no answer gives its first day', async () => {
  const backend = await open_test_backend();
  backend.worker.pause();
  const client = await open_firm(backend, 'Cabinet', 'anne@cabinet.fr');
  const { call } = await library_caller(backend, client);
  const headers = { authorization: `Bearer ${(await client.auth.getSession()).data.session?.access_token}` };
  // The status is ignored: a refusal is searched for dates like any other answer.
  const post = async (address: string, body: string) =>
    (await fetch(`${backend.origin}/${address}`, { method: 'POST', headers, body })).text();
  for (const label of ['Bail', 'Vente']) await call('classement/create-category', { label, description: label });
  const { table } = await call('notebook/create-table', { table_kind: 'simple', label: 'Baux', description: 'Baux' });
  await call('notebook/add-column', { table_id: table.id, label: 'Nom', field_type: 'text' });
  const firm = await identity_of(client);
  const served = await served_requests(backend, firm, async (address, body) =>
    JSON.parse(await post(address, JSON.stringify(body))),
  );

  /** With words that the requests look for. */
  const add = (values: object = {}) => {
    // The random part gives each document a text of its own. `values` is spread last below, so a
    // caller can override what is set here.
    const text = `Un texte secret ${randomUUID()}`;
    return backend.database.as_system(firm, (tx) => add_document(tx, { text, passages: [text], ...values }));
  };
  // Without a condition, this reaches all documents stored so far, so it has to run again after
  // new ones are added.
  const forget_days = () =>
    backend.database.as_owner((tx) =>
      tx.run(
        `update documents set document_date = '2026-03-01', document_date_precision = 'mois', date_source = 'llm'`,
      ),
    );
  // The first has the content whose duplicates are asked for.
  const known = [await add({ text_hash: 'a'.repeat(64) }), await add()];
  await forget_days();

  const [told, faults] = [new Set<string>(), new Set<string>()];
  const is_read = ({ operation }: (typeof SERVED_OPERATIONS)[number]) =>
    backend.database.declarations.reads.has(operation.action ?? '');
  // What changes documents comes last, and gets its own.
  for (const one of SERVED_OPERATIONS.toSorted((one, other) => Number(is_read(other)) - Number(is_read(one)))) {
    const { name, address, operation } = one;
    // Operations can share an address and are then told apart by the request's body. `served` is
    // kept by path, so it may hold requests for the others too, which the loop skips.
    const on_path = SERVED_OPERATIONS.filter((other) => other.address === address).map((other) => other.operation);
    const valid = [...(served[operation.path] ?? []), ...sample_requests(operation)];
    // Only reads get the awkward variants, since these leave the shared documents as they were.
    const varied = is_read(one) ? valid.flatMap((request) => hostile_requests(operation, request)) : [];
    // An operation that deletes or redates its documents thus takes none away from those after it.
    const [id = '', other = ''] = is_read(one) ? known : [await add(), await add()];
    if (!is_read(one)) await forget_days();
    for (const request of [...valid, ...varied]) {
      if (find_operation(on_path, request).operation !== operation) continue;
      const body = JSON.stringify(request).replaceAll(FOREIGN_ID, id).replaceAll(NOWHERE, other);
      const answer = await post(address, body);
      if (MONTH.test(answer)) told.add(name);
      if (FIRST_DAY.test(answer)) for (const day of parts_of(answer).flatMap(false_days)) faults.add(`${name}: ${day}`);
    }
  }
  expect([...faults]).toEqual([]);
  // Without this, answers that leave the date out altogether would pass. These operations must
  // have named the month at least once, and others may too.
  expect([...told]).toEqual(
    expect.arrayContaining([
      ...['documents-page', 'document-record', 'duplicates-precheck', 'comparison', 'fts', 'document', 'fonds'].map(
        (read) => `documents-read/${read}`,
      ),
      ...['search-rag', 'converse', 'ingest-document redetect_document_date', 'ingest-document'],
    ]),
  );
});
