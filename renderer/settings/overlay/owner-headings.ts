import { type TextKey, translate } from '#renderer/i18n/translate.ts';
import { module_label } from '#renderer/manifest/runtime/module-entries.ts';
import type { SETTINGS_OWNER_PAGES } from '#renderer/manifest/settings-lookups.ts';

const OWNER_LABELS: Readonly<Record<string, TextKey>> = {
  display: 'settings.settings_overlay.owner.display',
  catalog: 'settings.settings_overlay.owner.catalog',
  firm: 'settings.settings_overlay.owner.firm',
  classification: 'settings.settings_overlay.owner.classification',
  search: 'settings.settings_overlay.owner.search',
  processes: 'settings.settings_overlay.owner.processes',
  ai: 'settings.settings_overlay.owner.ai',
  storage: 'settings.settings_overlay.owner.storage',
  external_access: 'settings.settings_overlay.owner.external_access',
  graph: 'settings.settings_overlay.owner.graph',
} satisfies Record<(typeof SETTINGS_OWNER_PAGES)[number], TextKey>;

/**
 * The heading before each section of a group, if any. When the sections have several owners, each run of one owner is
 * headed by the owner's label, unless the run is a single section that already has this label.
 */
export function owner_headings(sections: readonly { owner_page?: string; label: string }[]): (string | undefined)[] {
  const has_several_owners = new Set(sections.map(({ owner_page }) => owner_page)).size > 1;
  return sections.map(({ owner_page, label }, index) => {
    if (!has_several_owners || !owner_page || sections[index - 1]?.owner_page === owner_page) return undefined;
    const key = OWNER_LABELS[owner_page];
    const heading = key ? translate(key) : module_label(owner_page);
    const is_alone = sections[index + 1]?.owner_page !== owner_page;
    return is_alone && label === heading ? undefined : heading;
  });
}
