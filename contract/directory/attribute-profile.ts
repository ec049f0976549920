import { z } from 'zod';
import { define_call } from '#contract/kit/call.ts';
import { closed } from '#contract/kit/object-modes.ts';
import { text } from '#contract/kit/text-limits.ts';
import { UUID } from '#contract/kit/text-patterns.ts';

/** Attributes with this `ordre` or a higher one are computed from others, and never entered. */
export const DERIVED_ATTRIBUTE_ORDER = 900;

const CODE = text({ min: 1, max: 100 });
const TEXT_OR_NULL = z.string().nullable();

/** The attributes of a nature, the codes of all sensitive ones, or the ids of some codes. */
export const AttributeProfileRequest = z.discriminatedUnion('mode', [
  closed(() => ({ mode: z.literal('profile'), nature_code: CODE, packs: z.array(CODE).min(1).max(32) })),
  closed(() => ({ mode: z.literal('sensitive_codes') })),
  closed(() => ({ mode: z.literal('attribute_ids'), codes: z.array(CODE).min(1).max(256) })),
]);
export type AttributeProfileRequest = z.infer<typeof AttributeProfileRequest>;

export const AttributeProfileLine = closed(() => ({
  attribut_code: z.string(),
  label: z.string(),
  type_champ: z.string(),
  stockage: TEXT_OR_NULL,
  /** The value list of an enumerated attribute. */
  referentiel: TEXT_OR_NULL,
  obligatoire: z.boolean(),
  ordre: z.number(),
  pack: z.string(),
  /** Null: declared by the platform. */
  company_id: UUID.nullable(),
  sensible: z.boolean(),
  origine: TEXT_OR_NULL,
  cardinalite: z.enum(['unique', 'multiple']),
  /** The attribute applies only when this other one has this value. */
  condition_attribut_code: TEXT_OR_NULL,
  condition_valeur: TEXT_OR_NULL,
}));
export type AttributeProfileLine = z.infer<typeof AttributeProfileLine>;

/** Its `mode` is that of the request. */
export const AttributeProfileResponse = z.discriminatedUnion('mode', [
  closed(() => ({ mode: z.literal('profile'), lignes: z.array(AttributeProfileLine).max(1000) })),
  closed(() => ({ mode: z.literal('sensitive_codes'), codes: z.array(z.string()).max(1000) })),
  closed(() => ({
    mode: z.literal('attribute_ids'),
    /** A code can have two rows: the platform's and the firm's. */
    lignes: z.array(closed({ id: UUID, code: z.string(), company_id: UUID.nullable() })).max(512),
  })),
]);
export type AttributeProfileResponse = z.infer<typeof AttributeProfileResponse>;

export const ATTRIBUTE_PROFILE_CALL = define_call({
  path: 'entites/attribute-profile',
  request: AttributeProfileRequest,
  response: AttributeProfileResponse,
});
