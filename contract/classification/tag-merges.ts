import { z } from 'zod';
import { define_call } from '#contract/kit/call.ts';
import { all_different_ids } from '#contract/kit/distinct.ts';
import { COUNT } from '#contract/kit/numbers.ts';
import { closed, open, type ValueRule, with_rules } from '#contract/kit/object-modes.ts';
import { text, trimmed_text } from '#contract/kit/text-limits.ts';
import { FINGERPRINT, UUID } from '#contract/kit/text-patterns.ts';

const INVISIBLE =
  /[\p{Cc}\u00ad\u061c\u180e\u200b-\u200f\u202a-\u202e\u2060-\u206f\ufeff\ufff9-\ufffb\u{e0000}-\u{e007f}]/u;

/** More than any of these texts may hold: a longer one isn't even tidied. */
const SOURCE_MAX = 5000;

/** Refuses invisible characters and collapses white space, so that texts that look the same are equal. */
export const InvisibleFreeText = text({
  max: SOURCE_MAX,
  rules: [{ holds: (value) => !INVISIBLE.test(value), message: 'Caractère invisible ou de contrôle interdit' }],
}).overwrite((value) => value.replace(/\s+/g, ' ').trim());

/** The outcome of a request to keep the merged label as an alias. */
export const EQUIVALENCE_OUTCOMES = [
  'creee',
  'approuvee',
  'deja_approuvee',
  'forme_identique',
  'forme_partagee',
  'alias_existant',
] as const;
export type EquivalenceOutcome = (typeof EQUIVALENCE_OUTCOMES)[number];

/** A trashed document has both tags, or the alias already points to another tag. */
export const MERGE_BLOCKERS = ['collision_en_corbeille', 'equivalence_en_conflit'] as const;
export type MergeBlocker = (typeof MERGE_BLOCKERS)[number];

/** An alias that a tag should have. */
export const EquivalenceProposal = closed(() => ({
  id: UUID,
  alias: z.string(),
  justification: z.string(),
  etiquette_id: UUID,
  /** The label of that tag. */
  canonique: z.string(),
  document_id: UUID.nullable(),
  run_id: UUID.nullable(),
  process_version: z.string().nullable(),
  created_at: z.string(),
  origine: z.enum(['ia', 'personne']),
  statut: z.enum(['proposee', 'approuvee']),
}));
export type EquivalenceProposal = z.infer<typeof EquivalenceProposal>;

export const EQUIVALENCES_PAGE_SIZE = 100;

export const EquivalenceListRequest = closed(() => ({ page: COUNT.max(10_000).default(0) }));
export type EquivalenceListRequest = z.infer<typeof EquivalenceListRequest>;

export const EquivalenceListResponse = closed(() => ({
  propositions: z.array(EquivalenceProposal).max(EQUIVALENCES_PAGE_SIZE),
  suite_disponible: z.boolean(),
}));
export type EquivalenceListResponse = z.infer<typeof EquivalenceListResponse>;

export const EQUIVALENCE_LIST_CALL = define_call({
  path: 'classement/equivalences-lister',
  request: EquivalenceListRequest,
  response: EquivalenceListResponse,
});

export const EquivalenceDecisionRequest = closed(() => ({ id: UUID, approbation: z.boolean() }));
export type EquivalenceDecisionRequest = z.infer<typeof EquivalenceDecisionRequest>;

export const EquivalenceDecisionResponse = closed(() => ({ resultat: z.enum(['approuvee', 'rejetee']) }));
export type EquivalenceDecisionResponse = z.infer<typeof EquivalenceDecisionResponse>;

export const EQUIVALENCE_DECISION_CALL = define_call({
  path: 'classement/equivalences-decider',
  request: EquivalenceDecisionRequest,
  response: EquivalenceDecisionResponse,
});

export const EquivalenceRevokeRequest = closed(() => ({ id: UUID }));
export type EquivalenceRevokeRequest = z.infer<typeof EquivalenceRevokeRequest>;

export const EquivalenceRevokeResponse = closed(() => ({ resultat: z.literal('revoquee') }));
export type EquivalenceRevokeResponse = z.infer<typeof EquivalenceRevokeResponse>;

export const EQUIVALENCE_REVOKE_CALL = define_call({
  path: 'classement/equivalences-revoquer',
  request: EquivalenceRevokeRequest,
  response: EquivalenceRevokeResponse,
});

