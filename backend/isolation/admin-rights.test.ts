/*
 * Compares the served operations that declare admin rights with a handwritten list, then calls
 * each of them over HTTP as a plain member of a firm. The comparison comes first, so the loop
 * covers exactly the listed names. The calls go one after another to a single test backend with
 * the same token, and each must end in a 403 that mentions administrators.
 */
import { expect, test } from 'vitest';
import { join_firm, open_firm, open_test_backend } from '#e2e/test-backend.ts';
import { sample_requests } from './sample-request.ts';
import { SERVED_OPERATIONS } from './served-operations.ts';

/** What only administrators may do. Written by hand, so that no right changes unnoticed. */
const ADMIN_OPERATIONS = [
  'classement/attach-category-relation',
  'classement/compter-purgeables',
  'classement/create-category',
  'classement/delete-category',
  'classement/detach-category-relation',
  'classement/equivalences-decider',
  'classement/equivalences-lister',
  'classement/equivalences-revoquer',
  'classement/etiquettes-fusionner',
  'classement/purger-etiquettes',
  'classement/tag-merge-approve',
  'classement/tag-merge-detail',
  'classement/tag-merge-list',
  'classement/tag-merge-reject',
  'classement/update-category',
  'configure-provider',
  'configure-storage-backend',
  'delete_storage_backend',
  'delete_tenant_provider_credential',
  'entites/concept-label-approve',
  'entites/concept-label-reject',
  'entites/purger',
  'entites/vocabulaire-ajouter-valeur',
  'entites/vocabulaire-modifier-valeur',
  'invite-user invitation_create',
  'invite-user invitation_replace',
  'invite-user invitation_revoke',
  'process-models chat_modele',
  'process-models member_notice_confirm',
  'process-models reset',
  'process-models revectoriser',
  'process-models set',
  'seo-gsc-oauth config',
  'seo-gsc-oauth exchange',
  'seo-site-connect',
  'set_cle_plateforme_ia',
  'set_cle_plateforme_ia set_cle_plateforme_ia',
  'set_module_active',
  'set_plafond_vocabulaire',
  'set_profil_cabinet',
  'set_seuil_quasi_doublon',
  'set_storage_backend_active',
  'set_storage_backend_active set_storage_backend_active',
  'settings-columns/reset',
  'settings-columns/set',
  'settings-write/company-rename',
  'settings-write/mcp-tool-set',
  'test-storage-backend',
];

test('a member is refused exactly the administrators’ operations', async () => {
  const declared = SERVED_OPERATIONS.filter(({ operation }) => operation.rights === 'admin');
  // Both sides are sorted, so order doesn't matter, but a name added, dropped or duplicated on one
  // side fails.
  expect(declared.map(({ name }) => name).sort()).toEqual(ADMIN_OPERATIONS.toSorted());

  const backend = await open_test_backend();
  const member = await join_firm(backend, await open_firm(backend, 'Cabinet', 'anne@cabinet.fr'), 'paul@cabinet.fr');
  // Without a session this would read `Bearer undefined`, which doesn't verify as a token.
  const headers = { authorization: `Bearer ${(await member.auth.getSession()).data.session?.access_token}` };
  for (const { name, address, operation } of declared) {
    const body = JSON.stringify(sample_requests(operation)[0]);
    const response = await fetch(`${backend.origin}/${address}`, { method: 'POST', headers, body });
    // The status alone proves too little: a caller without a firm gets 403 as well, as
    // `no_tenant`, so the text has to match too. The name is compared with itself only to show
    // which operation failed.
    expect([name, response.status, await response.text()]).toEqual([
      name,
      403,
      expect.stringContaining('administrateurs'),
    ]);
  }
});
