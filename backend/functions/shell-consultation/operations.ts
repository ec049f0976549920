import { CONSULTATION_CALL } from '#contract/workspace/journal-and-menu.ts';
import { define_operation, type Operation } from '../../http/operation.ts';

/**
 * Records what each member opens and closes. These rows are a log themselves, so the audit log does not repeat them.
 */
const record_consultation = define_operation({
  ...CONSULTATION_CALL,
  rights: 'member',
}).run(async ({ request: { action, session_id, module, cible, titre, icone, automatique }, identity, tx }) => {
  await tx.run(
    `insert into consultations (company_id, user_id, session_id, action, module, cible, titre, icone, automatique)
     values ($1, $2, $3, $4, $5, $6, $7, $8, $9)`,
    [identity.company_id, identity.user_id, session_id, action, module, cible, titre, icone, automatique],
  );
  return { accepted: true };
});

export const SHELL_CONSULTATION: Operation[] = [record_consultation];
