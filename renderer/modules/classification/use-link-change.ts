import { useMutation, useQueryClient } from '@tanstack/react-query';
import { useQueryKeys } from '#renderer/app/backend/query-keys.ts';
import { category_attach_relation, category_detach_relation } from '#renderer/app/clients/classification.ts';
import { value_or_throw } from '#renderer/core/processes/writer-adapters.ts';
import { is_text_list } from '#renderer/core/views/model/unknown-values.ts';
import { translate } from '#renderer/i18n/translate.ts';
import type { Outcome } from '#renderer/ui/outcome-toast.tsx';
import {
  apply_category_links_change,
  type CategoryLinksChange,
  UNKNOWN_CATEGORY,
} from './assignments/category-links.ts';
import type { NamedCategory } from './category-rows.ts';

/** `labels` is what the cell committed: anything but a list of texts counts as an empty one. */
type LinkEdit = Omit<CategoryLinksChange, 'after'> & { labels: unknown };

/** Changes the parents or the children of a category and reports the result. */
export function useLinkChange(categories: readonly NamedCategory[], report: (outcome: Outcome) => void) {
  const keys = useQueryKeys();
  const client = useQueryClient();
  const { mutate, isPending } = useMutation({
    mutationFn: (edit: LinkEdit) => change_links(edit, categories),
    onSuccess: (counts) => report(success_report(counts)),
    onError(error) {
      report(failure_report(error));
      // A category that a colleague has deleted must not stay on offer.
      void client.invalidateQueries({ queryKey: keys.taxonomie });
    },
    // Awaited, so that the next edit starts from the links as they are now, also after a partial failure.
    onSettled: () => client.invalidateQueries({ queryKey: keys.taxonomieRelations }),
  });
  return { commit: mutate, pending: isPending };
}

function change_links({ labels, ...change }: LinkEdit, categories: readonly NamedCategory[]) {
  const ids = new Map(categories.map(({ id, label }) => [label, id]));
  const after = (is_text_list(labels) ? labels : []).map((label) => {
    const id = ids.get(label);
    if (id === undefined) throw new Error(UNKNOWN_CATEGORY);
    return id;
  });
  return apply_category_links_change(
    { ...change, after },
    new Set(categories.map(({ id }) => id)),
    async (parent_id, child_id) => value_or_throw(await category_detach_relation(parent_id, child_id)),
    async (parent_id, child_id) => value_or_throw(await category_attach_relation(parent_id, child_id)),
  );
}

function success_report({ added, removed }: { added: number; removed: number }): Outcome {
  const title = translate('settings.categories_settings.hierarchy_updated');
  if (added + removed === 0)
    return { tone: 'success', title, description: translate('settings.categories_settings.no_change') };
  const description = translate('settings.categories_settings.links_updated', {
    added_label: translate('settings.categories_settings.link_added', { count: added }),
    removed_label: translate('settings.categories_settings.link_removed', { count: removed }),
  });
  return { tone: 'success', title, description };
}

function failure_report({ message }: Error): Outcome {
  return {
    title: translate('settings.categories_settings.hierarchy_update_failed'),
    description:
      message === UNKNOWN_CATEGORY ? translate('settings.categories_settings.hierarchy_unknown_category') : message,
    tone: 'error',
  };
}
