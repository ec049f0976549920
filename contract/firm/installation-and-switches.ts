import { z } from 'zod';
import { define_call } from '#contract/kit/call.ts';
import { closed } from '#contract/kit/object-modes.ts';
import { text, trimmed_text, without_direction_marks } from '#contract/kit/text-limits.ts';
import { UUID } from '#contract/kit/text-patterns.ts';

/** A semantic version, with optional pre-release and build tags. */
const VERSION_PATTERN = /^[0-9]{1,9}\.[0-9]{1,9}\.[0-9]{1,9}(-[0-9A-Za-z.-]{1,40})?(\+[0-9A-Za-z.-]{1,40})?$/;
const VOCABULARY_VERSION_PATTERN = /^[0-9a-z][0-9a-z._-]{0,39}$/;

export const CompanyRenameRequest = closed(() => ({
  name: text({ normalise: without_direction_marks }),
  slug: z.string().optional(),
}));
export type CompanyRenameRequest = z.infer<typeof CompanyRenameRequest>;

export const CompanyRenameResponse = closed(() => ({ ok: z.literal(true) }));
export type CompanyRenameResponse = z.infer<typeof CompanyRenameResponse>;

export const COMPANY_RENAME_CALL = define_call({
  path: 'settings-write/company-rename',
  request: CompanyRenameRequest,
  response: CompanyRenameResponse,
  replaces: true,
});

/** The version and platform of an installation, sent after each sign-in. */
export const InstallationDeclaration = closed(() => ({
  installation_id: UUID,
  app_version: text({ max: 100, pattern: VERSION_PATTERN }),
  platform: z.enum(['desktop', 'web']),
  vocabulary_version: text({ max: 40, pattern: VOCABULARY_VERSION_PATTERN }).nullish(),
}));
export type InstallationDeclaration = z.infer<typeof InstallationDeclaration>;

export const InstallationDeclarationResponse = closed(() => ({ ok: z.literal(true) }));
export type InstallationDeclarationResponse = z.infer<typeof InstallationDeclarationResponse>;

export const INSTALLATION_DECLARE_CALL = define_call({
  path: 'settings-write/installation-declare',
  request: InstallationDeclaration,
  response: InstallationDeclarationResponse,
});

/** Enables or disables one MCP tool for the firm. */
export const McpToolSetRequest = closed(() => ({ tool_name: trimmed_text(1, 200), actif: z.boolean() }));
export type McpToolSetRequest = z.infer<typeof McpToolSetRequest>;

export const McpToolSetResponse = z.boolean();
export type McpToolSetResponse = z.infer<typeof McpToolSetResponse>;

export const MCP_TOOL_SET_CALL = define_call({
  path: 'settings-write/mcp-tool-set',
  request: McpToolSetRequest,
  response: McpToolSetResponse,
});
