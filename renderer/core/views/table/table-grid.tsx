import type { ComponentProps, ReactNode, Ref, RefObject } from 'react';
import { type HeldInput, HoldRowContext, KeepLineContext, LineKeyContext } from '../cells/keep-line.tsx';
import { type EditedRecord, EditedRecordContext } from '../cells/left-edits.ts';
import type { Row } from '../model/types.ts';
import { type LineWindow, useFixedWindow, useMeasuredWindow } from './line-windows.ts';
import { type DisplayItem, type DisplayList, item_key } from './table-rows.ts';
import { useIsPainted } from './use-is-painted.ts';
import { useKeptLines } from './use-kept-lines.ts';
import { useSteadyScroll } from './use-steady-scroll.ts';

const OVERSCAN = 12;

export type RenderItem = (item: DisplayItem, index: number, key: string, ref?: Ref<HTMLDivElement>) => ReactNode;

type TableGridProps = {
  area: RefObject<HTMLDivElement | null>;
  areaProps: ComponentProps<'div'>;
  gridProps: ComponentProps<'div'>;
  /** Some row is selected: all check boxes show. */
  selecting: boolean;
  header: ReactNode;
  /** Shown in place of the lines when there is none. */
  empty: ReactNode;
  list: DisplayList;
  getRowId: (row: Row) => string;
  renderItem: RenderItem;
  rowHeight: number;
  /** Lines take the height of their content, and are measured once drawn. */
  measured: boolean;
  renderAll: boolean;
  /** Changes with whatever puts other rows in view, such as a sort or a search. */
  arrangement: string;
  /** Keeps the row of a line while it holds input. */
  holdRow: (line_key: string, input: HeldInput) => () => void;
  recordOfLine: (line_key: string) => EditedRecord | null;
};

/** The scroll area and the lines in view. Scrolling renders this component and the new lines, nothing else. */
export function TableGrid(props: TableGridProps) {
  const { area, list, getRowId, renderItem, rowHeight, measured, renderAll } = props;

  // The lines in view are painted first; those around them follow when the page has time.
  const is_settled = useIsPainted(props.arrangement);

  const options = { area, list, row_height: rowHeight, overscan: is_settled ? OVERSCAN : 0 };
  const fixed_window = useFixedWindow({ ...options, enabled: !renderAll && !measured });
  const measured_window = useMeasuredWindow({ ...options, enabled: !renderAll && measured }, getRowId);
  const whole_list: LineWindow = { first: 0, end: list.count, top_of: () => 0 };
  const { first, end, top_of, measure } = renderAll ? whole_list : measured ? measured_window : fixed_window;
  const in_view = Array.from({ length: end - first }, (_, offset) => first + offset);
  const { keep, keys: edited, indexes } = useKeptLines(list, getRowId, in_view);
  const key_of = (item: DisplayItem) => item_key(item, getRowId);
  useSteadyScroll({ area, list, key_of, edited, arrangement: props.arrangement, first, end, top_of });

  const lines = indexes.map((index, position) => {
    const item = list.item_at(index);
    if (!item) return null;
    const key = item_key(item, getRowId);
    // Only a kept line can be apart from the others.
    const gap = position === 0 ? 0 : top_of(index) - top_of((indexes[position - 1] ?? 0) + 1);
    return (
      <LineKeyContext key={key} value={key}>
        {gap > 0 && <div aria-hidden="true" style={{ height: gap }} />}
        {renderItem(item, index, key, measure)}
      </LineKeyContext>
    );
  });
  const above = top_of(indexes[0] ?? 0);
  const below = top_of(list.count) - top_of((indexes.at(-1) ?? -1) + 1);

  return (
    <div
      ref={area}
      data-slot="grid-scroll"
      {...props.areaProps}
      className="relative isolate min-h-0 flex-1 scroll-pt-(--row-h) overflow-auto bg-surface-core [overflow-anchor:none]"
    >
      <div
        role="grid"
        data-slot="grid"
        data-selecting={props.selecting || undefined}
        {...props.gridProps}
        className="group/grid"
      >
        {props.header}
        <div role="rowgroup" style={{ paddingTop: above, paddingBottom: below }}>
          <KeepLineContext value={keep}>
            <HoldRowContext value={props.holdRow}>
              <EditedRecordContext value={props.recordOfLine}>{lines}</EditedRecordContext>
            </HoldRowContext>
          </KeepLineContext>
          {list.count === 0 && props.empty}
        </div>
      </div>
    </div>
  );
}
