/*
 * Derives the status type from one list and recognises a status at run time by its key in the
 * presentation table.
 */
import type { BadgeTone } from './badge-tone.ts';

/** Proposed, approved, archived. */
export const ENTITY_STATUSES = ['candidate', 'validee', 'archivee'] as const;
export type EntityStatus = (typeof ENTITY_STATUSES)[number];

/**
 * A status added to the list without an entry here fails to compile.
 */
export const ENTITY_STATUS_PRESENTATION = {
  candidate: { label_key: 'core.entity_status.candidate', tone: 'candidate' },
  validee: { label_key: 'core.entity_status.approved', tone: 'success' },
  archivee: { label_key: 'core.entity_status.archived', tone: 'neutral' },
} as const satisfies Record<EntityStatus, { label_key: string; tone: BadgeTone }>;

export function is_entity_status(value: unknown): value is EntityStatus {
  // Own keys only: `in` would also accept inherited names such as "toString".
  return typeof value === 'string' && Object.hasOwn(ENTITY_STATUS_PRESENTATION, value);
}
