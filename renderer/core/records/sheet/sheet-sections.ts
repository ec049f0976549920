/*
 * Turns a flat list of field descriptors, plus what a host adds, into the ordered sections of a
 * sheet. `sheet_sections` walks the closed list of groups, attaches to each its fields, family
 * block and extra, and drops those with nothing to show. The remaining helpers decide what counts
 * as content and give each added sub-section a distinct slot name.
 */
import type { ReactNode } from 'react';
import { field_family } from '#renderer/core/views/model/field-families.ts';
import { type ClosedGroup, FIELD_GROUPS_CLOSED, group_fields } from '#renderer/core/views/model/field-groups.ts';
import { group_label, group_slug, group_subpath } from '#renderer/core/views/model/group-paths.ts';
import type { FieldDescriptor } from '#renderer/core/views/model/types.ts';
import type { GlyphComponent } from '#renderer/ui/icons/icon.tsx';
import { has_renderable_content } from '#renderer/ui/renderable-content.ts';

export type MetaSubSectionSpec = {
  titre: ReactNode;
  contenu: ReactNode;
  /** With an icon the sub-section is one stacked value row. */
  icone?: GlyphComponent;
  meta?: ReactNode;
  'data-slot'?: string;
};

/** What a host adds to one group of a sheet. */
export type MetaGroupExtra = {
  /** Beside the group's title. */
  meta?: ReactNode;
  /** After the group's own fields: `MetaRow` elements, or a list of the host's own. */
  rangees?: ReactNode;
  sousSections?: readonly MetaSubSectionSpec[];
  pied?: ReactNode;
};

export const META_GROUP_EXTRA_ALIASES = {
  general: 'Général',
  classification: 'Classification',
  relations: 'Relations',
  technical: 'Technique',
} as const;

export const META_GROUP_TITLE_KEYS = {
  general: 'core.meta_field_groups.general',
  classification: 'core.meta_field_groups.classification',
  relations: 'core.meta_field_groups.relations',
  technical: 'core.meta_field_groups.technical',
} as const;

/** By group id or by French name; the id wins. */
export type MetaGroupExtras = Partial<
  Record<ClosedGroup | (typeof META_GROUP_EXTRA_ALIASES)[ClosedGroup], MetaGroupExtra>
>;

export type SheetSection = {
  groupe: ClosedGroup;
  /** Set when the group is drawn as a family block. */
  famille?: 'classification' | 'relations';
  /**
   * Fields of the group that have no sub-group title; the titled ones are in `sub_groups`.
   */
  root_fields: readonly FieldDescriptor[];
  sub_groups: readonly { titre: string; champs: readonly FieldDescriptor[] }[];
  extra: MetaGroupExtra;
};

/**
 * `has_relation_add` keeps the relations block present when no field belongs to it, but only with
 * `families` on.
 */
type SectionOptions = { families: boolean; has_relation_add: boolean; extras?: MetaGroupExtras };

/** The groups that have something to show, in order. Throws on a field of an improvised group. */
export function sheet_sections(descriptors: readonly FieldDescriptor[], options: SectionOptions): SheetSection[] {
  const { families, has_relation_add, extras = {} } = options;
  // With families on, a field that has a family is taken out of the ordinary lists, as its family
  // block stands for it.
  const grouped = group_fields(families ? descriptors.filter((field) => !field_family(field)) : descriptors);
  // May also hold undefined or false, which is harmless: only 'classification' and 'relations' are
  // looked up.
  const present = new Set(families ? [...descriptors.map(field_family), has_relation_add && 'relations'] : []);

  return FIELD_GROUPS_CLOSED.flatMap((groupe) => {
    const lists = grouped.find((section) => section.groupe === groupe)?.sousGroupes ?? [];
    // An extra under the id hides the one under the French name completely, even if it is empty;
    // the two are not merged.
    const extra = extras[groupe] ?? extras[META_GROUP_EXTRA_ALIASES[groupe]] ?? {};
    const famille = (groupe === 'classification' || groupe === 'relations') && present.has(groupe) ? groupe : undefined;
    // An empty array makes `flatMap` leave the group out.
    if (lists.length === 0 && !famille && !has_extra_content(extra)) return [];
    return {
      groupe,
      famille,
      extra,
      root_fields: lists.find(({ titre }) => titre === null)?.champs ?? [],
      sub_groups: lists.flatMap(({ titre, champs }) =>
        titre === null ? [] : { titre: group_subpath(group_label(`${groupe} › ${titre}`)) ?? titre, champs },
      ),
    };
  });
}

/**
 * `meta` alone does not count, so it cannot make an otherwise empty group appear. A single
 * sub-section does, whatever it contains.
 */
export function has_extra_content({ rangees, sousSections = [], pied }: MetaGroupExtra): boolean {
  return sousSections.length > 0 || has_renderable_content([rangees, pied]);
}

/**
 * A string of spaces is blank too.
 */
export function is_blank_title(title: ReactNode): boolean {
  return !has_renderable_content(typeof title === 'string' ? title.trim() : title);
}

export function meta_sub_slot({ titre, 'data-slot': slot }: MetaSubSectionSpec, index: number): string {
  // An explicit slot wins, then the slug of a text title. A blank or non-text title falls back on
  // its position: the third section gets `meta-sub-2`.
  return slot ?? `meta-sub-${typeof titre === 'string' && !is_blank_title(titre) ? group_slug(titre) : index}`;
}

export function unique_meta_sub_slots(sections: readonly MetaSubSectionSpec[]): string[] {
  const taken = new Set<string>();
  for (const base of sections.map(meta_sub_slot)) {
    let slot = base;
    // Tries suffixes until one is free, also against names that already look numbered: `a`, `a`,
    // `a-2` become `a`, `a-2`, `a-2-2`.
    for (let number = 2; taken.has(slot); number += 1) slot = `${base}-${number}`;
    taken.add(slot);
  }
  // A set keeps insertion order and each pass adds one new name, so result `i` belongs to section
  // `i`.
  return [...taken];
}
