import { z } from 'zod';
import { define_call } from '#contract/kit/call.ts';
import { COUNT } from '#contract/kit/numbers.ts';
import { closed, open } from '#contract/kit/object-modes.ts';
import { text } from '#contract/kit/text-limits.ts';
import { FIELD_CODE, UUID } from '#contract/kit/text-patterns.ts';

/** Maximum number of rows per response; callers read page after page. */
export const GENERATED_ROWS_WINDOW = 1000;

const FIELD_CODES = z.array(FIELD_CODE).max(200);

/** A page of entities of some natures. The cursor is the last row of the previous page, if any. */
export const GeneratedEntitiesRequest = closed(() => ({
  natures: z.array(FIELD_CODE).min(1).max(50),
  /** The attributes whose values are wanted. */
  codes: FIELD_CODES,
  limit: z.int().min(1).max(GENERATED_ROWS_WINDOW),
  after_updated_at: text({ max: 64 }).nullable(),
  after_noeud_id: UUID.nullable(),
}));
export type GeneratedEntitiesRequest = z.infer<typeof GeneratedEntitiesRequest>;

export const GeneratedEntityRow = closed(() => ({
  noeud_id: UUID,
  nature: z.string(),
  statut: z.string(),
  created_at: z.string(),
  updated_at: z.string(),
  /** Values by attribute code; an attribute of several values holds `{ valeurs, total }`. */
  attributs: open({}),
  /** The codes of the sensitive attributes that have a value, which is never returned. Missing if nobody looked. */
  sensibles: z.array(z.string()).optional(),
}));
export type GeneratedEntityRow = z.infer<typeof GeneratedEntityRow>;

export const GeneratedEntitiesResponse = z.array(GeneratedEntityRow).max(GENERATED_ROWS_WINDOW);
export type GeneratedEntitiesResponse = z.infer<typeof GeneratedEntitiesResponse>;

export const GENERATED_ENTITIES_CALL = define_call({
  path: 'notebook/generated-entities',
  request: GeneratedEntitiesRequest,
  response: GeneratedEntitiesResponse,
});

export const FirmTableRowsRequest = closed(() => ({
  table_id: UUID,
  field_codes: FIELD_CODES,
  offset: COUNT.max(1_000_000),
}));
export type FirmTableRowsRequest = z.infer<typeof FirmTableRowsRequest>;

/** Rows of one read of an own table; a shorter window is the last one. */
export const FIRM_TABLE_WINDOW_ROWS = 1000;

/** Each row has `id`, `created_at`, `updated_at` and a key for each field asked for. */
export const FirmTableRowsResponse = z.array(open(() => ({}))).max(FIRM_TABLE_WINDOW_ROWS);
export type FirmTableRowsResponse = z.infer<typeof FirmTableRowsResponse>;

export const FIRM_TABLE_ROWS_CALL = define_call({
  path: 'notebook/firm-table-rows',
  request: FirmTableRowsRequest,
  response: FirmTableRowsResponse,
});
