const UUID_PATTERN = /^[0-9a-f]{8}(?:-[0-9a-f]{4}){3}-[0-9a-f]{12}$/i;

/** Stricter than `is_uuid`: versions 1 to 8, with the standard variant. */
export const STANDARD_UUID_FORM = /^[0-9a-f]{8}-[0-9a-f]{4}-[1-8][0-9a-f]{3}-[89ab][0-9a-f]{3}-[0-9a-f]{12}$/i;

/** The 8-4-4-4-12 form in either case, whatever the version and variant digits. */
export function is_uuid(value: unknown): value is string {
  return typeof value === 'string' && UUID_PATTERN.test(value);
}
