/*
 * Checks the calls that pages make against a running back end and its database, with three
 * accounts: anne, who administers a firm, marc, a plain member of it, and zoe, whose firm is
 * another. Requests take two paths: some go straight through the client of a named account, others
 * through the page's own modules, which act as whoever signed in last. Both the signed-in account
 * and the stored rows outlive a test, so the order matters: the pins test reads the views that the
 * first test created, and later tests rely on anne still being signed in.
 */
import type { SupabaseClient } from '@supabase/supabase-js';
import { expect, test } from 'vitest';
import type { ObjectMenuActionRequest } from '#contract/workspace/journal-and-menu.ts';
import { anne, backend, marc, set_up_page_firm, sign_in, zoe } from '#e2e/page-firm.ts';
import { add_document, identity_of, insert } from '#e2e/sample-library.ts';
import * as flags from './module-flags.ts';
import * as calls from './object-menu-calls.ts';

set_up_page_firm({ member: true, neighbour: true });

/**
 * Turns a refusal into its bare code, so that a test can compare either outcome with one
 * expectation. A failure whose context holds no JSON error body makes the helper itself throw,
 * which fails the test.
 */
async function call(client: SupabaseClient, operation: string, body: object) {
  const { data, error } = await client.functions.invoke(operation, { body });
  return error ? (await error.context.json()).error.code : data;
}

/** The code of a refusal as pages know it, or "ok". */
async function menu(request: Partial<ObjectMenuActionRequest> & { object_id: string; action_id: string }) {
  // The kind comes before the spread, so a request may override it.
  const answer = calls.object_menu_action({ kind: 'view', ...request });
  // An error without a capability code is returned whole rather than swallowed, so it can't pass
  // for "ok" and the failed expectation shows it.
  return answer.then(
    () => 'ok',
    (error) => error.capability_error?.code ?? error,
  );
}

/**
 * The flag `ordered` goes only with the "id" projection; for the others the spread of false adds
 * no field.
 */
const list = (client: SupabaseClient, resource_kind: string, projection = 'list') =>
  call(client, 'settings-read/saved-views', {
    projection,
    resource_kind,
    ...(projection === 'id' && { ordered: true }),
  });

/**
 * A creation has no record to name yet, so it sends this reserved id. The same action with the id
 * of an existing view overwrites that view instead, as further down.
 */
const NEW_VIEW = { object_id: 'system:view:create', action_id: 'view-save', resource_kind: 'documents' };

test('views belong to the firm or to one member, who may change only theirs', async () => {
  // The nested object, the null and the array must all survive being stored and read back.
  const config = { filters: { id: 'racine' }, other: [null, 1] };
  await sign_in('marc@centre.fr');
  expect(await menu({ ...NEW_VIEW, scope: 'tenant', name: 'Baux', config })).toBe('no_tenant');
  expect(await menu({ ...NEW_VIEW, scope: 'perso', name: 'Mes baux', config })).toBe('ok');
  await sign_in('anne@centre.fr');
  expect(await menu({ ...NEW_VIEW, scope: 'tenant', name: 'Baux', config })).toBe('ok');

  // The destructuring relies on marc's personal view coming before the firm's, which the next
  // expectation checks.
  const [own, shared] = await list(marc, 'documents');
  expect([own, shared]).toMatchObject([{ name: 'Mes baux', scope: 'perso', config }, { scope: 'tenant' }]);
  expect(await list(anne, 'documents')).toMatchObject([{ id: shared.id }]);
  expect(await list(marc, 'documents', 'personal')).toMatchObject([{ id: own.id }]);
  expect(await list(zoe, 'documents')).toEqual([]);

  // anne is signed in here. Although she administers the firm, marc's personal view is answered as
  // if it did not exist.
  expect(await menu({ object_id: own.id, action_id: 'view-delete' })).toBe('not_found');
  expect(await menu({ object_id: shared.id, action_id: 'view-rename', name: 'Tous les baux' })).toBe('ok');
  expect(await menu({ object_id: shared.id, action_id: 'view-density', config: { menu_value: 'x' } })).toBe('ok');
  // An action that is not known is refused with the same code as a lack of rights, even for anne,
  // who may change this view.
  expect(await menu({ object_id: shared.id, action_id: 'view-inconnue' })).toBe('no_tenant');
  await sign_in('marc@centre.fr');
  expect(await menu({ object_id: shared.id, action_id: 'view-save', config: {} })).toBe('no_tenant');
  expect(await menu({ object_id: own.id, action_id: 'view-save', config: {} })).toBe('ok');
  // The shared view still has its filters: the density change added to the config without
  // replacing it, and marc's refused save left no trace.
  expect(await list(marc, 'documents')).toMatchObject([{ config: {} }, { name: 'Tous les baux', config }]);

  const dashboard = { ...NEW_VIEW, resource_kind: 'dashboard:transverse', scope: 'perso', name: 'A', config } as const;
  expect([await menu(dashboard), await menu(dashboard)]).toEqual(['ok', 'content_conflict']);
  expect(await list(marc, 'dashboard:transverse', 'id')).toHaveLength(1);
  const gestures = await backend.database.as_owner((tx) =>
    tx.rows(`select distinct action_code from action_audit_log where action_code like 'settings.view%' order by 1`),
  );
  // The query keeps one line for each distinct code. The unknown action left an entry although it
  // was refused, while the deletion that found no view left none.
  expect(gestures.map(({ action_code }) => action_code)).toEqual([
    'settings.view.invalid_action',
    'settings.view.rename',
    'settings.view.save',
    'settings.view.set_density',
  ]);
});

