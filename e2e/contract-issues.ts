import type { z } from 'zod';

/** The validation issues of a value; empty when the contract accepts it. */
export const issues_of = (schema: z.ZodType, value: unknown) => schema.safeParse(value).error?.issues ?? [];
