/*
 * Tests the clients of the firm's settings (profile, team, file store, duplicate threshold and
 * sites) against the back end that `set_up_page_firm` prepares. Network failures are staged by
 * replacing `globalThis.fetch` for a while, and a small HTTP server plays the object store. Where
 * the clients offer no way to reach a state, the tests write it straight into the database as its
 * owner. The steps within a test build on each other, above all in the test of the store, so their
 * order matters.
 */
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { afterAll, afterEach, beforeAll, expect, onTestFinished, test, vi } from 'vitest';
import type { FirmProfilePatch } from '#contract/firm/firm-profile.ts';
import { backend, set_up_page_firm } from '#e2e/page-firm.ts';
import { backend_client } from '../backend/client.ts';
import { is_retryable } from '../errors/capability-error.ts';
import * as profile from './firm-profile.ts';
import * as sites from './seo-sites.ts';
import * as storage from './storage-backends.ts';
import * as team from './team.ts';

set_up_page_firm();
// The store's test sets an environment variable, which must not reach the tests after it.
afterEach(() => vi.unstubAllEnvs());

/**
 * Runs SQL as the database's owner, to see or set what the clients don't allow, such as a store on
 * the loopback address.
 */
const as_owner = (sql: string, values: unknown[] = []) => backend.database.as_owner((tx) => tx.rows(sql, values));

test('the profile is saved field by field and read back', async () => {
  expect(await profile.read_firm_profile()).toEqual({ ok: true, value: profile.empty_firm_profile() });
  const saved = await profile.save_firm_profile({ country: 'ca-qc', langues_travail: ['fr', 'en'] });
  // `telephone` was not in the patch, yet the answer has it: saving returns the whole profile.
  expect(saved).toMatchObject({
    ok: true,
    value: { country: 'ca-qc', langues_travail: ['fr', 'en'], telephone: null },
  });
  expect(await profile.read_firm_profile()).toEqual(saved);
});

test('two administrators who change the same address and lists keep both changes', async () => {
  const start = { adresse_siege: { ville: 'Lyon', numero: '1' }, langues_travail: ['fr', 'de'] };
  const siren = { type: 'siren', valeur: '552 100', pays: null };
  const seen = await profile.save_firm_profile({ ...start, identifiants: [siren] });
  if (!seen.ok) throw new Error(seen.error.message);
  // Each edit starts from the same `seen`, as for two people who opened the page at the same time,
  // although the stored profile moves on.
  const edit = (patch: FirmProfilePatch) => profile.edit_firm_profile(patch, seen.value);

  const vat = { type: 'tva', valeur: 'FR 12', pays: 'fr' };
  await edit({ adresse_siege: { ville: 'Paris', numero: '1' }, langues_travail: ['fr', 'de', 'en'] });
  // Lyon is what was seen, so it is no change and the stored Paris stays; only the number goes
  // from 1 to 2. Taking out 'de' leaves the 'en' that the first edit added.
  await edit({ adresse_siege: { ville: 'Lyon', numero: '2' }, langues_travail: ['fr'], identifiants: [siren, vat] });
  // Clears the one identifier that was seen. The VAT number, added since, remains.
  await edit({ identifiants: null });
  expect(await profile.read_firm_profile()).toMatchObject({
    value: { adresse_siege: { ville: 'Paris', numero: '2' }, langues_travail: ['fr', 'en'], identifiants: [vat] },
  });

  // Between the reading and the writing.
  const send = globalThis.fetch;
  // The late save goes through the same replaced `fetch` to the same procedure. Without this flag,
  // set before the save, it would call itself without end.
  let is_late = false;
  const network = vi.spyOn(globalThis, 'fetch').mockImplementation(async (url, init) => {
    if (String(url).endsWith('/set_profil_cabinet') && !is_late) {
      is_late = true;
      await profile.save_firm_profile({ langues_travail: ['fr', 'en', 'it'] });
    }
    // The first request leaves only now, when the list that it was based on is already out of
    // date.
    return send(url, init);
  });
  onTestFinished(() => network.mockRestore());
  // Seen as fr, de and edited to es, the list loses fr and de and gains es. That 'it' is kept
  // shows that the edit was merged again with what the late save stored.
  expect(await edit({ langues_travail: ['es'] })).toMatchObject({ value: { langues_travail: ['es', 'en', 'it'] } });
});

