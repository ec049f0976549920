import { is_uuid } from '#contract/kit/uuid-form.ts';
import type { TextKey } from '#renderer/i18n/translate.ts';
import type { Translate } from '#renderer/i18n/use-translate.ts';

/** A proposal as the back end sends it: the contract does not type its fields. */
export type ProposalRecord = Readonly<Record<string, unknown>>;
export type Proposal = { id: string; pair: string; status: string; [field: string]: unknown };

export const TAG_MERGE_STATUS_LABEL_KEYS = new Map<unknown, TextKey>([
  ['proposed', 'settings.tags_settings.merge_proposed'],
  ['approved', 'settings.tags_settings.merge_approved'],
  ['rejected', 'settings.tags_settings.merge_rejected'],
  ['stale', 'settings.tags_settings.merge_stale'],
  ['expired', 'settings.tags_settings.merge_expired'],
]);

const TAG_MERGE_STATUS_REASON_KEYS = new Map<unknown, TextKey>([
  ['related_merge', 'settings.tags_settings.merge_reason_related'],
  ['source_or_target_missing', 'settings.tags_settings.merge_reason_missing'],
  ['new_blocker', 'settings.tags_settings.merge_reason_blocked'],
  ['preview_changed', 'settings.tags_settings.merge_reason_changed'],
  ['stale_reason_unavailable', 'settings.tags_settings.merge_reason_unknown'],
  ['expired', 'settings.tags_settings.merge_reason_expired'],
  ['rejected_by_admin', 'settings.tags_settings.merge_reason_rejected'],
]);

/** Control, format and unassigned characters, and any white space but the plain one. */
const UNTYPABLE = /\p{C}|[^\S ]/u;

const is_text = (value: unknown): value is string => typeof value === 'string' && value !== '';
const isolated = (text: string) => `\u2068${text}\u2069`;

export const is_displayable_proposal = (row: ProposalRecord): row is Proposal =>
  is_text(row['id']) && is_text(row['pair']) && is_text(row['status']);

/** Isolates the direction of each label, so that a right-to-left one cannot turn the arrow around. */
export function isolate_merge_pair({ pair, source_label, target_label }: ProposalRecord & { pair: string }): string {
  if (!is_text(source_label) || !is_text(target_label)) return isolated(pair);
  const arrow = pair.slice(source_label.length, pair.length - target_label.length);
  return isolated(source_label) + arrow + isolated(target_label);
}

export function status_label(status: string, t: Translate): string {
  const key = TAG_MERGE_STATUS_LABEL_KEYS.get(status);
  return key ? t(key) : status;
}

export function status_reason_text(status: string, code: unknown, t: Translate): string | null {
  if (status === 'proposed' || !code) return null;
  return t(TAG_MERGE_STATUS_REASON_KEYS.get(code) ?? 'settings.tags_settings.merge_reason_unknown');
}

export function displayed_proposals(records: readonly ProposalRecord[], t: Translate): Proposal[] {
  return records.filter(is_displayable_proposal).map((row) => ({
    ...row,
    pair: isolate_merge_pair(row),
    status_reason: status_reason_text(row.status, row['status_reason'], t),
  }));
}

/** A displayed row, overlaid with the fields of its detail. */
export function with_detail(row: Proposal, detail: ProposalRecord, t: Translate): Proposal {
  const { pair, status_reason } = detail;
  const status = is_text(detail['status']) ? detail['status'] : row.status;
  return {
    ...row,
    ...detail,
    status,
    pair: is_text(pair) ? isolate_merge_pair({ ...detail, pair }) : row.pair,
    status_reason: status_reason_text(status, status_reason, t),
  };
}

/** The label, when a person can read it and type it back exactly. */
export function safe_confirmation_label(label: unknown): string | null {
  if (!is_text(label) || label !== label.trim()) return null;
  return /[\p{L}\p{N}]/u.test(label) && !UNTYPABLE.test(label) && !is_uuid(label) ? label : null;
}
