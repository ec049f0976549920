import { setTimeout } from 'node:timers/promises';
import { beforeAll, describe, expect, test } from 'vitest';
import { at_the_end } from '#e2e/at-the-end.ts';
import { start_backend_command } from '#e2e/backend-command.ts';
import { add_document, identity_of } from '#e2e/sample-library.ts';
import { last_email, make_client, open_firm, PASSWORD } from '#e2e/test-backend.ts';
import { is_server_missing, make_test_data } from '#e2e/test-data.ts';
import { manifest_declarations } from '../manifest-declarations.ts';
import { type DataFolder, open_data_folder } from './data-folder.ts';
import { DatabaseUnavailable } from './engine.ts';
import type { FirmTransaction } from './transaction.ts';

let data: DataFolder;
let origins: string[];
let firm: { company_id: string; user_id: string };
let authorization: string;

const many = <T>(count: number, work: (index: number) => Promise<T>) =>
  Promise.all(Array.from({ length: count }, (_, index) => work(index)));
const in_firm = <T>(work: (tx: FirmTransaction) => Promise<T>) => data.database.as_system(firm, work);

/** Even calls go to one process, odd ones to the other. */
async function post(index: number, path: string, body: object) {
  const init = { method: 'POST', headers: { authorization }, body: JSON.stringify(body) };
  const response = await fetch(`${origins[index % 2]}/${path}`, init);
  return { ok: response.ok, body: JSON.parse(await response.text()) };
}
const call = (index: number, path: string, body: object) => post(index, `functions/v1/${path}`, body);

