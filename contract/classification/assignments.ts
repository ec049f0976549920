import { z } from 'zod';
import { define_call } from '#contract/kit/call.ts';
import { all_different_ids } from '#contract/kit/distinct.ts';
import { COUNT } from '#contract/kit/numbers.ts';
import { closed, open, with_rules } from '#contract/kit/object-modes.ts';
import { listed_name, text, trimmed_text } from '#contract/kit/text-limits.ts';
import {
  CLASSIFICATION_HARD_CAPS,
  ClassificationKind,
  TIMESTAMP_WITH_OFFSET,
  UUID,
} from '#contract/kit/text-patterns.ts';

const LABEL = trimmed_text(1, 120);
const OFFSET = COUNT.max(100_000);
/** The record ids of a bulk read. */
const READ_IDS = z.array(UUID).min(1).max(50);

/** A node of the entity graph, a document, or a row of a firm's own table. */
export const ResourceRef = z.union([
  closed(() => ({ noeud_id: UUID })),
  closed(() => ({ document_id: UUID })),
  closed(() => ({ ligne_id: UUID })),
]);
export type ResourceRef = z.infer<typeof ResourceRef>;

/** A category or tag assigned to a resource. */
export const ClassificationValue = closed(() => ({
  classement: ClassificationKind,
  valeur_id: UUID,
  libelle: z.string(),
  description: z.string().nullish(),
  provenance: z.string().optional(),
  ressource: ResourceRef.optional(),
  /** Identifies the assignment when it is approved or refused. */
  assignation_id: UUID.optional(),
  approbation: z.string().nullish(),
  /** Approved or set by a person: agents may not remove it. */
  protegee: z.boolean().optional(),
  approuvee_par: UUID.nullish(),
  approuvee_le: TIMESTAMP_WITH_OFFSET.nullish(),
}));
export type ClassificationValue = z.infer<typeof ClassificationValue>;

export const ClassificationAssignRequest = with_rules(
  closed(() => ({
    ressource: ResourceRef,
    classement: ClassificationKind,
    categories: z
      .array(z.union([closed({ id: UUID }), closed({ label: LABEL })]))
      .max(CLASSIFICATION_HARD_CAPS.categories)
      .optional(),
    etiquettes: z.array(LABEL).max(CLASSIFICATION_HARD_CAPS.etiquettes).optional(),
  })),
  [{ holds: has_values_of_its_kind, message: 'Valeurs de classement absentes ou incompatibles' }],
);
export type ClassificationAssignRequest = z.infer<typeof ClassificationAssignRequest>;

type AssignedValues = { classement: ClassificationKind; categories?: unknown[]; etiquettes?: unknown[] };

function has_values_of_its_kind({ classement, categories, etiquettes }: AssignedValues): boolean {
  const [values, others] = classement === 'categories' ? [categories, etiquettes] : [etiquettes, categories];
  return values !== undefined && values.length > 0 && others === undefined;
}

export const ClassificationRetireRequest = closed(() => ({
  ressource: ResourceRef,
  classement: ClassificationKind,
  valeur_ids: z.array(UUID).min(1).max(20),
}));
export type ClassificationRetireRequest = z.infer<typeof ClassificationRetireRequest>;

/** What an assignment or a removal changed. */
export const ClassificationChangeResult = closed(() => ({
  noeud_id: UUID.optional(),
  ligne_id: UUID.optional(),
  classement: ClassificationKind,
  valeur_ids: z.array(UUID),
  nombre: COUNT,
  /** The values that were kept without being approved. */
  valeurs_conservees_sans_approbation: COUNT.default(0),
}));
export type ClassificationChangeResult = z.infer<typeof ClassificationChangeResult>;

export const CLASSIFICATION_ASSIGN_CALL = define_call({
  path: 'classement/assigner',
  request: ClassificationAssignRequest,
  response: ClassificationChangeResult,
});

