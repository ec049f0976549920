/*
 * Builds two invitation steps, then one that looks up the second invitation's id and so must run
 * after it.
 */
import type { Step } from './step.ts';

const EXPIRED = 'oscar.pradelune@demo.example';

const invite = (email: string): Step => ({
  ...{ name: email, path: 'invite-user', made: 'invitation.id' },
  body: () => ({ email, role: 'membre' }),
});

export const INVITATION_STEPS: Step[] = [
  invite('salome.tissandrier@demo.example'),
  invite(EXPIRED),
  {
    name: `${EXPIRED} : expirée`,
    // Both dates move by the same amount, which keeps the span between them.
    work: (tx, { id_of }) =>
      tx.run(
        `update companies_invitations set created_at = created_at - interval '12 days',
           expires_at = expires_at - interval '12 days' where id = $1`,
        [id_of(EXPIRED)],
      ),
  },
];
