import { TEAM_CALL, TEAM_LIST_MAX, type TeamInvitation, type TeamMember } from '#contract/firm/team.ts';
import { define_operation } from '../../http/operation.ts';

/** Members and open invitations, expired ones included. Only administrators see them: others get two empty lists. */
export const team = define_operation({
  ...TEAM_CALL,
  rights: 'member',
  action: 'team_read',
}).run(async ({ identity, tx }) => {
  if (identity.role !== 'admin') return { members: [], invitations: [] };
  return {
    members: await tx.rows<TeamMember>('select * from membres() limit $1', [TEAM_LIST_MAX]),
    invitations: await tx.rows<TeamInvitation>(
      `select * from companies_invitations where status = 'pending' order by created_at desc, id limit $1`,
      [TEAM_LIST_MAX],
    ),
  };
});
