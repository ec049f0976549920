/*
 * Builds field descriptors from the declared columns of a projection, and options from declared
 * enum values. Both pass through with_texts, which replaces translation keys by getters, so a text
 * is looked up at each read and not when the descriptor is built.
 */
import { group_from_legacy_key } from '#renderer/core/views/model/group-paths.ts';
import type { EnumOption, FieldDescriptor } from '#renderer/core/views/model/types.ts';
import { declared_key, translate } from '#renderer/i18n/translate.ts';
import { MODULE_MANIFEST } from '#renderer/manifest/modules/index.ts';
import { get_projection } from '#renderer/manifest/projection-lookups.ts';
import type { ModuleManifestEntry } from '#renderer/manifest/types/module-entry.ts';
import type { DeclaredEnumValue, ProjectionColumn } from '#renderer/manifest/types/projection.ts';

/**
 * The visible columns of a projection. Their texts are getters that follow the language: extend a descriptor with
 * `merge_column_presentations`, since spreading it freezes them.
 */
export function projection_column_descriptors(
  module_id: string,
  projection_id: string,
  modules: readonly ModuleManifestEntry[] = MODULE_MANIFEST,
): FieldDescriptor[] {
  const { source, columns } = get_projection(module_id, projection_id, modules);
  // A projection sourced from a table is refused here, since its columns have to be derived from
  // that table.
  if (source.kind === 'table') throw new Error(`Dérivation de table requise : ${source.table_id}`);
  if (!columns) throw new Error(`Colonnes absentes : ${module_id}.${projection_id}`);
  return columns.filter(({ hidden }) => !hidden).map(column_descriptor);
}

type KeyedEnumValue = Omit<DeclaredEnumValue, 'tone'> & Pick<EnumOption, 'tone'>;

export function declared_enum_options(values: readonly KeyedEnumValue[]): EnumOption[] {
  // The label starts as an empty text only to complete the type, and with_texts puts a getter over
  // it. The tone is left out when none is declared.
  return values.map(({ value, label_key, description_key, tone }) =>
    with_texts({ value, label: '', ...(tone && { tone }) }, { label: label_key, description: description_key }),
  );
}

function column_descriptor(column: ProjectionColumn): FieldDescriptor {
  const declared: Partial<FieldDescriptor> = {
    columnWidth: column.column_width,
    numberFormat: column.number_format,
    editable: column.editable,
    sortable: column.sortable,
    filterable: column.filterable,
    groupable: column.groupable,
    exportable: column.exportable,
    non_masquable: column.non_masquable,
    priorite_adaptative: column.priorite_adaptative,
    enumValues: column.enum_values && declared_enum_options(column.enum_values),
    group: column.group_key && group_from_legacy_key(column.group_key),
  };
  // Undefined settings are filtered out, so a column that declares no 'sortable' has no such
  // member at all. An explicit false is kept.
  const descriptor: FieldDescriptor = {
    ...Object.fromEntries(Object.entries(declared).filter(([, value]) => value !== undefined)),
    key: column.key,
    label: '',
    type: column.field_type,
  };
  return with_texts(descriptor, {
    label: column.label_key,
    aide: column.help_key,
    shortLabel: column.short_label_key,
    lockedReason: column.locked_reason_key,
  });
}

/** Turns each member that has a key into a getter of that key's text. */
function with_texts<Target extends object>(target: Target, keys: Record<string, string | undefined>): Target {
  for (const [member, key] of Object.entries(keys)) {
    // A text without a key adds no member: a column without help_key has no 'aide', rather than
    // one that reads as undefined.
    if (key === undefined) continue;
    const get = () => translate(declared_key(key));
    // Enumerable, so that spreading or listing the object includes the text, and configurable, so
    // that the member can be defined again later. There is no setter, so a plain assignment to it
    // throws in a module.
    Object.defineProperty(target, member, { get, enumerable: true, configurable: true });
  }
  return target;
}
