/*
 * Translates between the approvals contract and what the queue page works with. Items from the
 * back end become rows with translated labels, and a row with a chosen decision becomes the
 * request that is sent back. A filter tree is reduced to the single status that the list call
 * takes. The functions hold no state and take the translator as a parameter, so a new language
 * only needs the rows to be built again.
 */
import type {
  ApprovalDecideRequest,
  ApprovalDecision,
  ApprovalListItem,
  ApprovalListRequest,
} from '#contract/workspace/approvals.ts';
import { approval_kind_label_key } from '#renderer/app/clients/approvals.ts';
import { is_filter_group } from '#renderer/core/views/model/filter-tree.ts';
import type { FieldDescriptor, FilterTree } from '#renderer/core/views/model/types.ts';
import type { TextKey } from '#renderer/i18n/translate.ts';
import type { Translate } from '#renderer/i18n/use-translate.ts';
import { MODULE_MANIFEST } from '#renderer/manifest/modules/index.ts';
import { localized } from '#renderer/manifest/runtime/localized-text.ts';
import type { ProposalSubject } from '../relations/decision-refresh.ts';

export type ApprovalStatus = ApprovalListRequest['status'];

/**
 * Keeps the fields of the item beside the display texts, because the decide request is later built
 * from the row alone.
 */
export type ApprovalRow = ApprovalListItem & {
  id: string;
  label: string;
  source_label: string;
  kind_label: string;
  provenance_label: string;
  status_label: string;
  /** What is proposed, and for which record; null when the back end could not name both. */
  proposal: string | null;
};

const STATUS_FIELD_KEY = 'status';

/**
 * The id joins two fields, so 'a' and 'o' give 'a:o'. The page uses it to find the open proposal
 * again after a reload.
 */
export function approval_row(item: ApprovalListItem, t: Translate): ApprovalRow {
  // An item may name a module that the manifest does not list; it then gets the generic source
  // label instead of failing.
  const module = MODULE_MANIFEST.find(({ id }) => id === item.module);
  const label = module ? localized(module.labels) : t('approvals.queue.unknown_source');
  const { proposed_label: proposed, target_label: target } = item;
  return {
    ...item,
    id: `${item.approvable_code}:${item.object_id}`,
    label,
    source_label: label,
    kind_label: t(approval_kind_label_key(item.kind) ?? 'approvals.queue.unknown_kind'),
    provenance_label: t(provenance_key(item.provenance)),
    status_label: t(item.status === 'approved' ? 'core.entity_status.approved' : 'core.entity_status.candidate'),
    proposal: proposed && target ? t('approvals.queue.proposal_target', { proposed, target }) : null,
  };
}

/**
 * Agents are recognised by prefix, so 'mcp:abcd' counts as an agent whatever follows. Null and
 * unlisted values both end as unknown.
 */
function provenance_key(provenance: string | null): TextKey {
  if (provenance === 'extraite') return 'approvals.provenance.extracted';
  if (provenance === 'inferee') return 'approvals.provenance.inferred';
  if (provenance === 'personne' || provenance === 'manuelle') return 'approvals.provenance.person';
  return provenance?.startsWith('mcp') ? 'approvals.provenance.agent' : 'approvals.provenance.unknown';
}

/** The only field by which the back end can filter the queue. */
export function status_filter_field(t: Translate): FieldDescriptor {
  return {
    key: STATUS_FIELD_KEY,
    label: t('approvals.fields.status'),
    type: 'enum',
    enumValues: [
      { value: 'proposed', label: t('approvals.queue.proposed') },
      { value: 'approved', label: t('approvals.queue.approved') },
    ],
    filterOperators: ['is'],
  };
}

/** The status that a filter asks for, or null when the back end cannot apply that filter. */
export function applied_status({ conjunction, children }: FilterTree): ApprovalStatus | null {
  // A lone condition under 'or' is refused too, although it would select the same items.
  if (conjunction !== 'and' || children.length > 1) return null;
  const [child] = children;
  // Without a condition the queue shows what still waits for a decision, not both statuses.
  if (!child) return 'proposed';
  if (is_filter_group(child) || child.field !== STATUS_FIELD_KEY || child.operator !== 'is') return null;
  // The value comes from a general filter model, so it is compared with both statuses before it is
  // returned as one.
  return child.value === 'proposed' || child.value === 'approved' ? child.value : null;
}

/**
 * Tells the refresh after a decision what was decided. Any kind not named here counts as
 * vocabulary.
 */
export function proposal_subject({ kind }: Pick<ApprovalListItem, 'kind'>): ProposalSubject {
  if (kind === 'relationship') return 'relation';
  if (kind === 'entity') return 'entity';
  return kind === 'classification_assignment' ? 'classification' : 'vocabulary';
}

export type PendingDecision = { row: ApprovalRow; decision: ApprovalDecision };

/**
 * Decides both whether the dialog shows the checkbox and whether the request carries the answer,
 * so the two cannot disagree.
 */
export function offers_equivalence({ row, decision }: PendingDecision): boolean {
  return decision === 'approve' && row.retain_equivalence_choice;
}

/** Carries the labels that the user saw: the back end refuses a proposal that has changed since. */
export function decision_request(pending: PendingDecision, retain_equivalence: boolean): ApprovalDecideRequest {
  // A null label is sent as an empty string. When the choice is not offered, spreading false adds
  // no key, so `retain_equivalence` is left out altogether.
  const { row, decision } = pending;
  return {
    approvable_code: row.approvable_code,
    object_id: row.object_id,
    decision,
    confirmed: true,
    expected_proposed_label: row.proposed_label ?? '',
    expected_target_label: row.target_label ?? '',
    ...(offers_equivalence(pending) && { retain_equivalence }),
  };
}
