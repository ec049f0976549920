import { z } from 'zod';
import { define_call } from '#contract/kit/call.ts';
import { all_different } from '#contract/kit/distinct.ts';
import { without_accents } from '#contract/kit/letter-forms.ts';
import { COUNT } from '#contract/kit/numbers.ts';
import { closed, stripping, with_rules } from '#contract/kit/object-modes.ts';
import { count_characters, text, within_char_limit } from '#contract/kit/text-limits.ts';
import {
  RELATION_DIRECTION,
  RELATION_TYPE_CODE,
  RESOURCE_CODE,
  TRIMMED_TYPE_CODE,
  UUID,
} from '#contract/kit/text-patterns.ts';

/** Limits of one read: rows, target tables and relations. */
export const RELATIONS_READ_ROWS_MAX = 100;
export const RELATIONS_TABLES_MAX = 16;
export const RELATIONS_READ_MAX = 1000;
/** Maximum number of relations per cell; a cell with more is reported as incomplete. */
export const RELATIONS_PER_CELL_MAX = 20;
export const RELATION_TARGETS_MAX = 50;
export const RELATIONS_TERM_MAX = 200;
/** Maximum number of relation types listed per target. */
export const RELATION_TYPES_PER_TARGET_MAX = 16;
export const RELATIONS_COLUMN_ROWS_MAX = 50_000;
/** In characters of the normalised term. */
export const RELATIONS_COLUMN_TERM_MAX = 200;
export const RELATIONS_COLUMN_VALUES_MAX = 50;
/** Maximum length of a target's label. */
export const RELATION_LABEL_MAX = 256;

export const RELATION_DIRECTIONS = ['sortant', 'entrant', 'les_deux'] as const;
export type RelationDirection = (typeof RELATION_DIRECTIONS)[number];
export const RELATION_COLUMN_OPERATIONS = ['tri', 'contient', 'lie_a', 'valeurs'] as const;
export type RelationColumnOperation = (typeof RELATION_COLUMN_OPERATIONS)[number];
export const RELATION_STATUSES = ['proposed', 'approved'] as const;
export type RelationStatus = (typeof RELATION_STATUSES)[number];

/** Maps former resource ids, which are still accepted, to the module that replaced them. */
export const RESOURCE_ALIASES: Readonly<Record<string, string>> = { entites: 'annuaire' };

const TABLES = z.array(RESOURCE_CODE).min(1).max(RELATIONS_TABLES_MAX);
const ROW_IDS = z.array(UUID).max(RELATIONS_COLUMN_ROWS_MAX);
const CUT_LABEL = z
  .string()
  .overwrite((label) => label.slice(0, RELATION_LABEL_MAX))
  .nullable();

/** Warns that the call used a former resource id. */
export const ResourceAliasWarning = closed(() => ({
  code: z.literal('resource_alias_deprecated'),
  message: text({ max: 600 }),
  replaced_by: z.array(RESOURCE_CODE).max(16),
}));
export type ResourceAliasWarning = z.infer<typeof ResourceAliasWarning>;

const WARNINGS = { warnings: z.array(ResourceAliasWarning).max(3).optional() };

/** Which relation types an entity of this nature can have. */
export const RelationApplicabilityRequest = closed(() => ({
  nature_source: TRIMMED_TYPE_CODE,
  sens: z.enum(RELATION_DIRECTIONS).default('sortant'),
}));
export type RelationApplicabilityRequest = z.infer<typeof RelationApplicabilityRequest>;

export const RelationApplicableType = stripping(() => ({
  type_code: z.string(),
  sens: RELATION_DIRECTION.default('sortant'),
  label_forward: z.string(),
  label_reverse: z.string(),
  type_description: z.string().nullable(),
  categorie_code: z.string().nullable(),
  categorie_label: z.string().nullable(),
  natures_cibles: z.array(z.string()).min(1),
  origine: z.enum(['systeme', 'cabinet']),
}));
export type RelationApplicableType = z.infer<typeof RelationApplicableType>;

export const RelationApplicabilityResponse = stripping(() => ({
  ...WARNINGS,
  types: z.array(RelationApplicableType),
  categories: z.array(
    stripping({
      categorie_code: z.string(),
      categorie_label: z.string().nullable(),
      categorie_description: z.string().nullable(),
    }),
  ),
}));
export type RelationApplicabilityResponse = z.infer<typeof RelationApplicabilityResponse>;

export const RELATION_APPLICABILITY_CALL = define_call({
  path: 'relations/applicabilite',
  request: RelationApplicabilityRequest,
  response: RelationApplicabilityResponse,
});

