import { MCP_CREDENTIAL_IDENTIFIER } from '#contract/notebook/schema.ts';
import { type ModuleFlags, tools_of_inactive_modules } from '#renderer/manifest/module-lookups.ts';
import type { Database } from '../database/open.ts';
import { equal_texts } from '../database/secrets.ts';
import type { Member, Role } from '../database/transaction.ts';
import { hash_mcp_secret } from '../functions/procedures/mcp-credentials.ts';
import { module_flags } from '../functions/procedures/module-graph.ts';
import { refuse } from '../http/refusals.ts';

/** `last_used_at` is written at most this often, so that reading tools don't all become writers. */
const LAST_USE_PRECISION = '1 minute';
/** Compared with when the identifier is unknown, so that the refusal takes as long as for a wrong secret. */
const NO_HASH = '-'.repeat(64);

/** An external assistant, as the database knows it at this request. Nothing of it is kept for the next one. */
export type Assistant = {
  member: Member;
  role: Role;
  /** Switched off by the firm, or of a module that is switched off. */
  withdrawn_tools: ReadonlySet<string>;
};

type StoredCredential = {
  id: string;
  user_id: string;
  secret_hash: string;
  role: Role;
  modules: ModuleFlags | null;
  disabled_tools: string[];
  is_use_noted: boolean | null;
};

/** Throws unless the header holds an active credential whose holder is still a member of its firm. */
export async function identify_assistant(database: Database, authorization: string | null): Promise<Assistant> {
  const { identifiant, secret } = read_credential(authorization);
  const stored = await database.look_as_owner((tx) =>
    tx.row<StoredCredential>(
      `select credential.id, user_id, secret_hash, role, modules,
         last_used_at > now() - interval '${LAST_USE_PRECISION}' as is_use_noted,
         array(select tool_name from mcp_tools_desactives where company_id = credential.company_id) as disabled_tools
       from mcp_user_credentials as credential
       join companies_roles using (company_id, user_id)
       left join company_settings using (company_id)
       where identifiant = $1 and revoked_at is null`,
      [identifiant],
    ),
  );
  if (!equal_texts(hash_mcp_secret(secret), stored?.secret_hash ?? NO_HASH) || !stored) throw invalid_credential();

  if (!stored.is_use_noted) {
    // A full disk must not keep an assistant from reading.
    await database
      .as_owner((tx) => tx.run('update mcp_user_credentials set last_used_at = now() where id = $1', [stored.id]))
      .catch((error: unknown) => console.error(`last use of ${identifiant}: ${error}`));
  }
  return {
    member: { user_id: stored.user_id, channel: 'mcp', session_id: null, credential: identifiant },
    role: stored.role,
    withdrawn_tools: new Set([...stored.disabled_tools, ...tools_of_inactive_modules(module_flags(stored.modules))]),
  };
}

/** "Bearer <identifier>.<secret>", or Basic authentication with the identifier as the user name. */
function read_credential(authorization: string | null) {
  const [, scheme, token] = /^(bearer|basic) +(\S+)$/i.exec(authorization ?? '') ?? [];
  if (!scheme || !token) {
    throw refuse('auth_missing', 'Ajoutez l’en-tête « Authorization: Bearer <identifiant>.<secret> ».');
  }
  const is_basic = scheme.toLowerCase() === 'basic';
  const [identifiant, secret, ...rest] = is_basic
    ? Buffer.from(token, 'base64').toString().split(':')
    : token.split('.');
  if (!identifiant || !secret || rest.length > 0 || !MCP_CREDENTIAL_IDENTIFIER.safeParse(identifiant).success) {
    throw invalid_credential();
  }
  return { identifiant, secret };
}

const invalid_credential = () =>
  refuse('auth_invalid', 'Cet identifiant est inconnu ou révoqué, ou son secret est faux.');