/** One of the two tags of a merge. */
export const FusionTag = closed(() => ({
  id: UUID,
  label: z.string(),
  usages: COUNT,
  /** Assignments that a person set or approved. */
  usages_proteges: COUNT,
  origine: z.enum(['manuelle', 'automatique']),
  choisie_par_personne: z.boolean(),
  approuvee: z.boolean(),
}));
export type FusionTag = z.infer<typeof FusionTag>;

export const MergePreview = closed(() => ({
  /** The tag that disappears, and the one that takes over its uses. */
  source: FusionTag,
  cible: FusionTag,
  /** The labels differ only in accents, case, punctuation or plural. */
  meme_forme: z.boolean(),
  /** The resources that have both tags. */
  collisions: closed({ nombre: COUNT, corbeille: COUNT, source_conservee: COUNT }),
  equivalences_source: closed({ approuvees: COUNT, autres: COUNT, en_conflit: COUNT, abandonnees: COUNT }),
  equivalence: z.enum(EQUIVALENCE_OUTCOMES),
  bloquants: z.array(z.enum(MERGE_BLOCKERS)),
  /** Must be sent back with the merge, which is refused if the tags have changed since. */
  empreinte: FINGERPRINT,
}));
export type MergePreview = z.infer<typeof MergePreview>;

const MERGE_OUTCOME = z.enum(['non_demandee', ...EQUIVALENCE_OUTCOMES]);

export const TagMergeResult = closed(() => ({
  fusion_id: UUID,
  source_id: UUID,
  cible_id: UUID,
  assignations_transferees: COUNT,
  /** Assignments that the target tag already had. */
  assignations_absorbees: COUNT,
  equivalences_reportees: COUNT,
  equivalences_abandonnees: COUNT,
  equivalence_resultat: MERGE_OUTCOME,
  equivalence_id: UUID.nullable(),
}));
export type TagMergeResult = z.infer<typeof TagMergeResult>;

const MERGED_TAGS = { source_id: UUID, cible_id: UUID };
const TAGS_DIFFER: ValueRule<{ source_id: string; cible_id: string }> = {
  path: ['cible_id'],
  holds: ({ source_id, cible_id }) => all_different_ids([source_id, cible_id]),
  message: 'Source et cible distinctes requises',
};

/** Finds tags to merge, previews the merge of two, carries it out, or lists the merges of the past. */
export const TagFusionRequest = z.discriminatedUnion('mode', [
  closed(() => ({ mode: z.literal('collisions'), limite: z.int().min(1).max(100).default(50) })),
  closed(() => ({ mode: z.literal('rechercher'), texte: trimmed_text(1, 120) })),
  with_rules(
    closed(() => ({ mode: z.literal('apercu'), ...MERGED_TAGS })),
    [TAGS_DIFFER],
  ),
  with_rules(
    closed(() => ({
      mode: z.literal('fusionner'),
      ...MERGED_TAGS,
      motif: trimmed_text(1, 500),
      empreinte: FINGERPRINT,
      /** Keeps the label of the source as an alias of the target. */
      retenir_equivalence: z.boolean().default(true),
    })),
    [TAGS_DIFFER],
  ),
  closed(() => ({ mode: z.literal('journal') })),
]);
export type TagFusionRequest = z.infer<typeof TagFusionRequest>;

export const TagMergeJournalEntry = closed(() => ({
  id: UUID,
  source_label: z.string(),
  cible_label: z.string(),
  motif: z.string(),
  acteur_id: UUID,
  assignations_transferees: COUNT,
  assignations_absorbees: COUNT,
  equivalence_resultat: MERGE_OUTCOME,
  created_at: z.string(),
}));
export type TagMergeJournalEntry = z.infer<typeof TagMergeJournalEntry>;

/** Its `mode` is that of the request. */
export const TagFusionResponse = z.discriminatedUnion('mode', [
  closed(() => ({
    mode: z.literal('collisions'),
    /** Tags whose labels differ only in their form: accents, agreement, punctuation. */
    groupes: z.array(
      closed({ cle: z.string(), etiquettes: z.array(closed({ id: UUID, label: z.string(), usages: COUNT })) }),
    ),
    suite_disponible: z.boolean(),
  })),
  closed(() => ({ mode: z.literal('rechercher'), etiquettes: z.array(closed({ id: UUID, label: z.string() })) })),
  closed(() => ({ mode: z.literal('apercu'), apercu: MergePreview })),
  closed(() => ({ mode: z.literal('fusionner'), resultat: TagMergeResult })),
  closed(() => ({ mode: z.literal('journal'), fusions: z.array(TagMergeJournalEntry) })),
]);
export type TagFusionResponse = z.infer<typeof TagFusionResponse>;