/** What a relation of one type can point to, or what a row of a table can be related to in another one. */
export const RelationTargetsRequest = with_rules(
  closed(() => ({
    type_code: TRIMMED_TYPE_CODE.optional(),
    ressource: RESOURCE_CODE.optional(),
    table: RESOURCE_CODE.optional(),
    ligne_id: UUID.optional(),
    /** Used instead of an id for a row that isn't created yet. */
    nature_ligne: text({ max: 64, pattern: /^[a-z_]+$/ }).optional(),
    terme: text({ max: RELATIONS_TERM_MAX }),
    limite: z.int().min(1).max(RELATION_TARGETS_MAX).optional(),
  })),
  [
    {
      holds: has_one_target_mode,
      message:
        'RELATIONS_CIBLES_MODE_INVALIDE: choisir type_code ou ressource, table et exactement une ligne_id ou nature_ligne',
    },
  ],
);
export type RelationTargetsRequest = z.infer<typeof RelationTargetsRequest>;

type TargetMode = Partial<Record<'type_code' | 'ressource' | 'table' | 'ligne_id' | 'nature_ligne', string>>;

function has_one_target_mode({ type_code, ressource, table, ligne_id, nature_ligne }: TargetMode): boolean {
  const row_fields = [ressource, table, ligne_id, nature_ligne].filter((field) => field !== undefined);
  if (type_code !== undefined) return row_fields.length === 0;
  return ressource !== undefined && table !== undefined && row_fields.length === 3;
}

export const RelationTarget = stripping(() => ({
  noeud_id: UUID,
  nature_code: z.string(),
  designation: z.string().nullable(),
  statut: z.string().nullable(),
  /** What tells namesakes apart: a person's date of birth and town, a company's number. */
  detail: z.string().nullable().optional(),
}));
export type RelationTarget = z.infer<typeof RelationTarget>;

/** The answer to a search by relation type. */
export const RelationTargetsResponse = stripping(() => ({
  ...WARNINGS,
  cibles: z.array(RelationTarget),
  tronque: z.boolean().default(false),
}));
export type RelationTargetsResponse = z.infer<typeof RelationTargetsResponse>;

export const RELATION_TARGETS_CALL = define_call({
  path: 'relations/cibles',
  request: RelationTargetsRequest,
  response: RelationTargetsResponse,
});

/** The answer to a search for a table row. */
export const RelationTableTargetsResponse = stripping(() => ({
  ...WARNINGS,
  /** The row; without a node it can't be related yet. */
  ligne: stripping({ nature: z.string().nullable(), noeud_id: UUID.nullable() }),
  cibles: z
    .array(
      RelationTarget.extend({
        designation: text({ max: RELATION_LABEL_MAX }),
        ref_id: UUID.nullable(),
        /** The relation types that can link the row to this target. */
        types: z
          .array(
            stripping({
              type_code: RELATION_TYPE_CODE,
              sens: RELATION_DIRECTION,
              libelle: text({ max: RELATION_LABEL_MAX }),
            }),
          )
          .max(RELATION_TYPES_PER_TARGET_MAX),
      }),
    )
    .max(RELATION_TARGETS_MAX),
  tronque: z.boolean(),
  /** What the search left out. */
  degradations: z
    .array(
      z.discriminatedUnion('code', [
        stripping({ code: z.literal('TERME_TROP_COURT') }),
        stripping({ code: z.literal('LIGNE_SANS_NOEUD') }),
        stripping({ code: z.literal('RELATIONS_TYPES_PAR_CIBLE_MAX'), noeud_id: UUID }),
      ]),
    )
    .max(RELATION_TARGETS_MAX),
}));
export type RelationTableTargetsResponse = z.infer<typeof RelationTableTargetsResponse>;

export const RELATION_TABLE_TARGETS_CALL = define_call({
  path: 'relations/cibles',
  request: RelationTargetsRequest,
  response: RelationTableTargetsResponse,
});

/** Reads the relations of some rows. Callers identify validation errors by the path and code. */
export const RelationsReadRequest = with_rules(
  closed(() => ({
    ressource: RESOURCE_CODE,
    ligne_ids: z.array(UUID).max(RELATIONS_READ_ROWS_MAX),
    tables: TABLES.optional(),
    sens: z.enum(RELATION_DIRECTIONS).optional(),
  })),
  [
    {
      path: ['tables'],
      holds: ({ ressource, tables }) => tables !== undefined || reads_without_tables(ressource),
      message: 'RELATIONS_TABLES_REQUISES: une table générée exige tables',
    },
    {
      path: ['sens'],
      holds: ({ sens, tables }) => sens === undefined || tables !== undefined,
      message: 'RELATIONS_SENS_SANS_TABLES: sens exige tables',
    },
    {
      path: ['tables'],
      holds: ({ tables = [] }) => all_different(tables),
      message: 'RELATIONS_TABLE_DUPLIQUEE: tables doit être sans doublon',
    },
  ],
);
export type RelationsReadRequest = z.infer<typeof RelationsReadRequest>;

function reads_without_tables(resource: string): boolean {
  return resource === 'documents' || Object.hasOwn(RESOURCE_ALIASES, resource);
}

