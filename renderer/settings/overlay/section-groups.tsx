/*
 * Turns the settings catalogue into groups of sections that are ready to draw. Each entry becomes
 * a section with a label, an icon and the element of its page; the sections that the user may not
 * see are then dropped, and after them the groups left empty. Entries are built before they are
 * filtered, because visibility is judged on the finished section. The order given by the catalogue
 * is kept throughout.
 */
import type { ComponentType } from 'react';
import { vocabulary_tables_of_modules } from '#renderer/manifest/module-lookups.ts';
import { MODULE_MANIFEST } from '#renderer/manifest/modules/index.ts';
import { declared_icon } from '#renderer/manifest/runtime/declared-icon.ts';
import { localized } from '#renderer/manifest/runtime/localized-text.ts';
import type { SettingsCatalogEntry, SettingsCatalogGroup } from '#renderer/manifest/settings-lookups.ts';
import type { SettingsTier } from '#renderer/manifest/types/module-constants.ts';
import type { VocabulaireGenereProps } from '#renderer/modules/classification/firm-vocabulary.tsx';
import { Icon } from '#renderer/ui/icons/icon.tsx';
import { lazy_component } from '#renderer/ui/lazy-component.tsx';
import {
  declared_section,
  is_visible,
  type SectionInputs,
  type SettingsSection,
  unavailable_section,
} from './settings-section.tsx';

const ModuleSettingsPage = lazy_component(async () => (await import('./module-page.tsx')).ModuleSettingsPage);

/**
 * Covers the whole manifest, whatever modules are active: it is the catalogue that decides which
 * of these lists get an entry.
 */
const VOCABULARY_TABLES = vocabulary_tables_of_modules(MODULE_MANIFEST);

/** The page of one value list that the firm can edit. */
export type VocabularyPage = ComponentType<VocabulaireGenereProps>;

export type SectionGroup = { id: SettingsTier; sections: SettingsSection[] };
/**
 * `requested` tells a module page which of its blocks to focus. Without `VocabulaireGenere`, each
 * value list becomes an unavailable section.
 */
type GroupInputs = SectionInputs & { requested: string | null; VocabulaireGenere?: VocabularyPage };

/** The sections that the user may see, in the groups that hold any. */
export function visible_section_groups(
  catalogue: readonly SettingsCatalogGroup[],
  inputs: GroupInputs,
): SectionGroup[] {
  return catalogue
    .map(({ id, entries }) => ({
      id,
      sections: entries
        .map((entry) => entry_section(entry, inputs))
        .filter((section) => is_visible(section, inputs.is_admin)),
    }))
    .filter(({ sections }) => sections.length > 0);
}

function entry_section(entry: SettingsCatalogEntry, inputs: GroupInputs): SettingsSection {
  const { t, pages, is_admin, requested, VocabulaireGenere } = inputs;
  switch (entry.kind) {
    case 'block':
      return declared_section(entry.declaration, inputs);
    case 'module':
      // A module page carries no `owner_page`, so `owner_headings` puts no heading before it.
      return {
        id: entry.id,
        label: localized(entry.module.labels),
        icon: declared_icon(entry.module.icone) ?? Icon.Sliders,
        content: <ModuleSettingsPage module={entry.module} pages={pages} isAdmin={is_admin} focusedBlock={requested} />,
      };
    case 'vocabulary': {
      const identity = { id: entry.id, owner_page: entry.owner_page };
      const table = VOCABULARY_TABLES.find(({ id }) => id === entry.vocabulary_id);
      // The identity is passed on here too, so an unavailable list is known by the same id and
      // owner as one that works.
      if (!table || !VocabulaireGenere) return unavailable_section(identity, t);
      return {
        ...identity,
        label: localized(table.labels),
        icon: declared_icon(table.icone) ?? Icon.Table,
        content: <VocabulaireGenere table={table} is_admin={is_admin} />,
      };
    }
  }
}
