/*
 * Runs the batch import store against a real back end and database, and checks both what the store
 * publishes and what the back end kept. Each test gets a new store whose reservations, reports and
 * sends go through a replaced `fetch`, and the shared `outage` variable decides which requests
 * fail and at what point. A test launches rows, often changes `outage` midway, then compares the
 * snapshot with the lines that `uploads` reads from the database. Document processing moves on
 * when a test runs the worker until it is idle, and the store learns of it through `track`, which
 * must be set up before the list is read.
 */
import { once } from 'node:events';
import { QueryClient } from '@tanstack/react-query';
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { LOT_CANCEL_CALL } from '#contract/documents/versions-and-lots.ts';
import { as_file } from '#e2e/library-caller.ts';
import { backend, firm, in_firm, set_up_page_firm } from '#e2e/page-firm.ts';
import { make_pdf } from '#e2e/sample-files.ts';
import { make_query_keys } from '#renderer/app/backend/query-keys.ts';
import { write_ingest_entry } from '../data/document-adapters.ts';
import { documents_list_query } from '../data/documents-list.ts';
import { report_failed_uploads, request_upload_reservations } from '../data/ingest-client.ts';
import { call_document_lifecycle, delete_document, purge_document } from '../data/lifecycle-client.ts';
import { REPORT_RETRY_MS, UPLOAD_ALIVE_INTERVAL_MS } from './batch-reports.ts';
import type { SendRow } from './batch-sending.ts';
import { create_lot_import_store, type LotImportStore } from './batch-store.ts';
import { POLL_ERRORS_MAX, track_batch_documents } from './batch-tracking.ts';
import { duplicate_acknowledgement } from './duplicate-verdicts.ts';
import { build_import_row } from './import-rows.ts';

set_up_page_firm();

/** The store does not wait for its reports. */
const REPORTED = { timeout: 60_000 };

let store: LotImportStore;
/**
 * What happens to a request whose body matches: it never leaves, its response is lost, a proxy answers in place of a
 * back end that has just stopped, or it hangs until aborted.
 */
let outage: { match: RegExp; lost: 'request' | 'response' | 'proxied' | 'hang' } | undefined;

// The real `fetch` is kept before the spy takes its place, since calling `fetch` from inside the
// mock would call the mock again. `afterEach` restores it, so the next test wraps the real
// function and not an older mock.
beforeEach(() => {
  const real_fetch = fetch;
  outage = undefined;
  vi.spyOn(globalThis, 'fetch').mockImplementation(async (input, init) => {
    // `outage` is looked up at each request, so a test can start or end a failure while a batch is
    // running. A request without a body is matched as the text `undefined`, which `/./` catches
    // but `/"/` doesn't.
    const lost = outage?.match.test(String(init?.body)) ? outage.lost : undefined;
    // Except for `request`, the real call is made first in all modes. The back end has then
    // already acted when the caller sees a failure, which is what makes double additions possible.
    const response = lost === 'request' ? undefined : await real_fetch(input, init);
    // An aborted signal doesn't fire `abort` again, so waiting on one would hang the test for
    // good. After the abort the code falls through to the throw below.
    if (lost === 'hang' && init?.signal && !init.signal.aborted) await once(init.signal, 'abort');
    if (lost === 'proxied') return Response.json({ error: { code: 'extraction_busy', message: '' } }, { status: 503 });
    // A `TypeError` whose message contains "fetch" is what `thrown_send_result` classes as
    // `network_error`; another kind of error would become `internal_error`.
    if (lost || !response) throw new TypeError('fetch failed');
    return response;
  });
  const envoi = { reserver: request_upload_reservations, signaler: report_failed_uploads };
  store = create_lot_import_store({ dossiers: () => [], rafraichir: () => {}, envoi });
});
afterEach(() => {
  store.vider();
  // Also covers a test that fails before it restores the real timers itself.
  vi.useRealTimers();
  vi.restoreAllMocks();
});

/**
 * The default text contains the name, so rows with different names are not exact duplicates of
 * each other, and an outage can pick out one file by its text, as `/Texte de l2/` does.
 */
const row = (name: string, text = `Texte de ${name}`) =>
  build_import_row({ kind: 'file', file: new File([text], name) });
