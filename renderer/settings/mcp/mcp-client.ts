import { z } from 'zod';
import { MCP_TOOL_SET_CALL } from '#contract/firm/installation-and-switches.ts';
import {
  IssuedMcpCredential,
  MCP_CONSUMPTION_CALL,
  MCP_CREDENTIAL_ISSUE_PROCEDURE,
  MCP_CREDENTIAL_REVOKE_PROCEDURE,
  MCP_CREDENTIAL_ROTATE_PROCEDURE,
  MCP_CREDENTIALS_CALL,
  MCP_CREDENTIALS_OFFSET_MAX,
  MCP_CREDENTIALS_WINDOW,
  MCP_LABEL_MAX,
} from '#contract/firm/mcp-credentials.ts';
import { mark_headers, type RequestMarks } from '#contract/kit/request-marks.ts';
import { backend_client } from '#renderer/app/backend/client.ts';
import { invoke_function, post_procedure } from '#renderer/app/clients/function-calls.ts';
import {
  type CallResult,
  type CapabilityErrorInfo,
  make_capability_error,
} from '#renderer/app/errors/capability-error.ts';
import { read_invoke_error_body } from '#renderer/app/errors/invoke-errors.ts';
import { describe_message, type TextKey, translate } from '#renderer/i18n/translate.ts';

const OPTIONAL_TEXT = z.string().nullish();

/** The listing never carries a secret. */
const McpCredentialRecord = z.object({
  id: z.string(),
  user_id: z.string(),
  label: OPTIONAL_TEXT,
  identifiant: z.string(),
  created_at: OPTIONAL_TEXT,
  last_used_at: OPTIONAL_TEXT,
  rotated_at: OPTIONAL_TEXT,
  revoked_at: OPTIONAL_TEXT,
});
export type McpCredentialRecord = z.infer<typeof McpCredentialRecord>;

/** A database may send a large sum as text. */
const COUNT = z.union([z.number(), z.string().transform(Number)]).pipe(z.number().min(0));

const McpConsumptionLine = z.object({
  mcp_identifiant: z.string(),
  model: z.string(),
  provider: z.string().nullable().catch(null),
  appels: COUNT,
  prompt_tokens: COUNT,
  completion_tokens: COUNT,
});
export type McpConsumptionLine = z.infer<typeof McpConsumptionLine>;

const McpConsumptionReport = z.object({
  fenetre_debut: z.string().refine((start) => !Number.isNaN(Date.parse(start))),
  lignes: z.array(McpConsumptionLine),
  amounts_restricted: z.literal(true).optional().catch(undefined),
});
export type McpConsumptionReport = z.infer<typeof McpConsumptionReport>;

export type McpDisabledTool = { tool_name: string; desactive_par: string | null; desactive_le: string };

/** The back end lacks a table, a function or a column. */
const MISSING_SCHEMA_CODES: unknown[] = ['42P01', '42883', 'PGRST202', 'PGRST204', 'PGRST205'];
const DATABASE_CODES: Readonly<Record<string, string>> = { forbidden: '42501', invalid_input: '22023' };

const error_of = (code: string, key: TextKey) => make_capability_error(code, describe_message(key));
const failed = (error: CapabilityErrorInfo) => ({ ok: false, error }) as const;

/** `refused` is the message for a missing right, which differs from one operation to the next. */
export function map_mcp_error(failure: unknown, refused: TextKey): CapabilityErrorInfo {
  const { code, message, details } = Object(failure);
  if (MISSING_SCHEMA_CODES.includes(code)) return error_of('internal_error', 'app.mcp.migration_missing');
  if (code === '42501') return error_of('no_tenant', refused);
  if (code !== '22023') return error_of('internal_error', 'app.mcp.operation_failed');
  return typeof message === 'string' && message !== ''
    ? { code: 'invalid_input', message, ...(details && { details }) }
    : error_of('invalid_input', 'app.mcp.value_refused');
}

/** All of the credentials or a failure, never a partial list. */
export async function list_mcp_credentials(): Promise<CallResult<McpCredentialRecord[]>> {
  const records: McpCredentialRecord[] = [];
  try {
    for (let offset = 0; offset <= MCP_CREDENTIALS_OFFSET_MAX; offset += MCP_CREDENTIALS_WINDOW) {
      const found = await invoke_function(MCP_CREDENTIALS_CALL, { offset, limit: MCP_CREDENTIALS_WINDOW });
      records.push(...found.map((record) => McpCredentialRecord.parse(record)));
      if (found.length < MCP_CREDENTIALS_WINDOW) return { ok: true, value: records };
    }
    return failed(error_of('internal_error', 'app.mcp.operation_failed'));
  } catch (error) {
    return failed(map_mcp_error(error, 'app.mcp.session_unresolved'));
  }
}

