/*
 * Declares the schemas and call descriptors for two kinds of wording: the labels of vocabulary
 * concepts, and the other names of single entities. Labels are read in batches; their variants can
 * be listed, set, then approved or rejected, and each such write states the revision that the
 * caller expects to find. Entity names have a list call, a manage call that covers several
 * actions, and a narrower call that can only propose. `VARIANT_KEY` and `VARIANT_DETAILS` hold the
 * fields that several requests share.
 */
import { z } from 'zod';
import { define_call } from '#contract/kit/call.ts';
import { COUNT } from '#contract/kit/numbers.ts';
import { closed, with_rules } from '#contract/kit/object-modes.ts';
import { text, trimmed_text } from '#contract/kit/text-limits.ts';
import { ENTERED_DATE, UUID } from '#contract/kit/text-patterns.ts';
import { VARIANT_CONCEPT_KINDS } from '#renderer/manifest/types/concept-kinds.ts';

/**
 * A plain constant, not a schema default: a natures request without `language` parses to
 * undefined, not to `fr`.
 */
export const DEFAULT_LANGUAGE = 'fr';

/** The languages in which the vocabulary has its own labels. */
export const VocabularyLanguage = z.enum(['fr', 'en']);
/**
 * Narrower than `LANGUAGE_TAG`: `de` is a valid tag for asking for concept labels, but not a
 * language of the natures request.
 */
export type VocabularyLanguage = z.infer<typeof VocabularyLanguage>;

/** The kinds of things that have a label. */
export const CONCEPT_KINDS = [
  'entity_nature',
  'attribute',
  'attribute_applicability',
  'list',
  'list_value',
  'relation_category',
  'relation_forward',
  'relation_reverse',
  'classification_category',
  'classification_tag',
  'declared_table',
  'legal_system',
] as const;

/** A language, perhaps with a script and a region. */
export const LANGUAGE_TAG_PATTERN = /^[a-z]{2,3}(-[A-Z][a-z]{3})?(-([A-Z]{2}|[0-9]{3}))?$/;

/**
 * Case matters: `fr`, `zh-Hant`, `fr-CA` and `es-419` pass, while `fr-ca` and `FR` fail.
 */
const LANGUAGE_TAG = text({ pattern: LANGUAGE_TAG_PATTERN });
/**
 * Takes 1 to 32 characters and starts with a letter, so no UUID fits: its 36 characters are too
 * many.
 */
const LEGAL_SYSTEM_CODE = text({ pattern: /^[a-z][a-z0-9-]{0,31}$/ });
/**
 * Refuses capital letters, which gives each id a single spelling and lets ids be compared as plain
 * strings.
 */
const LOWER_CASE_UUID = text({ pattern: /^[0-9a-f]{8}-[0-9a-f]{4}-[0-9a-f]{4}-[0-9a-f]{4}-[0-9a-f]{12}$/ });
/**
 * Loose because it holds either a UUID or the code of a legal system. Which of the two is right
 * depends on the kind of concept, and a single field cannot see that.
 */
const SOURCE_ID = text({ min: 1, max: 64 });
const CODE = text({ max: 64 });
const TEXT_OR_NULL = z.string().nullable();
/** Changes with the definition of the label. */
const REVISION_FINGERPRINT = text({ min: 32, max: 32 });
/** A counter, as a string so that large values keep their precision. */
const REVISION = text({ pattern: /^[1-9][0-9]{0,17}$/ });

export const NaturesRequest = closed(() => ({ language: VocabularyLanguage.optional() }));
export type NaturesRequest = z.infer<typeof NaturesRequest>;

/** The natures of entities, and the tables that show them. */
export const NaturesResponse = closed(() => ({
  dictionary: z
    .array(
      closed({
        source_id: UUID,
        code: CODE,
        label: text({ min: 1, max: 256 }),
        revision_fingerprint: REVISION_FINGERPRINT,
      }),
    )
    .max(2000),
  tables: z
    .array(
      closed({
        module_id: CODE,
        table_id: CODE,
        natures: z
          .array(
            closed({
              code: CODE,
              label: text({ max: 256 }),
              source_id: UUID,
              revision_fingerprint: REVISION_FINGERPRINT,
              description: text({ max: 4000 }).nullable(),
              /** Whether duplicates are searched among entities of this nature. */
              moteur_doublons: z.enum(['applique', 'hors_perimetre']),
            }),
          )
          .max(16),
      }),
    )
    .max(100),
}));
/**
 * A nature may occur both in `dictionary` and under one or more tables. Only the dictionary entry
 * must have a label that is not empty; under a table, an empty label parses.
 */
