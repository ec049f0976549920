import { z } from 'zod';
import { closed } from '#contract/kit/object-modes.ts';
import { text } from '#contract/kit/text-limits.ts';
import { TIMESTAMP_WITH_OFFSET } from '#contract/kit/text-patterns.ts';
import { STANDARD_UUID_FORM } from '#contract/kit/uuid-form.ts';

export const PROVENANCE_LIMITS = {
  /** Cells in one "current" read. */
  targets: 200,
  /** The page size of histories and of lists of runs. */
  history: 50,
  /** Maximum number of Unicode characters of a text in a response. */
  preview: 4096,
  /** Maximum number of list items in a response. */
  collection: 200,
  response_bytes: 524_288,
  /** Rows in one "records_latest" read. */
  records: 1000,
  records_response_bytes: 4_194_304,
  /** Records in one "runs" read. */
  run_records: 100,
} as const;

export const PROVENANCE_UUID_PATTERN = STANDARD_UUID_FORM;

export const SHOWN_TEXT = text({ max: PROVENANCE_LIMITS.preview, unit: 'characters' });
export const WRITING_CHANNEL = z.enum(['app', 'api', 'mcp', 'system']);

/** Who or what wrote: a person, a credential, a process run, an entry of the journal. */
export const AttributionRef = z.discriminatedUnion('state', [
  closed(() => ({ state: z.literal('unavailable') })),
  closed(() => ({ state: z.literal('available'), id: text({ max: 200 }) })),
]);
export type AttributionRef = z.infer<typeof AttributionRef>;

const BOUNDED_TIMESTAMP_PATTERN =
  /^[0-9]{4}-[0-9]{2}-[0-9]{2}T([01][0-9]|2[0-3]):[0-5][0-9]:[0-5][0-9](\.[0-9]{1,6})?(Z|[+-]((0[0-9]|1[0-3]):[0-5][0-9]|14:00))$/;
const LATEST_INSTANT = microseconds_of('2100-01-01T00:00:00Z');

/** From 1970 to the first instant of 2100. */
export const BOUNDED_TIMESTAMP = text({
  max: 40,
  pattern: BOUNDED_TIMESTAMP_PATTERN,
  rules: [
    { holds: (timestamp) => TIMESTAMP_WITH_OFFSET.safeParse(timestamp).success },
    { holds: (timestamp) => microseconds_of(timestamp) >= 0 && microseconds_of(timestamp) <= LATEST_INSTANT },
  ],
});

/** Microseconds since 1970. JavaScript dates stop at the millisecond, database timestamps don't. */
export function microseconds_of(timestamp: string): number {
  const fraction = /\.([0-9]+)/.exec(timestamp);
  const seconds = fraction ? timestamp.replace(fraction[0], '') : timestamp;
  return Date.parse(seconds) * 1000 + Number((fraction?.[1] ?? '').padEnd(6, '0'));
}