describe.skipIf(is_server_missing)('two processes on one server', () => {
  beforeAll(async () => {
    const { data_folder, database_url } = await make_test_data();
    const started = await many(2, () =>
      start_backend_command({ ZELU_DATA: data_folder, ZELU_DATABASE_URL: database_url }),
    );
    origins = started.map(({ origin }) => origin);
    data = await open_data_folder(data_folder, { database_url, declarations: manifest_declarations() });
    at_the_end(() => data.close());
    const client = await open_firm({ origin: origins[0] ?? '', data_folder }, 'Cabinet', 'anne@cabinet.fr');
    firm = await identity_of(client);
    authorization = `Bearer ${(await client.auth.getSession()).data.session?.access_token}`;
  });

  test('of "A under B" and "B under A", exactly one is accepted', async () => {
    for (let round = 0; round < 30; round += 1) {
      const ids = await many(2, async (side) => {
        return (
          await call(side, 'classement/create-category', { label: `Tour ${round}, côté ${side}`, description: '' })
        ).body.id;
      });
      const links = await many(2, (side) =>
        call(side, 'classement/attach-category-relation', { parent_id: ids[side], child_id: ids[1 - side] }),
      );
      expect(links.filter(({ ok }) => ok)).toHaveLength(1);
    }
  });

  test('a write that the server gives up because nothing more comes can be tried again', async () => {
    const silent = in_firm(async (tx) => {
      await tx.run('set local idle_in_transaction_session_timeout = 50');
      await setTimeout(500);
      await tx.rows('select from documents');
    });
    await expect(silent).rejects.toBeInstanceOf(DatabaseUnavailable);
  });

  test('a document gets no more tags than its cap', async () => {
    const noeud_id = await in_firm((tx) => add_document(tx));
    const answers = await many(30, (index) =>
      call(index, 'classement/assigner', {
        ressource: { noeud_id },
        classement: 'etiquettes',
        etiquettes: [`Mot ${index}`],
      }),
    );
    expect(answers.filter(({ ok }) => ok)).toHaveLength(10);
    expect(await in_firm((tx) => tx.rows('select from classement_etiquettes'))).toHaveLength(10);
  });

  test('no accepted edit of a shared row is lost', async () => {
    const { table } = (
      await call(0, 'notebook/create-table', {
        table_kind: 'simple',
        label: 'Suivi',
        description: 'Suivi des dossiers',
      })
    ).body;
    const codes: string[] = [];
    for (const label of ['Avocat', 'Bureau', 'Client', 'Décision', 'Expert', 'Frais', 'Greffe', 'Huissier']) {
      codes.push(
        (await call(0, 'notebook/add-column', { table_id: table.id, label, field_type: 'text' })).body.column.code,
      );
    }
    const rows = await many(10, (index) => call(index, 'notebook/create-row', { table_id: table.id, payload: {} }));
    for (const { body } of rows) {
      await many(8, (index) =>
        call(index, 'notebook/update-row', { row_id: body.row.id, set: { [codes[index] ?? '']: 'x' } }),
      );
    }
    const cells = await in_firm((tx) => tx.rows('select jsonb_object_keys(payload) from table_rows'));
    expect(cells).toHaveLength(80);
  });

  test('a code gets five tries, and is renewed once a minute', async () => {
    const email = 'essais@cabinet.fr';
    await make_client(origins[0] ?? '').auth.signUp({
      email,
      password: PASSWORD,
      options: { data: { firm_name: 'X' } },
    });
    const token = `${last_email({ origin: '', data_folder: data.path }, email).code}0`;
    await many(30, (index) => post(index, 'auth/v1/verify', { email, token, type: 'signup' }));
    expect(await data.database.as_owner((tx) => tx.rows('select tries from auth.codes'))).toEqual([{ tries: 5 }]);

    await data.database.as_owner((tx) => tx.run(`update auth.codes set created_at = now() - interval '2 minutes'`));
    const renewals = await many(30, (index) => post(index, 'auth/v1/resend', { email }));
    expect(renewals.filter(({ ok }) => ok)).toHaveLength(1);
  });

  test('sixty renames of one document all pass, each with its own version', async () => {
    const document_id = await in_firm((tx) => add_document(tx, { title: 'Assignation' }));
    const answers = await many(60, (index) =>
      call(index, 'documentation/modifier-metadata', { document_id, title: `Titre ${index}` }),
    );
    expect(answers.filter(({ ok }) => !ok)).toEqual([]);
    const current = await in_firm((tx) =>
      tx.rows(
        `select version from cell_value_provenance join documents on documents.id = row_id
         where row_id = $1 and current and value = to_jsonb(title)`,
        [document_id],
      ),
    );
    expect(current).toEqual([{ version: 61 }]);
  });

  test('a list that one process keeps shows what another has changed, and nothing to a member who has left', async () => {
    const document_id = await in_firm((tx) => add_document(tx, { title: 'Avant' }));
    const read_titles = async (index: number) => {
      const request = { view_mode: 'active', offset: 0, limit: 1000 };
      const { body } = await call(index, 'documents-read/documents-page', request);
      return Array.isArray(body) ? body.map(({ title }) => title) : body.error.code;
    };
    for (const title of ['Un', 'Deux', 'Trois']) {
      await many(20, read_titles);
      await call(1, 'documentation/modifier-metadata', { document_id, title });
      for (const titles of await many(20, read_titles)) expect(titles).toContain(title);
    }
    const left = await data.database.as_owner((tx) => tx.one('delete from companies_roles returning *'));
    expect(await many(2, read_titles)).toEqual(['no_tenant', 'no_tenant']);
    await data.database.as_owner((tx) => tx.insert('companies_roles', left));
  });

  test('colleagues who read much at once leave connections to other firms', async () => {
    const other = await open_firm({ origin: origins[0] ?? '', data_folder: data.path }, 'Autres', 'ines@autres.fr');
    const member = (user_id: string) => ({ user_id, session_id: null, channel: 'app' as const, credential: null });
    const colleagues = await data.database.as_owner((tx) =>
      many(3, async (index) => {
        const { id } = await tx.insert('auth.users', {
          email: `lecteur${index}@cabinet.fr`,
          email_confirmed_at: 'now',
        });
        await tx.insert('companies_roles', { company_id: firm.company_id, user_id: id, role: 'membre' });
        return id;
      }),
    );
    for (const id of colleagues) await data.database.as_looker(member(id), async () => {});
    let let_go = () => {};
    const held = new Promise<void>((resolve) => {
      let_go = resolve;
    });
    let begun = 0;
    const reads = many(20, (index) =>
      data.database.as_looker(member(colleagues[index % 3] ?? ''), () => {
        begun += 1;
        return held;
      }),
    );
    await expect.poll(() => begun).toBeGreaterThan(3);
    const { user_id } = await identity_of(other);
    await many(20, () => data.database.as_reader(member(user_id), async () => {}));
    let_go();
    await reads;
  });

  test('while the worker writes, the firm’s writers wait, but neither its declared reads nor another firm', async () => {
    const other = await open_firm({ origin: origins[0] ?? '', data_folder: data.path }, 'Voisins', 'zoe@voisins.fr');
    let written = 0;
    const { writes } = await in_firm(async (tx) => {
      await add_document(tx, { title: 'Pas encore validé' });
      const writes = many(12, async (index) => {
        await call(0, 'classement/create-category', { label: `En attente ${index}`, description: '' });
        written += 1;
      });
      const waiting = `select from pg_locks where locktype = 'advisory' and not granted
        and database = (select oid from pg_database where datname = current_database())`;
      await expect.poll(() => tx.rows(waiting)).not.toHaveLength(0);
      const page = await call(0, 'documents-read/documents-page', { view_mode: 'active', offset: 0, limit: 50 });
      expect([page.ok, written]).toEqual([true, 0]);
      expect(JSON.stringify(page.body)).not.toContain('Pas encore');
      const body = { label: 'Sans attendre', description: '' };
      expect((await other.functions.invoke('classement/create-category', { body, timeout: 20_000 })).error).toBeNull();
      return { writes };
    });
    await writes;
  });
});
