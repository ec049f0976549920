/*
 * Draws a record's sheet as a stack of sections, one per field group, either to read and edit or
 * as a creation form. The descriptors are merged with their overrides, then `sheet_sections` sorts
 * them; each section becomes family rows or a collapsible band, and both leave the remaining
 * content to `SectionContent`. The host's props travel down whole as `sheet`, with the merged
 * descriptors in place of the given ones. No state is kept here, and an error thrown while sorting
 * replaces the whole sheet with an alert.
 */
import { Children, Fragment, isValidElement, type ReactNode } from 'react';
import { error_text } from '#renderer/app/errors/capability-error.ts';
import { SHEET_GRID_CLASSES } from '#renderer/core/views/cells/sheet-row.tsx';
import { is_entity_table } from '#renderer/core/views/model/family-columns.ts';
import { type ClosedGroup, field_group_icon } from '#renderer/core/views/model/field-groups.ts';
import { group_slug } from '#renderer/core/views/model/group-paths.ts';
import type { FieldDescriptor } from '#renderer/core/views/model/types.ts';
import { own_entry } from '#renderer/core/views/model/unknown-values.ts';
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { Disclosure } from '#renderer/ui/disclosure.tsx';
import { InlineAlert } from '#renderer/ui/inline-alert.tsx';
import { merge_classes } from '#renderer/ui/merge-classes.ts';
import { has_renderable_content } from '#renderer/ui/renderable-content.ts';
import { TRANSPOSED_SHEET_CLASSES } from '#renderer/ui/sheet-classes.ts';
import { CellProvenanceGroup } from './cell-provenance-line.tsx';
import { LignesDeFamille, type LignesDeFamilleProps } from './family-rows.tsx';
import {
  CreationFieldList,
  type CreationFieldListProps,
  MetaFieldList,
  type MetaFieldListProps,
  MetaRow,
  MetaSubSection,
} from './field-list.tsx';
import {
  has_extra_content,
  META_GROUP_TITLE_KEYS,
  type MetaGroupExtras,
  type MetaSubSectionSpec,
  type SheetSection,
  sheet_sections,
  unique_meta_sub_slots,
} from './sheet-sections.ts';

/** `children` are shown with the first group. */
export type MetaFieldGroupsProps = Omit<MetaFieldListProps, 'record_key'> &
  CreationFieldListProps &
  Partial<Pick<LignesDeFamilleProps, 'regime' | 'ficheId' | 'relationAjout' | 'onRetirerRelation' | 'disabled'>> & {
    /** By key: members that replace those of the descriptor. */
    descriptorOverrides?: Readonly<Record<string, Partial<FieldDescriptor>>>;
    /** Families are drawn for "entites" only, and only when a regime is given. */
    typeDeTable?: string | null;
    /** The groups open at first; all but the technical one by default. */
    groupesOuverts?: readonly ClosedGroup[];
    /**
     * Draws the rule above the first section; on unless the host passes false.
     */
    filetHaut?: boolean;
    /**
     * Host content by group, added around the fields that the group already has.
     */
    extras?: MetaGroupExtras;
  };

/** A record's sheet: its fields in the four groups, to read and edit in place or as a creation form. */
export function MetaFieldGroups(props: MetaFieldGroupsProps) {
  const { descriptorOverrides, regime, typeDeTable, relationAjout, extras, filetHaut = true, children } = props;
  const t = useTranslate();
  // The override is looked up under the field's original key. It may be partial, but a member
  // explicitly set to undefined still replaces the descriptor's own.
  const descriptors = (props.descriptors ?? []).map((field) => {
    const override = own_entry(descriptorOverrides, field.key);
    return override ? { ...field, ...override } : field;
  });

  let sections: SheetSection[];
  // Only the sorting is covered. The sections returned below render after this function has ended,
  // so an error thrown inside them does not reach this catch.
  try {
    const families = regime !== undefined && is_entity_table(typeDeTable);
    sections = sheet_sections(descriptors, { families, has_relation_add: relationAjout !== undefined, extras });
  } catch (error) {
    return (
      <InlineAlert tone="error" icon={false} slot="meta-groupes-erreur">
        {t('core.meta_field_groups.unavailable', { error: error_text(error) })}
      </InlineAlert>
    );
  }

  // With no section there is no first group to carry the children, so they are shown alone, or
  // nothing at all when they have no content.
  if (sections.length === 0)
    return has_renderable_content(children) && <div data-slot="meta-orphelins">{children}</div>;
  return (
    <div
      className={merge_classes(
        TRANSPOSED_SHEET_CLASSES.racine,
        filetHaut && 'border-t-(length:--sheet-top-rule) border-border-subtle',
      )}
    >
      {sections.map((section, index) => (
        <Section
          key={section.groupe}
          sheet={{ ...props, descriptors }}
          section={section}
          orphan={index === 0 && children}
        />
      ))}
    </div>
  );
}

