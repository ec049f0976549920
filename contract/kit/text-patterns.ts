import { z } from 'zod';
import { has_full_year } from './full-dates.ts';
import { closed } from './object-modes.ts';
import { text } from './text-limits.ts';

/** A snake-case code, or a code of a legal system after its prefix and a dot. */
export const RELATION_TYPE_CODE_PATTERN = /^([a-z0-9_]+|(fr|ca-qc)\.[a-z][a-z0-9]*(?:_[a-z0-9]+)*)$/;
export const RESOURCE_CODE_PATTERN = /^[a-z][a-z0-9_]{0,31}$/;
export const ISO_TIMESTAMP_PATTERN = /^\d{4}-\d{2}-\d{2}T\d{2}:\d{2}:\d{2}(\.\d+)?(Z|[+-]\d{2}:?\d{2})$/;

export const RELATION_TYPE_CODE = text({ max: 64, pattern: RELATION_TYPE_CODE_PATTERN });
/** A relation type code typed by a person or an external assistant. */
export const TRIMMED_TYPE_CODE = text({ trim: true, max: 64, pattern: RELATION_TYPE_CODE_PATTERN });
/** The direction of a relation, seen from the requested record. */
export const RELATION_DIRECTION = z.enum(['sortant', 'entrant']);
export const RESOURCE_CODE = text({ pattern: RESOURCE_CODE_PATTERN });
/** The code of a nature, attribute or column. List reads don't accept digits in it. */
export const FIELD_CODE = text({ pattern: /^[a-z_]{1,64}$/ });
export const ISO_TIMESTAMP = text({ pattern: ISO_TIMESTAMP_PATTERN });
/** A process id as requests name it. */
export const PROCESS_ID_TEXT = text({ min: 1, max: 100, pattern: /^[a-z][a-z0-9_]*$/ });

/**
 * The 8-4-4-4-12 form. Version and variant digits are not looked at, so one check serves every id. Capitals are accepted
 * and lower-cased, as the database writes ids: code may compare parsed ids as texts.
 */
export const UUID = z.guid().toLowerCase();
export const DATE = z.iso.date();
/** A date that somebody sets. Stored ones may be older than this rule, so responses use `DATE`. */
export const ENTERED_DATE = DATE.refine(has_full_year);
export const TIMESTAMP_WITH_OFFSET = z.iso.datetime({ offset: true });
/** A hash of some back-end state, used to detect changes. */
export const FINGERPRINT = text({ pattern: /^[0-9a-f]{32}$/ });

/** The two classification vocabularies: categories and tags. */
export const CLASSIFICATION_KINDS = ['categories', 'etiquettes'] as const;
export const ClassificationKind = z.enum(CLASSIFICATION_KINDS);
export type ClassificationKind = z.infer<typeof ClassificationKind>;

/** Absolute maximum of categories and tags per resource, whatever the firm's own caps. */
export const CLASSIFICATION_HARD_CAPS = { categories: 10, etiquettes: 10 } as const satisfies Record<
  ClassificationKind,
  number
>;

/** Where data is stored or processed. */
export const LocationRecord = closed(() => ({
  country: text({ pattern: /^[a-z]{2}$/ }).nullable(),
  subdivision: text({ pattern: /^[a-z]{2}-[a-z0-9]{1,3}$/ }).nullable(),
  city: z.null(),
  zone: z.enum(['eu_eea', 'outside_eu_eea']).nullable(),
  source: text({ min: 1, max: 300 }).nullable(),
  verified_at: DATE.nullable(),
  scope: text({ max: 120, pattern: /^[a-z][a-z0-9_]*$/ }),
  status: z.enum(['established', 'unknown']),
}));
export type LocationRecord = z.infer<typeof LocationRecord>;

/** The key of a process and usage pair: "recherche/embeddings". */
export function process_usage_key(process_id: string, usage: string): string {
  return `${process_id}/${usage}`;
}
