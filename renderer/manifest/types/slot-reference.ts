import type { z } from 'zod';
import { text } from '#contract/kit/text-limits.ts';

/** The module or shell that opens the slot, the slot's name, and its major version: "dashboard.grid@1". */
export const SLOT_REFERENCE_PATTERN = /^([a-z][a-z0-9_]*)\.([a-z][a-z0-9_]*)@([1-9][0-9]{0,3})$/;

export const SlotReference = text({ max: 120, pattern: SLOT_REFERENCE_PATTERN });
export type SlotReference = z.infer<typeof SlotReference>;
