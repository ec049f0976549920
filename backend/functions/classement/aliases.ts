/*
 * Lets admins list the aliases of tags, decide on proposed ones and revoke approved ones. The list
 * holds the statuses `proposee` and `approuvee`, which are those that still allow an action here.
 * Decisions go through `decide_alias`, which the approval queue uses as well, so both routes
 * follow the same rules.
 */
import {
  EQUIVALENCE_DECISION_CALL,
  EQUIVALENCE_LIST_CALL,
  EQUIVALENCE_REVOKE_CALL,
  EQUIVALENCES_PAGE_SIZE,
  type EquivalenceProposal,
} from '#contract/classification/tag-merges.ts';
import { define_operation, type Operation } from '../../http/operation.ts';
import { refuse } from '../../http/refusals.ts';
import { decide_alias } from '../../processing/classification/aliases.ts';

/** Aliases that await a decision come first. */
const list = define_operation({
  ...EQUIVALENCE_LIST_CALL,
  rights: 'admin',
  action: 'etiquettes.equivalences.lister',
}).run(async ({ request: { page }, tx }) => {
  // Pages count from 0, and one extra row shows whether another page follows. The id settles equal
  // creation times, so that rows keep their place between pages.
  const found = await tx.rows<EquivalenceProposal>(
    `select alias.id, alias, justification, etiquette_id, document_id, run_id, process_version,
       etiquettes.label as canonique, alias.created_at, alias.origine, statut
     from etiquettes_equivalences as alias join etiquettes on etiquettes.id = etiquette_id
     where statut in ('proposee', 'approuvee')
     order by statut desc, alias.created_at desc, alias.id limit $1 offset $2`,
    [EQUIVALENCES_PAGE_SIZE + 1, page * EQUIVALENCES_PAGE_SIZE],
  );
  return {
    propositions: found.slice(0, EQUIVALENCES_PAGE_SIZE),
    suite_disponible: found.length > EQUIVALENCES_PAGE_SIZE,
  };
});

const decide = define_operation({
  ...EQUIVALENCE_DECISION_CALL,
  rights: 'admin',
  action: 'etiquettes.equivalences.decider',
}).run(async ({ request: { id, approbation }, tx }) => ({ resultat: await decide_alias(tx, id, approbation) }));

/** The alias no longer resolves to its tag; the decision stays on record. */
const revoke = define_operation({
  ...EQUIVALENCE_REVOKE_CALL,
  rights: 'admin',
  action: 'etiquettes.equivalences.revoquer',
}).run(async ({ request: { id }, identity, tx }) => {
  // The status is tested in the update itself, so of two simultaneous revocations only one
  // succeeds. `decidee_par` then names the person who revoked.
  const revoked = await tx.run(
    `update etiquettes_equivalences set statut = 'revoquee', decidee_par = $2 where id = $1 and statut = 'approuvee'`,
    [id, identity.user_id],
  );
  // An unknown id, an alias still proposed and one already revoked all end here.
  if (revoked === 0) throw refuse('not_found', 'Cette équivalence n’est plus approuvée.');
  return { resultat: 'revoquee' };
});

export const ALIASES: Operation[] = [list, decide, revoke];
