/*
 * Completes a writer with the administrator guard and its lock message, so that projections give
 * only the operation, source and inputs.
 */
import type { ProjectionWriter } from '../../../types/projection.ts';

type AdminWriter = Pick<ProjectionWriter, 'operation' | 'source' | 'inputs'>;

/** A writer restricted to administrators. */
export function admin_writer(declared: AdminWriter): ProjectionWriter {
  // The caller's part is spread last, but its type has no `guard` or `locked_reason_key`, so a
  // literal that sets either is rejected by the type check.
  return { guard: 'admin', locked_reason_key: 'settings.permissions.admin_locked', ...declared };
}
