/*
 * Checks through the API that refusing a proposed record fails once somebody has worked on it, and
 * succeeds when nobody has. Two records are proposed in the same way, one of them receives a
 * relation, and both are then refused with the labels that the queue shows.
 */
import { expect, test } from 'vitest';
import { library_caller } from '#e2e/library-caller.ts';
import { open_firm, open_test_backend } from '#e2e/test-backend.ts';

test('a proposed record that somebody has completed isn’t deleted by a refusal, which names them', async () => {
  const backend = await open_test_backend();
  const { call } = await library_caller(backend, await open_firm(backend, 'Cabinet', 'anne@cabinet.fr'));
  async function propose(nom: string): Promise<string> {
    const { noeud_id } = await call('entites/creer', {
      nature: 'personne_physique',
      chemin: 'creation',
      payload: { nom },
    });
    // The API call creates the record, and the status is then set directly in the database, which
    // puts it in the queue.
    await backend.database.as_owner((tx) => tx.run(`update noeuds set statut = 'candidate' where id = $1`, [noeud_id]));
    return noeud_id;
  }
  const refuse = async (object_id: string) => {
    const { items } = await call('approvals/list', {});
    // The decision must return the labels as listed, or it would fail as a conflict before
    // reaching the rule under test.
    const { proposed_label, target_label } = items.find((item: { object_id: string }) => item.object_id === object_id);
    return call('approvals/decide', {
      ...{ approvable_code: 'noeuds', object_id, decision: 'reject', confirmed: true },
      ...{ expected_proposed_label: proposed_label, expected_target_label: target_label },
    });
  };
  const [completed, untouched] = [await propose('Valpêtre'), await propose('Kerguestin')];
  const spouse = await call('entites/creer', {
    nature: 'personne_physique',
    chemin: 'creation',
    payload: { nom: 'Roux' },
  });
  // The relation has the completed record as its target only, so the work must be found from that
  // end too.
  await call('relations/poser', {
    ...{ type_code: 'conjoint_de', source_noeud_id: spouse.noeud_id, target_noeud_id: completed },
  });
  expect((await refuse(completed)).error.message).toContain('anne@cabinet.fr a complété cette fiche');
  expect(await refuse(untouched)).toMatchObject({ status: 'rejected' });
});
