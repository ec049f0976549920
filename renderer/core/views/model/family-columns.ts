import type { GlyphComponent } from '#renderer/ui/icons/icon.tsx';
import { color_rule_condition, color_rule_scope } from './color-rules.ts';
import { type ColumnEntry, order_columns } from './column-layout.ts';
import { move_key_after } from './column-moves.ts';
import { is_column_visible, visible_fields } from './field-descriptor.ts';
import { column_icon, FIELD_FAMILIES, FIELD_FAMILY_ORDER, family_icon, field_family } from './field-families.ts';
import { is_condition_valid } from './filter-apply.ts';
import type { ColorRule, ColumnVisibility, FieldDescriptor, FieldFamily, ViewConfig } from './types.ts';

export type FamilyFoldState = Pick<ViewConfig, 'unmergedFieldKeys' | 'expandedFieldFamilies'>;

export type FamilySource = {
  descriptor: FieldDescriptor;
  /** Shown inside its family column. */
  grouped: boolean;
  /** Kept in its own column by a colour rule. */
  forced: boolean;
};

/** `grouped`: at least one source is. */
export type FamilyFoldEntry = { family: FieldFamily; sources: FamilySource[]; grouped: boolean };

export type ColumnMenuEntry = { key: string; label: string; icon: GlyphComponent };

type Descriptors = readonly FieldDescriptor[];
type Keys = ReadonlySet<string>;

/** Only tables of entities merge families. */
export function is_entity_table(table_kind: string | null | undefined): boolean {
  return table_kind === 'entites';
}

/** Family members that keep their own column, because a colour rule paints their cell. */
export function rule_forced_unmerged_keys(
  visible: Descriptors,
  rules: readonly ColorRule[] | undefined,
  folding: boolean,
): Set<string> {
  if (!folding || !rules) return new Set();
  const cell_rules = rules.filter((rule) => color_rule_scope(rule) === 'cell');
  const is_painted = (field: FieldDescriptor) =>
    cell_rules.some(
      (rule) => rule.fieldKey === field.key && is_condition_valid(visible, color_rule_condition(rule, field)),
    );
  return new Set(visible.filter((field) => is_painted(field) && field_family(field)).map(({ key }) => key));
}

export function is_field_unmerged(descriptor: FieldDescriptor, state: FamilyFoldState, forced?: Keys): boolean {
  if (forced?.has(descriptor.key) || state.unmergedFieldKeys.includes(descriptor.key)) return true;
  const family = field_family(descriptor);
  return family !== null && state.expandedFieldFamilies.includes(family);
}

export function family_fold_sources(input: {
  descriptors: Descriptors;
  visibleDescriptors: Descriptors;
  state: FamilyFoldState;
  colorRules?: readonly ColorRule[];
  folding: boolean;
}): FamilyFoldEntry[] {
  const forced = rule_forced_unmerged_keys(input.visibleDescriptors, input.colorRules, input.folding);
  return FIELD_FAMILY_ORDER.flatMap((family) => {
    const sources = input.descriptors
      .filter((descriptor) => field_family(descriptor) === family)
      .map((descriptor) => ({
        descriptor,
        grouped: !is_field_unmerged(descriptor, input.state, forced),
        forced: forced.has(descriptor.key),
      }));
    return sources.length > 0 ? { family, sources, grouped: sources.some((source) => source.grouped) } : [];
  });
}

/** Moves one field into or out of its family column. The other members stay where they are shown. */
export function toggle_member_merge(
  descriptor: FieldDescriptor,
  state: FamilyFoldState,
  members: Descriptors,
  forced?: Keys,
): FamilyFoldState {
  const family = field_family(descriptor);
  if (!family) return state;
  const unmerged = new Set(state.unmergedFieldKeys);
  if (state.expandedFieldFamilies.includes(family)) for (const { key } of members) unmerged.add(key);
  if (is_field_unmerged(descriptor, state, forced)) unmerged.delete(descriptor.key);
  else unmerged.add(descriptor.key);
  return with_unmerged_keys(state, family, unmerged);
}

export function toggle_family_fold(entry: FamilyFoldEntry, state: FamilyFoldState): FamilyFoldState {
  const unmerged = new Set(state.unmergedFieldKeys);
  for (const { descriptor } of entry.sources) {
    if (entry.grouped) unmerged.add(descriptor.key);
    else unmerged.delete(descriptor.key);
  }
  return with_unmerged_keys(state, entry.family, unmerged);
}