/** One unreadable line makes the whole report unreadable: a partial sum would look like a true one. */
export const parse_mcp_consumption = (answer: unknown) => McpConsumptionReport.safeParse(answer).data;

export async function lire_consommation_mcp_30j(): Promise<CallResult<McpConsumptionReport>> {
  try {
    const value = parse_mcp_consumption(await invoke_function(MCP_CONSUMPTION_CALL, {}));
    return value ? { ok: true, value } : failed(error_of('internal_error', 'app.mcp.consumption_unreadable'));
  } catch (error) {
    return failed(map_mcp_error(error, 'app.mcp.session_unresolved'));
  }
}

export async function read_mcp_tools_desactives(): Promise<CallResult<McpDisabledTool[]>> {
  const { data, error } = await backend_client
    .from('mcp_tools_desactives')
    .select('tool_name, desactive_par, desactive_le');
  return error ? failed(map_mcp_error(error, 'app.mcp.session_unresolved')) : { ok: true, value: data ?? [] };
}

export async function emettre_identifiant_mcp(
  label: string | undefined,
  marks: RequestMarks = {},
): Promise<CallResult<IssuedMcpCredential>> {
  const parameters = { p_label: label ?? '', p_eu_declared: false };
  const headers = mark_headers(marks);
  const { data, error } = await post_procedure(MCP_CREDENTIAL_ISSUE_PROCEDURE, parameters, undefined, headers);
  if (error) return failed(map_mcp_error(error, 'app.mcp.issue_session_unresolved'));
  return issued_credential(data, 'app.mcp.secret_missing');
}

export async function tourner_identifiant_mcp(id: string): Promise<CallResult<IssuedMcpCredential>> {
  const { data, error } = await post_procedure(MCP_CREDENTIAL_ROTATE_PROCEDURE, { p_id: id });
  if (error) return failed(map_mcp_error(error, 'app.mcp.rotate_not_owner'));
  return issued_credential(data, 'app.mcp.rotated_secret_missing');
}

function issued_credential(rows: unknown, missing: TextKey): CallResult<IssuedMcpCredential> {
  const value = Array.isArray(rows) ? IssuedMcpCredential.safeParse(rows[0]).data : undefined;
  return value ? { ok: true, value } : failed(error_of('internal_error', missing));
}

/**
 * True when this call revoked the credential. Any other response counts as done (false) only if the listing shows the
 * credential as revoked: one that still works must never look revoked.
 */
export async function revoquer_identifiant_mcp(id: string): Promise<CallResult<boolean>> {
  const { data, error } = await post_procedure(MCP_CREDENTIAL_REVOKE_PROCEDURE, { p_id: id });
  if (error) return failed(map_mcp_error(error, 'app.mcp.revoke_forbidden'));
  if (data === true) return { ok: true, value: true };
  const listed = await list_mcp_credentials();
  if (!listed.ok) return listed;
  const is_revoked = listed.value.some((record) => record.id === id && record.revoked_at);
  return is_revoked ? { ok: true, value: false } : failed(error_of('internal_error', 'app.mcp.operation_failed'));
}

export async function set_mcp_tool_actif(tool_name: string, actif: boolean): Promise<CallResult<boolean>> {
  const request = MCP_TOOL_SET_CALL.request.safeParse({ tool_name, actif }).data;
  if (!request) return failed(error_of('invalid_input', 'app.mcp.value_refused'));
  try {
    return { ok: true, value: await invoke_function(MCP_TOOL_SET_CALL, request) };
  } catch (error) {
    const body = await read_invoke_error_body(error);
    const failure = body ? { code: DATABASE_CODES[String(body.code)] ?? body.code, message: body.message } : error;
    return failed(map_mcp_error(failure, 'app.errors.admin_only_firm'));
  }
}

export function check_mcp_label(text: string): { ok: true; label: string | undefined } | { ok: false; motif: string } {
  const label = text.trim();
  if (label.length <= MCP_LABEL_MAX) return { ok: true, label: label || undefined };
  const counts = { max: String(MCP_LABEL_MAX), count: String(label.length) };
  return { ok: false, motif: translate('app.mcp.label_too_long', counts) };
}