export const RelationRow = stripping(() => ({
  relation_id: UUID.nullable().default(null),
  status: z.enum(RELATION_STATUSES).default('approved'),
  ligne_id: UUID,
  /** The table of the target. */
  table_id: z.string().nullable().default(null),
  sens: RELATION_DIRECTION.default('sortant'),
  type_code: z.string(),
  type_libelle: z.string().nullable().default(null),
  cible_id: UUID,
  cible_libelle: CUT_LABEL,
  cible_nature: z.string(),
}));
export type RelationRow = z.infer<typeof RelationRow>;

export const RelationsReadResponse = stripping(() => ({
  ...WARNINGS,
  relations: z.array(RelationRow).max(RELATIONS_READ_MAX),
  /** The cells that have more relations than this answer holds. */
  cellules_incompletes: z
    .array(stripping({ ligne_id: UUID, table_id: z.string() }))
    .max(RELATIONS_READ_ROWS_MAX * RELATIONS_TABLES_MAX)
    .default([]),
  lignes_non_lues: z.array(UUID).max(RELATIONS_READ_ROWS_MAX).default([]),
  tronque: z.boolean(),
}));
export type RelationsReadResponse = z.infer<typeof RelationsReadResponse>;

export const RELATIONS_READ_CALL = define_call({
  path: 'relations/lire',
  request: RelationsReadRequest,
  response: RelationsReadResponse,
});

/** Sorts or filters a whole table by one of its relation columns, or lists the values of that column. */
export const RelationColumnRequest = with_rules(
  closed(() => ({
    ressource: RESOURCE_CODE,
    table: RESOURCE_CODE,
    operation: z.enum(RELATION_COLUMN_OPERATIONS),
    terme: text({ trim: true }).optional(),
    cible_id: UUID.optional(),
    limite: z.int().min(1).optional(),
  })),
  [
    { holds: has_fitting_term, message: 'RELATIONS_COLONNE_TERME_INVALIDE' },
    {
      holds: ({ operation, cible_id }) => (operation === 'lie_a') === (cible_id !== undefined),
      message: 'RELATIONS_COLONNE_CIBLE_INVALIDE',
    },
    {
      holds: ({ operation, limite = 1 }) =>
        limite <= (operation === 'valeurs' ? RELATIONS_COLUMN_VALUES_MAX : RELATIONS_COLUMN_ROWS_MAX),
      message: 'RELATIONS_COLONNE_LIMITE_INVALIDE',
    },
  ],
);
export type RelationColumnRequest = z.infer<typeof RelationColumnRequest>;

/** A longer term isn't normalised to count its characters: that would take seconds. */
const TERM_SOURCE_MAX = 10 * RELATIONS_COLUMN_TERM_MAX;
/** Minimum length of the normalised term, by operation. */
const TERM_MIN: Partial<Record<RelationColumnOperation, number>> = { contient: 1, valeurs: 2 };

function has_fitting_term({ operation, terme }: { operation: RelationColumnOperation; terme?: string }): boolean {
  const min = TERM_MIN[operation];
  if (terme === undefined) return min === undefined;
  if (min === undefined || terme.length > TERM_SOURCE_MAX) return false;
  const normalised = normalise_term(terme);
  return within_char_limit(normalised, RELATIONS_COLUMN_TERM_MAX) && count_characters(normalised) >= min;
}

/** Without accents, case and repeated white space. */
function normalise_term(term: string): string {
  return without_accents(term, 'NFKD').toLowerCase().replace(/\s+/g, ' ').trim();
}

const FILTERED_ROWS = { ...WARNINGS, lignes: ROW_IDS, total: COUNT, tronque: z.boolean() };

export const RelationColumnResponse = z.discriminatedUnion('operation', [
  with_rules(
    stripping(() => ({
      operation: z.literal('tri'),
      ...FILTERED_ROWS,
      /** The rank of each row. */
      rangs: z.array(z.int().min(1)).max(RELATIONS_COLUMN_ROWS_MAX),
    })),
    [{ holds: ({ lignes, rangs }) => lignes.length === rangs.length }],
  ),
  stripping(() => ({ operation: z.literal('contient'), ...FILTERED_ROWS, cible: z.null().optional() })),
  stripping(() => ({
    operation: z.literal('lie_a'),
    ...FILTERED_ROWS,
    cible: stripping({ libelle: CUT_LABEL, nature: z.string() }).nullable(),
  })),
  stripping(() => ({
    operation: z.literal('valeurs'),
    ...WARNINGS,
    cibles: z
      .array(stripping({ cible_id: UUID, libelle: CUT_LABEL, nature: z.string() }))
      .max(RELATIONS_COLUMN_VALUES_MAX),
    tronque: z.boolean(),
  })),
]);
export type RelationColumnResponse = z.infer<typeof RelationColumnResponse>;

export const RELATION_COLUMN_CALL = define_call({
  path: 'relations/colonne',
  request: RelationColumnRequest,
  response: RelationColumnResponse,
});
