/*
 * Draws the navigation of the settings: a foldable block for each group and, in it, a button for
 * each section, with owner headings or dividing lines between runs. The selected id comes from the
 * parent and is not kept here; a click only asks the shell to open a section. A newly selected id
 * unfolds the group that holds it, through `useSettingsFolds`.
 */
import { useContext } from 'react';
import type { TextKey } from '#renderer/i18n/translate.ts';
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { frame_band_classes } from '#renderer/manifest/types/frame-band.ts';
import type { SettingsTier } from '#renderer/manifest/types/module-constants.ts';
import { useShellActions } from '#renderer/shell/state/shell-accessors.ts';
import { ExplorerSection, explorer_row_classes } from '#renderer/shell/workspace/explorer-sections.tsx';
import { FormsWithInputContext } from '#renderer/ui/close-question.tsx';
import { Dialog } from '#renderer/ui/dialog.tsx';
import { merge_classes } from '#renderer/ui/merge-classes.ts';
import { owner_headings } from './owner-headings.ts';
import type { SectionGroup } from './section-groups.tsx';
import { useSettingsFolds } from './settings-folds.ts';
import type { SettingsSection } from './settings-section.tsx';

/**
 * The full `Record` makes a new tier fail to compile until it has a label.
 */
const GROUP_LABELS: Record<SettingsTier, TextKey> = {
  application: 'settings.settings_overlay.navigation_application',
  firm: 'settings.settings_overlay.navigation_firm',
  modules: 'settings.settings_overlay.navigation_modules',
  classification: 'settings.settings_overlay.navigation_classification',
  services: 'settings.settings_overlay.navigation_service',
  graph: 'settings.settings_overlay.navigation_graph',
  languages_legal_systems: 'settings.settings_overlay.navigation_language_legal_system',
};

type SettingsNavProps = { groups: readonly SectionGroup[]; selectedId: string | undefined };

export function SettingsNav({ groups, selectedId }: SettingsNavProps) {
  const t = useTranslate();
  // Undefined when no group holds the selected id, as when a member asks for a section kept for
  // administrators. No group is unfolded then.
  const selected_group = groups.find(({ sections }) => sections.some(({ id }) => id === selectedId));
  // `folds` holds the closed groups, the reverse of what `ExplorerSection` takes, hence the
  // negation both in `open` and in `onOpenChange`.
  const { folds, set_folded } = useSettingsFolds(selectedId, selected_group?.id);
  return (
    <nav
      data-slot="settings-nav"
      aria-label={t('settings.settings_overlay.settings_sections')}
      className="flex w-[256px] max-w-1/3 shrink-0 flex-col border-e border-border-subtle bg-surface-sidebar"
    >
      <div className={merge_classes(frame_band_classes({ tone: 'sidebar' }), 'px-3')}>
        <Dialog.Title band>{t('settings.settings_overlay.settings')}</Dialog.Title>
      </div>
      <div className="flex min-h-0 flex-1 flex-col gap-2 overflow-y-auto p-2">
        {groups.map(({ id, sections }) => (
          <ExplorerSection
            key={id}
            slotPrefix="settings-group"
            label={t(GROUP_LABELS[id])}
            wrapLabel
            open={!folds.has(id)}
            onOpenChange={(open) => set_folded(id, !open)}
          >
            <SectionRows sections={sections} selectedId={selectedId} />
          </ExplorerSection>
        ))}
      </div>
    </nav>
  );
}

function SectionRows({ sections, selectedId }: { sections: readonly SettingsSection[]; selectedId?: string }) {
  const { openSettings } = useShellActions();
  // While a form holds input, a click on a row does not call `openSettings`, which would replace
  // the page and drop what is being typed.
  const forms = useContext(FormsWithInputContext);
  // Headings are worked out by position, so `sections` must be exactly the rows drawn, in their
  // order: the item at `index - 1` has to be the row above.
  const headings = owner_headings(sections);
  // A section that needs no heading of its own is set apart, or it would seem to belong to the previous one.
  const lacks_heading = (index: number) =>
    index > 0 &&
    !headings[index] &&
    sections[index]?.owner_page !== undefined &&
    sections[index]?.owner_page !== sections[index - 1]?.owner_page;
  // With the owners search, search and storage, where the last row is labelled like its owner, the
  // first row gets a heading, the second gets nothing and the third gets a line in place of a
  // heading. A following row without an owner gets neither.
  return sections.map(({ id, label, icon: Glyph }, index) => (
    <div key={id} className={lacks_heading(index) ? 'mt-1 border-border-subtle border-t pt-1' : undefined}>
      {headings[index] && (
        <p data-slot="settings-owner-label" className="truncate px-2 pt-1 text-meta text-text-secondary">
          {headings[index]}
        </p>
      )}
      <button
        type="button"
        data-slot="settings-section"
        data-section={id}
        aria-current={id === selectedId ? 'page' : undefined}
        className={merge_classes(explorer_row_classes(id === selectedId), 'w-full text-start')}
        onClick={() => forms.size === 0 && openSettings(id)}
      >
        <Glyph className="size-4" />
        <span title={label} className="min-w-0 flex-1 truncate">
          {label}
        </span>
      </button>
    </div>
  ));
}
