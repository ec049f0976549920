/*
 * Checks that the demonstration firm ends up whole and without duplicates although its creation is
 * killed midway, and that a deleted record does not block a start. The first test lets a child
 * process begin the work, kills it, then opens a backend on the same data in this process,
 * resumes, and counts the result mostly through the page's client. The second test uses the
 * `backend`, the signed-in `ask` and the finished firm that the first leaves behind, so it cannot
 * run alone or before it.
 */
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { fileURLToPath } from 'node:url';
import { expect, test, vi } from 'vitest';
import { at_the_end } from '#e2e/at-the-end.ts';
import { make_client } from '#e2e/firms.ts';
import { act_as_page } from '#e2e/test-backend.ts';
import { make_test_data, type TestData } from '#e2e/test-data.ts';
import { open_backend, type RunningBackend } from '../open-backend.ts';
import { start_demonstration } from './demonstration.ts';
import { STEPS } from './steps.ts';

/**
 * Edge types that the count of 120 relations leaves out.
 */
const OF_DOCUMENTS = ['etiquette', 'piece_du_dossier', 'mentions', 'cite'];

let backend: RunningBackend;

/** Calls a function through the page's client library. */
let ask: (path: string, body?: object) => Promise<ReturnType<typeof JSON.parse>>;

/** Runs the real start command on new data and kills it once the firm is partly created. Returns its output. */
async function start_and_kill({
  data_folder,
  database_url,
}: TestData): Promise<{ output: string; email: string; password: string }> {
  const start = fileURLToPath(new URL('../start.ts', import.meta.url));
  let output = '';
  // Port 0 lets the system choose a free port, so the origin has to come back over the `ipc`
  // channel. Both values of ZELU_SANS_DEMONSTRATION must leave the demonstration on, because the
  // code below needs the account that it prints.
  const child = spawn(process.execPath, ['--import', 'tsx', start], {
    env: {
      ...process.env,
      ZELU_DATA: data_folder,
      ZELU_DATABASE_URL: database_url,
      ZELU_PORT: '0',
      ZELU_SANS_DEMONSTRATION: database_url ? '0' : '',
    },
    stdio: ['ignore', 'pipe', 'inherit', 'ipc'],
  });
  child.stdout?.on('data', (text) => {
    output += text;
  });
  // Registered before the first await, so that an early exit is not missed. If the child dies
  // before it sends its message, the race still ends: `message` is then the exit code, `origin` is
  // undefined, and the test fails instead of hanging.
  const ended = once(child, 'exit');
  try {
    const [message] = await Promise.race([once(child, 'message'), ended]);
    const { origin } = Object(message);
    await expect.poll(() => output).toContain('Notez-le'); // The message may overtake it.
    const [, email = '', password = ''] = /Adresse +(\S+)\n +Mot de passe +(\S+)\n/.exec(output) ?? [];
    const client = make_client(origin);
    const { error } = await client.auth.signInWithPassword({ email, password });
    if (error) throw error;
    const body = { view_mode: 'active', offset: 0, limit: 100 };
    const documents = () => client.functions.invoke('documents-read/documents-page', { body });
    // Asks again until five documents are listed, far fewer than the 82 of the finished library,
    // so the kill lands in the middle of the work. A failed request has no data and counts as zero
    // documents.
    while (((await documents()).data?.length ?? 0) < 5);
    return { output, email, password };
  } finally {
    // SIGKILL cannot be handled, so the child gets no chance to stop in an orderly way. Waiting
    // for its exit ensures that it no longer uses the data folder when the caller opens it.
    child.kill('SIGKILL');
    await ended;
  }
}

