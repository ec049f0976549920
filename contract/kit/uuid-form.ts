const UUID_FORM = /^[0-9a-f]{8}(?:-[0-9a-f]{4}){3}-[0-9a-f]{12}$/i;

/** The 8-4-4-4-12 form in either case, whatever the version and variant digits. */
export function is_uuid(value: unknown): value is string {
  return typeof value === 'string' && UUID_FORM.test(value);
}
