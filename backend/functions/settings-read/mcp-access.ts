import {
  MCP_CONSUMPTION_CALL,
  MCP_CONSUMPTION_DAYS,
  MCP_CONSUMPTION_LINES_MAX,
  MCP_CREDENTIALS_CALL,
} from '#contract/firm/mcp-credentials.ts';
import { define_operation } from '../../http/operation.ts';

const DAY_MS = 86_400_000;

/**
 * Every credential of the firm, revoked ones included. Newest first. Who is choosing a password sees their own: it doesn't
 * end them.
 */
export const mcp_credentials = define_operation({
  ...MCP_CREDENTIALS_CALL,
  rights: 'member',
  action: 'list_mcp_user_credentials',
  before_password: true,
}).run(({ request: { limit, offset }, identity, tx }) =>
  tx.rows(
    `select id, user_id, label, identifiant, created_at, last_used_at, rotated_at, revoked_at
     from mcp_user_credentials where $3::uuid is null or user_id = $3
     order by created_at desc, id limit $1 offset $2`,
    [limit, offset, identity.is_invited ? identity.user_id : null],
  ),
);

/** The tokens used under each credential, by model. Only administrators see amounts. */
export const mcp_consumption = define_operation({
  ...MCP_CONSUMPTION_CALL,
  rights: 'member',
  action: 'mcp_consumption_read',
}).run(async ({ identity, tx }) => {
  const fenetre_debut = new Date(Date.now() - MCP_CONSUMPTION_DAYS * DAY_MS).toISOString();
  if (identity.role !== 'admin') return { fenetre_debut, lignes: [], amounts_restricted: true };
  const lignes = await tx.rows(
    `select mcp_identifiant, model, provider, count(*) as appels, sum(prompt_tokens) as prompt_tokens,
       sum(completion_tokens) as completion_tokens
     from ai_usage_ledger where mcp_identifiant is not null and created_at >= $1
     group by mcp_identifiant, model, provider order by sum(prompt_tokens) + sum(completion_tokens) desc limit $2`,
    [fenetre_debut, MCP_CONSUMPTION_LINES_MAX],
  );
  return { fenetre_debut, lignes };
});