export const TAG_FUSION_CALL = define_call({
  path: 'classement/etiquettes-fusionner',
  request: TagFusionRequest,
  response: TagFusionResponse,
});

/** Proposes a merge for an administrator to approve. */
export const TagMergeProposeRequest = closed(() => ({
  source_tag_id: UUID,
  target_tag_id: UUID,
  justification: InvisibleFreeText.pipe(text({ min: 1, max: 500 })),
}));
export type TagMergeProposeRequest = z.infer<typeof TagMergeProposeRequest>;

export const TagMergeProposal = closed(() => ({
  id: UUID,
  status: z.literal('proposed'),
  expires_at: z.string(),
  preview_counts: closed({
    source_id: UUID,
    target_id: UUID,
    source_usages: COUNT,
    target_usages: COUNT,
    source_protected: COUNT,
    target_protected: COUNT,
    collisions: COUNT,
    source_equivalences: COUNT,
  }),
}));
export type TagMergeProposal = z.infer<typeof TagMergeProposal>;

export const TAG_MERGE_PROPOSE_CALL = define_call({
  path: 'classement/tag-merge-propose',
  request: TagMergeProposeRequest,
  response: TagMergeProposal,
});

export const TAG_MERGE_PAGE_SIZE = 100;

export const TagMergeListRequest = closed(() => ({
  offset: COUNT.max(100_000),
  limit: z.int().min(1).max(TAG_MERGE_PAGE_SIZE),
}));
export type TagMergeListRequest = z.infer<typeof TagMergeListRequest>;

/** Each row has `source_label`, `target_label`, `status` and `preview_counts`. */
export const TagMergeListResponse = z.array(open(() => ({}))).max(TAG_MERGE_PAGE_SIZE);
export type TagMergeListResponse = z.infer<typeof TagMergeListResponse>;

export const TAG_MERGE_LIST_CALL = define_call({
  path: 'classement/tag-merge-list',
  request: TagMergeListRequest,
  response: TagMergeListResponse,
});

export const TagMergeDetailRequest = closed(() => ({ id: UUID }));
export type TagMergeDetailRequest = z.infer<typeof TagMergeDetailRequest>;

export const TagMergeDetailResponse = open(() => ({}));
export type TagMergeDetailResponse = z.infer<typeof TagMergeDetailResponse>;

export const TAG_MERGE_DETAIL_CALL = define_call({
  path: 'classement/tag-merge-detail',
  request: TagMergeDetailRequest,
  response: TagMergeDetailResponse,
});

export const TagMergeApproveRequest = closed(() => ({
  proposal_id: UUID,
  /** Keeps the label of the source as an alias of the target. */
  retain_equivalence: z.boolean(),
}));
export type TagMergeApproveRequest = z.infer<typeof TagMergeApproveRequest>;

export const TagMergeRejectRequest = closed(() => ({
  proposal_id: UUID,
  reason: InvisibleFreeText.pipe(text({ max: 500 })).optional(),
}));
export type TagMergeRejectRequest = z.infer<typeof TagMergeRejectRequest>;

export const TagMergeDecision = closed(() => ({
  id: UUID,
  status: z.enum(['approved', 'rejected', 'stale', 'expired']),
  merge_id: UUID.nullable(),
  retain_equivalence: z.boolean().nullable(),
}));
export type TagMergeDecision = z.infer<typeof TagMergeDecision>;

export const TAG_MERGE_APPROVE_CALL = define_call({
  path: 'classement/tag-merge-approve',
  request: TagMergeApproveRequest,
  response: TagMergeDecision,
});

export const TAG_MERGE_REJECT_CALL = define_call({
  path: 'classement/tag-merge-reject',
  request: TagMergeRejectRequest,
  response: TagMergeDecision,
});

export const TagPurgeRequest = closed(() => ({}));
export type TagPurgeRequest = z.infer<typeof TagPurgeRequest>;

/** The number of unused tags, counted or purged. */
export const TagPurgeCount = closed(() => ({ nombre: COUNT }));
export type TagPurgeCount = z.infer<typeof TagPurgeCount>;

export const TAG_PURGE_COUNT_CALL = define_call({
  path: 'classement/compter-purgeables',
  request: TagPurgeRequest,
  response: TagPurgeCount,
});

export const TAG_PURGE_CALL = define_call({
  path: 'classement/purger-etiquettes',
  request: TagPurgeRequest,
  response: TagPurgeCount,
});
