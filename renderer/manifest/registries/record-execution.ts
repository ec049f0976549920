import { z } from 'zod';
import { closed } from '#contract/kit/object-modes.ts';
import { text } from '#contract/kit/text-limits.ts';

const FIELD_NAME = text({ pattern: /^[a-z][a-z0-9_]*$/ });

/** How a process is launched on one record: each request field takes the record's id or a constant. */
export const RecordExecution = z.discriminatedUnion('triggerable', [
  closed(() => ({ triggerable: z.literal(false) })),
  closed(() => ({
    triggerable: z.literal(true),
    capability: text({ pattern: /^[a-z][a-z0-9_.]*$/ }),
    applicability: closed({ table: FIELD_NAME }),
    input: z.record(
      FIELD_NAME,
      z.union([
        closed({ source: z.literal('row_id') }),
        closed({ value: z.union([text({ max: 100 }), z.boolean(), z.number()]) }),
      ]),
    ),
    /** What the user confirms before the run. */
    confirmation: z.enum(['none', 'cost', 'destructive']),
  })),
]);
export type RecordExecution = z.infer<typeof RecordExecution>;