test('pins are the member’s own, and stay within what a list of them may hold', async () => {
  await sign_in('marc@centre.fr');
  const pins = (client: SupabaseClient) => call(client, 'settings-read/saved-view-pins', {});
  const pin = (object_id: string, pinned: boolean) => menu({ object_id, action_id: 'view-pin', pinned });
  const [own, shared] = await list(marc, 'documents');
  const system_view_id = 'system:settings:mcp-tools:defaut';

  // Pinning the same view twice is accepted both times and must give a single entry in the list
  // below.
  for (const pinned of [true, true]) expect(await pin(shared.id, pinned)).toBe('ok');
  for (const pinned of [true, false]) expect(await pin(system_view_id, pinned)).toBe('ok');
  expect([await pin(own.id, true), await pin(own.id, false)]).toEqual(['ok', 'ok']);
  // The prefix has 17 characters, so this id has 137 and is refused for its length.
  expect(await pin(`system:documents:${'a'.repeat(120)}`, true)).toBe('invalid_input');
  // Unpinning differs by kind of view: the system view keeps an entry with `pinned` false, while
  // marc's own view leaves the list altogether.
  expect(await pins(marc)).toEqual([
    { view_id: shared.id, system_view_id: null, pinned: true },
    { view_id: null, system_view_id, pinned: false },
  ]);
  expect(await pins(anne)).toEqual([]);

  const firm = await identity_of(marc);
  // These rows are written straight to the table, past the check that the call makes. With the two
  // entries above, marc has 2 + 199 = 201, and the next pin is refused.
  await backend.database.as_system(firm, (tx) =>
    tx.run(
      `insert into ui_view_pins (company_id, user_id, system_view_id)
       select $1, $2, 'system:documents:v' || number from generate_series(1, 199) as number`,
      [firm.company_id, firm.user_id],
    ),
  );
  expect(await pin('system:documents:table', true)).toBe('invalid_input');
  expect(await pins(marc)).toHaveLength(201);
  await sign_in('anne@centre.fr');
  // Deleting the shared view also removes marc's pin on it, so his list goes from 201 to 200.
  expect(await menu({ object_id: shared.id, action_id: 'view-delete' })).toBe('ok');
  expect(await pins(marc)).toHaveLength(200);
});

test('administrators set the columns that a table shows to the whole firm', async () => {
  const table = { module_id: 'documentation', table_id: 'documents' };
  const config = {
    column_layout: [{ column: 'title' }],
    columnVisibility: { tags: false },
    relation_mode: 'entity_type',
  };
  // The columns of a table are read back as a saved view of the whole firm, under a resource kind
  // built from the module and the table.
  const kind = 'module_columns:documentation:documents';
  expect(await call(marc, 'settings-columns/set', { ...table, config })).toBe('forbidden');
  expect(await call(anne, 'settings-columns/set', { ...table, table_id: 'inconnue', config })).toBe('invalid_input');
  // Setting the same columns twice gives the same answer, and the list below still holds one
  // entry.
  for (let time = 0; time < 2; time += 1) {
    expect(await call(anne, 'settings-columns/set', { ...table, config })).toEqual(config);
  }
  expect(await list(marc, kind)).toMatchObject([{ scope: 'tenant', config }]);
  // anne is still signed in from the previous test, so even an administrator can't create this
  // kind of view through the menu; it takes the dedicated call.
  expect(await menu({ ...NEW_VIEW, resource_kind: kind, scope: 'tenant', name: 'A', config })).toBe('invalid_input');
  expect(await call(anne, 'settings-columns/reset', table)).toBe(true);
  // A reset answers true when it removed something and false when there was nothing left to
  // remove.
  expect([await call(anne, 'settings-columns/reset', table), await list(marc, kind)]).toEqual([false, []]);
});