/**
 * `orphan` holds the host's children for the first section and false for the others, so they
 * appear once.
 */
type SectionProps = { sheet: MetaFieldGroupsProps; section: SheetSection; orphan: ReactNode };

function Section(props: SectionProps) {
  const { sheet, section, orphan } = props;
  const { groupe, famille, root_fields, sub_groups, extra } = section;
  const t = useTranslate();
  const slot = `meta-section-${group_slug(groupe)}`;

  if (famille) {
    // Guards against an empty container under the family rows. One sub-group without root fields
    // gives 0 + 1 > 0, so the container is drawn.
    const has_more =
      root_fields.length + sub_groups.length > 0 || has_extra_content(extra) || has_renderable_content(orphan);
    return (
      <section data-slot={slot}>
        <LignesDeFamille
          famille={famille}
          descriptors={sheet.descriptors ?? []}
          row={sheet.row ?? {}}
          regime={sheet.regime ?? 'consultation'}
          onCommit={sheet.onCommit}
          onRetirerRelation={sheet.onRetirerRelation}
          ficheId={sheet.ficheId}
          disabled={sheet.disabled}
          relationAjout={sheet.relationAjout}
          meta={extra.meta}
        />
        {has_more && (
          <div className={TRANSPOSED_SHEET_CLASSES.conteneur}>
            <SectionContent {...props} />
          </div>
        )}
      </section>
    );
  }
  // An empty `groupesOuverts` closes every band, since `includes` then answers false; only a
  // missing list falls back to opening all but the technical one.
  return (
    <Disclosure
      variante="bandeau"
      data-slot={slot}
      title={t(META_GROUP_TITLE_KEYS[groupe])}
      titleSuffix={groupe === 'technical' && t('core.meta_field_groups.read_only')}
      meta={extra.meta}
      icon={field_group_icon(groupe)}
      defaultOpen={sheet.groupesOuverts?.includes(groupe) ?? groupe !== 'technical'}
      keepMounted
    >
      <SectionContent {...props} />
    </Disclosure>
  );
}

function SectionContent({ sheet, section: { groupe, root_fields, sub_groups, extra }, orphan }: SectionProps) {
  const list = (descriptors: readonly FieldDescriptor[], children?: ReactNode) => {
    // `children` must be set even when undefined: `sheet` still holds the host's own children, and
    // the spread would otherwise repeat them in each sub-group's list.
    const props = { ...sheet, descriptors, children };
    // Only "creation" gives inputs; any other regime, or none, gives the definition list.
    return sheet.regime === 'creation' ? (
      <CreationFieldList {...props} />
    ) : (
      <MetaFieldList {...props} record_key={sheet.ficheId} />
    );
  };
  // Sub-groups made of fields come before those that the host adds.
  const sub_sections: MetaSubSectionSpec[] = [
    ...sub_groups.map(({ titre, champs }) => ({ titre, contenu: list(champs) })),
    ...(extra.sousSections ?? []),
  ];
  // A sub-section named like its group would only repeat the band's title.
  const is_lifted = ({ titre }: MetaSubSectionSpec) =>
    typeof titre === 'string' && group_slug(titre) === group_slug(groupe);
  // Lifted sub-sections lose their heading and are drawn first, whatever their place in the list.
  // A title that is not a string is never lifted.
  const titled = sub_sections.filter((sous) => !is_lifted(sous));
  // Computed from the filtered list, so that `slots[index]` matches `titled[index]`; an index into
  // `sub_sections` would not fit.
  const slots = unique_meta_sub_slots(titled);

  return (
    <CellProvenanceGroup>
      {(root_fields.length > 0 || has_renderable_content(orphan)) && list(root_fields, orphan)}
      {are_bare_rows(extra.rangees) ? <dl className={SHEET_GRID_CLASSES}>{extra.rangees}</dl> : extra.rangees}
      {sub_sections.map((sous, index) => is_lifted(sous) && <Fragment key={String(index)}>{sous.contenu}</Fragment>)}
      {titled.map((sous, index) => (
        <MetaSubSection key={slots[index]} sous={sous} slot={slots[index] ?? ''} />
      ))}
      {extra.pied}
    </CellProvenanceGroup>
  );
}

/** Rows that come without a list of their own need one around them. */
function are_bare_rows(node: ReactNode): boolean {
  // `toArray` flattens arrays but not fragments, hence the recursion. One `MetaRow` is enough to
  // wrap the whole node, while a component that merely renders a `MetaRow` inside itself is not
  // recognised.
  return Children.toArray(node).some(
    (child) =>
      isValidElement<{ children?: ReactNode }>(child) &&
      (child.type === Fragment ? are_bare_rows(child.props.children) : child.type === MetaRow),
  );
}
