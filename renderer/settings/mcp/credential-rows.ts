import { MCP_CONSUMPTION_DAYS } from '#contract/firm/mcp-credentials.ts';
import { declared_enum_options, projection_column_descriptors } from '#renderer/core/processes/projection-columns.ts';
import { local_time } from '#renderer/core/views/model/date-patterns.ts';
import type { FieldDescriptor } from '#renderer/core/views/model/types.ts';
import {
  type ColumnPresentations,
  merge_column_presentations,
} from '#renderer/manifest/runtime/declared-projections.ts';
import type { McpConsumptionReport, McpCredentialRecord } from './mcp-client.ts';

const HOUR_MS = 3_600_000;

export type McpCredentialRow = ReturnType<typeof mcp_credential_rows>[number];

export function mcp_credential_rows(
  records: readonly McpCredentialRecord[],
  report: McpConsumptionReport | undefined,
  user_id: string | null,
  name_of: (user_id: string) => string,
) {
  const tokens = tokens_by_identifier(report);
  return records.map((record) => ({
    id: record.id,
    user_id: record.user_id,
    porteur: name_of(record.user_id),
    label: record.label ?? '',
    identifiant: record.identifiant,
    etat: record.revoked_at ? 'revoque' : 'actif',
    created_at: local_time(record.created_at ?? ''),
    last_used_at: local_time(record.last_used_at ?? ''),
    rotated_at: local_time(record.rotated_at ?? ''),
    revoked_at: local_time(record.revoked_at ?? ''),
    jetons_30j: tokens && (tokens.get(record.identifiant) ?? 0),
    a_moi: record.user_id === user_id,
  }));
}

export const credential_name = ({ label, identifiant }: McpCredentialRow) => label || identifiant;

/** Null when the amounts are unknown, which is not the same as zero. */
function tokens_by_identifier(report: McpConsumptionReport | undefined): Map<string, number> | null {
  if (!report || report.amounts_restricted) return null;
  const tokens = new Map<string, number>();
  for (const { mcp_identifiant, prompt_tokens, completion_tokens } of report.lignes) {
    tokens.set(mcp_identifiant, (tokens.get(mcp_identifiant) ?? 0) + prompt_tokens + completion_tokens);
  }
  return tokens;
}

/** The start of the counting, when it is more recent than a whole window. One hour allows for clocks that differ. */
export function consumption_since(report: McpConsumptionReport | undefined, now: number): string | null {
  if (!report || report.amounts_restricted) return null;
  const is_recent = Date.parse(report.fenetre_debut) > now - (MCP_CONSUMPTION_DAYS * 24 - 1) * HOUR_MS;
  return is_recent ? report.fenetre_debut : null;
}

const MCP_CREDENTIAL_STATES = declared_enum_options([
  { value: 'actif', label_key: 'settings.mcp_fields.active', tone: 'success' },
  { value: 'revoque', label_key: 'settings.mcp_fields.revoked', tone: 'neutral' },
]);

const MCP_CREDENTIAL_PRESENTATIONS: ColumnPresentations<FieldDescriptor> = {
  porteur: () => ({ metaCategory: 'general' }),
  label: () => ({ metaCategory: 'general' }),
  identifiant: () => ({ metaCategory: 'technique' }),
  etat: () => ({ metaCategory: 'technique', enumValues: MCP_CREDENTIAL_STATES }),
  jetons_30j: () => ({ metaCategory: 'technique', numberEmptyText: '—' }),
  created_at: () => ({ metaCategory: 'technique' }),
  last_used_at: () => ({ metaCategory: 'technique' }),
  rotated_at: () => ({ metaCategory: 'technique', defaultHidden: true }),
  revoked_at: () => ({ metaCategory: 'technique', defaultHidden: true }),
  id: () => ({ metaCategory: 'technique', hidden: true }),
  user_id: () => ({ metaCategory: 'technique', hidden: true }),
};

export const MCP_CREDENTIAL_FIELDS = merge_column_presentations(
  projection_column_descriptors('settings', 'mcp_credentials'),
  MCP_CREDENTIAL_PRESENTATIONS,
);