/** The member at whose place the family column stands. */
export function family_anchor_key(members: Descriptors, visible_keys: Keys): string | null {
  return (members.find(({ key }) => visible_keys.has(key)) ?? members[0])?.key ?? null;
}

/** The entries of a table without a saved layout: merged members form a folder at their anchor. */
export function build_family_column_entries(
  ordered: Descriptors,
  folds: readonly FamilyFoldEntry[],
  visible_keys: Keys,
): ColumnEntry[] {
  const folders = folds.map(({ family, sources }) => {
    const keys = new Set(sources.filter((source) => source.grouped).map((source) => source.descriptor.key));
    const members = ordered.filter(({ key }) => keys.has(key));
    return { family, keys, members, anchor: family_anchor_key(members, visible_keys) };
  });
  return ordered.flatMap((descriptor): ColumnEntry | [] => {
    const folder = folders.find(({ keys }) => keys.has(descriptor.key));
    if (!folder) return { kind: 'column', descriptor };
    return folder.anchor === descriptor.key ? { kind: 'folder', family: folder.family, members: folder.members } : [];
  });
}

export function place_after_family_anchor(
  order: readonly string[],
  key: string,
  members: Descriptors,
  visible_keys: Keys,
): string[] {
  const anchor = family_anchor_key(members, visible_keys);
  return anchor === null ? [...order] : move_key_after(order, key, anchor);
}

/** Moves the key only when it is before the anchor, where it would determine the family column's position. */
export function place_member_after_anchor(
  order: readonly string[],
  key: string,
  members: Descriptors,
  visible_keys: Keys,
): string[] {
  const anchor = family_anchor_key(members, visible_keys);
  return anchor !== null && order.indexOf(key) < order.indexOf(anchor)
    ? move_key_after(order, key, anchor)
    : [...order];
}

/** Brings the members together at the place of the anchor, or of the first of them. */
export function gather_family_keys(
  order: readonly string[],
  member_keys: Iterable<string>,
  anchor?: string | null,
): string[] {
  const members = new Set(member_keys);
  const present = order.filter((key) => members.has(key));
  const place = present.find((key) => key === anchor) ?? present[0];
  return order.flatMap((key) => {
    if (key === place) return present;
    return members.has(key) ? [] : key;
  });
}

/** The keys, each once, of visible fields and family columns, and those that `also_keep` accepts. */
export function filter_known_keys(
  keys: readonly string[],
  descriptors: Descriptors,
  also_keep?: (key: string) => boolean,
): string[] {
  const known = new Set(visible_fields(descriptors).map(({ key }) => key));
  for (const family of FIELD_FAMILY_ORDER) known.add(FIELD_FAMILIES[family].masterKey);
  return [...new Set(keys)].filter((key) => known.has(key) || also_keep?.(key));
}

/** The lines of the menu that shows or hides header icons. A family column precedes its first merged member. */
export function column_menu_entries(input: {
  descriptors: Descriptors;
  columnVisibility: ColumnVisibility;
  columnOrder: readonly string[];
  typeDeTable?: string | null;
  unmergedFieldKeys?: readonly string[];
}): ColumnMenuEntry[] {
  const shown = input.descriptors.filter((descriptor) => is_column_visible(descriptor, input.columnVisibility));
  const listed = new Set<FieldFamily>();
  const entries: ColumnMenuEntry[] = [];
  for (const descriptor of order_columns(shown, input.columnOrder)) {
    const can_merge = is_entity_table(input.typeDeTable) && !input.unmergedFieldKeys?.includes(descriptor.key);
    const family = can_merge ? field_family(descriptor) : null;
    if (family && !listed.has(family)) {
      listed.add(family);
      const { masterKey, label } = FIELD_FAMILIES[family];
      entries.push({ key: masterKey, label, icon: family_icon(family) });
    }
    entries.push({ key: descriptor.key, label: descriptor.label, icon: column_icon(descriptor) });
  }
  return entries;
}

/** From here on the keys alone say which members of this family are unmerged. */
function with_unmerged_keys(state: FamilyFoldState, family: FieldFamily, unmerged: Keys): FamilyFoldState {
  return {
    unmergedFieldKeys: [...unmerged],
    expandedFieldFamilies: state.expandedFieldFamilies.filter((expanded) => expanded !== family),
  };
}