export const CLASSIFICATION_RETIRE_CALL = define_call({
  path: 'classement/retirer',
  request: ClassificationRetireRequest,
  response: ClassificationChangeResult,
});

export const AssignmentRefuseRequest = closed(() => ({
  classement: ClassificationKind,
  assignation_ids: with_rules(z.array(UUID).min(1).max(100), [{ holds: all_different_ids }]),
}));
export type AssignmentRefuseRequest = z.infer<typeof AssignmentRefuseRequest>;

export const AssignmentRefuseResponse = closed(() => ({
  refusees: z.int().min(1),
  /** The receipt with which the refusal can be undone. */
  recu_id: UUID,
}));
export type AssignmentRefuseResponse = z.infer<typeof AssignmentRefuseResponse>;

export const ASSIGNMENT_REFUSE_CALL = define_call({
  path: 'classement/refuser',
  request: AssignmentRefuseRequest,
  response: AssignmentRefuseResponse,
});

/** The values of one resource, or of many documents. */
export const ClassificationListRequest = with_rules(
  closed(() => ({
    ressource: ResourceRef.optional(),
    ressources: z
      .array(closed({ document_id: UUID }))
      .min(1)
      .max(200)
      .optional(),
    limite: z.int().min(1).max(200).default(50),
    /** The `curseur_suivant` of the previous page. */
    curseur: text({ min: 1, max: 256 }).optional(),
  })),
  [
    {
      holds: ({ ressource, ressources }) => ressource === undefined || ressources === undefined,
      message: 'Une seule forme de ressource est admise',
    },
  ],
);
export type ClassificationListRequest = z.infer<typeof ClassificationListRequest>;

export const ClassificationListResponse = closed(() => ({
  valeurs: z.array(ClassificationValue),
  /** Null on the last page. */
  curseur_suivant: z.string().nullable(),
}));
export type ClassificationListResponse = z.infer<typeof ClassificationListResponse>;

export const CLASSIFICATION_LIST_CALL = define_call({
  path: 'classement/lister',
  request: ClassificationListRequest,
  response: ClassificationListResponse,
});

export const AssignmentApproveRequest = closed(() => ({ classement: ClassificationKind, assignation_id: UUID }));
export type AssignmentApproveRequest = z.infer<typeof AssignmentApproveRequest>;

export const AssignmentApproveResponse = closed(() => ({
  resultat: z.enum(['approuvee', 'deja_protegee']),
  noeud_id: UUID.optional(),
  ligne_id: UUID.optional(),
  valeur_id: UUID,
  classement: ClassificationKind,
}));
export type AssignmentApproveResponse = z.infer<typeof AssignmentApproveResponse>;

export const ASSIGNMENT_APPROVE_CALL = define_call({
  path: 'classement/approuver',
  request: AssignmentApproveRequest,
  response: AssignmentApproveResponse,
});

const ONE_RESOURCE = {
  document_id: UUID.optional(),
  noeud_id: UUID.optional(),
  ligne_id: UUID.optional(),
};
const REPLACING_LABELS = z.array(listed_name(120)).max(20).nullish();

/** Replaces the categories, the tags or both; an omitted vocabulary is left unchanged. */
export const ClassificationReplaceRequest = with_rules(
  closed(() => ({ ...ONE_RESOURCE, categories: REPLACING_LABELS, etiquettes: REPLACING_LABELS })),
  [
    {
      holds: ({ categories, etiquettes }) => categories !== undefined || etiquettes !== undefined,
      message: 'Au moins un axe doit être fourni',
    },
    {
      holds: ({ document_id, noeud_id, ligne_id }) =>
        [document_id, noeud_id, ligne_id].filter((id) => id !== undefined).length === 1,
      message: 'Une seule ressource doit être fournie',
    },
  ],
);
export type ClassificationReplaceRequest = z.infer<typeof ClassificationReplaceRequest>;

