/*
 * Creates, saves, renames and deletes the saved views in `ui_views`. Creation checks the rights on
 * the requested view; the other three go through `change`, which checks them on the stored one.
 * Creating and saving share the action 'view-save' and differ by the `object_id`. After writing a
 * new view or a new config, `check_room` adds up the configs of that kind and refuses if they are
 * too long together.
 */
import { z } from 'zod';
import { UUID } from '#contract/kit/text-patterns.ts';
import type { FirmTransaction, Identity } from '../../database/transaction.ts';
import { define_operation, type Operation } from '../../http/operation.ts';
import { refuse } from '../../http/refusals.ts';
import { corrected_row, creation_id } from '../../http/repeated-creation.ts';
import { check_replaced_members, check_replaced_value } from '../../http/replaced-value.ts';
import {
  ACCEPTED,
  has_action_id,
  NEW_VIEW,
  read_view,
  type SavedView,
  VIEW_ACTION,
  ViewActionRequest,
} from './view-action.ts';

/**
 * These fields are optional in the shared request. Each operation unwraps those it needs, which
 * makes them required there.
 */
const { scope, resource_kind, name, config } = ViewActionRequest.shape;
/** Maximum number of saved views of one kind. */
const VIEWS_OF_KIND_MAX = 1000;
/** Of the views of one kind that a member sees. They are read together, and everybody would wait for a longer answer. */
const CHARACTERS_OF_KIND_MAX = 5_000_000;

const is_saving = has_action_id('view-save');
const is_new = (body: object) => Reflect.get(body, 'object_id') === NEW_VIEW;

const create = define_operation({
  ...VIEW_ACTION,
  creates: true,
  when: (body) => is_saving(body) && is_new(body),
  request: ViewActionRequest.extend({
    object_id: z.literal(NEW_VIEW),
    action_id: z.literal('view-save'),
    scope: scope.unwrap(),
    resource_kind: resource_kind.unwrap(),
    name: name.unwrap(),
    config: config.unwrap(),
  }),
  action: 'settings.view.save',
}).run(async ({ request, identity, headers, tx }) => {
  // There is no stored view yet, so the scope and kind in the request decide.
  check_rights(identity, request);
  const id = creation_id({ identity, headers });
  const { scope, name, config } = request;
  // A repeated request corrects the view that it made before, and must not add a second one.
  if (await corrected_row(tx, 'ui_views', id, { scope, name, config })) return ACCEPTED;

  const count = 'select count(*)::integer as known from ui_views where resource_kind = $1';
  const kind = await tx.row<{ known: number }>(count, [request.resource_kind]);
  // With 999 views one more is accepted; with 1000 it is refused.
  if (kind && kind.known >= VIEWS_OF_KIND_MAX) {
    throw refuse('refus_metier', `Cette table a déjà ${VIEWS_OF_KIND_MAX} vues. Supprimez-en une d’abord.`);
  }
  const added = await tx.run(
    `insert into ui_views (id, company_id, author_id, scope, resource_kind, name, config)
     values ($1, $2, $3, $4, $5, $6, $7) on conflict do nothing`,
    [id, identity.company_id, identity.user_id, request.scope, request.resource_kind, request.name, request.config],
  );
  // The insert skips a conflicting row instead of failing, so a count of zero is the only sign
  // that nothing was added.
  if (added === 0) throw refuse('content_conflict', 'Votre disposition de ce tableau de bord existe déjà.');
  // Runs after the insert so that the sum includes the new view. The refusal must therefore undo
  // the whole transaction, or the view would stay.
  await check_room(tx, request.resource_kind);
  return ACCEPTED;
});

const save = define_operation({
  ...VIEW_ACTION,
  replaces: true,
  when: is_saving,
  request: ViewActionRequest.extend({ object_id: UUID, action_id: z.literal('view-save'), config: config.unwrap() }),
  action: 'settings.view.save',
}).run(async ({ request: { object_id, config }, identity, headers, tx }) => {
  const view = await read_view(tx, object_id);
  // Compared with the stored config before the update replaces it.
  await check_replaced_value(headers, view.config, config);
  await change(tx, identity, object_id, 'update ui_views set config = $2 where id = $1', [config]);
  await check_room(tx, view.resource_kind);
  return ACCEPTED;
});

const rename = define_operation({
  ...VIEW_ACTION,
  replaces: true,
  when: has_action_id('view-rename'),
  request: ViewActionRequest.extend({ object_id: UUID, action_id: z.literal('view-rename'), name: name.unwrap() }),
  action: 'settings.view.rename',
}).run(async ({ request: { object_id, name }, identity, headers, tx }) => {
  // Only the name is handed over for comparison, since a rename replaces nothing else.
  await check_replaced_members(headers, { name: (await read_view(tx, object_id)).name }, { name });
  return change(tx, identity, object_id, 'update ui_views set name = $2 where id = $1', [name]);
});

const remove = define_operation({
  ...VIEW_ACTION,
  when: has_action_id('view-delete'),
  request: ViewActionRequest.extend({ object_id: UUID, action_id: z.literal('view-delete') }),
  action: 'settings.view.delete',
}).run(({ request, identity, tx }) => change(tx, identity, request.object_id, 'delete from ui_views where id = $1'));

async function check_room(tx: FirmTransaction, resource_kind: string): Promise<void> {
  // Without any view the sum is null, hence the `coalesce`. The length is that of the config
  // written as text, in characters rather than bytes.
  const sql = 'select coalesce(sum(length(config::text)), 0) as characters from ui_views where resource_kind = $1';
  const { characters } = await tx.one<{ characters: unknown }>(sql, [resource_kind]);
  // The sum may arrive as text, as big integers often do from a database driver, so it is
  // converted first. A total of exactly the maximum still passes.
  if (Number(characters) <= CHARACTERS_OF_KIND_MAX) return;
  throw refuse('refus_metier', 'Les vues de cette table sont trop volumineuses. Supprimez-en une d’abord.');
}

/**
 * Runs one statement on a stored view after checking the rights on it. In `sql`, $1 is the view's
 * id and `values` start at $2.
 */
async function change(tx: FirmTransaction, identity: Identity, id: string, sql: string, values: unknown[] = []) {
  check_rights(identity, await read_view(tx, id));
  await tx.run(sql, [id, ...values]);
  return ACCEPTED;
}

/**
 * Two separate rules: views of the whole firm need an administrator, while kinds such as
 * 'module_columns:documents' are refused to everybody, administrators included.
 */
function check_rights({ role }: Identity, { scope, resource_kind }: Pick<SavedView, 'scope' | 'resource_kind'>) {
  if (scope === 'tenant' && role !== 'admin') {
    throw refuse('forbidden', 'Les vues du cabinet sont réservées à ses administrateurs.');
  }
  if (resource_kind.startsWith('module_columns:')) {
    throw refuse('refus_metier', 'Les colonnes par défaut se règlent dans les paramètres du module.');
  }
}

/**
 * `create` stands before `save`, whose condition also holds for a new view.
 */
export const SAVED_VIEW_CHANGES: Operation[] = [create, save, rename, remove];
