import { SET_STORAGE_ACTIVE_PROCEDURE, STORAGE_DELETE_PROCEDURE } from '#contract/ai/storage-backends.ts';
import { define_operation } from '../../http/operation.ts';
import { refuse } from '../../http/refusals.ts';
import { holds_files, STORE_COLUMNS } from '../../storage/firm-store.ts';

/** Decides where new files go. Files already in the store stay readable when it is switched off. */
export const set_storage_backend_active = define_operation({
  ...SET_STORAGE_ACTIVE_PROCEDURE,
  rights: 'admin',
  action: 'set_storage_backend_active',
}).run(async ({ request, tx }) => {
  const store = await tx.row<{ has_secret: boolean }>('select has_secret from storage_backends');
  if (!store) throw refuse('not_found', 'Le cabinet n’a pas déclaré d’entrepôt S3.');
  if (request.p_active && !store.has_secret) {
    throw refuse('refus_metier', 'Ajoutez les clés de l’entrepôt avant de l’activer.');
  }
  const switched = await tx.row<{ is_active: boolean }>(
    `update storage_backends
     set is_active = $1, activated_at = case when $1 and not is_active then now() else activated_at end
     returning ${STORE_COLUMNS}`,
    [request.p_active],
  );
  return switched ?? { is_active: false };
});

export const delete_storage_backend = define_operation({
  ...STORAGE_DELETE_PROCEDURE,
  rights: 'admin',
  action: 'delete_storage_backend',
}).run(async ({ tx }) => {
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
