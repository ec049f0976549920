/*
 * Renders the settings page for the classification types of one kind. The types come from the
 * manifest, the module flags and the firm's own tables, which a query reads, so the page can draw
 * before that query ends. A single type is shown directly; several become disclosures. Each
 * section tells who declares the type and which tables use it, and adds a manager only when its
 * persisted code equals one of the two universal codes.
 */
import { useState } from 'react';
import { Message } from '#renderer/i18n/message.tsx';
import { describe_message, type TextKey } from '#renderer/i18n/translate.ts';
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { universal_classification_code } from '#renderer/manifest/classification-lookups.ts';
import type { ClassificationTypeCaps, ModuleFlags } from '#renderer/manifest/module-lookups.ts';
import { MODULE_MANIFEST } from '#renderer/manifest/modules/index.ts';
import { classification_type_label } from '#renderer/manifest/runtime/classification-labels.ts';
import { localized } from '#renderer/manifest/runtime/localized-text.ts';
import type { ModuleManifestEntry } from '#renderer/manifest/types/module-entry.ts';
import { Button } from '#renderer/ui/button.tsx';
import { Disclosure } from '#renderer/ui/disclosure.tsx';
import { EmptyState } from '#renderer/ui/empty-state.tsx';
import { InlineAlert } from '#renderer/ui/inline-alert.tsx';
import { useFullscreenResourceKind } from '#renderer/ui/settings-dataset.tsx';
import { CategoriesSettings } from './categories-settings.tsx';
import { useFirmClassificationDeclarations } from './classification-declarations.ts';
import { type ClassificationPageKind, classification_page_types } from './classification-types.ts';
import { TagsSettings } from './tags-settings.tsx';

type Manifest = readonly ModuleManifestEntry[];
/**
 * The manifest prop replaces MODULE_MANIFEST for types, codes and owner names. The firm's tables
 * come from their own hook whatever manifest is given.
 */
type ClassificationSettingsProps = { flags: ModuleFlags; kind: ClassificationPageKind; manifest?: Manifest };

/** Describes the classification types of one kind, and manages the universal ones: the categories and the tags. */
export function ClassificationSettings({ flags, kind, manifest = MODULE_MANIFEST }: ClassificationSettingsProps) {
  const t = useTranslate();
  // Nothing waits for this query: until it has data, `?? []` leaves each type with the manifest's
  // tables alone. When a refetch fails, the alert appears while the data read earlier stays in
  // use.
  const firm_tables = useFirmClassificationDeclarations();
  const types = classification_page_types(kind, flags, manifest, firm_tables.data ?? []);
  // Both codes are looked up once and handed to each section. A null code equals no type's
  // persisted code, so the matching manager is then not shown.
  const shared = {
    manifest,
    categories_code: universal_classification_code('hierarchique', manifest),
    tags_code: universal_classification_code('entree_libre', manifest),
  };
  // Only the firm's tables are read again. The arrow function keeps the click event from being
  // passed to refetch as its options.
  const retry = (
    <Button size="sm" onClick={() => firm_tables.refetch()}>
      {t('settings.settings_overlay.retry')}
    </Button>
  );

  // With types A, B and C, only A starts open. The keys are type codes, so a section keeps its
  // open state when the list gets longer or changes order.
  return (
    <div data-slot="classification-settings" className="flex flex-col gap-3">
      {firm_tables.isError && (
        <InlineAlert tone="error" slot="classification-declarations-error" action={retry}>
          {t('notebook.assistant.classification_retry')}
        </InlineAlert>
      )}
      {types.length === 0 && <EmptyState title={t('settings.classification_page.empty')} headingLevel="h4" />}
      {types.map((type, index) =>
        types.length === 1 ? (
          <ClassificationTypeSection key={type.code} type={type} {...shared} />
        ) : (
          <ClassificationTypeDisclosure key={type.code} type={type} {...shared} initially_open={index === 0} />
        ),
      )}
    </div>
  );
}

type SectionProps = {
  type: ClassificationTypeCaps;
  manifest: Manifest;
  /** The persisted codes of the two universal types. */
  categories_code: string | null;
  tags_code: string | null;
};

function ClassificationTypeDisclosure({ initially_open, ...section }: SectionProps & { initially_open: boolean }) {
  // The prop only seeds the state at mount; a later change of initially_open neither opens nor
  // closes the section.
  const [open, set_open] = useState(initially_open);
  // The table that a tab shows alone may be in any section, and a closed section is not mounted.
  const is_fullscreen = useFullscreenResourceKind() !== null;
  const { persisted_code, label_key } = section.type;
  // Full screen forces the section open without writing the state, so leaving it brings back what
  // the user had chosen.
  return (
    <Disclosure
      title={classification_type_label(persisted_code, label_key)}
      open={open || is_fullscreen}
      onOpenChange={set_open}
    >
      <ClassificationTypeSection {...section} />
    </Disclosure>
  );
}

/**
 * The body for both displays. A type that is neither the categories nor the tags gets its owner
 * and usages only, with nothing to manage.
 */
export function ClassificationTypeSection({ type, manifest, categories_code, tags_code }: SectionProps) {
  const t = useTranslate();
  const is_categories = type.persisted_code === categories_code;
  const is_tags = type.persisted_code === tags_code;

  // An owner is either the word 'universal' or a module id. An id that the given manifest lacks is
  // shown as it stands, so the sentence is never left without a name.
  function owner_name(): string {
    if (type.owner === 'universal') return t('settings.classification_page.platform');
    const module = manifest.find(({ id }) => id === type.owner);
    return module ? localized(module.labels) : type.owner;
  }

  // One phrase for each table, with its default and greatest cap; two tables read "first ·
  // second". An empty list selects the no_tables text instead, which can also show briefly while
  // the firm's tables are still loading.
  const usages = type.tables.map(({ module_label, label, cap_default, cap_max }) =>
    t('settings.classification_page.table_usage', {
      module: module_label,
      table: label,
      default: cap_default,
      max: cap_max,
    }),
  );

  return (
    <div data-slot="classification-type" className="flex flex-col gap-4">
      {is_categories && (
        <Lead
          text="settings.settings_overlay.categories_description"
          placeholder="description"
          bold="settings.settings_overlay.description_word"
        />
      )}
      {is_tags && (
        <Lead
          text="settings.settings_overlay.tags_description"
          placeholder="used"
          bold="settings.settings_overlay.used"
        />
      )}
      <div className="flex flex-col gap-1 text-small text-text-secondary">
        <p>{t('settings.classification_page.declared_by', { owner: owner_name() })}</p>
        <p>
          {usages.length > 0
            ? t('settings.classification_page.used_by', { usages: usages.join(' · ') })
            : t('settings.classification_page.no_tables')}
        </p>
      </div>
      {is_categories && <CategoriesSettings />}
      {is_tags && <TagsSettings allows_merge={type.allows_merge} allows_equivalences={type.allows_equivalences} />}
    </div>
  );
}

/**
 * The placeholder must be the name of the parameter inside the translated text, 'description' or
 * 'used' here, because it becomes the key under which the bold element is passed.
 */
function Lead({ text, placeholder, bold }: { text: TextKey; placeholder: string; bold: TextKey }) {
  const t = useTranslate();
  return (
    <p data-slot="settings-lede" className="max-w-(--reading-width) text-body leading-reading text-text-secondary">
      <Message
        value={describe_message(text)}
        parametres={{ [placeholder]: <strong className="font-semibold">{t(bold)}</strong> }}
      />
    </p>
  );
}