export type NaturesResponse = z.infer<typeof NaturesResponse>;

export const NATURES_CALL = define_call({
  path: 'entites/natures',
  request: NaturesRequest,
  response: NaturesResponse,
});

/**
 * The rule is attached to the whole object because the valid form of `source_id` follows from
 * `kind`.
 */
const ConceptLabelQuery = with_rules(
  closed(() => ({ kind: z.enum(CONCEPT_KINDS), source_id: SOURCE_ID, system: text({ max: 64 }).nullable() })),
  [
    {
      // With the kind `legal_system`, the id `fr` passes; with `attribute` it fails, as a UUID is
      // expected. `safeParse` reports a mismatch as a result instead of throwing, which is what a
      // yes-or-no rule needs.
      holds: ({ kind, source_id }) =>
        (kind === 'legal_system' ? LEGAL_SYSTEM_CODE : LOWER_CASE_UUID).safeParse(source_id).success,
    },
  ],
);

/**
 * One language serves the whole batch, whereas each query names its own legal system. A single bad
 * query makes the entire request fail.
 */
export const ConceptLabelsRequest = closed(() => ({
  requests: z.array(ConceptLabelQuery).max(2000),
  language: LANGUAGE_TAG,
}));
export type ConceptLabelsRequest = z.infer<typeof ConceptLabelsRequest>;

/**
 * Labels are matched to queries by `request_index`, not by position, and the schema does not
 * demand one for each query. The cap equals that of the request; if only the request's cap grew, a
 * full set of answers would no longer fit. `display_label` can be null, so callers need a
 * fallback.
 */
export const ConceptLabelsResponse = closed(() => ({
  labels: z
    .array(
      closed({
        /** The index of the matching request in `requests`. */
        request_index: COUNT,
        concept_kind: z.string(),
        source_id: z.string(),
        requested_system: TEXT_OR_NULL,
        display_label: TEXT_OR_NULL,
        revision_fingerprint: REVISION_FINGERPRINT,
      }),
    )
    .max(2000),
}));
export type ConceptLabelsResponse = z.infer<typeof ConceptLabelsResponse>;

export const CONCEPT_LABELS_CALL = define_call({
  path: 'entites/concept-labels',
  request: ConceptLabelsRequest,
  response: ConceptLabelsResponse,
});

/**
 * Shared by the variant record and by the reply to a write. The names of entities have their own,
 * shorter list of statuses, without `rejected`.
 */
const REVIEW_STATUS = z.enum(['proposed', 'approved', 'rejected']);

/** Another label of a concept, in one language and perhaps one legal system. */
export const ConceptLabelVariantRecord = closed(() => ({
  variant_id: UUID,
  concept_kind: z.enum(CONCEPT_KINDS),
  source_id: z.string(),
  /** Null: a variant of the platform. */
  company_id: UUID.nullable(),
  language: LANGUAGE_TAG,
  legal_system: TEXT_OR_NULL,
  label: z.string(),
  gloss: TEXT_OR_NULL,
  review_status: REVIEW_STATUS,
  origin: z.enum(['human', 'agent', 'process', 'pack']),
  machine_translated: z.boolean(),
  revision: REVISION,
  proposed_by: UUID.nullable(),
  proposed_credential: TEXT_OR_NULL,
  approved_by: UUID.nullable(),
  approved_at: TEXT_OR_NULL,
}));
/**
 * The approval fields are nullable independently of `review_status`; the schema does not check
 * that an approved variant names its approver.
 */
export type ConceptLabelVariantRecord = z.infer<typeof ConceptLabelVariantRecord>;

export const ConceptLabelVariantsRequest = closed(() => ({ kind: z.enum(CONCEPT_KINDS), source_id: SOURCE_ID }));
export type ConceptLabelVariantsRequest = z.infer<typeof ConceptLabelVariantsRequest>;