// One field that holds a single value and one that is stored whole, since the two take different
// paths through `edit_firm_profile`.
test.each<[FirmProfilePatch, FirmProfilePatch, FirmProfilePatch]>([
  [{ telephone: '01' }, { telephone: '02' }, { telephone: '03' }],
  [{ adresse_siege: { ville: 'Lyon' } }, { adresse_siege: { ville: 'Paris' } }, { adresse_siege: { ville: 'Brest' } }],
])('%j, then %j without an answer, is corrected without a question', async (first, lost, corrected) => {
  const seen = await profile.save_firm_profile(first);
  if (!seen.ok) throw new Error(seen.error.message);
  const send = globalThis.fetch;
  const network = vi.spyOn(globalThis, 'fetch').mockImplementation(async (url, init) => {
    // The write does reach the back end; only its answer is lost.
    await send(url, init);
    throw new TypeError('Failed to fetch');
  });
  onTestFinished(() => network.mockRestore());
  expect(await profile.edit_firm_profile(lost, seen.value)).toMatchObject({ ok: false });
  // Restored early, because the reading and the correction below need their answers.
  network.mockRestore();
  expect(await profile.read_firm_profile()).toMatchObject({ value: lost });
  // `seen` still holds the first value while the lost one is stored. That difference is the
  // person's own doing, so it must not raise a `ValueConflict`.
  expect(await profile.edit_firm_profile(corrected, seen.value)).toMatchObject({ ok: true, value: corrected });
});

test.each([
  [{ country: 'France' }, 'Code de système juridique invalide.'],
  [{ telephone: '0'.repeat(41) }, 'Valeur invalide.'],
])('%j is refused before it is sent', async (patch, message) => {
  // Without an implementation the spy lets calls through, so it only records whether one was made.
  const calls = vi.spyOn(globalThis, 'fetch');
  expect(await profile.save_firm_profile(patch)).toEqual({ ok: false, error: { code: '22023', message } });
  expect(calls).not.toHaveBeenCalled();
  calls.mockRestore();
});

test('any content of the settings row is read as a profile', () => {
  // A country that isn't text, a missing value, and an entry that is no record: only the first is
  // kept, with its country set to `null`.
  const identifiants = [{ type: 'siren', valeur: '5', pays: 12 }, { type: 'siren' }, 'x'];
  expect(
    profile.normalize_firm_profile({ country: '', langues_travail: ['fr', 3, null], adresse_siege: [], identifiants }),
  ).toEqual({
    ...profile.empty_firm_profile(),
    country: 'fr',
    langues_travail: ['fr'],
    identifiants: [{ type: 'siren', valeur: '5', pays: null }],
  });
  const { adresse_siege } = profile.normalize_firm_profile({ adresse_siege: { pays: 'fr', numero: 12 } });
  expect(adresse_siege).toEqual({ pays: 'fr' });
});

test('people are invited, invited again, and their invitation is revoked', async () => {
  const invited = await team.invite_user('bruno@centre.fr', 'membre');
  const invitation = invited.ok ? invited.value.invitation : null;
  // Also narrows the type, since the steps below need the invitation itself.
  if (!invitation) throw new Error('no invitation');
  // `toMatchObject` compares the length of arrays too, so this also proves that there is no other
  // member or invitation.
  expect(await team.list_team()).toMatchObject({
    ok: true,
    value: { members: [{ email: 'anne@centre.fr' }], invitations: [{ email: 'bruno@centre.fr' }] },
  });
  expect(await team.resend_invitation(invitation)).toMatchObject({ ok: true, value: { revoked: false } });
  expect(await team.revoke_invitation(invitation.id)).toEqual({ ok: true, value: true });
  // The address belongs to a member already, so a new invitation is refused, whatever the role.
  expect(await team.invite_user('anne@centre.fr', 'admin')).toMatchObject({
    ok: false,
    error: { code: 'invalid_input', message: expect.stringContaining('déjà') },
  });
});

