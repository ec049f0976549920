/*
 * Checks which actions the catalogue offers for an object, how a menu narrows them, how menus are
 * found by kind or by table, and how thrown values end up as text for the user. The small builders
 * and the handler sets supply what availability depends on: the state of the object and what the
 * screen can do. Some expectations rest on the declared menus and on the French translations, so a
 * change to either can fail these tests too.
 */
import { expect, test } from 'vitest';
import { CapabilityError, capability_error_from_body } from '#renderer/app/errors/capability-error.ts';
import { sample_module } from '../sample-module.ts';
import { object_action_error, object_action_error_text } from './object-action-errors.ts';
import {
  type DocumentRef,
  type MaybeObject,
  type ObjectActionHandlers,
  object_action_catalogue,
  type ThreadRef,
  type ViewRef,
} from './object-actions.ts';
import { object_menu_for_kind, table_menu_actions, table_object_menu } from './object-menus.ts';

const done = () => undefined;
/**
 * View and thread handlers are looked up by action id. An action without an entry here, such as
 * 'view-export', is not offered, which keeps the expected lists short.
 */
const MENU_HANDLERS: ObjectActionHandlers = {
  object_actions: {
    'view-pin': done,
    'view-rename': done,
    'view-density': done,
    'thread-open': done,
    'thread-rename': done,
    'thread-archive': done,
  },
};
const DOCUMENT_HANDLERS: ObjectActionHandlers = {
  openDocument: done,
  editVersion: done,
  requestDelete: done,
  requestRestore: done,
  requestPurge: done,
  requestInterrupt: done,
};

const view = (source: ViewRef['source'], can_manage: boolean): ViewRef => ({
  kind: 'view',
  id: 'v',
  title: '',
  resource_kind: 'documents',
  source,
  can_manage,
});
const thread = (status: ThreadRef['status'], can_manage = true): ThreadRef => ({
  kind: 'thread',
  id: 't',
  title: '',
  status,
  can_manage,
});
const document_ref = (state: Partial<DocumentRef> = {}): DocumentRef => ({
  kind: 'document',
  id: 'd',
  title: '',
  ...state,
});
/**
 * With a passage as its anchor, 'open' looks for openChunk. The passage case supplies only
 * openDocument, so 'open' is missing from its list.
 */
const PASSAGE = { index_chunk: 0, heading_path: [], page: null };

// The last column lists the offered ids in catalogue order, and a '?' marks an action that is
// announced as coming soon. View and thread ids follow their declared menus, so reordering a menu
// changes the expected text.
test.each<[string, MaybeObject, ObjectActionHandlers, string]>([
  ['a system view', view('system', true), MENU_HANDLERS, 'view-density'],
  ["the firm's view", view('tenant', false), MENU_HANDLERS, 'view-pin view-density'],
  ["one's own view", view('perso', true), MENU_HANDLERS, 'view-rename view-pin view-density'],
  ['a thread', thread('active'), MENU_HANDLERS, 'thread-open thread-rename thread-archive'],
  ['an archived thread', thread('archived'), MENU_HANDLERS, 'thread-open thread-rename'],
  ["someone else's thread", thread('active', false), MENU_HANDLERS, 'thread-open'],
  ['a document', document_ref({ running_ids: [] }), DOCUMENT_HANDLERS, 'open edit view-relations? launch-halo? delete'],
  [
    'a running document',
    document_ref({ running_ids: ['d'] }),
    { requestInterrupt: done },
    'view-relations? launch-halo? interrupt-runs',
  ],
  ['a passage', document_ref({ chunkAnchor: PASSAGE }), { openDocument: done }, 'view-relations? launch-halo?'],
  ['a document in the trash', document_ref({ deleted: true, running_ids: ['d'] }), DOCUMENT_HANDLERS, 'restore purge'],
  [
    'an entity',
    { kind: 'entite', id: 'n', title: '', nature: 'adresse' },
    { openEntite: done },
    'open-record link-entity?',
  ],
  ['nothing', null, { ...MENU_HANDLERS, ...DOCUMENT_HANDLERS, openEntite: done }, ''],
])('%s offers what its state and the screen allow', (_name, object, handlers, expected) => {
  const offered = object_action_catalogue(handlers).flatMap(({ id, available }) => {
    const state = available(object);
    // The empty array makes flatMap drop an action whose state is false, so no gap is left in the
    // joined text.
    return state ? `${id}${state === 'coming-soon' ? '?' : ''}` : [];
  });
  expect(offered.join(' ')).toBe(expected);
});