test('a conversation is opened, renamed and archived by its owner', async () => {
  const { company_id, user_id } = await identity_of(anne);
  const object_id = await backend.database.as_system({ company_id }, async (tx) => {
    const conversation_id = await insert(tx, 'conversations', { company_id, user_id, title: 'Loyers' });
    // One message more than an opened thread returns: of 101, the first 100 come back in order, so
    // index 99 holds "Question 100".
    await tx.run(
      `insert into conversation_messages (company_id, conversation_id, rang, role, content)
       select $1, $2, rang, 'user', 'Question ' || rang from generate_series(1, 101) as rang`,
      [company_id, conversation_id],
    );
    return conversation_id;
  });
  const gesture = (action_id: string, name?: string) =>
    calls.object_menu_action({ kind: 'thread', object_id, action_id, name });
  const threads = async () => call(anne, 'documents-read/activity', { projection: 'conversations', limit: 50 });

  const { thread } = await gesture('thread-open');
  expect([thread?.title, thread?.messages.length, thread?.messages[99]?.content]).toEqual([
    'Loyers',
    100,
    'Question 100',
  ]);
  await gesture('thread-rename', 'Loyers impayés');
  expect(await threads()).toMatchObject([{ title: 'Loyers impayés' }]);
  await gesture('thread-archive');
  expect(await threads()).toEqual([]);
  const request = { kind: 'thread', object_id, action_id: 'thread-open' };
  // The request goes through marc's client, since the helper above would act as anne.
  expect(await call(marc, 'object-menu/thread-open', request)).toBe('not_found');
});

test('actions on documents are allowed when the table declares them and the document exists', async () => {
  const document_id = await backend.database.as_system(await identity_of(anne), (tx) => add_document(tx));
  const gesture = { table_id: 'documents', action_id: 'delete', document_id };
  // No expectation is needed: a refusal would reject and fail the test.
  await calls.documentation_menu_action(gesture);
  expect(await call(anne, 'documents-read/menu-action', { ...gesture, action_id: 'inconnue' })).toBe('forbidden');
  expect(await call(zoe, 'documents-read/menu-action', gesture)).toBe('not_found');
});

test('administrators switch optional modules, for their firm only', async () => {
  expect(await flags.write_module_active('seo', false)).toMatchObject({
    ok: true,
    value: { seo: false, settings: true },
  });
  expect(await flags.read_module_graph()).toMatchObject({ ok: true, value: { seo: false, documentation: true } });
  // The settings module can't be switched off, even by an administrator. This goes to the database
  // function directly, hence a database error code instead of a capability code.
  expect((await anne.rpc('set_module_active', { p_module: 'settings', p_active: false })).error?.code).toBe('22023');
  await sign_in('marc@centre.fr');
  expect(await flags.write_module_active('seo', true)).toMatchObject({ ok: false, error: { code: 'no_tenant' } });
  await sign_in('zoe@voisins.fr');
  // seo is off in anne's firm and still on in zoe's.
  expect(await flags.read_module_graph()).toMatchObject({ ok: true, value: { seo: true } });
});

test('what a member opened is listed once each, most recent first', async () => {
  const opening = { session_id: 's', module: 'documentation', icone: null, automatique: false };
  // The index in each title tells the openings apart: a0, b1, a2. The list must keep a2 for "a",
  // the latest of its two.
  const events = ['a', 'b', 'a'].map((cible, index) => ({
    ...{ ...opening, action: 'consultation.ouverture', cible, titre: `${cible}${index}` },
  }));
  // The exit is sent last, yet "b" keeps the title b1 and stays second: only openings count for
  // the list.
  const exit = { ...opening, action: 'consultation.sortie', cible: 'b', titre: 'b', automatique: null };
  for (const event of [...events, exit]) {
    expect(await call(marc, 'shell-consultation', event)).toEqual({ accepted: true });
  }
  const recent = (client: SupabaseClient) =>
    call(client, 'documents-read/activity', { projection: 'consultations', limit: 50 });
  expect(await recent(marc)).toMatchObject([
    { cible: 'a', titre: 'a2' },
    { cible: 'b', titre: 'b1' },
  ]);
  expect(await recent(anne)).toEqual([]);
});

test('alerts reach their member, who reads and dismisses them', async () => {
  const { company_id, user_id: member_id } = await identity_of(marc);
  const [id] = await backend.database.as_system({ company_id }, async (tx) => {
    const alert = { company_id, member_id, alert_type: 'dashboard.agent_action' };
    const payload = { audit_id: company_id, action: 'documents.delete' };
    // The alert with an empty payload is not listed but counted as unreadable; only the id of the
    // first one is kept.
    return [await insert(tx, 'alerts', { ...alert, payload }), await insert(tx, 'alerts', { ...alert, payload: {} })];
  });
  expect(await call(marc, 'alerts/list', {})).toMatchObject({
    alerts: [{ id }],
    truncated: false,
    unreadable_count: 1,
  });
  const changes = [];
  // The changes run one after the other, because each answer depends on the state before it: the
  // second mark-read finds nothing to update.
  for (const change of ['mark-read', 'mark-read', 'dismiss'])
    changes.push(await call(marc, `alerts/${change}`, { id }));
  expect(changes.map(({ updated }) => updated)).toEqual([true, false, true]);
  expect((await call(marc, 'alerts/list', {})).alerts).toEqual([]);
  expect((await call(marc, 'alerts/list', { include_dismissed: true })).alerts).toHaveLength(1);
  expect(await call(anne, 'alerts/dismiss', { id })).toBe('not_found');
});