test('an answer that confirms no revocation, or no answer, is a failure', async () => {
  const answer = vi.spyOn(globalThis, 'fetch');
  // A successful status alone is not enough: this answer names no revoked invitation.
  answer.mockResolvedValueOnce(Response.json({ invitation: null }));
  expect(await team.revoke_invitation('x')).toMatchObject({ error: { message: "Erreur lors de l'accès à la base." } });
  answer.mockRejectedValueOnce(new TypeError('Failed to fetch'));
  // `Object` gives an untyped value, so `error` can be taken out without narrowing the result
  // first.
  const { error } = Object(await team.invite_user('a@b.fr', 'membre'));
  expect([error.code, error.message]).toEqual(['network_error', "Erreur réseau lors de l'envoi de l'invitation"]);
  answer.mockRestore();
});

// A known address wins, with a suffix for oneself. An id without an address is cut to its first
// eight characters, so 0123456789 shows as 01234567, and no id gives an empty label.
test.each([
  [null, true, ''],
  ['anne', true, 'a@c.fr (vous)'],
  ['anne', false, 'a@c.fr'],
  ['0123456789', true, 'Vous'],
  ['0123456789', false, 'Membre du cabinet · 01234567'],
])('member %j, me %s, is named %j', (id, is_me, label) => {
  expect(team.member_label(id, is_me, new Map([['anne', 'a@c.fr']]))).toBe(label);
});

/** A store that keeps objects in memory and knows one key. */
const objects = new Map<string, Buffer>();
/**
 * The order of the checks decides which failure a test sees: region, then key, then bucket, and
 * only then is an object stored or deleted.
 */
const bucket = createServer(async (request, answer) => {
  const { method, url = '', headers } = request;
  const body = Buffer.concat(await request.toArray());
  // The signature's credential scope contains the region. The answer names the right one, which
  // the client is expected to repeat in its message.
  if (headers.authorization?.includes('/ailleurs/s3/')) return answer.writeHead(400).end('<Region>gra</Region>');
  if (!headers.authorization?.includes('Credential=BONNE-CLE/')) answer.statusCode = 403;
  else if (!url.startsWith('/dossiers/')) answer.statusCode = 404;
  else if (method === 'PUT') objects.set(url, body);
  else if (method === 'DELETE') objects.delete(url);
  answer.end(method === 'GET' ? objects.get(url) : undefined);
});
// Port 0 lets the system pick a free port, which the test reads back from `address()`.
beforeAll(() => new Promise<void>((done) => bucket.listen(0, '127.0.0.1', done)));
afterAll(() => bucket.close());

