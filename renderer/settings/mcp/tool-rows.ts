import { type RoleRead, role_lock } from '#renderer/app/clients/auth-identity.ts';
import { declared_enum_options, projection_column_descriptors } from '#renderer/core/processes/projection-columns.ts';
import { local_time } from '#renderer/core/views/model/date-patterns.ts';
import type { FieldDescriptor } from '#renderer/core/views/model/types.ts';
import type { TextKey } from '#renderer/i18n/translate.ts';
import type { ModuleFlags } from '#renderer/manifest/module-lookups.ts';
import { tools_of_inactive_modules } from '#renderer/manifest/module-lookups.ts';
import { MCP_TOOL_FAMILIES, MCP_TOOL_REGISTRY, type McpToolFamily } from '#renderer/manifest/registries/mcp-tools.ts';
import {
  type ColumnPresentations,
  merge_column_presentations,
} from '#renderer/manifest/runtime/declared-projections.ts';
import { Icon } from '#renderer/ui/icons/icon.tsx';
import type { McpDisabledTool } from './mcp-client.ts';

export type McpToolRow = ReturnType<typeof mcp_tool_rows>[number];

/** One row for each tool of the registry. Without `flags`, every module counts as active. */
export function mcp_tool_rows(
  disabled: readonly McpDisabledTool[],
  flags: ModuleFlags | undefined,
  name_of: (user_id: string) => string,
) {
  const by_tool = new Map(disabled.map((row) => [row.tool_name, row]));
  const withdrawn = new Set(flags && tools_of_inactive_modules(flags));
  return MCP_TOOL_REGISTRY.map(({ id, famille, ecriture }) => {
    const off = by_tool.get(id);
    const own_state = off ? 'desactive' : 'actif';
    return {
      id,
      tool: id,
      famille,
      ecriture: ecriture ? 'oui' : 'non',
      etat: withdrawn.has(id) ? 'module_desactive' : own_state,
      desactive_le: local_time(off?.desactive_le ?? ''),
      desactive_par: off?.desactive_par ? name_of(off.desactive_par) : null,
    };
  });
}

type ReadStatus = 'pending' | 'error' | 'success';

/** Why no switch can be used, or null when they can. */
export function tool_switch_reason(role: RoleRead, tools: ReadStatus): TextKey | null {
  const lock = role_lock(role);
  if (lock) return lock;
  if (tools === 'pending') return 'settings.mcp_settings.tools_state_pending';
  return tools === 'error' ? 'settings.mcp_settings.tools_state_failed' : null;
}

export const MCP_FAMILY_LABELS = {
  classement: 'settings.mcp_fields.categorization',
  documentation: 'settings.mcp_fields.documentation',
  entites: 'settings.mcp_fields.directory',
  notebook: 'settings.mcp_fields.notebook',
  relations: 'settings.mcp_fields.relationships',
  seo: 'settings.mcp_fields.seo',
} as const satisfies Record<McpToolFamily, TextKey>;

const MCP_TOOL_PRESENTATIONS: ColumnPresentations<FieldDescriptor> = {
  tool: () => ({ metaCategory: 'general' }),
  famille: () => ({
    metaCategory: 'classification',
    icon: Icon.Puzzle,
    enumValues: declared_enum_options(
      MCP_TOOL_FAMILIES.map((value) => ({ value, label_key: MCP_FAMILY_LABELS[value] })),
    ),
  }),
  ecriture: () => ({
    metaCategory: 'technique',
    enumValues: declared_enum_options([
      { value: 'oui', label_key: 'settings.mcp_fields.yes', tone: 'warning' },
      { value: 'non', label_key: 'settings.mcp_fields.no' },
    ]),
  }),
  etat: () => ({
    metaCategory: 'technique',
    enumValues: declared_enum_options([
      { value: 'actif', label_key: 'settings.mcp_fields.active', tone: 'success' },
      { value: 'desactive', label_key: 'settings.mcp_fields.disabled', tone: 'neutral' },
      { value: 'module_desactive', label_key: 'settings.mcp_fields.module_disabled', tone: 'neutral' },
    ]),
  }),
  desactive_le: () => ({ metaCategory: 'technique', defaultHidden: true }),
  desactive_par: () => ({ metaCategory: 'technique', defaultHidden: true }),
  id: () => ({ metaCategory: 'technique', hidden: true }),
};

export const MCP_TOOL_FIELDS = merge_column_presentations(
  projection_column_descriptors('settings', 'mcp_tools'),
  MCP_TOOL_PRESENTATIONS,
);
