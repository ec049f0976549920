import { text } from '#contract/kit/text-limits.ts';

export const PROCESS_ID_PATTERN = /^[a-z][a-z0-9_]{0,63}$/;

/** Capabilities that only their own edge function may carry out, and that function. */
export const CAPABILITY_SETTINGS_PAGES: Readonly<Record<string, string>> = {
  set_tenant_provider_credential: 'configure-provider',
  set_storage_backend: 'configure-storage-backend',
  set_process_model: 'process-models',
};

/** The proposals that wait in the approvals queue; each has a label under "approvals.kinds". */
export const APPROVAL_KINDS = [
  'entity',
  'relationship',
  'classification_assignment',
  'tag_equivalence',
  'translation',
  'agent_proposal',
] as const;

/** The groups of the settings navigation, in display order. */
export const SETTINGS_TIERS = [
  'application',
  'firm',
  'modules',
  'classification',
  'services',
  'graph',
  'languages_legal_systems',
] as const;
export type SettingsTier = (typeof SETTINGS_TIERS)[number];

/** A code such as the actions of the audit journal: "alerts.insert". */
export const DOTTED_CODE = text({ max: 200, pattern: /^[a-z][a-z0-9_]*(\.[a-z0-9_]+)*$/ });