const rows_of = (...names: string[]) => names.map((name) => row(`${name}.txt`));
/**
 * Undefined once the batch is cleared, because `lot` is then null; the last test relies on this.
 */
const states = () => store.getSnapshot().lot?.map(({ etat }) => etat);
const first_id = () => store.getSnapshot().lot?.[0]?.document_id ?? '';

/** What the back end knows of the uploads whose title starts with `prefix`. */
async function uploads(prefix: string): Promise<string[]> {
  // `concat_ws` skips nulls and `coalesce` puts a failure code before the reservation's state. A
  // consumed reservation gives `b1 consomme`, a failed one `a6 FICHIER_VIDE`, and a document
  // without a reservation its title alone. A prefix also matches longer titles, so each test names
  // its files with its own letter or word.
  const found = await in_firm((tx) =>
    tx.rows<{ line: string }>(
      `select concat_ws(' ', title, coalesce(code, etat)) as line from documents
       left join envois_reserves on document_id = id where title like $1 order by title, line`,
      [`${prefix}%`],
    ),
  );
  return found.map(({ line }) => line);
}

/** The tracking of a batch, with a way to make it read the list now. */
function track() {
  const [client, keys] = [new QueryClient(), make_query_keys(firm.company_id)];
  // `track_batch_documents` returns the function that stops it, which is run when the test ends,
  // whether it passed or not.
  onTestFinished(track_batch_documents(store, client, keys));
  return async () => {
    // A poll under way began too early to be shared.
    await client.cancelQueries();
    // With `staleTime` at 0 the list is read again even if the cache has just been filled.
    // `prefetchQuery` doesn't throw when the read fails, so the tracking test can call this during
    // an outage.
    await client.prefetchQuery({ ...documents_list_query(keys), staleTime: 0 });
  };
}

test('a batch says what became of each file, sends three texts at a time, and clears once all are processed', async () => {
  const read_list = track();
  await write_ingest_entry({ title: 'Original', content_markdown: 'Le même texte' });
  // Four plain texts, one exact duplicate of the document written above, one blank text and one
  // file of a refused format: the seven rows cover each count of the final report.
  const rows = [...rows_of('a1', 'a2', 'a3', 'a4'), row('a5.txt', 'Le même texte'), row('a6.txt', ' '), row('a7.dwg')];
  let [sending, most] = [0, 0];
  // The counter goes up before the request and down when it settles, so `most` holds the largest
  // number of sends that overlapped. With more than three texts waiting, it reaches
  // `TEXT_IMPORT_CONCURRENCY`.
  await store.lancer(rows, {}, (payload) => {
    most = Math.max(most, ++sending);
    return write_ingest_entry(payload).finally(() => sending--);
  });

  expect(most).toBe(3);
  expect(states()).toEqual(['traite', 'traite', 'traite', 'traite', 'doublon_exact', 'refuse', 'refuse']);
  // a5 has no line: the document reserved for an exact duplicate doesn't remain.
  await expect
    .poll(() => uploads('a'), REPORTED)
    .toEqual([
      'a1 consomme',
      'a2 consomme',
      'a3 consomme',
      'a4 consomme',
      'a6 FICHIER_VIDE',
      'a7.dwg ENVOI_REFUSE_FORMAT',
    ]);
  await backend.worker.until_idle();
  // This read brings in the final statuses, after which `clear_if_done` drops the rows. The report
  // is a separate part of the snapshot and outlives them: 4 added, 2 refused and 1 already present
  // make the 7 rows.
  await read_list();
  expect(store.getSnapshot()).toMatchObject({ lot: null, fin_de_file: { traites: 4, non_crees: 2, deja_presents: 1 } });
});

test('a file without any text and one that is too large are stored under their own reasons', async () => {
  // Node cannot read a binary file as the page does, so the blank page takes the place of a text when it is sent.
  const blank = { title: 'scan1', ...as_file(make_pdf([{ texts: [] }])) };
  await store.lancer([row('scan1.txt'), row('scan2.txt', 'x'.repeat(5_000_000))], {}, () => write_ingest_entry(blank));
  await expect.poll(() => uploads('scan'), REPORTED).toEqual(['scan1 FICHIER_VIDE', 'scan2.txt ENVOI_REFUSE_TAILLE']);
  // The next batch doesn't count them as its own.
  await store.lancer_a_la_suite(rows_of('z1'), {}, write_ingest_entry);
  expect(store.getSnapshot().fin_de_file).toMatchObject({ traites: 1, echecs: [] });
});

