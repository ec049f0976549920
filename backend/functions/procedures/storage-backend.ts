/*
 * Switches the firm's own S3 store on or off, and deletes it. Activation reads and tries the store
 * in `prepare`, then reads it again in `run` and goes ahead only if nothing has changed. Both
 * switches end in the same update, and deletion is refused while the store still holds files.
 */
import { isDeepStrictEqual } from 'node:util';
import { SET_STORAGE_ACTIVE_PROCEDURE, STORAGE_DELETE_PROCEDURE } from '#contract/ai/storage-backends.ts';
import type { FirmTransaction } from '../../database/transaction.ts';
import { define_operation } from '../../http/operation.ts';
import { refuse } from '../../http/refusals.ts';
import { holds_files, read_firm_store, STORE_COLUMNS } from '../../storage/firm-store.ts';
import { require_working_store } from '../../storage/try-store.ts';

/** Decides where new files go. Files already in the store stay readable when it is switched off. */
async function switch_store(tx: FirmTransaction, is_active: boolean): Promise<{ is_active: boolean }> {
  // On the right-hand side `is_active` is still the old value, so `activated_at` moves only when
  // the store goes from off to on. Activating an active store, or switching one off, keeps the
  // earlier date.
  const switched = await tx.row<{ is_active: boolean }>(
    `update storage_backends
     set is_active = $1, activated_at = case when $1 and not is_active then now() else activated_at end
     returning ${STORE_COLUMNS}`,
    [is_active],
  );
  if (!switched) throw refuse('not_found', 'Le cabinet n’a pas déclaré d’entrepôt S3.');
  return switched;
}

/** Only after a test: the firm's next files go there. */
export const activate_storage_backend = define_operation({
  ...SET_STORAGE_ACTIVE_PROCEDURE,
  when: (body) => 'p_active' in body && body.p_active === true,
  rights: 'admin',
  action: 'set_storage_backend_active',
  recent_sign_in: true,
})
  .prepare(async ({ backend: { secrets }, look }) => {
    const store = await look((tx) => read_firm_store(tx, secrets));
    await require_working_store(store);
    return store;
  })
  .run(async ({ prepared: tried, backend: { secrets }, tx }) => {
    // The two reads give separate objects, so they are compared by content. Without this, settings
    // saved during the trial would go live untested.
    if (!isDeepStrictEqual(await read_firm_store(tx, secrets), tried)) {
      throw refuse('content_conflict', 'L’entrepôt a changé pendant son essai. Réessayez.');
    }
    return switch_store(tx, true);
  });

export const deactivate_storage_backend = define_operation({
  ...SET_STORAGE_ACTIVE_PROCEDURE,
  rights: 'admin',
  action: 'set_storage_backend_active',
}).run(({ tx }) => switch_store(tx, false));

export const delete_storage_backend = define_operation({
  ...STORAGE_DELETE_PROCEDURE,
  rights: 'admin',
  action: 'delete_storage_backend',
}).run(async ({ tx }) => {
  // Without a declared store there is nothing to delete, and the answer is false instead of a
  // refusal.
  const store = await tx.row<{ id: string }>('select id from storage_backends');
  if (!store) return false;
  if (await holds_files(tx, store.id)) {
    throw refuse(
      'refus_metier',
      'Des fichiers du cabinet sont encore stockés sur ce backend : sans ses clés, ils seraient perdus.',
    );
  }
  return (await tx.run('delete from storage_backends where id = $1', [store.id])) > 0;
});