test('a store is declared, tried with a real object, switched on, and can’t be lost with files in it', async () => {
  expect(await storage.read_storage_backend()).toEqual({ ok: true, value: null });
  expect(await storage.test_storage_backend()).toEqual({ ok: true, value: 'not_configured' });
  const place = { endpoint_url: 'https://s3.exemple.fr', bucket: 'dossiers' };
  // An address in a private network is refused when the store is declared.
  expect(await storage.configure_storage_backend({ ...place, endpoint_url: 'https://10.0.0.7' })).toMatchObject({
    error: { message: expect.stringContaining('réseau privé') },
  });
  await storage.configure_storage_backend(place);
  // Declared without keys, the store can't be switched on yet.
  expect(await storage.storage_backend_set_active(true)).toMatchObject({ ok: false });
  expect(await storage.configure_storage_backend({ ...place, secret_access_key: 'seule' })).toMatchObject({
    error: { message: expect.stringContaining('vont ensemble') },
  });
  const keys = { access_key_id: 'MAUVAISE-CLE', secret_access_key: 'secret-s3' };
  await storage.configure_storage_backend({ ...place, ...keys });
  // Neither of the two keys may appear in the row as plain text.
  expect(JSON.stringify(await as_owner('select * from storage_backends'))).not.toMatch(/MAUVAISE-CLE|secret-s3/);

  const { port } = bucket.address() as AddressInfo;
  // The client refuses private addresses, so the local server's address is written directly.
  await as_owner('update storage_backends set endpoint_url = $1', [`http://127.0.0.1:${port}`]);
  // The address is checked again when the store is tried, not only when it is declared. The
  // variable set next lets the loopback address through.
  expect(await storage.test_storage_backend()).toEqual({ ok: true, value: 'blocked' });
  vi.stubEnv('ZELU_SORTANT_LOCAL', '1');
  expect(await storage.test_storage_backend()).toEqual({ ok: true, value: 'invalid_credentials' });
  const says = (words: string) => ({ ok: false, error: { message: expect.stringContaining(words) } });
  expect(await storage.storage_backend_set_active(true)).toMatchObject(says('refuse ces clés'));
  // Keys are stored by now and `place` brings none, so both are asked for.
  expect(await storage.configure_storage_backend(place)).toMatchObject(says('donnez aussi les deux clés'));
  await storage.configure_storage_backend({ ...place, access_key_id: 'BONNE-CLE', secret_access_key: 'secret-s3' });
  // The key contains a zero-width space, as text pasted from elsewhere may.
  expect(await storage.configure_storage_backend({ ...place, access_key_id: 'BONNE\u200b-CLE' })).toMatchObject({
    error: { message: expect.stringContaining('invisible') },
  });
  // The successful configuration above put the public address back, so the local one has to be
  // written again.
  await as_owner('update storage_backends set endpoint_url = $1', [`http://127.0.0.1:${port}`]);
  expect(await storage.test_storage_backend()).toEqual({ ok: true, value: 'ok' });
  // The trial must remove the object that it wrote.
  expect(objects.size).toBe(0);
  expect(await storage.storage_backend_set_active(true)).toEqual({ ok: true, value: true });
  // The server knows only the bucket `dossiers`, so any other name gets a 404.
  await as_owner(`update storage_backends set bucket = 'autre'`);
  expect(await storage.test_storage_backend()).toMatchObject(says('« autre » n’y existe pas'));
  await as_owner(`update storage_backends set region = 'ailleurs'`);
  expect(await storage.test_storage_backend()).toMatchObject(says('région « gra »'));
  // Nothing is expected to listen on port 1, so the connection itself fails.
  await as_owner(`update storage_backends set endpoint_url = 'http://127.0.0.1:1'`);
  expect(await storage.test_storage_backend()).toEqual({ ok: true, value: 'unreachable' });
  // It receives files: nothing that fails may replace its settings.
  const other = { ...place, access_key_id: 'AUTRE-CLE', secret_access_key: 'secret-s3' };
  // An active store's new settings are tried before they replace the old ones, and this address
  // gives no answer.
  expect(await storage.configure_storage_backend(other)).toMatchObject(says('ne répond pas'));

  expect(await storage.read_storage_backend()).toMatchObject({
    value: { is_active: true, has_secret: true, activated_at: expect.any(String) },
  });
  await backend.database.as_owner(async (tx) => {
    // In this role PostgreSQL skips ordinary triggers and foreign key checks. `set local` ends
    // with the transaction, so the insert must run in the same one.
    await tx.run('set local session_replication_role = replica'); // The document itself doesn't matter here.
    await tx.run(
      `insert into fichiers (company_id, document_id, object_key, mime_type, size_bytes, sha256, backend_id)
       select company_id, gen_random_uuid(), 'x', 'text/plain', 1, 'x', 'tenant_s3:' || id from storage_backends`,
    );
  });
  // One stored file is enough to block both a change of settings and the deletion.
  const refused = says('stockés');
  expect(await storage.configure_storage_backend(place)).toMatchObject(refused);
  expect(await storage.storage_backend_delete()).toMatchObject(refused);
  await as_owner('delete from fichiers');
  expect(await storage.storage_backend_delete()).toEqual({ ok: true, value: true });
  // Deleting when there is nothing left is no error; `false` tells that nothing was removed.
  expect(await storage.storage_backend_delete()).toEqual({ ok: true, value: false });
});

test('the threshold of near duplicates stays within its bounds', async () => {
  const set = (p_seuil: number) => backend_client.rpc('set_seuil_quasi_doublon', { p_seuil });
  expect(await set(0.85)).toMatchObject({ data: 0.85, error: null });
  // Below the lower bound, the value is refused with an error rather than moved to the nearest
  // allowed one.
  expect(await set(0.4)).toMatchObject({ error: { code: '22023' } });
});

test('a site can’t be read yet, and trying again is not proposed', async () => {
  const refused = await sites.refresh_seo_site('11111111-1111-1111-1111-111111111111');
  // Narrows the result to its failure, and makes the test fail if the site is read after all.
  if (refused.ok) throw new Error('it was read');
  expect([refused.error.code, is_retryable(refused.error)]).toEqual(['not_found', false]);
});