test('a reservation whose responses are lost sends nothing, and its retry reuses the reserved row', async () => {
  const only = row('b1.txt');
  // The back end does reserve the document, but the page never learns its id. The retry must
  // therefore reserve under the same key, or b1 would appear twice below.
  outage = { match: /reserve_uploads/, lost: 'response' };
  const launch = store.lancer([only], {}, write_ingest_entry);
  expect((await launch).lignes).toMatchObject([
    { item: { etat: 'echec', motif: expect.stringContaining('rien n’a été envoyé') } },
  ]);
  outage = undefined;
  expect((await store.reprendre_ligne(only, write_ingest_entry)).item.etat).toBe('traite');
  expect(await uploads('b')).toEqual(['b1 consomme']);

  outage = { match: /reserve_uploads/, lost: 'request' };
  const unwatched = store.lancer(rows_of('b2', 'b3'), {}, write_ingest_entry);
  store.fermer_assistant();
  await unwatched;
  // Rows that never got a document are pruned once the wizard is closed, so their number is left
  // only in `refus_apres_fermeture`.
  expect(store.getSnapshot()).toMatchObject({ lot: null, refus_apres_fermeture: { count: 2 } });
});

test('a failure during an outage is reported when the back end is back, and the file can be sent again', async () => {
  // Only the timeout functions are faked, and they still advance with real time, so that real
  // requests and short waits go on while the test can jump over the long ones.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'], shouldAdvanceTime: true });
  // The reservation gets through, but neither the file nor the report of its failure does, which
  // is why the document is still `ouvert` at first.
  outage = { match: /content_markdown|report_uploads/, lost: 'request' };
  await store.lancer(rows_of('c1'), {}, write_ingest_entry);
  expect(await uploads('c')).toEqual(['c1 ouvert']);
  outage = undefined;
  await vi.advanceTimersByTimeAsync(REPORT_RETRY_MS);
  vi.useRealTimers();
  await expect.poll(() => uploads('c'), REPORTED).toEqual(['c1 ENVOI_RESEAU']);

  store.publier_statuts([[first_id(), 'failed']]);
  const token_before = store.jeton_lecture();
  expect(await store.reprendre_envoi_document(first_id())).toBe(true);
  // A list read that began before the resend still carries the failure.
  store.publier_statuts([[first_id(), 'failed']], token_before);
  // The late `failed` comes with a token lower than the one recorded at the resend's success, so
  // `take_statuses` ignores it. The empty map shows that the resend also removed the earlier
  // `failed`.
  expect([states(), store.getSnapshot().statuts.size, await uploads('c')]).toEqual([['traite'], 0, ['c1 consomme']]);
});

test('the back end hears of an upload for as long as it takes', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'], shouldAdvanceTime: true });
  await store.lancer(rows_of('p1'), {}, async (payload) => {
    for (let report = 0; report < 3; report++) {
      // Setting the time back before each interval means that only a new sign of life can satisfy
      // the check. Three rounds show that the signal repeats instead of being sent once.
      await in_firm((tx) => tx.run(`update envois_reserves set vu_le = '2000-01-01'`));
      await vi.advanceTimersByTimeAsync(UPLOAD_ALIVE_INTERVAL_MS);
      // The select names no columns, as only the presence of a row matters.
      const heard = () => in_firm((tx) => tx.row(`select from envois_reserves where vu_le > '2000-01-01'`));
      await vi.waitUntil(heard, REPORTED);
    }
    return write_ingest_entry(payload);
  });
  expect(await uploads('p')).toEqual(['p1 consomme']);
});

