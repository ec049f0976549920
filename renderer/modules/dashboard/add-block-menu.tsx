/*
 * Renders the button that closes an edited grid and the menu behind it. The catalogue is reduced
 * to the entries whose ids are absent from the layout and is grouped for display; picking an entry
 * builds a new layout and hands it to `onLayoutChange`. The component keeps no state, so an added
 * entry leaves the menu only once the caller passes the new layout back in.
 */
import type { DashboardCatalogEntry } from '#renderer/core/records/slots/widget-registry.ts';
import { is_one_of } from '#renderer/core/views/model/unknown-values.ts';
import {
  add_block,
  BLOCK_ROWS,
  BLOCK_SPANS,
  DASHBOARD_BLOCKS_MAX,
  type DashboardLayout,
  DEFAULT_BLOCK_SPAN,
  is_dashboard_full,
} from '#renderer/core/views/saved/dashboard-layout.ts';
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { DropdownMenu } from '#renderer/ui/dropdown-menu.tsx';
import { Icon } from '#renderer/ui/icons/icon.tsx';

type AddBlockMenuProps = {
  layout: DashboardLayout;
  catalog: readonly DashboardCatalogEntry[];
  pending: boolean | undefined;
  onLayoutChange: (layout: DashboardLayout) => void;
};

/** The last cell of a grid that is being edited: offers the entries that the layout does not hold yet. */
export function AddBlockMenu({ layout, catalog, pending, onLayoutChange }: AddBlockMenuProps) {
  const t = useTranslate();
  const groups = available_groups(catalog, layout);
  const title = t('core.dashboard_grid.add_widget');
  // While entries are still pending, an empty menu disables the button without claiming that
  // nothing is left to add.
  const exhausted = groups.length === 0 && !pending ? t('core.dashboard_grid.add_unavailable') : undefined;
  // A full layout takes precedence over an exhausted catalogue, and either reason disables the
  // button.
  const reason = is_dashboard_full(layout)
    ? t('core.dashboard_grid.add_full', { max: DASHBOARD_BLOCKS_MAX })
    : exhausted;

  function add({ id, span, rows }: DashboardCatalogEntry) {
    // A span outside `BLOCK_SPANS` falls back to the default, whereas unlisted rows are left out,
    // so the block is added without a height.
    const width = is_one_of(BLOCK_SPANS, span) ? span : DEFAULT_BLOCK_SPAN;
    onLayoutChange(add_block(layout, { id, span: width, ...(is_one_of(BLOCK_ROWS, rows) && { rows }) }));
  }

  return (
    <DropdownMenu.Root>
      <DropdownMenu.Trigger
        data-slot="dashboard-add"
        disabled={reason !== undefined || groups.length === 0}
        title={reason}
        className="col-span-3 row-span-5 flex flex-col items-center justify-center gap-1 rounded-md border border-border-strong border-dashed p-3 text-small text-text-secondary enabled:hover:border-accent enabled:hover:text-accent disabled:cursor-not-allowed"
      >
        <Icon.Plus />
        {title}
        {reason && <span className="text-meta">{reason}</span>}
      </DropdownMenu.Trigger>
      <DropdownMenu.Content align="start">
        <DropdownMenu.Header>{title}</DropdownMenu.Header>
        {groups.map(([key, entries]) => {
          // A single group gets no heading, so its items use the full label; under a heading the
          // shorter `menu_label` is enough.
          const heading = (groups.length > 1 && entries[0]?.group) || undefined;
          return (
            <DropdownMenu.Group key={key} aria-label={heading}>
              {heading && <DropdownMenu.Label>{heading}</DropdownMenu.Label>}
              {entries.map((entry) => (
                <DropdownMenu.Item key={entry.id} onSelect={() => add(entry)}>
                  {heading ? (entry.menu_label ?? entry.label) : entry.label}
                </DropdownMenu.Item>
              ))}
            </DropdownMenu.Group>
          );
        })}
      </DropdownMenu.Content>
    </DropdownMenu.Root>
  );
}

function available_groups(catalog: readonly DashboardCatalogEntry[], { blocks }: DashboardLayout) {
  const groups = new Map<string, DashboardCatalogEntry[]>();
  for (const entry of catalog) {
    if (blocks.some(({ id }) => id === entry.id)) continue;
    // The id comes before the name, so two groups with the same name stay apart.
    const key = entry.group_id ?? entry.group ?? '';
    // A Map keeps insertion order, so groups appear in the order of their first entry in the
    // catalogue.
    groups.set(key, [...(groups.get(key) ?? []), entry]);
  }
  return [...groups];
}