test('a menu narrows the catalogue to what it declares, in its own order', () => {
  const menu = [
    { id: 'purge', capability: 'p' },
    { id: 'unknown', capability: 'u' },
    { id: 'thread-archive', capability: 'a' },
  ];
  // 'purge' comes first because the menu puts it there, although the catalogue builds thread
  // actions before document ones. 'unknown' matches no action and is dropped. No handlers are
  // given, since narrowing doesn't look at availability.
  expect(object_action_catalogue({}, menu)).toMatchObject([
    { id: 'purge', capability: 'p', label: 'Supprimer définitivement', destructive: true },
    { id: 'thread-archive', capability: 'a', label: 'Archiver…', danger: true, write: true },
  ]);
});

test('a menu counts only where it stands alone on the action menu', () => {
  const menu = { kind: 'thread', slot: 'shell.action_menu@1', menu_actions: [] };
  const elsewhere = sample_module('a', { object_menus: [{ ...menu, slot: 'shell.record_panel@1' }] });
  const declares = sample_module('b', { object_menus: [menu] });
  // The menu in the other slot is no rival, so the one on the action menu is found. Its empty list
  // still counts as a menu, unlike the undefined below.
  expect(object_menu_for_kind('thread', [elsewhere, declares])).toEqual({ kind: 'thread', actions: [] });
  expect(object_menu_for_kind('thread', [elsewhere])).toBeUndefined();
  // The same module given twice makes two menus for one kind, and then neither is used.
  expect(object_menu_for_kind('thread', [declares, declares])).toBeUndefined();

  const ids = ['open', 'edit', 'delete', 'restore', 'purge', 'add-to-fund', 'interrupt-runs'];
  const actions = ids.map((id) => ({ id, capability: 'documentation.menu_action' }));
  // toEqual compares arrays in order, so the declared actions must match these ids in sequence as
  // well as in content.
  expect(table_object_menu('document')).toEqual({ table_id: 'documents', actions });
  expect([table_object_menu('entite'), table_menu_actions('nowhere')]).toEqual([undefined, []]);
});

/**
 * The fallback sentence, expected where a generic code has no entry in TEXT_KEYS.
 */
const FAILED = 'Cette action n’a pas pu être ouverte.';
// A CapabilityError keeps its code whatever it is, yet the message 'x' of 'no_tenant' stays hidden
// because that code is generic. 'content_conflict' is not, so its own message is shown, without
// the trailing space.
test.each([
  [new Error('CAPABILITY_INVALID_INPUT'), 'internal_error', FAILED],
  ['a text', 'internal_error', FAILED],
  [{ code: 'not_found', message: 'no row' }, 'not_found', 'Cet élément est introuvable.'],
  [{ code: '23505', message: 'duplicate' }, 'internal_error', FAILED],
  [{ code: 'attribut_non_applicable' }, 'attribut_non_applicable', 'Cet attribut ne s’applique pas à cette fiche.'],
  [new CapabilityError({ code: 'no_tenant', message: 'x' }), 'no_tenant', 'Accès à cet élément refusé.'],
  [
    new CapabilityError(capability_error_from_body({ code: 'content_conflict', message: 'Ce nom est pris. ' })),
    'content_conflict',
    'Ce nom est pris.',
  ],
  [new CapabilityError({ code: 'rate_limited', message: ' ' }), 'rate_limited', 'Service occupé, réessayez'],
])('%o is %s: %s', (thrown, code, shown) => {
  const error = object_action_error(thrown);
  expect([error.code, object_action_error_text(error)]).toEqual([code, shown]);
});