test('a file that arrived although its response was lost counts as added, and exists once', async () => {
  const read_list = track();
  outage = { match: /content_markdown/, lost: 'response' };
  await store.lancer(rows_of('d1', 'd2'), {}, write_ingest_entry);
  expect(states()).toEqual(['echec', 'echec']);
  outage = undefined;
  // Only d1 is sent again. d2 stays `echec` until the list shows that its document arrived;
  // `settle_row` then turns it into `traite` and raises the count from 1 to 2.
  await store.reprendre_envoi_document(first_id());
  expect(states()).toEqual(['traite', 'echec']);

  await backend.worker.until_idle();
  await read_list();
  expect(store.getSnapshot()).toMatchObject({ lot: null, fin_de_file: { traites: 2, non_crees: 0 } });
  expect(await uploads('d')).toEqual(['d1 consomme', 'd2 consomme']);
});

test('after an outage one retry sends every failed file, and none is added twice', async () => {
  await write_ingest_entry({ title: 'Modèle', content_markdown: 'Déjà là' });
  // i1 and i3 reach the back end but their answers are lost, i2 succeeds and i4 is refused for its
  // format.
  outage = { match: /Texte de i1|Déjà là/, lost: 'response' };
  await store.lancer([...rows_of('i1', 'i2'), row('i3.txt', 'Déjà là'), row('i4.dwg')], {}, write_ingest_entry);
  store.fermer_assistant();
  // A quote occurs in any JSON object with a key, so this cuts off all such requests. The retry
  // must leave the report at 1 added and 3 failed, and keep the rows.
  outage = { match: /"/, lost: 'request' };
  await store.reprendre_echecs();
  expect(store.getSnapshot()).toMatchObject({ refus_apres_fermeture: null, fin_de_file: { traites: 1, non_crees: 3 } });

  outage = undefined;
  await store.reprendre_echecs();
  expect(states()).toEqual(['traite', 'traite', 'doublon_exact', 'refuse']);
  expect(store.getSnapshot().fin_de_file).toMatchObject({ traites: 2, non_crees: 1, deja_presents: 1 });
  await expect.poll(() => uploads('i'), REPORTED).toEqual(['i1 consomme', 'i2 consomme', 'i4.dwg ENVOI_REFUSE_FORMAT']);
});

test('while the back end is away a batch waits, then adds every file once', async () => {
  let sends = 0;
  outage = { match: /./, lost: 'response' };
  const launch = store.lancer(rows_of('n1', 'n2'), {}, async (payload) => {
    const position = ++sends;
    // Set before either file's request leaves, so both sends get the proxy's answer although the
    // back end has handled them.
    if (position === 1) outage = { match: /./, lost: 'proxied' };
    const result = await write_ingest_entry(payload);
    // This failure arrives when the back end is already back.
    if (position === 2) await vi.waitUntil(() => !outage, REPORTED);
    return result;
  });
  // The first round is the reservation waiting, with nothing sent yet. Ending that outage lets
  // both sends start, and the first one opens the second outage, hence 2 sends in the next round.
  for (const sends_before of [0, 2]) {
    await expect.poll(() => [sends, store.getSnapshot().serveur_absent], REPORTED).toEqual([sends_before, true]);
    outage = undefined;
  }
  await launch;
  // The second failure arrives when there is no outage left to wait for. `through_outages` repeats
  // the request anyway because an outage was counted while it was under way; otherwise n2 would be
  // reported as failed.
  expect(store.getSnapshot()).toMatchObject({ serveur_absent: false, fin_de_file: { traites: 2, non_crees: 0 } });
  expect(await uploads('n')).toEqual(['n1 consomme', 'n2 consomme']);
});

test('an exact duplicate whose verdict was lost is found already present when it is sent again', async () => {
  await write_ingest_entry({ title: 'Modèle', content_markdown: 'Deux fois' });
  outage = { match: /content_markdown/, lost: 'response' };
  await store.lancer([row('j1.txt', 'Deux fois')], {}, write_ingest_entry);
  outage = undefined;
  await store.reprendre_envoi_document(first_id());
  expect([store.getSnapshot().fin_de_file, await uploads('j')]).toMatchObject([{ non_crees: 0, deja_presents: 1 }, []]);
});

test('a send that never answers ends at its time limit, and counts as added if it had arrived', async () => {
  outage = { match: /content_markdown/, lost: 'hang' };
  await store.lancer(rows_of('k1'), {}, (payload) => {
    // The argument is evaluated before the one-time value is set, so the inner call still makes a
    // real signal of 50 ms. The next caller of `AbortSignal.timeout` receives it in place of its
    // own limit.
    vi.spyOn(AbortSignal, 'timeout').mockReturnValueOnce(AbortSignal.timeout(50));
    return write_ingest_entry(payload);
  });
  expect(store.getSnapshot()).toMatchObject({ en_cours: false, lot: [{ motif_error: { code: 'timeout' } }] });
  outage = undefined;
  await store.reprendre_echecs();
  expect([states(), await uploads('k')]).toEqual([['traite'], ['k1 consomme']]);
});

test('a batch that follows another keeps its failures and its undecided duplicates', async () => {
  const lease = Array.from({ length: 300 }, (_, index) => `article${index}`).join(' ');
  await write_ingest_entry({ title: 'Bail', content_markdown: lease });
  outage = { match: /Texte de l2/, lost: 'request' };
  // l3 is the existing lease plus one word: close enough to need the user's decision, but not an
  // exact duplicate.
  const first = [...rows_of('l1', 'l2'), row('l3.txt', `${lease} Avenant.`)];
  await Promise.all([
    store.lancer_a_la_suite(first, {}, write_ingest_entry),
    store.lancer_a_la_suite(rows_of('l4'), {}, write_ingest_entry),
  ]);
  // l1 is finished and leaves the rows when the second batch starts, while l2 and l3 stay ahead of
  // l4. The count of 2 still includes l1.
  expect(states()).toEqual(['echec', 'a_valider', 'traite']);
  expect(store.getSnapshot().fin_de_file).toMatchObject({ traites: 2, echecs: [{ nom: 'l2.txt' }] });

  outage = undefined;
  await store.reprendre_echecs();
  // l3 stays `ouvert` because a retry of failures doesn't decide a duplicate for the user.
  expect(await uploads('l')).toEqual(['l1 consomme', 'l2 consomme', 'l3 ouvert', 'l4 consomme']);
  expect([store.est_active(), store.attend_reponse()]).toEqual([false, true]);
});

test('a batch whose wizard is closed while it waits adds nothing, and says so', async () => {
  const first = store.lancer_a_la_suite(rows_of('m1'), {}, write_ingest_entry);
  const second = store.lancer_a_la_suite(rows_of('m2'), {}, write_ingest_entry);
  store.fermer_assistant();
  expect(await second).toBeUndefined();
  await first;
  expect(store.getSnapshot()).toMatchObject({ fin_de_file: { traites: 1 }, refus_apres_fermeture: { count: 1 } });
  expect(await uploads('m')).toEqual(['m1 consomme']);
});

test('a batch whose wizard is closed while its documents are being reserved adds nothing either', async () => {
  const only = store.lancer_a_la_suite(rows_of('o1', 'o2'), {}, write_ingest_entry);
  // Closing the wizard now reaches a batch that has started, not one still waiting its turn as in
  // the test before.
  await vi.waitUntil(() => store.getSnapshot().en_cours);
  store.fermer_assistant();
  await only;
  expect(store.getSnapshot()).toMatchObject({ lot: null, en_cours: false, refus_apres_fermeture: { count: 2 } });
  expect(await uploads('o')).toEqual([]);
});

test('a batch cancelled on the back end stops, and says so for every file', async () => {
  const send: SendRow = async (payload) => {
    await call_document_lifecycle(LOT_CANCEL_CALL, { lot_id: payload.lot?.id ?? '' });
    return write_ingest_entry(payload);
  };
  const { lignes, interrompu } = await store.lancer(rows_of('e1', 'e2', 'e3', 'e4', 'e5'), {}, send);
  // The set reduces the five states to one value, so a single row in another state would fail the
  // comparison.
  expect([interrompu, ...new Set(lignes.map(({ item }) => item.etat))]).toEqual([true, 'lot_annule']);
  expect(store.est_active()).toBe(false);
  expect(store.getSnapshot().fin_de_file).toMatchObject({ annule: true, traites: 0 });
  await expect.poll(store.derniers_rapports, REPORTED).toEqual([]);
});

test('a second batch waits its turn, unless it is launched over the first', async () => {
  await Promise.all([
    store.lancer_a_la_suite(rows_of('f1'), {}, write_ingest_entry),
    store.lancer_a_la_suite(rows_of('f2'), {}, write_ingest_entry),
  ]);
  const [superseded] = await Promise.all([
    store.lancer(rows_of('f3'), {}, write_ingest_entry),
    store.lancer(rows_of('f4'), {}, write_ingest_entry),
  ]);
  // f3 was reserved before f4 took over, so its document remains and is reported as not completed.
  expect(superseded).toMatchObject({ interrompu: true, lignes: [{ item: { etat: 'lot_annule' } }] });
  await expect
    .poll(() => uploads('f'), REPORTED)
    .toEqual(['f1 consomme', 'f2 consomme', 'f3 ENVOI_NON_ABOUTI', 'f4 consomme']);
});

test('a file reaches its document in the trash, but neither a purged one nor, if it is added afterwards, a trashed one', async () => {
  const read_list = track();
  const lease = Array.from({ length: 300 }, (_, index) => `clause${index}`).join(' ');
  await write_ingest_entry({ title: 'Contrat', content_markdown: lease });
  const rows = [row('q1.txt', `${lease} Avenant.`), ...rows_of('q2', 'q3', 'q4', 'q5')];
  const id_of = (position: number) => store.getSnapshot().lot?.[position]?.document_id ?? '';
  async function remove_last() {
    // Positions 3 and 4 are q4 and q5. Both go to the trash, but the store is told only of q4, and
    // q5 is then purged, so the store has to find that out from its send.
    const [trashed, purged] = [id_of(3), id_of(4)];
    for (const id of [trashed, purged]) await delete_document(id);
    store.retirer_document(trashed);
    await purge_document(purged);
  }
  let removal: Promise<void> | undefined;
  await store.lancer(rows, {}, async (payload) => {
    // The first send starts the removal and the others wait for the same promise, so no file
    // leaves before both documents are gone.
    removal ??= remove_last();
    await removal;
    return write_ingest_entry(payload);
  });
  expect(states()).toEqual(['a_valider', 'traite', 'traite', 'traite']);
  // q2 and q3 count. q4 received its file but lies in the trash, q1 waits for a decision, and the
  // row of q5 has been dropped.
  expect(store.getSnapshot().fin_de_file).toMatchObject({ traites: 2 });
  expect(await uploads('q')).toEqual(['q1 ouvert', 'q2 consomme', 'q3 consomme', 'q4 consomme']);

  await read_list();
  await delete_document(id_of(0));
  // The store learns of this deletion by reading the list, not through `retirer_document`.
  await read_list();
  const [near] = store.getSnapshot().lot ?? [];
  const doublon = near?.doublon && duplicate_acknowledgement(near.doublon);
  await store.reprendre_ligne(near ?? row('q1.txt'), write_ingest_entry, doublon ?? undefined);
  // Two documents now bear the title, and just one of them has a reservation: the file went to a
  // new document instead of the trashed one.
  expect(await uploads('q1')).toEqual(['q1', 'q1 consomme']);
});

test('a row removed while the batch is being reserved is never sent', async () => {
  const rows = rows_of('g1', 'g2');
  const launch = store.lancer(rows, {}, write_ingest_entry);
  // Called before the launch is awaited, so the removal comes while the reservation is under way.
  // g1 still gets a document on the back end, which is why it has to be reported as not completed.
  store.retirer_ligne(rows[0]?.cle ?? '');
  expect((await launch).retirees).toEqual([rows[0]?.cle]);
  await expect.poll(() => uploads('g'), REPORTED).toEqual(['g1 ENVOI_NON_ABOUTI', 'g2 consomme']);
});

test('tracking gives up after too many failed reads, and takes the real status when the list is back', async () => {
  const read_list = track();
  await store.lancer(rows_of('h1'), {}, write_ingest_entry);
  outage = { match: /view_mode/, lost: 'request' };
  for (let read = 0; read < POLL_ERRORS_MAX; read++) await read_list();
  // `suivi_interrompu` ends the following but is not one of `DONE_STATUSES`, so the row is kept
  // and a later successful read can still settle it and clear the batch.
  expect([...store.getSnapshot().statuts.values()]).toEqual(['suivi_interrompu']);
  outage = undefined;
  await backend.worker.until_idle();
  await read_list();
  expect(states()).toBeUndefined();
});
