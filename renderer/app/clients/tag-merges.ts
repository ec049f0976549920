/*
 * Requests about tags all go out through `call_classement`: purging unused ones, deciding on
 * equivalences, merging, and ruling on merge proposals. Apart from the two proposal reads, the
 * functions hand over their arguments and return the answer untouched. The list of proposals turns
 * a page number into an offset and flattens its loosely typed rows with `proposal_row`; the detail
 * is checked before it is returned. No state is kept between calls.
 */
import type { z } from 'zod';
import {
  EQUIVALENCE_DECISION_CALL,
  EQUIVALENCE_LIST_CALL,
  EQUIVALENCE_REVOKE_CALL,
  type EquivalenceDecisionResponse,
  type EquivalenceListResponse,
  type EquivalenceRevokeResponse,
  TAG_FUSION_CALL,
  TAG_MERGE_APPROVE_CALL,
  TAG_MERGE_DETAIL_CALL,
  TAG_MERGE_LIST_CALL,
  TAG_MERGE_PAGE_SIZE,
  TAG_MERGE_REJECT_CALL,
  TAG_PURGE_CALL,
  TAG_PURGE_COUNT_CALL,
  type TagFusionRequest,
  type TagFusionResponse,
  type TagMergeApproveRequest,
  type TagMergeDecision,
  type TagMergeDetailResponse,
  type TagMergeRejectRequest,
  type TagPurgeCount,
} from '#contract/classification/tag-merges.ts';
import { call_classement } from './classification.ts';

/** Counts unused tags. */
export const compter_etiquettes_purgeables = (): Promise<TagPurgeCount> => call_classement(TAG_PURGE_COUNT_CALL, {});

export const purger_etiquettes = (): Promise<TagPurgeCount> => call_classement(TAG_PURGE_CALL, {});

/**
 * Sends the page number itself, where `tag_merge_list` sends an offset and a limit.
 */
export const etiquettes_equivalences_lister = (page = 0): Promise<EquivalenceListResponse> =>
  call_classement(EQUIVALENCE_LIST_CALL, { page });

export const etiquettes_equivalences_decider = (
  id: string,
  approbation: boolean,
): Promise<EquivalenceDecisionResponse> => call_classement(EQUIVALENCE_DECISION_CALL, { id, approbation });

export const etiquettes_equivalences_revoquer = (id: string): Promise<EquivalenceRevokeResponse> =>
  call_classement(EQUIVALENCE_REVOKE_CALL, { id });

/** Finds tags to merge, previews the merge of two, carries it out, or lists those of the past. */
export const etiquettes_fusionner = (request: z.input<typeof TagFusionRequest>): Promise<TagFusionResponse> =>
  call_classement(TAG_FUSION_CALL, request);

export const tag_merge_approve = (request: TagMergeApproveRequest): Promise<TagMergeDecision> =>
  call_classement(TAG_MERGE_APPROVE_CALL, request);

export const tag_merge_reject = (request: TagMergeRejectRequest): Promise<TagMergeDecision> =>
  call_classement(TAG_MERGE_REJECT_CALL, request);

type CountName =
  'source_usages' | 'target_usages' | 'source_protected' | 'target_protected' | 'collisions' | 'source_equivalences';

/** A proposal as it arrives, with its two labels as one text and its counts beside them. */
export type TagMergeProposalRow = { pair: string; [field: string]: unknown } & Record<CountName, number | null>;

export async function tag_merge_list(page = 0): Promise<{ rows: TagMergeProposalRow[]; has_more: boolean }> {
  // A negative or fractional page would give an offset that is no page boundary. `NaN` fails this
  // test too.
  if (!Number.isInteger(page) || page < 0) throw new Error('Page invalide');
  const window = { offset: page * TAG_MERGE_PAGE_SIZE, limit: TAG_MERGE_PAGE_SIZE };
  const rows = await call_classement(TAG_MERGE_LIST_CALL, window);
  // A full page is taken to mean that more may follow. If the proposals end exactly on a page
  // boundary, the next page is empty and `has_more` turns false there.
  return { rows: rows.map(proposal_row), has_more: rows.length === TAG_MERGE_PAGE_SIZE };
}

function proposal_row(row: Record<string, unknown>): TagMergeProposalRow {
  const { source_label, target_label, preview_counts } = row;
  // `typeof null` is 'object' too, hence the second test. Without usable counts, each one below
  // reads as null.
  const counts = typeof preview_counts === 'object' && preview_counts !== null ? preview_counts : {};
  // Keeps whole numbers only: 3 stays 3, while '3' and 2.5 become null. A real 0 stays 0, distinct
  // from an unknown count.
  const count = (name: CountName): number | null => {
    const value: unknown = Array.isArray(counts) ? undefined : Reflect.get(counts, name);
    return typeof value === 'number' && Number.isInteger(value) ? value : null;
  };
  // The row is spread first, so the derived fields win over fields of the same name in it.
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
  const detail = await call_classement(TAG_MERGE_DETAIL_CALL, { id });
  // Comparing the id keeps the answer for another proposal from being shown as this one.
  const is_whole = detail['id'] === id && typeof detail['pair'] === 'string' && typeof detail['status'] === 'string';
  if (!is_whole) throw new Error('Détail de proposition indisponible');
  return detail;
}
