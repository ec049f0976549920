import { randomBytes } from 'node:crypto';
import {
  MCP_CREDENTIAL_ISSUE_PROCEDURE,
  MCP_CREDENTIAL_REVOKE_PROCEDURE,
  MCP_CREDENTIAL_ROTATE_PROCEDURE,
} from '#contract/firm/mcp-credentials.ts';
import { sha256 } from '../../database/sha256.ts';
import { journaliser } from '../../database/write.ts';
import { define_operation } from '../../http/operation.ts';
import { refuse } from '../../http/refusals.ts';
import { changed_since_made, creation_id } from '../../http/repeated-creation.ts';

const ISSUE_ACTION = 'issue_mcp_user_credential';

/** In hexadecimal, so that it holds neither the dot of a bearer token nor the colon of Basic authentication. */
const new_secret = () => randomBytes(32).toString('hex');

/** A secret is 256 random bits: unlike a password, it needs no salt and no slow hash. */
export const hash_mcp_secret = (secret: string) => sha256(secret);

/**
 * Any member, for themselves. `p_eu_declared` changes nothing here. When the answer to an earlier attempt was lost, nobody
 * knows its secret: the same credential gets another one.
 */
export const issue_mcp_user_credential = define_operation({
  ...MCP_CREDENTIAL_ISSUE_PROCEDURE,
  rights: 'member',
  action: ISSUE_ACTION,
  recent_sign_in: true,
}).in_steps(({ request, change, ...call }) =>
  change(async (tx) => {
    const id = creation_id(call);
    const secret = new_secret();
    const issued = await tx.row<{ identifiant: string }>(
      `insert into mcp_user_credentials as made (id, company_id, user_id, label, identifiant, secret_hash)
       values ($1, $2, $3, $4, $5, $6)
       on conflict (id) do update set label = excluded.label, secret_hash = excluded.secret_hash
         where made.revoked_at is null
       returning identifiant`,
      [
        ...[id, tx.identity.company_id, tx.identity.user_id, request.p_label || null],
        ...[`zmcp_${randomBytes(8).toString('hex')}`, hash_mcp_secret(secret)],
      ],
    );
    if (!issued) throw changed_since_made();
    await journaliser(tx, ISSUE_ACTION, { id, ...issued }, { id: tx.audit_id });
    return [{ ...issued, secret }];
  }),
);

/** The holder only: an administrator who could change a colleague's secret could act under their name. */
export const rotate_mcp_user_credential = define_operation({
  ...MCP_CREDENTIAL_ROTATE_PROCEDURE,
  rights: 'member',
  action: 'rotate_mcp_user_credential',
  recent_sign_in: true,
}).run(async ({ request, identity, tx }) => {
  const secret = new_secret();
  const rotated = await tx.row<{ identifiant: string }>(
    `update mcp_user_credentials set secret_hash = $3, rotated_at = now()
     where id = $1 and user_id = $2 and revoked_at is null returning identifiant`,
    [request.p_id, identity.user_id, hash_mcp_secret(secret)],
  );
  if (!rotated) throw refuse('forbidden', 'Seul le porteur d’un identifiant actif peut en changer le secret.');
  return [{ ...rotated, secret }];
});

/** The holder or an administrator. The row stays, so that the audit log can still name the credential. */
export const revoke_mcp_user_credential = define_operation({
  ...MCP_CREDENTIAL_REVOKE_PROCEDURE,
  rights: 'member',
  action: 'revoke_mcp_user_credential',
}).run(async ({ request: { p_id }, identity, tx }) => {
  const found = await tx.row<{ user_id: string }>('select user_id from mcp_user_credentials where id = $1', [p_id]);
  if (!found || (found.user_id !== identity.user_id && identity.role !== 'admin')) {
    throw refuse('forbidden', 'Identifiant introuvable, ou vous n’avez pas le droit de le révoquer.');
  }
  const sql = 'update mcp_user_credentials set revoked_at = now() where id = $1 and revoked_at is null';
  return (await tx.run(sql, [p_id])) > 0;
});
