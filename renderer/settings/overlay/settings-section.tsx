/*
 * Turns the settings declarations of the manifest into sections that are ready to draw, and
 * supplies the lede, the fallback and the loading boundary around them. `declared_section`
 * resolves the content first; if there is none, it returns an unavailable section with the same
 * identity, so the entry keeps its place. The role matters in two places: `is_visible` filters on
 * it, and the module columns page receives it.
 */
import type { ReactNode } from 'react';
import { Message } from '#renderer/i18n/message.tsx';
import { declared_key, describe_message } from '#renderer/i18n/translate.ts';
import { type Translate, useTranslate } from '#renderer/i18n/use-translate.ts';
import { MODULE_MANIFEST } from '#renderer/manifest/modules/index.ts';
import { declared_icon } from '#renderer/manifest/runtime/declared-icon.ts';
import { settings_section_slug } from '#renderer/manifest/settings-lookups.ts';
import type { SettingsSectionDeclaration } from '#renderer/manifest/types/module-entry.ts';
import { EmptyState } from '#renderer/ui/empty-state.tsx';
import { type GlyphComponent, Icon } from '#renderer/ui/icons/icon.tsx';
import { LazyBoundary } from '#renderer/ui/lazy-boundary.tsx';
import { PendingState } from '#renderer/ui/pending-state.tsx';
import { Skeleton } from '#renderer/ui/skeleton.tsx';
import { type SettingsPageTable, SHARED_SETTINGS_PAGES } from './section-table.tsx';

/** What is shown for one entry of the catalogue, or for one block of a module's page. */
export type SettingsSection = {
  /**
   * A slug made from the declared section name. The overlay selects a section by comparing it.
   */
  id: string;
  /** Absent for the page of a module. */
  owner_page?: string;
  /**
   * Names the entry, and also serves as the page heading when `title` is absent.
   */
  label: string;
  title?: string;
  description?: ReactNode;
  icon: GlyphComponent;
  admin?: boolean;
  content: ReactNode;
};

export type SectionInputs = { t: Translate; pages: SettingsPageTable; is_admin: boolean };

const MODULE_COLUMNS_SOURCE_PREFIX = 'settings.module_columns_';
/**
 * These descriptions carry a message key, not finished text, so they can be built once at load and
 * translated when drawn.
 */
const UNAVAILABLE = describe_message('settings.settings_overlay.destination_unavailable');
const LOAD_ERROR = describe_message('settings.settings_overlay.section_load_error');

export function declared_section(declaration: SettingsSectionDeclaration, inputs: SectionInputs): SettingsSection {
  const { t } = inputs;
  const { section, owner_page, admin, label_key, title_key, icon } = declaration;
  const identity = { id: settings_section_slug(section), owner_page, admin };
  // Resolved before any label, because the absence of content decides which kind of section is
  // returned.
  const content = section_content(declaration, inputs);
  if (!content) return unavailable_section(identity, t);
  return {
    ...identity,
    label: t(declared_key(label_key)),
    title: title_key && t(declared_key(title_key)),
    description: section_description(declaration, t),
    icon: declared_icon(icon) ?? Icon.Sliders,
    content,
  };
}

/**
 * Keeps `admin` along with the id, so an administrator's entry stays hidden from others even when
 * its page is missing.
 */
export function unavailable_section(
  identity: Pick<SettingsSection, 'id' | 'owner_page' | 'admin'>,
  t: Translate,
): SettingsSection {
  return { ...identity, label: t(UNAVAILABLE.cle), icon: Icon.Sliders, content: <UnavailableDestination /> };
}

/**
 * An absent `admin` counts as open to everyone: undefined gives true for any role, while true
 * gives false unless the reader is an administrator.
 */
export function is_visible({ admin }: SettingsSection, is_admin: boolean): boolean {
  return is_admin || !admin;
}

/** Undefined when no page is registered for the declaration. */
export function section_content(
  declaration: SettingsSectionDeclaration,
  { pages, is_admin }: SectionInputs,
): ReactNode {
  const { source, projections = [] } = declaration;
  const { Projection, ModuleColumns } = SHARED_SETTINGS_PAGES;
  // `includes` compares by reference, so the declaration has to be the very object held in the
  // manifest. An equal copy would find no module and fall through to the page table.
  const module = MODULE_MANIFEST.find(({ parametres }) => parametres.includes(declaration));

  // Projections take precedence over `source`. A declaration that lists some but belongs to no
  // module is looked up by its source instead.
  if (module && projections.length > 0) {
    return (
      <div className="flex flex-col gap-4">
        {projections.map((id) => (
          <Projection key={id} module_id={module.id} projection_id={id} />
        ))}
      </div>
    );
  }
  // Only the prefix is tested. What follows it in the source is not used here, as the page
  // receives the whole module.
  if (module && source.startsWith(MODULE_COLUMNS_SOURCE_PREFIX)) {
    return <ModuleColumns module={module} is_admin={is_admin} />;
  }
  return pages[source]?.content;
}

/**
 * The parameters are themselves message keys. `{ name: key }` becomes `{ name: <strong>translated
 * key</strong> }`, and `Message` sets these elements into the sentence. Without a description key
 * the result is undefined, which makes `SettingsLede` draw nothing.
 */
function section_description({ description_key, description_params = {} }: SettingsSectionDeclaration, t: Translate) {
  if (description_key === undefined) return undefined;
  const bold = Object.entries(description_params).map(([name, key]) => [
    name,
    <strong key={name} className="font-semibold">
      {t(declared_key(key))}
    </strong>,
  ]);
  return <Message value={describe_message(declared_key(description_key), Object.fromEntries(bold))} />;
}

export function UnavailableDestination() {
  // Level 4, because the overlay's section title is an h3.
  return <EmptyState title={UNAVAILABLE} headingLevel="h4" />;
}

/** The lead paragraph of a settings page. */
export function SettingsLede({ children }: { children?: ReactNode }) {
  // Leaves out the paragraph altogether, so that its bottom margin does not push the page down.
  if (!children) return null;
  return (
    <p data-slot="settings-lede" className="mb-4 max-w-(--reading-width) text-body leading-reading text-text-secondary">
      {children}
    </p>
  );
}

/** Shows a placeholder while a page is fetched, and the failure in its place when it cannot be fetched or drawn. */
export function SectionBoundary({ children }: { children: ReactNode }) {
  const t = useTranslate();
  const placeholder = (
    <PendingState label={t('settings.settings_overlay.section_loading')}>
      <Skeleton className="h-6 w-1/3" />
      <Skeleton className="h-6" />
      <Skeleton className="h-6 w-2/3" />
    </PendingState>
  );
  return (
    <LazyBoundary errorMessage={LOAD_ERROR} fallback={placeholder}>
      {children}
    </LazyBoundary>
  );
}
