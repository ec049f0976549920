import { z } from 'zod';
import { define_call, define_procedure } from '#contract/kit/call.ts';
import { COUNT } from '#contract/kit/numbers.ts';
import { closed, open, stripping } from '#contract/kit/object-modes.ts';
import { trimmed_text } from '#contract/kit/text-limits.ts';
import { UUID } from '#contract/kit/text-patterns.ts';

/** The most credentials in one response, and the last offset that can be asked for. */
export const MCP_CREDENTIALS_WINDOW = 1000;
export const MCP_CREDENTIALS_OFFSET_MAX = 100_000;
export const MCP_CONSUMPTION_LINES_MAX = 1000;
export const MCP_CONSUMPTION_DAYS = 30;
export const MCP_LABEL_MAX = 120;

export const McpCredentialsRequest = closed(() => ({
  offset: COUNT.max(MCP_CREDENTIALS_OFFSET_MAX),
  limit: z.int().min(1).max(MCP_CREDENTIALS_WINDOW),
}));
export type McpCredentialsRequest = z.infer<typeof McpCredentialsRequest>;

export const McpCredentialsResponse = z.array(open(() => ({}))).max(MCP_CREDENTIALS_WINDOW);
export type McpCredentialsResponse = z.infer<typeof McpCredentialsResponse>;

export const McpConsumptionRequest = closed(() => ({}));
export type McpConsumptionRequest = z.infer<typeof McpConsumptionRequest>;

export const McpConsumptionResponse = open(() => ({
  fenetre_debut: z.string(),
  lignes: z.array(open({})).max(MCP_CONSUMPTION_LINES_MAX),
}));
export type McpConsumptionResponse = z.infer<typeof McpConsumptionResponse>;

export const MCP_CREDENTIALS_CALL = define_call({
  path: 'settings-read/mcp-credentials',
  request: McpCredentialsRequest,
  response: McpCredentialsResponse,
});

export const MCP_CONSUMPTION_CALL = define_call({
  path: 'settings-read/mcp-consumption',
  request: McpConsumptionRequest,
  response: McpConsumptionResponse,
});

/** The only response that ever holds the secret. */
export const IssuedMcpCredential = stripping(() => ({ identifiant: z.string(), secret: z.string() }));
export type IssuedMcpCredential = z.infer<typeof IssuedMcpCredential>;

const McpCredentialReference = closed(() => ({ p_id: UUID }));

export const MCP_CREDENTIAL_ISSUE_PROCEDURE = define_procedure({
  path: 'issue_mcp_user_credential',
  request: closed(() => ({ p_label: trimmed_text(0, MCP_LABEL_MAX), p_eu_declared: z.boolean() })),
  response: z.array(IssuedMcpCredential),
  creates: true,
});

export const MCP_CREDENTIAL_ROTATE_PROCEDURE = define_procedure({
  path: 'rotate_mcp_user_credential',
  request: McpCredentialReference,
  response: z.array(IssuedMcpCredential),
});

/** False only when the credential was revoked already. */
export const MCP_CREDENTIAL_REVOKE_PROCEDURE = define_procedure({
  path: 'revoke_mcp_user_credential',
  request: McpCredentialReference,
  response: z.boolean(),
});
