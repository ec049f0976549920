import { type CSSProperties, type RefObject, useLayoutEffect, useState } from 'react';
import { table_content_height } from '../table/table-rows.ts';

const EMPTY_ROWS = 5;
const FEWEST_ROWS = 3;
const MAX_HEIGHT = 'min(48rem, 70vh)';

/** The size of a body that follows its content. Without a measured height it counts the rows and the header. */
export function auto_height_style(row_count: number, min_rows = 0, measured?: number): CSSProperties {
  const rows = (count: number) => `calc(var(--row-h) * ${Math.max(count, min_rows)})`;
  const has_rows = row_count > 0;
  return {
    height: measured ?? rows(has_rows ? row_count + 1 : EMPTY_ROWS),
    minHeight: rows(has_rows ? Math.min(FEWEST_ROWS, row_count + 1) : 0),
    maxHeight: MAX_HEIGHT,
  };
}

/** The height in px that the table inside `body` needs, while `enabled` and once a table is there. */
export function useTableHeight(
  body: RefObject<HTMLElement | null>,
  enabled: boolean,
  has_rows: boolean,
): number | undefined {
  const [height, set_height] = useState<number>();

  useLayoutEffect(() => {
    const root = body.current;
    if (!enabled || !root) return;
    let observed: Element | null = null;

    const measure = () => {
      const area = slot(root, 'grid-scroll');
      // The table is replaced while it loads or fails.
      if (area !== observed) {
        observed = area;
        sizes.disconnect();
        if (area) sizes.observe(area);
        if (area?.firstElementChild) sizes.observe(area.firstElementChild);
      }
      const measured = area ? table_height(root, area, has_rows) : undefined;
      if (!area || measured !== undefined) set_height(measured);
    };
    const sizes = new ResizeObserver(measure);
    const changes = new MutationObserver(measure);
    changes.observe(root, { childList: true, subtree: true, attributeFilter: ['aria-rowcount'] });
    measure();
    return () => {
      sizes.disconnect();
      changes.disconnect();
    };
  }, [body, enabled, has_rows]);

  return enabled ? height : undefined;
}

/** Returns undefined while the table is hidden or not laid out yet. */
function table_height(root: HTMLElement, area: HTMLElement, has_rows: boolean): number | undefined {
  const grid = area.firstElementChild;
  if (!grid || area.getClientRects().length === 0) return undefined;
  const height_of = (name: string) => slot(root, name)?.offsetHeight ?? 0;
  const header = height_of('header-row');
  if (grid.scrollHeight === 0 && (!has_rows || header === 0)) return undefined;

  const row_count = Number(grid.getAttribute('aria-rowcount'));
  return table_content_height({
    grille: grid.scrollHeight,
    minimum_grille: row_count > 0 ? row_count * header : 0,
    pied: height_of('table-pagination'),
    barre_horizontale: Math.max(0, area.offsetHeight - area.clientHeight),
    barre_outils: height_of('table-toolbar'),
  });
}

function slot(root: HTMLElement, name: string): HTMLElement | null {
  return root.querySelector(`[data-slot="table-view"] [data-slot="${name}"]`);
}
