/*
 * Gathers the writes on categories behind one hook: changing a label or description, deleting, and
 * reporting on a creation that ran elsewhere. A write goes to the back end first; then the cached
 * reads that it touches are invalidated and an outcome is passed to `report`, unless the failure
 * is shown elsewhere. The hook also holds the category that the deletion dialog is about, so that
 * a finished deletion can close the dialog and name the category.
 */
import { type QueryKey, useMutation, useQueryClient } from '@tanstack/react-query';
import { useState } from 'react';
import { CategoryRecord } from '#contract/classification/categories.ts';
import { useQueryKeys } from '#renderer/app/backend/query-keys.ts';
import { category_delete, category_update } from '#renderer/app/clients/classification.ts';
import { edit_of, replace_values } from '#renderer/app/clients/value-edits.ts';
import { ValueConflict } from '#renderer/app/errors/value-conflict.ts';
import type { DeclaredProcessOutcome } from '#renderer/core/processes/types.ts';
import { value_or_throw } from '#renderer/core/processes/writer-adapters.ts';
import type { Row } from '#renderer/core/views/model/types.ts';
import { type TextKey, translate } from '#renderer/i18n/translate.ts';
import { rows_of_universal_classification } from '#renderer/manifest/classification-lookups.ts';
import { failure, type Outcome, success } from '#renderer/ui/outcome-toast.tsx';
import type { NamedCategory } from './category-rows.ts';
import { useClassificationDeclarations } from './classification-declarations.ts';

export type CategoryUpdate = {
  /**
   * A `label` key with a value counts as a renaming, even if the text is unchanged, and refreshes
   * many more reads. Leave it out when only the description changes.
   */
  id: string;
  patch: { label?: string; description?: string };
  /** The category as the person has seen it. */
  seen: Row;
  /** The sheet shows a failure itself. */
  from_sheet?: boolean;
};

type CategoryDeletion = {
  /**
   * With `reattach_to` null, the success message says that the records are left unassigned;
   * otherwise its text appears in the message as the target.
   */
  id: string;
  reattach_to: string | null;
  /** How many records carry the category, as the dialog has said. */
  shown_uses: number | undefined;
};

/** Creating, changing and deleting categories: each refreshes what it touches and reports its result. */
export function useCategoryWrites(report: (outcome: Outcome) => void) {
  const keys = useQueryKeys();
  const client = useQueryClient();
  const declarations = rows_of_universal_classification('hierarchique', useClassificationDeclarations());
  const [delete_target, set_delete_target] = useState<NamedCategory | null>(null);

  // Shared by renaming, deletion and creation. A new read that shows category labels belongs here,
  // or it keeps old labels after those writes.
  const reads_of_labels = [
    keys.taxonomieUsage('category'),
    keys.searchFacets,
    keys.documents.root,
    keys.recordClassification.node,
    keys.recordClassification.row,
    keys.uiViewsRoot,
  ];
  const report_failure = (title: TextKey, error: Error) => report(failure(title, error));
  // Nothing waits for these reads: the mutation ends and the report is given while they are still
  // running. React Query matches a key by its beginning, so one short key covers the longer ones
  // under it.
  function invalidate(...query_keys: QueryKey[]): void {
    for (const queryKey of query_keys) void client.invalidateQueries({ queryKey });
  }

  const update = useMutation({
    // The inner function ignores the values because `patch` already holds them; only the marks
    // have to be passed on to the update.
    mutationFn: ({ id, patch, seen }: CategoryUpdate) =>
      replace_values(`category ${id}`, edit_of(seen, patch), async (_values, marks) =>
        value_or_throw(await category_update(id, patch, marks)),
      ),
    onSuccess: (saved, { patch }) => {
      const renamed = patch.label !== undefined;
      // Puts the saved category in the cached list at once, ahead of the new read. If no list is
      // cached, the updater returns undefined and React Query leaves the cache as it is.
      client.setQueryData<CategoryRecord[]>(keys.taxonomie, (categories) =>
        categories?.map((category) => (category.id === saved.id ? saved : category)),
      );
      // A change of description alone reads only the category list again.
      invalidate(keys.taxonomie, ...(renamed ? reads_of_labels : []));
      const help = renamed
        ? 'settings.categories_settings.label_updated_help'
        : 'settings.categories_settings.description_updated_help';
      report(success('settings.categories_settings.updated', help));
    },
    onError: (error, { from_sheet }) => {
      // A colleague may have changed the category.
      invalidate(keys.taxonomie);
      // Keeps a failure from being shown twice: a `ValueConflict` gets no report here, whichever
      // place the update came from. The promise of `mutateAsync` rejects all the same, so the
      // caller has to handle it.
      const is_shown = from_sheet || error instanceof ValueConflict;
      if (!is_shown) report_failure('settings.categories_settings.update_failed', error);
    },
  });

  const deletion = useMutation({
    mutationFn: async ({ id, reattach_to, shown_uses }: CategoryDeletion) =>
      value_or_throw(await category_delete(id, reattach_to, shown_uses)),
    onSuccess: (_, { id, reattach_to }) => {
      // Meanwhile the dialog may have been closed, or opened for another category.
      const still_open = delete_target?.id === id;
      // If A's deletion ends while the dialog is open for B, the ids differ: B's dialog stays
      // open, and the message uses the general fallback instead of B's label.
      if (still_open) set_delete_target(null);
      // One key for each table that declares a hierarchical classification.
      const excess_counts = declarations.map(({ table_id }) => keys.categoriesEnExces(table_id));
      invalidate(keys.taxonomie, keys.taxonomieRelations, ...reads_of_labels, ...excess_counts);
      invalidate(keys.documentMetaRoot, keys.profilCabinet);
      const category = still_open ? delete_target.label : translate('settings.categories_settings.category_fallback');
      report({
        tone: 'success',
        title: translate('settings.categories_settings.deleted'),
        description: reattach_to
          ? translate('settings.categories_settings.deleted_reattached', { category, target: reattach_to })
          : translate('settings.categories_settings.deleted_unassigned', { category }),
      });
    },
    onError: (error) => {
      // Refreshes the counts, so that another attempt does not start from the old figure.
      invalidate(keys.taxonomieUsage('category'));
      report_failure('settings.categories_settings.delete_failed', error);
    },
  });

  // A `step_error` means that the category exists but a later step failed, so the caches are
  // refreshed in both cases. This comes before the parse, which throws if the value is not a
  // category record.
  function on_created({ value, step_error }: DeclaredProcessOutcome): void {
    // Records that still had this label from a renamed category have that one's present label now.
    invalidate(keys.taxonomie, keys.taxonomieRelations, ...reads_of_labels);
    report(creation_report(CategoryRecord.parse(value).label, step_error));
  }

  return {
    update: update.mutateAsync,
    on_created,
    on_create_failed: (error: Error) => report_failure('settings.categories_settings.create_failed', error),
    delete_target,
    set_delete_target,
    deletion,
  };
}

/**
 * A failed link gives an error tone, but the title still says that the category was created. One
 * final full stop is cut from the message: "Link refused." becomes "Link refused".
 */
function creation_report(category: string, link_error: Error | null): Outcome {
  if (!link_error) {
    return {
      tone: 'success',
      title: translate('settings.categories_settings.created'),
      description: translate('settings.categories_settings.created_help', { category }),
    };
  }
  // The sentence adds its own full stop.
  const error = link_error.message.replace(/\.$/, '');
  return {
    title: translate('settings.categories_settings.created_without_link'),
    description: translate('settings.categories_settings.created_link_failed', { category, error }),
    tone: 'error',
  };
}