/**
 * The concept is stated once for the whole list. There is no truncation flag, and a 257th variant
 * would make the response fail.
 */
export const ConceptLabelVariantsResponse = closed(() => ({
  concept_kind: z.enum(CONCEPT_KINDS),
  source_id: z.string(),
  variants: z.array(ConceptLabelVariantRecord).max(256),
}));
export type ConceptLabelVariantsResponse = z.infer<typeof ConceptLabelVariantsResponse>;

export const CONCEPT_LABEL_VARIANTS_CALL = define_call({
  path: 'entites/concept-label-variants',
  request: ConceptLabelVariantsRequest,
  response: ConceptLabelVariantsResponse,
});

/**
 * A plain object of schemas, not a schema, so that it can be spread into several requests. Writes
 * address a variant by these four fields rather than by its `variant_id`. `legal_system` may be
 * null but must be sent.
 */
const VARIANT_KEY = {
  kind: z.enum(VARIANT_CONCEPT_KINDS),
  source_id: LOWER_CASE_UUID,
  legal_system: LEGAL_SYSTEM_CODE.nullable(),
  language: LANGUAGE_TAG,
};

/**
 * `expected_revision` guards against overwriting a change made since the caller last read the
 * variant. Revisions start at 1, so `0` does not parse and null is the only way to say that no
 * variant exists yet.
 */
export const ConceptLabelSetRequest = closed(() => ({
  ...VARIANT_KEY,
  label: trimmed_text(1, 200),
  gloss: text({ max: 1000 }).nullable(),
  machine_translated: z.boolean(),
  /** The revision of the firm's variant being replaced; null if there is none. */
  expected_revision: REVISION.nullable(),
}));
export type ConceptLabelSetRequest = z.infer<typeof ConceptLabelSetRequest>;

/** Approves or rejects a variant at the revision that was read. */
export const ConceptLabelDecisionRequest = closed(() => ({ ...VARIANT_KEY, expected_revision: REVISION }));
/**
 * Here `expected_revision` cannot be null, unlike in `ConceptLabelSetRequest`: a decision needs an
 * existing variant.
 */
export type ConceptLabelDecisionRequest = z.infer<typeof ConceptLabelDecisionRequest>;

/** The variant that was set, approved or rejected. */
export const ConceptLabelVariant = closed(() => ({
  variant_id: UUID,
  concept_kind: z.enum(VARIANT_CONCEPT_KINDS),
  source_id: z.string(),
  legal_system: TEXT_OR_NULL,
  language: LANGUAGE_TAG,
  review_status: REVIEW_STATUS,
  origin: z.enum(['human', 'agent']),
  machine_translated: z.boolean(),
  revision: REVISION,
}));
export type ConceptLabelVariant = z.infer<typeof ConceptLabelVariant>;

/**
 * The reply omits the label text but carries the `revision`, which is the value to send as
 * `expected_revision` in a later decision.
 */
export const CONCEPT_LABEL_SET_CALL = define_call({
  path: 'entites/concept-label-set',
  request: ConceptLabelSetRequest,
  response: ConceptLabelVariant,
});

/**
 * Approval and rejection take the same request and give the same reply; the path alone makes the
 * difference. Sending a request to the wrong one would therefore raise no validation error.
 */
export const CONCEPT_LABEL_APPROVE_CALL = define_call({
  path: 'entites/concept-label-approve',
  request: ConceptLabelDecisionRequest,
  response: ConceptLabelVariant,
});

export const CONCEPT_LABEL_REJECT_CALL = define_call({
  path: 'entites/concept-label-reject',
  request: ConceptLabelDecisionRequest,
  response: ConceptLabelVariant,
});

/**
 * Leaves out `official`, which `NameVariant` adds for reading. Callers can thus receive an
 * official name but cannot create one through these requests.
 */
export const NAME_VARIANT_KINDS = ['translation', 'transliteration', 'former', 'acronym', 'alias'] as const;
export type NameVariantKind = (typeof NAME_VARIANT_KINDS)[number];

/**
 * Has the same limits as `variant` in `NameVariant`, so a name accepted here also fits the list
 * response.
 */