export const ClassificationReplaceResponse = closed(() => ({
  ...ONE_RESOURCE,
  valeurs_conservees_sans_approbation: COUNT,
}));
export type ClassificationReplaceResponse = z.infer<typeof ClassificationReplaceResponse>;

export const CLASSIFICATION_REPLACE_CALL = define_call({
  path: 'classement/remplacer',
  request: ClassificationReplaceRequest,
  response: ClassificationReplaceResponse,
  replaces: true,
});

/** The firm's cap for a declared table or for one of its own, or how many documents are above their cap. */
export const ClassificationLimitsRequest = z.discriminatedUnion('projection', [
  closed(() => ({
    projection: z.literal('limit'),
    table: text({ min: 1, max: 128, pattern: /^[a-z][a-z0-9_]*$/ }),
    vocabulary: ClassificationKind,
  })),
  closed(() => ({ projection: z.literal('row_limit'), table_id: UUID, vocabulary: ClassificationKind })),
  closed(() => ({ projection: z.literal('excess') })),
  closed(() => ({ projection: z.literal('excess_labels') })),
]);
export type ClassificationLimitsRequest = z.infer<typeof ClassificationLimitsRequest>;

/** An integer, possibly as a string. */
export const ClassificationLimitsResponse = z.union([COUNT, text({ pattern: /^\d+$/ })]);
export type ClassificationLimitsResponse = z.infer<typeof ClassificationLimitsResponse>;

export const CLASSIFICATION_LIMITS_CALL = define_call({
  path: 'classement/classification-limits',
  request: ClassificationLimitsRequest,
  response: ClassificationLimitsResponse,
});

export const ClassificationDataRequest = z.discriminatedUnion('projection', [
  closed(() => ({ projection: z.literal('row_classifications'), row_ids: READ_IDS, offset: OFFSET })),
  /** How much each value is used: `value`, `doc_count`, `first_used`, `last_used`. */
  closed(() => ({ projection: z.literal('usage'), dimension: z.enum(['category', 'tag']), offset: COUNT.max(20_000) })),
  /** One row, `record_count`: the records with this category that `usage` leaves out, such as trashed documents. */
  closed(() => ({ projection: z.literal('other_records'), category_id: UUID })),
  /** The labels that categories had when records were classified, where they differ from today's: `id`, `label`. */
  closed(() => ({ projection: z.literal('former_labels') })),
  /** The tags that the firm uses on any record: `label`. */
  closed(() => ({ projection: z.literal('tags'), offset: COUNT.max(20_000) })),
  /** The nodes that have a tag: `noeud_id`. */
  closed(() => ({
    projection: z.literal('tag_nodes'),
    code: text({ min: 1, max: 64 }),
    label: text({ min: 1, max: 120 }),
    offset: OFFSET,
  })),
  /** `id`, `title`, `created_at`. */
  closed(() => ({ projection: z.literal('document_page'), offset: OFFSET })),
  /** The node of each document: `document_id`, `noeud_id`. */
  closed(() => ({ projection: z.literal('resolve_documents'), document_ids: READ_IDS })),
  closed(() => ({ projection: z.literal('document_nodes'), document_ids: READ_IDS, type_id: UUID })),
  closed(() => ({ projection: z.literal('classifications'), node_ids: READ_IDS, offset: OFFSET })),
]);
export type ClassificationDataRequest = z.infer<typeof ClassificationDataRequest>;

/** Rows of one page of classifications or of their use; a shorter page is the last one. */
export const CLASSIFICATIONS_PAGE_SIZE = 1000;
/** Rows of one page of documents. */
export const TAG_DOCUMENTS_PAGE_SIZE = 50;

export const ClassificationDataResponse = z.array(open(() => ({}))).max(CLASSIFICATIONS_PAGE_SIZE);
export type ClassificationDataResponse = z.infer<typeof ClassificationDataResponse>;

export const CLASSIFICATION_DATA_CALL = define_call({
  path: 'classement/classification-data',
  request: ClassificationDataRequest,
  response: ClassificationDataResponse,
});
