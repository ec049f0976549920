/*
 * Decides which fields of an entity table fold into a merged column, and supplies the label, icon
 * and width bounds of those columns. `field_family` holds the membership rule, and the functions
 * that list families, pick keys or choose icons go through it, so they agree on what belongs
 * where. Lists of families follow `FIELD_FAMILY_ORDER`, whatever order the fields or the requests
 * come in. Widths are treated in two ways: those in use are clamped, while stored ones are dropped
 * when out of bounds.
 */
import { translate } from '#renderer/i18n/translate.ts';
import type { FieldType } from '#renderer/manifest/types/field-type.ts';
import { type GlyphComponent, Icon } from '#renderer/ui/icons/icon.tsx';
import { visible_fields } from './field-descriptor.ts';
import { field_top_group, has_improvised_group } from './field-groups.ts';
import { field_type_icon } from './field-types.ts';
import type { FamilyColumnSizing, FieldDescriptor, FieldFamily } from './types.ts';
import { is_finite_number, is_record } from './unknown-values.ts';

/** Multi-valued fields that a table of entities can merge into one column. */
export type FieldFamilySpec = {
  id: FieldFamily;
  groupe: string;
  /** In the current language. */
  readonly label: string;
  /** The id of the merged column. */
  masterKey: string;
};

export const FIELD_FAMILY_ORDER: readonly FieldFamily[] = ['classification', 'processes', 'relations'];
export const FAMILY_FIELD_TYPES: readonly FieldType[] = ['text_array', 'enum', 'statut'];
export const FAMILY_COLUMN_MIN_WIDTH = 40;
export const FAMILY_COLUMN_MAX_WIDTH = 2000;

const FAMILY_LABEL_KEYS = {
  classification: 'core.field_groups.classification',
  processes: 'core.field_groups.processes',
  relations: 'core.field_groups.relations',
} as const;

export const FIELD_FAMILIES: Readonly<Record<FieldFamily, FieldFamilySpec>> = {
  classification: family_spec('classification', '__famille_classification'),
  processes: family_spec('processes', '__famille_processes'),
  relations: family_spec('relations', '__famille_relations'),
};

/**
 * Tests `processes` on the raw group first, because it is a Columns heading and not a sheet
 * section: `field_top_group` would turn it into the meta category's section or `general`.
 */
export function field_family(descriptor: FieldDescriptor): FieldFamily | null {
  if (descriptor.maitre === true || !FAMILY_FIELD_TYPES.includes(descriptor.type)) return null;
  if (descriptor.group === 'processes') return 'processes';
  // Must come before `field_top_group`, which throws on an improvised group. Group `divers` thus
  // gives null, even with the meta category `classification`.
  if (has_improvised_group(descriptor)) return null;
  const group = field_top_group(descriptor);
  return group === 'classification' || group === 'relations' ? group : null;
}

export function families_of_fields(descriptors: readonly FieldDescriptor[]): FieldFamily[] {
  // The set may also hold null, for fields without a family; filtering the fixed order leaves it
  // out.
  const present = new Set(visible_fields(descriptors).map(field_family));
  return FIELD_FAMILY_ORDER.filter((family) => present.has(family));
}

export function active_families(requested: readonly string[], descriptors: readonly FieldDescriptor[]): FieldFamily[] {
  return families_of_fields(descriptors).filter((family) => requested.includes(family));
}

/** The keys, each once, of fields that have a family or that `also_keep` accepts. */
export function family_field_keys(
  keys: readonly string[],
  descriptors: readonly FieldDescriptor[],
  also_keep?: (key: string) => boolean,
): string[] {
  // Starts from all descriptors, without the `visible_fields` step of `families_of_fields`.
  const members = new Set(descriptors.filter(field_family).map(({ key }) => key));
  return [...new Set(keys)].filter((key) => members.has(key) || also_keep?.(key));
}

/** Keeps the widths of the families that are present, brought within bounds. */
export function clamp_family_widths(
  widths: FamilyColumnSizing,
  descriptors: readonly FieldDescriptor[],
): FamilyColumnSizing {
  const clamped: Partial<Record<FieldFamily, number>> = {};
  for (const family of families_of_fields(descriptors)) {
    const width = widths[family];
    if (is_finite_number(width)) clamped[family] = clamp_width(width);
  }
  return clamped;
}

/** Reads stored widths; one that is out of bounds is dropped. */
export function sanitize_family_sizing(value: unknown): FamilyColumnSizing {
  const sizing: Partial<Record<FieldFamily, number>> = {};
  for (const family of FIELD_FAMILY_ORDER) {
    const width = is_record(value) ? value[family] : undefined;
    // A width equal to its clamped self is within bounds: 40 stays, while 39 would become 40 and
    // is dropped.
    if (is_finite_number(width) && width === clamp_width(width)) sizing[family] = width;
  }
  return sizing;
}

export function family_icon(family: string): GlyphComponent {
  if (family === 'classification') return Icon.Layers;
  return family === 'processes' ? Icon.Play : Icon.Link;
}

export function column_icon(descriptor: FieldDescriptor): GlyphComponent {
  if (descriptor.icon) return descriptor.icon;
  const family = field_family(descriptor);
  return family ? family_icon(family) : field_type_icon(descriptor.type);
}

function family_spec(id: FieldFamily, masterKey: string): FieldFamilySpec {
  return {
    id,
    groupe: id,
    masterKey,
    // A getter, so the label is translated at each read and follows the language. Spreading the
    // spec into another object would freeze the text.
    get label() {
      return translate(FAMILY_LABEL_KEYS[id]);
    },
  };
}

/**
 * NaN would pass through both bounds unchanged, so callers check for a finite number first.
 */
function clamp_width(width: number): number {
  return Math.min(FAMILY_COLUMN_MAX_WIDTH, Math.max(FAMILY_COLUMN_MIN_WIDTH, width));
}
