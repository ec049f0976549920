import { type ReactNode, useEffect, useMemo, useRef } from 'react';
import { useEntityNatureLabels } from '#renderer/core/entities/nature-labels.tsx';
import { SlotHost } from '#renderer/core/records/slots/slot-host.tsx';
import type { TextKey } from '#renderer/i18n/translate.ts';
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { module_settings_declarations } from '#renderer/manifest/settings-lookups.ts';
import type { ModuleManifestEntry } from '#renderer/manifest/types/module-entry.ts';
import { Disclosure } from '#renderer/ui/disclosure.tsx';
import { ErrorState } from '#renderer/ui/error-state.tsx';
import { PendingState } from '#renderer/ui/pending-state.tsx';
import { useFullscreenResourceKind } from '#renderer/ui/settings-dataset.tsx';
import { Skeleton } from '#renderer/ui/skeleton.tsx';
import { SectionContent } from './focus-stage.tsx';
import { ModuleListView } from './module-list.tsx';
import { is_table_action, type ModuleList, module_page_lists } from './module-page-data.ts';
import type { SettingsPageTable } from './section-table.tsx';
import {
  declared_section,
  is_visible,
  SectionBoundary,
  SettingsLede,
  type SettingsSection,
} from './settings-section.tsx';

type ModuleSettingsPageProps = {
  module: ModuleManifestEntry;
  pages: SettingsPageTable;
  isAdmin: boolean;
  /** The id of the block that the settings were opened on. */
  focusedBlock: string | null;
};

/** A module's own settings, followed by what its manifest declares. */
export function ModuleSettingsPage(props: ModuleSettingsPageProps) {
  const { module } = props;
  const t = useTranslate();
  const natures = useEntityNatureLabels();
  const nature_labels = natures?.labels;
  const lists = useMemo(() => module_page_lists(module, nature_labels ?? new Map(), t), [module, nature_labels, t]);

  if (natures?.loading) {
    return (
      <PendingState label={t('core.entity_natures.loading')}>
        <Skeleton className="h-6" />
      </PendingState>
    );
  }
  if (natures?.error) return <ErrorState message={t('core.entity_natures.load_failed')} retry={natures.retry} />;

  const slot_count = module.slots_opened.length + module.slots_used.length;
  const audited_count = module.actions.filter(is_table_action).length;
  return (
    <div data-slot="module-settings-page" data-module={module.id} className="-mx-2 flex flex-col">
      <OwnSettings {...props} />
      <ListsPart name="tables_views" lists={[lists.tables]} />
      <ListsPart name="contract" lists={[lists.natures]} />
      {module.dependencies.length + slot_count > 0 && (
        <PagePart name="dependencies_slots">
          <ModuleListView list={lists.dependencies} />
          {slot_count > 0 && <TechnicalDetails count={slot_count} lists={lists.slots} />}
        </PagePart>
      )}
      <ListsPart name="processes" lists={lists.processes} />
      <ListsPart name="classification" lists={[lists.caps]} />
      {module.actions.length > 0 && (
        <PagePart name="tools_api">
          <p className="text-small text-text-secondary">
            {t('settings.module_page.capabilities_summary', { count: module.actions.length })}
          </p>
          <ModuleListView list={lists.api} />
          {audited_count > 0 && (
            <p className="text-small text-text-secondary">
              {t('settings.module_page.audit_action_count', { count: audited_count })}
            </p>
          )}
        </PagePart>
      )}
    </div>
  );
}

const PART_TITLES = {
  own_settings: 'settings.module_page.own_settings',
  tables_views: 'settings.module_page.tables_views',
  contract: 'settings.module_page.contract',
  dependencies_slots: 'settings.module_page.dependencies_slots',
  processes: 'settings.module_page.processes',
  classification: 'settings.module_page.classification',
  tools_api: 'settings.module_page.tools_api',
} satisfies Record<string, TextKey>;
type PartName = keyof typeof PART_TITLES;

function PagePart({ name, children }: { name: PartName; children: ReactNode }) {
  const t = useTranslate();
  return (
    <Disclosure
      data-slot={`module-settings-${name}`}
      title={t(PART_TITLES[name])}
      className="py-2 first:pt-0 last:border-b-0"
    >
      <div className="flex flex-col gap-3 pt-1">{children}</div>
    </Disclosure>
  );
}

function ListsPart({ name, lists }: { name: PartName; lists: readonly ModuleList[] }) {
  if (lists.every(({ rows }) => rows.length === 0)) return null;
  return (
    <PagePart name={name}>
      {lists.map((list) => (
        <ModuleListView key={list.resource_kind} list={list} />
      ))}
    </PagePart>
  );
}

function TechnicalDetails({ count, lists }: { count: number; lists: readonly ModuleList[] }) {
  const t = useTranslate();
  // A tab that shows one of these tables needs it mounted.
  const is_in_tab = useFullscreenResourceKind() !== null;
  return (
    <Disclosure
      nested
      data-slot="module-settings-technical-details"
      title={t('settings.module_page.technical_details')}
      meta={count}
      defaultOpen={is_in_tab}
    >
      <div className="flex flex-col gap-3">
        {lists.map((list) => (
          <ModuleListView key={list.resource_kind} list={list} />
        ))}
      </div>
    </Disclosure>
  );
}

function OwnSettings({ module, pages, isAdmin, focusedBlock }: ModuleSettingsPageProps) {
  const t = useTranslate();
  const blocks = useMemo(
    () =>
      module_settings_declarations(module)
        .map((declaration) => declared_section(declaration, { t, pages, is_admin: isAdmin }))
        .filter((block) => is_visible(block, isAdmin)),
    [module, pages, isAdmin, t],
  );
  const slot = <SlotHost reference="settings.module_page@1" context={{ module: module.id }} module_id={module.id} />;
  if (blocks.length === 0) return slot;
  return (
    <PagePart name="own_settings">
      {blocks.map((block) => (
        <SettingsBlock key={block.id} section={block} focused={block.id === focusedBlock} />
      ))}
      {slot}
    </PagePart>
  );
}

const USER_ACTIONS = ['wheel', 'pointerdown', 'keydown'];

/** The tables around a block are filled later and would push it out of sight. Follows them until the user acts. */
function keep_at_top(head: HTMLElement): () => void {
  const observer = new ResizeObserver(() => head.scrollIntoView({ block: 'start' }));
  const stop = () => {
    observer.disconnect();
    for (const action of USER_ACTIONS) window.removeEventListener(action, stop, true);
  };
  for (const action of USER_ACTIONS) window.addEventListener(action, stop, true);
  const page = head.closest('[data-slot="module-settings-page"]');
  if (page) observer.observe(page);
  return stop;
}

function SettingsBlock({ section, focused }: { section: SettingsSection; focused: boolean }) {
  const block = useRef<HTMLDivElement>(null);
  useEffect(() => {
    if (!focused) return;
    const trigger = block.current?.querySelector<HTMLElement>('[data-slot="disclosure-trigger"]');
    if (!trigger) return;
    trigger.focus();
    return keep_at_top(trigger);
  }, [focused]);

  return (
    <div ref={block}>
      <Disclosure nested data-slot={`module-settings-block-${section.id}`} title={section.title ?? section.label}>
        <SettingsLede>{section.description}</SettingsLede>
        <SectionBoundary>
          <SectionContent section={section} />
        </SectionBoundary>
      </Disclosure>
    </div>
  );
}
