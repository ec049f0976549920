import { useMemo } from 'react';
import { error_user_message } from '#renderer/app/errors/capability-error.ts';
import type { Row } from '#renderer/core/views/model/types.ts';
// biome-ignore lint/suspicious/noShadowRestrictedNames: the page never reads binary buffers
import { DataView } from '#renderer/core/views/templates/data-view.tsx';
import type { DataViewProps } from '#renderer/core/views/templates/types.ts';
import { useResolveMessage } from '#renderer/i18n/use-translate.ts';
import { merge_classes } from '#renderer/ui/merge-classes.ts';

type SeoTableProps<Item extends Row> = DataViewProps<Item> & {
  /** The query behind the rows, if they have one: it gives the loading state, the error state and its retry. */
  read?: { isPending: boolean; error: Error | null; refetch: () => unknown };
  slot: string;
  /** Keeps its full height even with few rows. */
  fixedHeight?: boolean;
};

export const row_id = <Item extends { id: string }>(row: Item) => row.id;

/** A table of bounded height, which scrolls inside and draws only its visible rows. */
export function SeoTable<Item extends Row>({ read, slot, fixedHeight, descriptors, ...view }: SeoTableProps<Item>) {
  const resolve = useResolveMessage();
  // New descriptors make the table redraw its headers when the language changes.
  const columns = useMemo(
    () => descriptors.map((column) => ({ ...column, label: resolve(column.label) })),
    [descriptors, resolve],
  );
  return (
    <div
      data-slot={slot}
      className={merge_classes(
        'flex max-h-[20rem] min-w-0 flex-col overflow-hidden rounded-lg border border-border-subtle bg-surface-core',
        fixedHeight && 'h-[20rem]',
      )}
    >
      <DataView
        descriptors={columns}
        isLoading={read?.isPending}
        isError={Boolean(read?.error)}
        errorMessage={read?.error && resolve(error_user_message(read.error))}
        onRetry={read && (() => void read.refetch())}
        rowSelectionEnabled={false}
        {...view}
      />
    </div>
  );
}
