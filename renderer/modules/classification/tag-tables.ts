import { useMemo } from 'react';
import { projection_column_descriptors } from '#renderer/core/processes/projection-columns.ts';
import { settings_table } from '#renderer/core/views/host/single-table.ts';
import type { FieldDescriptor, ViewConfig } from '#renderer/core/views/model/types.ts';
import type { TextKey } from '#renderer/i18n/translate.ts';
import { useLocale, useTranslate } from '#renderer/i18n/use-translate.ts';
import { projection_owner } from '#renderer/manifest/projection-lookups.ts';

export type TagTable = { resourceKind: string; slug: string; name: TextKey; config?: Partial<ViewConfig> };

/** The `ViewWidget` props that all tables of the tags page share. The title is the name of the one system view. */
export function useTagTable({ resourceKind, slug, name, config }: TagTable) {
  const title = useTranslate()(name);
  const view = useMemo(() => settings_table(resourceKind, name, config, slug), [resourceKind, name, config, slug]);
  return { ...view, title };
}

export function useProjectionColumns(projection_id: string): FieldDescriptor[] {
  const locale = useLocale();
  // biome-ignore lint/correctness/useExhaustiveDependencies: a new list redraws the labels in the new language
  return useMemo(
    () => projection_column_descriptors(projection_owner(projection_id), projection_id),
    [projection_id, locale],
  );
}