const VARIANT_NAME = trimmed_text(1, 256);

/** Another name of an entity. */
export const NameVariant = closed(() => ({
  id: UUID,
  node_id: UUID,
  variant: text({ min: 1, max: 256 }),
  kind: z.enum(['official', ...NAME_VARIANT_KINDS]),
  language: TEXT_OR_NULL,
  script: TEXT_OR_NULL,
  provenance: z.enum(['manual', 'extracted', 'inferred', 'imported', 'enriched']),
  status: z.enum(['proposed', 'approved']),
  source: z.enum(['manual', 'official', 'trade_names', 'legacy_alias']),
  valid_from: TEXT_OR_NULL,
  valid_to: TEXT_OR_NULL,
}));
export type NameVariant = z.infer<typeof NameVariant>;

export const NameVariantListRequest = closed(() => ({ node_id: UUID }));
export type NameVariantListRequest = z.infer<typeof NameVariantListRequest>;

/**
 * `truncated` is needed because a list of exactly 200 could be complete or cut. A 201st entry
 * would fail to parse.
 */
export const NameVariantListResponse = closed(() => ({
  variants: z.array(NameVariant).max(200),
  truncated: z.boolean(),
}));
export type NameVariantListResponse = z.infer<typeof NameVariantListResponse>;

export const NAME_VARIANT_LIST_CALL = define_call({
  path: 'entites/name-variant-list',
  request: NameVariantListRequest,
  response: NameVariantListResponse,
});

/**
 * This language pattern differs from `LANGUAGE_TAG`: `zh-hant` passes here and fails there, and
 * `zh-Hant` the reverse. A value cannot be copied from one to the other unchecked. A script such
 * as `Hant` has its own field. All four keys must be sent, with null for those that do not apply.
 */
const VARIANT_DETAILS = {
  language: text({ pattern: /^[a-z]{2,3}(-[a-z0-9]{2,8})*$/ }).nullable(),
  script: text({ pattern: /^[A-Z][a-z]{3}$/ }).nullable(),
  valid_from: ENTERED_DATE.nullable(),
  valid_to: ENTERED_DATE.nullable(),
};

/**
 * One shape serves all six actions, so `variant_id`, `variant` and `kind` are nullable. Which of
 * them an action needs is not expressed here: `add` with a null `variant` parses, and the handler
 * has to decide.
 */
export const NameVariantManageRequest = closed(() => ({
  action: z.enum(['add', 'propose', 'update', 'stop', 'approve', 'reject']),
  node_id: UUID,
  variant_id: UUID.nullable(),
  variant: VARIANT_NAME.nullable(),
  kind: z.enum(NAME_VARIANT_KINDS).nullable(),
  ...VARIANT_DETAILS,
}));
export type NameVariantManageRequest = z.infer<typeof NameVariantManageRequest>;

/**
 * Returns only the id, so a caller that wants the resulting status or dates has to read the list
 * again.
 */
export const NameVariantManageResponse = closed(() => ({ id: UUID }));
export type NameVariantManageResponse = z.infer<typeof NameVariantManageResponse>;

/**
 * Carries both flags because the same path can add a name or change an existing one, depending on
 * `action`.
 */
export const NAME_VARIANT_MANAGE_CALL = define_call({
  path: 'entites/name-variant-manage',
  request: NameVariantManageRequest,
  response: NameVariantManageResponse,
  creates: true,
  replaces: true,
});

/** For external assistants, which can only propose. Same response as `NameVariantManageRequest`. */
export const NameVariantProposeRequest = closed(() => ({
  node_id: UUID,
  variant: VARIANT_NAME,
  kind: z.enum(NAME_VARIANT_KINDS),
  ...VARIANT_DETAILS,
}));
export type NameVariantProposeRequest = z.infer<typeof NameVariantProposeRequest>;

/**
 * Marked `creates` only: its request has neither `action` nor `variant_id`, so it cannot point at
 * an existing variant. For the same reason `variant` and `kind` are required and not nullable.
 */
export const NAME_VARIANT_PROPOSE_CALL = define_call({
  path: 'entites/name-variant-propose',
  request: NameVariantProposeRequest,
  response: NameVariantManageResponse,
  creates: true,
});
