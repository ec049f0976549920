export const ENTITY_PAYLOAD_DEPTH_MAX = 4;
export const ENTITY_VALUE_LENGTH_MAX = 2000;
export const ENTITY_PAYLOAD_ARRAY_MAX = 50;
export const ENTITY_PAYLOAD_KEYS_MAX = 60;
const KEY_LENGTH_MAX = 64;

export type JsonBoundsViolation =
  'profondeur' | 'longueur_valeur' | 'cardinalite_tableau' | 'cardinalite_cles' | 'longueur_cle';

/** The first limit that a JSON value exceeds, in document order, if any. */
export function json_bounds_violation(value: unknown, depth = 1): JsonBoundsViolation | undefined {
  if (depth > ENTITY_PAYLOAD_DEPTH_MAX) return 'profondeur';
  if (typeof value === 'string') return value.length > ENTITY_VALUE_LENGTH_MAX ? 'longueur_valeur' : undefined;
  if (typeof value !== 'object' || value === null) return undefined;

  if (Array.isArray(value)) {
    if (value.length > ENTITY_PAYLOAD_ARRAY_MAX) return 'cardinalite_tableau';
    return first_violation(value, (item) => json_bounds_violation(item, depth + 1));
  }
  const entries = Object.entries(value);
  if (entries.length > ENTITY_PAYLOAD_KEYS_MAX) return 'cardinalite_cles';
  return first_violation(entries, ([key, item]) =>
    key.length > KEY_LENGTH_MAX ? 'longueur_cle' : json_bounds_violation(item, depth + 1),
  );
}

function first_violation<T>(items: T[], violation_of: (item: T) => JsonBoundsViolation | undefined) {
  for (const item of items) {
    const violation = violation_of(item);
    if (violation) return violation;
  }
  return undefined;
}
