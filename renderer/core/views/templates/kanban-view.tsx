/*
 * Draws rows as a board: `board_columns` splits them by the pivot field, and each resulting column
 * is a section of fixed width with its own virtual list of cards. Up to 16 columns are drawn
 * directly; beyond that they are cut into blocks whose content `NearView` mounts when they come
 * near the screen. The view passes its own props to `TemplateCard` as the source of row ids,
 * selection and callbacks.
 */
import { type ReactNode, useMemo } from 'react';
import { runs_of } from '#contract/kit/lists.ts';
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { band_text_classes } from '#renderer/ui/band-classes.ts';
import { ListView } from '#renderer/ui/list-view.tsx';
import { clip_line } from '../cells/cell-rules.ts';
import { EMPTY_CATEGORY_LABEL, EMPTY_VALUE_KEY, find_typed_field } from '../charts/chart-data.ts';
import type { Row } from '../model/types.ts';
import { type BoardColumn, board_columns } from './board-columns.ts';
import { NearView } from './near-view.tsx';
import { card_fields, TemplateCard } from './row-card.tsx';
import { CountBadge, TemplateNote } from './template-parts.tsx';
import type { KanbanViewProps } from './types.ts';

/**
 * Counts the fields below the title, so a card shows at most four. The pivot is not one of the
 * three, since the column already gives its value.
 */
export const BOARD_CARD_FIELD_COUNT = 3;
export const BOARD_CARD_SIZE_ESTIMATE = 160;

const CARD_GAP = 8;
const CARD_OVERSCAN = 3;
/** A text field may give thousands of columns: beyond this many, they are drawn a few at a time. */
const EAGER_COLUMNS_MAX = 16;
/**
 * With 17 columns there are five blocks: four of 4 columns and one of 1.
 */
const COLUMNS_PER_BLOCK = 4;

/** One column of cards per value of the pivot field. */
export function KanbanView(props: KanbanViewProps) {
  const { descriptors, data, pivotKey, getRowId } = props;
  const t = useTranslate();
  const pivot = find_typed_field(descriptors, pivotKey, ['enum', 'text']);
  // `card_fields` builds a new array on each call. Without the memo that array would differ at
  // each render and defeat the memo of the cards.
  const fields = useMemo(() => card_fields(descriptors, BOARD_CARD_FIELD_COUNT, pivot), [descriptors, pivot]);
  const columns = useMemo(
    () => (pivot ? board_columns(data, pivot, t('core.kanban_view.empty_column')) : []),
    [data, pivot, t],
  );

  // These returns must stay below the hooks, which have to run in the same order at each render. A
  // missing pivot is reported before missing rows.
  if (!pivot || !fields) return <TemplateNote title={t('core.kanban_view.choose_group_field')} />;
  if (data.length === 0) return <TemplateNote title={props.emptyFilterLabel} />;

  // This function is new at each render, so sparing unchanged cards rests on the memo inside
  // `TemplateCard`, not on the identity of `drawCard`.
  const draw_card = (row: Row) => <TemplateCard row={row} fields={fields} source={props} />;
  const draw_columns = (run: readonly BoardColumn[]) =>
    run.map((column) => <Column key={column.id} column={column} getRowId={getRowId} drawCard={draw_card} />);
  // A block reserves the width its columns will take: a run of 4 needs four column widths and
  // three gaps, hence the one gap subtracted. The board then keeps its scroll width whether a
  // block is empty or drawn.
  return (
    <div data-slot="kanban-view" className="relative flex h-full min-h-0 min-w-0 flex-1 gap-3 overflow-auto p-3">
      {columns.length <= EAGER_COLUMNS_MAX
        ? draw_columns(columns)
        : runs_of(columns, COLUMNS_PER_BLOCK).map((run, index) => (
            <NearView
              // biome-ignore lint/suspicious/noArrayIndexKey: a block is known by its position
              key={index}
              eager={false}
              className="flex shrink-0 gap-3"
              style={{ width: `calc(${run.length} * (var(--kanban-column-w) + var(--spacing-3)) - var(--spacing-3))` }}
            >
              {() => draw_columns(run)}
            </NearView>
          ))}
    </div>
  );
}

type ColumnProps = { column: BoardColumn; getRowId: (row: Row) => string; drawCard: (row: Row) => ReactNode };

function Column({ column: { id, label: whole_label, rows }, getRowId, drawCard }: ColumnProps) {
  // The clipped label serves the heading, the tooltip and the accessible names alike.
  // `data-column` carries the unclipped id instead, with a readable label in place of the key for
  // empty values.
  const label = clip_line(whole_label);
  return (
    <section
      aria-label={`${label} (${rows.length})`}
      data-column={id === EMPTY_VALUE_KEY ? EMPTY_CATEGORY_LABEL : id}
      className="flex min-h-0 w-(--kanban-column-w) shrink-0 flex-col rounded-lg border border-border-subtle bg-surface-structure"
    >
      <header className="flex shrink-0 items-center justify-between gap-2 p-2">
        <span title={label} className={`truncate ${band_text_classes('titre')}`}>
          {label}
        </span>
        <CountBadge count={rows.length} />
      </header>
      <ListView
        items={rows}
        getItemKey={getRowId}
        renderItem={drawCard}
        estimateSize={BOARD_CARD_SIZE_ESTIMATE}
        gap={CARD_GAP}
        overscan={CARD_OVERSCAN}
        role="list"
        itemRole="presentation"
        ariaLabel={label}
        className="min-h-0 flex-1 px-2 pb-2"
      />
    </section>
  );
}
