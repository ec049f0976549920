import type { z } from 'zod';
import {
  EquivalenceDecisionRequest,
  EquivalenceDecisionResponse,
  EquivalenceListRequest,
  EquivalenceListResponse,
  EquivalenceRevokeRequest,
  EquivalenceRevokeResponse,
  TagFusionRequest,
  TagFusionResponse,
  TagMergeApproveRequest,
  TagMergeDecision,
  TagMergeDetailRequest,
  TagMergeDetailResponse,
  TagMergeListRequest,
  TagMergeListResponse,
  TagMergeRejectRequest,
  TagPurgeCount,
  TagPurgeRequest,
} from '#contract/classification/tag-merges.ts';
import { call_classement } from './classification.ts';

const PURGE = { request: TagPurgeRequest, response: TagPurgeCount };
const ALIASES = { request: EquivalenceListRequest, response: EquivalenceListResponse };
const DECIDE_ALIAS = { request: EquivalenceDecisionRequest, response: EquivalenceDecisionResponse };
const REVOKE_ALIAS = { request: EquivalenceRevokeRequest, response: EquivalenceRevokeResponse };
const MERGE = { request: TagFusionRequest, response: TagFusionResponse };
const APPROVE = { request: TagMergeApproveRequest, response: TagMergeDecision };
const REJECT = { request: TagMergeRejectRequest, response: TagMergeDecision };
const LIST = { request: TagMergeListRequest, response: TagMergeListResponse };
const DETAIL = { request: TagMergeDetailRequest, response: TagMergeDetailResponse };

/** How many tags nothing uses any more. */
export const compter_etiquettes_purgeables = (): Promise<TagPurgeCount> =>
  call_classement('compter-purgeables', PURGE, {});

export const purger_etiquettes = (): Promise<TagPurgeCount> => call_classement('purger-etiquettes', PURGE, {});

export const etiquettes_equivalences_lister = (page = 0): Promise<EquivalenceListResponse> =>
  call_classement('equivalences-lister', ALIASES, { page });

export const etiquettes_equivalences_decider = (
  id: string,
  approbation: boolean,
): Promise<EquivalenceDecisionResponse> => call_classement('equivalences-decider', DECIDE_ALIAS, { id, approbation });

export const etiquettes_equivalences_revoquer = (id: string): Promise<EquivalenceRevokeResponse> =>
  call_classement('equivalences-revoquer', REVOKE_ALIAS, { id });

/** Finds tags to merge, previews the merge of two, carries it out, or lists those of the past. */
export const etiquettes_fusionner = (request: z.input<typeof TagFusionRequest>): Promise<TagFusionResponse> =>
  call_classement('etiquettes-fusionner', MERGE, request);

export const tag_merge_approve = (request: TagMergeApproveRequest): Promise<TagMergeDecision> =>
  call_classement('tag-merge-approve', APPROVE, request);

export const tag_merge_reject = (request: TagMergeRejectRequest): Promise<TagMergeDecision> =>
  call_classement('tag-merge-reject', REJECT, request);

export const TAG_MERGE_PAGE_SIZE = 100;

type CountName =
  'source_usages' | 'target_usages' | 'source_protected' | 'target_protected' | 'collisions' | 'source_equivalences';

/** A proposal as it arrives, with its two labels as one text and its counts beside them. */
export type TagMergeProposalRow = { pair: string; [field: string]: unknown } & Record<CountName, number | null>;

export async function tag_merge_list(page = 0): Promise<{ rows: TagMergeProposalRow[]; has_more: boolean }> {
  if (!Number.isInteger(page) || page < 0) throw new Error('Page invalide');
  const window = { offset: page * TAG_MERGE_PAGE_SIZE, limit: TAG_MERGE_PAGE_SIZE };
  const rows = await call_classement('tag-merge-list', LIST, window);
  return { rows: rows.map(proposal_row), has_more: rows.length === TAG_MERGE_PAGE_SIZE };
}

function proposal_row(row: Record<string, unknown>): TagMergeProposalRow {
  const { source_label, target_label, preview_counts } = row;
  const counts = typeof preview_counts === 'object' && preview_counts !== null ? preview_counts : {};
  const count = (name: CountName): number | null => {
    const value: unknown = Array.isArray(counts) ? undefined : Reflect.get(counts, name);
    return typeof value === 'number' && Number.isInteger(value) ? value : null;
  };
  return {
    ...row,
    pair: `${source_label} → ${target_label}`,
    source_usages: count('source_usages'),
    target_usages: count('target_usages'),
    source_protected: count('source_protected'),
    target_protected: count('target_protected'),
    collisions: count('collisions'),
    source_equivalences: count('source_equivalences'),
  };
}

/** The whole of one proposal. */
export async function tag_merge_detail(id: string): Promise<TagMergeDetailResponse> {
  const detail = await call_classement('tag-merge-detail', DETAIL, { id });
  const is_whole = detail['id'] === id && typeof detail['pair'] === 'string' && typeof detail['status'] === 'string';
  if (!is_whole) throw new Error('Détail de proposition indisponible');
  return detail;
}
