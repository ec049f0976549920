import { z } from 'zod';

/** A count, or a zero-based index. */
export const COUNT = z.int().min(0);

/** "1 document", "2 documents". */
export const counted = (count: number, noun: string) => `${count} ${noun}${count > 1 ? 's' : ''}`;
