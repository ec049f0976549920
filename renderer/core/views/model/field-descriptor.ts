import type { ColumnVisibility, FieldDescriptor, Row } from './types.ts';
import { is_list } from './unknown-values.ts';

export function apply_row_lock(descriptor: FieldDescriptor, row: Row): FieldDescriptor {
  const reason = descriptor.lockedFor?.(row);
  return reason === null || reason === undefined
    ? descriptor
    : { ...descriptor, editable: false, lockedReason: reason };
}

export function apply_row_locks(descriptors: readonly FieldDescriptor[], row: Row): FieldDescriptor[] {
  return descriptors.map((descriptor) => apply_row_lock(descriptor, row));
}

/** The descriptor as it applies to one row. The same object when nothing depends on the row, so cells don't redraw. */
export function resolve_descriptor_for_row(descriptor: FieldDescriptor, row: Row): FieldDescriptor {
  const locked = apply_row_lock(descriptor, row);
  if (!depends_on_row(locked)) return locked;

  const resolved = { ...locked };
  if (locked.provenance_valeurs_pour) resolved.provenance_valeurs = locked.provenance_valeurs_pour(row);
  if (locked.revelation_pour) resolved.revelation = locked.revelation_pour(row);
  if (locked.dynamicOptionsFor) resolved.dynamicOptions = locked.dynamicOptionsFor(row);
  if (locked.enumValuesFor) resolved.enumValues = locked.enumValuesFor(row);
  if (locked.datePrecisionFor) resolved.datePrecision = locked.datePrecisionFor(row);
  if (locked.minSelectedFor) resolved.minSelected = locked.minSelectedFor(row);
  if (locked.chipsLimiteFor) {
    const limit = locked.chipsLimiteFor(row) ?? 0;
    set_or_remove(resolved, 'chipsLimite', Number.isInteger(limit) && limit >= 1 ? limit : null);
  }
  if (locked.ajoutRelationFor) set_or_remove(resolved, 'ajoutRelation', locked.ajoutRelationFor(row));
  if (locked.enumColumnsFor) set_or_remove(resolved, 'enumColumns', locked.enumColumnsFor(row));
  return resolved;
}

export function resolve_descriptors_for_row(descriptors: readonly FieldDescriptor[], row: Row): FieldDescriptor[] {
  return descriptors.map((descriptor) => resolve_descriptor_for_row(descriptor, row));
}

/** The value to display: null for a sensitive field, and for a conditional one that does not apply to the row. */
export function project_field_value(descriptor: FieldDescriptor, row: Row): unknown {
  if (descriptor.sensible === true) return null;
  const { condition } = descriptor;
  // The server sets this member when it has already applied the conditions.
  if (condition && row.projection_conditions_verifiees !== true) {
    const attribute = row[condition.attribut_code];
    const applies = is_list(attribute) ? attribute.includes(condition.valeur) : attribute === condition.valeur;
    if (!applies) return null;
  }
  return row[descriptor.key] ?? null;
}

/** The row of an edit, with the edited value as its editor was opened with it. The list may have read another since. */
export const row_as_seen = <Item extends Row>(row: Item, key: string, seen: unknown): Item =>
  seen === undefined || seen === (row[key] ?? null) ? row : { ...row, [key]: seen };

export function is_masked_field(descriptor: FieldDescriptor): boolean {
  return descriptor.sensible === true || descriptor.write_only_secret === true;
}

/** How everything outside the cell reads a value (search, sorts, groups, tooltips): what the cell hides is null. */
export function field_value(descriptor: FieldDescriptor, row: Row): unknown {
  return descriptor.write_only_secret === true ? null : project_field_value(descriptor, row);
}

export function is_column_visible(descriptor: FieldDescriptor, visibility: ColumnVisibility | undefined): boolean {
  if (descriptor.hidden === true) return false;
  if (descriptor.non_masquable === true) return true;
  const chosen = visibility?.[descriptor.key];
  return typeof chosen === 'boolean' ? chosen : descriptor.defaultHidden !== true;
}

/** Drops the entries of columns that are always shown. */
export function strip_unmaskable_visibility(
  descriptors: readonly FieldDescriptor[],
  visibility: ColumnVisibility,
): Record<string, boolean> {
  const always_shown = new Set(visible_fields(descriptors).flatMap((field) => (field.non_masquable ? field.key : [])));
  return Object.fromEntries(Object.entries(visibility).filter(([key]) => !always_shown.has(key)));
}

/** Its value is a list of what its type stands for: several dates, several numbers. A `text_array` is one by itself. */
export function has_several_values({ cardinalite, type }: FieldDescriptor): boolean {
  return cardinalite === 'multiple' && type !== 'text_array';
}

export function has_enum_values(descriptor: FieldDescriptor): boolean {
  return (descriptor.enumValues?.length ?? 0) > 0;
}

export function wraps_in_table(descriptor: FieldDescriptor): boolean {
  return descriptor.wrapInTable === true && (descriptor.type === 'text' || descriptor.type === 'text_multiline');
}

/** The fields that are not `hidden`, whatever the view's column visibility. */
export function visible_fields(descriptors: readonly FieldDescriptor[]): FieldDescriptor[] {
  return descriptors.filter((descriptor) => descriptor.hidden !== true);
}

export function find_field(descriptors: readonly FieldDescriptor[], key: string | null): FieldDescriptor | undefined {
  return descriptors.find((descriptor) => descriptor.key === key);
}

function depends_on_row(descriptor: FieldDescriptor): boolean {
  return Boolean(
    descriptor.provenance_valeurs_pour ||
      descriptor.revelation_pour ||
      descriptor.dynamicOptionsFor ||
      descriptor.enumValuesFor ||
      descriptor.datePrecisionFor ||
      descriptor.chipsLimiteFor ||
      descriptor.ajoutRelationFor ||
      descriptor.minSelectedFor ||
      descriptor.enumColumnsFor,
  );
}

function set_or_remove<Key extends 'chipsLimite' | 'ajoutRelation' | 'enumColumns'>(
  descriptor: FieldDescriptor,
  key: Key,
  value: FieldDescriptor[Key] | null,
): void {
  if (value === null || value === undefined) delete descriptor[key];
  else descriptor[key] = value;
}