test('the firm is open at once, and whole after any number of starts, with nothing in it twice', async () => {
  const data = await make_test_data();
  const { output, email, password } = await start_and_kill(data);
  // The background work must add nothing to the four lines that the start command prints.
  expect(output.trim().split('\n')).toHaveLength(4);

  backend = await open_backend({ ...data, port: 0, durable: false });
  at_the_end(() => backend.close());
  const said = [vi.spyOn(console, 'log'), vi.spyOn(console, 'error')];
  // This start is stopped straight away. The signal is checked before each step, so the remaining
  // steps are left to the next start, which must resume them even though it does not want a firm.
  await (await start_demonstration(backend)).stop();
  await (await start_demonstration(backend, { wants_firm: false })).ended;
  // `ended` only says that the steps are done; document runs that they caused may still be going.
  await backend.worker.until_idle();
  // A step that is left out is reported with console.error, so silence also shows that none was
  // skipped.
  expect(said.flatMap(({ mock }) => mock.calls)).toEqual([]);

  act_as_page(backend.origin);
  const { backend_client } = await import('#renderer/app/backend/client.ts');
  await backend_client.auth.signInWithPassword({ email, password });
  ask = async (path, body = {}) => {
    const { data, error } = await backend_client.functions.invoke(path, { body });
    if (error) throw error;
    return data;
  };

  const entities = async (nature: string) => {
    const window = { limit: 1000, after_updated_at: null, after_noeud_id: null };
    return (await ask('notebook/generated-entities', { natures: [nature], codes: ['siren'], ...window })).length;
  };
  const graph = await ask('entites/graph', { projection: 'graph', root_noeud_id: null, depth: 1, max_nodes: 1000 });
  const { groupes } = await ask('classement/etiquettes-fusionner', { mode: 'collisions' });
  const { tables } = await ask('notebook/describe-schema');
  const { members, invitations } = await ask('settings-read/team');
  const views = async (resource_kind: string) =>
    ask('settings-read/saved-views', { projection: 'list', resource_kind });
  const documents = (view_mode: string) => ask('documents-read/documents-page', { view_mode, offset: 0, limit: 100 });
  const library: { status: string; document_date: string | null }[] = await documents('active');
  // What processing finds in the texts is not a fixed number. It is counted here, without the
  // deleted documents for links and tags, and goes into the expected total of proposals below.
  const [found_in_texts] = await backend.database.as_owner((tx) =>
    tx.rows<{ links: number; tags: number; categories: number }>(
      `with living as (select id from documents where deleted_at is null)
       select (select count(*)::integer from relations where run_id is not null and source_id in (table living)) as links,
         (select count(*)::integer from classement_etiquettes where noeud_id in (table living)) as tags,
         (select count(*)::integer from classement_categories where run_id is not null) as categories`,
    ),
  );
  const { links = 0, tags = 0, categories = 0 } = found_in_texts ?? {};
  // Without these lower bounds, processing that found nothing would go unnoticed: both sides of
  // the comparison of proposals would shrink together.
  expect([links > 150, tags > 40]).toEqual([true, true]);
  const answers = await backend.database.as_owner((tx) =>
    tx.rows(
      `select source_chunks -> 0 ->> 'title' as cited from conversation_messages where rang = 2 order by created_at`,
    ),
  );
  // One answer for each question, in the order asked. The first source must be a document on the
  // subject, which requires that the passages existed when the question was put.
  expect(answers).toEqual([
    { cited: expect.stringMatching(/éviction/) },
    { cited: expect.stringMatching(/Pré-rapport/) },
  ]);
  const [{ id: site_id }] = await ask('seo-read/seo-sites');
  const { intentions } = await ask('seo-intentions', { action: 'list' });
  expect(
    intentions
      .map(({ statut }: { statut: string }) => statut)
      .sort()
      .join(' '),
  ).toBe('abandonne briefe deploye en_redaction idee idee idee qa');
  expect((await ask('seo-publish', { action: 'list' })).publications).toMatchObject([
    { wp_status: 'simulated' },
    { wp_status: 'publish' },
  ]);
  const proof = await ask('seo-h1', { action: 'h1_counters', site_id });
  expect(proof).toMatchObject({ conflits_reels: 2, faux_negatifs: 1, phantom_count: 1 });
  // ISO dates in the same format sort as text, so comparing strings is enough to tell an expired
  // invitation from an open one.
  const now = new Date().toISOString();
  // Compared as one object, so that a failure shows every count that differs. Lists are sorted
  // where their order does not matter: `[false, true]` for the invitations means one expired and
  // one still open.
  expect({
    members: members.length,
    invitations: invitations.map(({ expires_at }: { expires_at: string }) => expires_at > now).sort(),
    matters: (await ask('documents-read/documentation-lists', { projection: 'dossiers', offset: 0, limit: 100 }))
      .length,
    people: await entities('personne_physique'),
    companies: await entities('personne_morale'),
    places: (await entities('adresse')) + (await entities('parcelle_cadastrale')),
    courts: await entities('juridiction'),
    relations: graph.edges.filter(({ type }: { type: string }) => !OF_DOCUMENTS.includes(type)).length,
    proposals: (await ask('approvals/list', { count_only: true })).total,
    subcategories: (await ask('classement/taxonomy-catalog', { projection: 'relations', offset: 0 })).length,
    colliding_tags: groupes.length,
    unused_tags: (await ask('classement/compter-purgeables')).nombre,
    equivalences: (await ask('classement/equivalences-lister')).propositions.length,
    merge_proposals: (await ask('classement/tag-merge-list', { offset: 0, limit: 100 })).length,
    statuses: library.map(({ status }) => status).sort(),
    undated: library.filter(({ document_date }) => document_date === null).length,
    trashed: (await documents('trash')).length,
    batches: (await ask('documents-read/lots')).lots.map(({ annule_le }: { annule_le: unknown }) => annule_le !== null),
    own_tables: tables.map(({ label }: { label: string }) => label),
    views: [await views('natural_persons'), await views('legal_persons'), await views('places')].flat().length,
  }).toEqual({
    ...{ members: 3, invitations: [false, true], matters: 8 },
    ...{ people: 40, companies: 20, places: 15, courts: 6, relations: 120 },
    ...{
      proposals: 25 + 2 + links + tags + categories,
      subcategories: 5,
      colliding_tags: 4,
      unused_tags: 3,
      equivalences: 2,
      merge_proposals: 2,
    },
    ...{ own_tables: ['Échéances', 'Provisions'], views: 5 },
    ...{ statuses: ['failed', ...Array(81).fill('processed')], undated: 7, trashed: 3, batches: [false, true] },
  });
  // The proposals must not only be listed but also refer to tags that can really be merged.
  for (const { id } of await ask('classement/tag-merge-list', { offset: 0, limit: 100 })) {
    const decision = { proposal_id: id, retain_equivalence: false };
    expect(await ask('classement/tag-merge-approve', decision)).toMatchObject({ status: 'approved' });
  }
});

