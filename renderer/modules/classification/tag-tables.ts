import { useCallback, useMemo } from 'react';
import { projection_column_descriptors } from '#renderer/core/processes/projection-columns.ts';
import type { FieldDescriptor, ViewConfig } from '#renderer/core/views/model/types.ts';
import type { TextKey } from '#renderer/i18n/translate.ts';
import { useLocale, useTranslate } from '#renderer/i18n/use-translate.ts';
import { projection_owner } from '#renderer/manifest/projection-lookups.ts';
import { single_table_view } from './settings-table-views.ts';
import { failure_text } from './tag-merge-texts.ts';

export type TagTable = { resourceKind: string; slug: string; name: TextKey; config?: Partial<ViewConfig> };

/** The `ViewWidget` props that all tables of the tags page share. The title is the name of the one system view. */
export function useTagTable({ resourceKind, slug, name, config }: TagTable) {
  const title = useTranslate()(name);
  const view = useMemo(() => single_table_view(resourceKind, slug, title, config), [resourceKind, slug, title, config]);
  return { ...view, title, headingLevel: 'h4', largeurs_adaptatives: true } as const;
}

export function useProjectionColumns(projection_id: string): FieldDescriptor[] {
  const locale = useLocale();
  // biome-ignore lint/correctness/useExhaustiveDependencies: a new list redraws the labels in the new language
  return useMemo(
    () => projection_column_descriptors(projection_owner(projection_id), projection_id),
    [projection_id, locale],
  );
}

type TableRead = { isLoading: boolean; error: Error | null; refetch: () => unknown };

/** The `ViewWidget` props that show a read's progress and failure. `fallback` serves for an error without a text. */
export function useTableRead({ isLoading, error, refetch }: TableRead, fallback: TextKey) {
  const t = useTranslate();
  const onRetry = useCallback(() => void refetch(), [refetch]);
  const errorMessage = error ? failure_text(error) || t(fallback) : undefined;
  return { isLoading, isError: error !== null, errorMessage, onRetry };
}
