import { z } from 'zod';

/** A count, or a zero-based index. */
export const COUNT = z.int().min(0);
