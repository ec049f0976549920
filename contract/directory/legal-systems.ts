import { z } from 'zod';
import { define_procedure } from '#contract/kit/call.ts';
import { closed, open } from '#contract/kit/object-modes.ts';
import { text } from '#contract/kit/text-limits.ts';

/** An argument of a database procedure; their names start with "p_". */
const ARGUMENT = text({ max: 64 });

/** An empty code asks for what applies everywhere. */
export const ApplicableLegalSystemsRequest = closed(() => ({ p_code: ARGUMENT }));
export type ApplicableLegalSystemsRequest = z.infer<typeof ApplicableLegalSystemsRequest>;

/** In order of precedence. */
export const ApplicableLegalSystemsResponse = z.array(z.string());
export type ApplicableLegalSystemsResponse = z.infer<typeof ApplicableLegalSystemsResponse>;

export const APPLICABLE_LEGAL_SYSTEMS_PROCEDURE = define_procedure({
  path: 'applicable_legal_systems',
  request: ApplicableLegalSystemsRequest,
  response: ApplicableLegalSystemsResponse,
});

/** The values of a record; its country and subdivision decide. */
export const LegalSystemForPayloadRequest = closed(() => ({ p_payload: z.record(z.string(), z.unknown()) }));
export type LegalSystemForPayloadRequest = z.infer<typeof LegalSystemForPayloadRequest>;

export const LegalSystemForPayloadResponse = z.string();
export type LegalSystemForPayloadResponse = z.infer<typeof LegalSystemForPayloadResponse>;

export const LEGAL_SYSTEM_FOR_PAYLOAD_PROCEDURE = define_procedure({
  path: 'legal_system_for_payload',
  request: LegalSystemForPayloadRequest,
  response: LegalSystemForPayloadResponse,
});

export const KnownLegalSystemsRequest = closed(() => ({ p_language: ARGUMENT }));
export type KnownLegalSystemsRequest = z.infer<typeof KnownLegalSystemsRequest>;

/** The systems that a firm can choose as its own. */
export const KnownLegalSystemsResponse = z.array(closed(() => ({ code: z.string(), label: z.string() })));
export type KnownLegalSystemsResponse = z.infer<typeof KnownLegalSystemsResponse>;

export const KNOWN_LEGAL_SYSTEMS_PROCEDURE = define_procedure({
  path: 'known_firm_legal_systems',
  request: KnownLegalSystemsRequest,
  response: KnownLegalSystemsResponse,
});

export const LocalizedProfileRequest = closed(() => ({
  p_nature_code: ARGUMENT,
  p_category_code: ARGUMENT.nullish(),
  p_system: ARGUMENT,
  p_language: ARGUMENT,
}));
export type LocalizedProfileRequest = z.infer<typeof LocalizedProfileRequest>;

/** Format constraints of a value. The back end checks those named in `enforced`; `aide` is a hint for the rest. */
export const AttributeConstraints = open(() => ({
  regex: z.string().optional(),
  /** The value is validated and stored in upper case. */
  uppercase: z.boolean().optional(),
  allowed_values: z.array(z.string()).optional(),
  enforced: z.array(z.string()).optional(),
  aide: z.string().optional(),
}));
export type AttributeConstraints = z.infer<typeof AttributeConstraints>;

/** Each row extends the attribute-profile row with the same code, pack and origin. */
export const LocalizedProfileResponse = z.array(
  closed(() => ({
    code: z.string(),
    pack: z.string(),
    origine: z.string().nullable(),
    label: z.string(),
    obligatoire: z.boolean(),
    contraintes: AttributeConstraints,
  })),
);
export type LocalizedProfileResponse = z.infer<typeof LocalizedProfileResponse>;

export const LOCALIZED_PROFILE_PROCEDURE = define_procedure({
  path: 'localized_attribute_profile_by_codes',
  request: LocalizedProfileRequest,
  response: LocalizedProfileResponse,
});