test('demonstration data that a user deleted meanwhile does not block a start', async () => {
  const search = { nature: 'personne_physique', designation: 'Kerguestin' };
  const [{ noeud_id }] = (await ask('entites/rechercher', search)).resultats;
  await ask('entites/corbeille', { noeud_id, cascade: true });
  // As if the work had been stopped before the relations of this person.
  const steps = STEPS.map(({ name }) => name).filter((name) => !name.startsWith('malo_kerguestin '));
  // Fills the table from which a start learns that a firm is unfinished. Every step counts as made
  // except those whose name begins with `malo_kerguestin ` and a space, so the step of the person
  // himself stays made and only his relations are tried again. One record id serves for all the
  // steps, and it belongs to the person just put in the trash; the user `camille` gets her own.
  await backend.database.as_owner((tx) =>
    tx.run(
      `insert into demonstration (company_id, step, record_id)
       select companies.id, step, $2 from companies, unnest($1::text[]) as step
       union all select company_id, 'camille', user_id from companies_roles where role = 'admin'`,
      [steps, noeud_id],
    ),
  );
  const errors = vi.spyOn(console, 'error').mockReturnValue();
  await (await start_demonstration(backend)).ended;
  // Exactly two refusals, each reported under the name of its step. Any other kind of error would
  // end the work and be logged as `démonstration` with the error itself, which does not match.
  expect(errors.mock.calls.flat()).toEqual([
    expect.stringContaining('malo_kerguestin temoin_du_dossier licenciement'),
    expect.stringContaining('malo_kerguestin salarie_de galvarin'),
  ]);
  // The table is emptied only after the last step, so this shows that the work went on past both
  // refusals and that later starts have nothing to resume.
  expect(await backend.database.as_owner((tx) => tx.rows('select from demonstration'))).toEqual([]);
});
