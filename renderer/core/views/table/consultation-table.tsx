import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { useAnnounceOnChange } from '#renderer/ui/announcer.ts';
import { band_row_classes, band_text_classes } from '#renderer/ui/band-classes.ts';
import { EmptyState } from '#renderer/ui/empty-state.tsx';
import { ListView } from '#renderer/ui/list-view.tsx';
import { merge_classes } from '#renderer/ui/merge-classes.ts';
import { has_renderable_content } from '#renderer/ui/renderable-content.ts';
import { SHEET_GRID_CLASSES, SheetRow } from '../cells/sheet-row.tsx';
import type { Row } from '../model/types.ts';
import { server_range } from './page-counters.ts';
import { FOOTER_CLASSES, PageButtons } from './table-paging.tsx';
import type { ConsultationSpec, RowSource, TableServerPagination } from './types.ts';

export type ConsultationTableProps<Item extends Row = Row> = Omit<RowSource<Item>, 'descriptors'> & {
  consultation: ConsultationSpec<Item>;
  serverPagination?: TableServerPagination;
  emptyLabel?: string;
};

/** A read-only table whose cells the caller draws: no sorting, selection or virtual rendering. */
export function ConsultationTable<Item extends Row>(props: ConsultationTableProps<Item>) {
  const { data, consultation, serverPagination } = props;
  return (
    <div data-slot="consultation-table" className="flex min-h-0 min-w-0 flex-col text-small">
      {consultation.layout === 'vertical' ? <StackedRows {...props} /> : <PlainTable {...props} />}
      {serverPagination && <ConsultationFooter paging={serverPagination} rows={data.length} />}
    </div>
  );
}

function PlainTable({ data, getRowId, consultation, emptyLabel }: ConsultationTableProps) {
  const { caption, columns } = consultation;
  return (
    <div className="relative min-h-0 overflow-x-auto">
      <table className="w-full border-collapse">
        <caption className="sr-only">{caption}</caption>
        <thead>
          <tr className={band_row_classes('piste')}>
            {columns.map(({ key, label, alignRight }) => (
              <th
                key={key}
                scope="col"
                className={merge_classes(
                  band_text_classes('colonne'),
                  'whitespace-nowrap px-2',
                  alignRight ? 'text-end' : 'text-start',
                )}
              >
                {label}
              </th>
            ))}
          </tr>
        </thead>
        <tbody>
          {data.map((row) => (
            <PlainRow key={getRowId(row)} id={getRowId(row)} row={row} consultation={consultation} />
          ))}
          {data.length === 0 && (
            <tr>
              <td colSpan={columns.length}>
                <NoRows label={emptyLabel} />
              </td>
            </tr>
          )}
        </tbody>
      </table>
    </div>
  );
}

function PlainRow({ id, row, consultation }: { id: string; row: Row; consultation: ConsultationSpec }) {
  const attributes = consultation.rowAttributes?.(row);
  const detail = consultation.renderRowDetail?.(row);
  return (
    <>
      <tr
        {...attributes}
        data-row-id={id}
        className={merge_classes('h-(--row-h) border-border-subtle border-b', attributes?.className)}
      >
        {consultation.columns.map((column) => {
          const Cell = column.rowHeader ? 'th' : 'td';
          return (
            <Cell
              key={column.key}
              scope={column.rowHeader ? 'row' : undefined}
              className={merge_classes(
                'px-2 py-0_5 font-normal',
                column.alignRight ? 'text-end' : 'text-start',
                column.cellClassName,
              )}
            >
              {column.render(row)}
            </Cell>
          );
        })}
      </tr>
      {has_renderable_content(detail) && (
        <tr className="border-border-subtle border-b">
          <td colSpan={consultation.columns.length} className="px-2 py-1">
            {detail}
          </td>
        </tr>
      )}
    </>
  );
}

function StackedRows({ data, getRowId, consultation, emptyLabel }: ConsultationTableProps) {
  if (data.length === 0) return <NoRows label={emptyLabel} />;
  return (
    <ListView
      virtualized={false}
      items={data}
      getItemKey={(row) => getRowId(row)}
      ariaLabel={consultation.caption}
      itemClassName="border-border-subtle border-b"
      itemProps={(row) => ({ ...consultation.rowAttributes?.(row), 'data-row-id': getRowId(row) })}
      renderItem={(row) => <StackedRow row={row} consultation={consultation} />}
    />
  );
}

function StackedRow({ row, consultation }: { row: Row; consultation: ConsultationSpec }) {
  const { columns } = consultation;
  const flows = columns.every(({ compact }) => compact);
  return (
    <>
      <dl className={flows ? 'flex flex-wrap items-center' : `${SHEET_GRID_CLASSES} last:-mb-px`}>
        {columns.map((column) => {
          const content = column.render(row);
          if (content === null || content === undefined) return null;
          return (
            <SheetRow
              key={column.key}
              semantique="definition"
              libelle={column.label}
              libelleMasque={column.compact}
              className={merge_classes(
                column.compact && 'col-span-full border-b-0',
                column.compact && column.rowHeader && 'basis-full',
                column.alignRight && ['text-end', flows && 'ms-auto'],
                column.cellClassName,
              )}
            >
              {content}
            </SheetRow>
          );
        })}
      </dl>
      {consultation.renderRowDetail?.(row)}
    </>
  );
}

function NoRows({ label }: { label?: string }) {
  const t = useTranslate();
  return <EmptyState title={label ?? t('core.table_view.empty')} headingLevel="h3" />;
}

function ConsultationFooter({ paging, rows }: { paging: TableServerPagination; rows: number }) {
  const t = useTranslate();
  const key = rows === 0 ? 'core.table_view.server_zero_page' : 'core.table_view.server_range';
  const counter = t(key, server_range(paging, rows));
  const text = t('core.table_view.server_announcement', { counter, order: paging.orderLabel });
  useAnnounceOnChange(text);
  return (
    <div data-slot="table-pagination" aria-busy={paging.isFetching} className={FOOTER_CLASSES}>
      <span title={text} className="me-auto truncate">
        {text}
      </span>
      <PageButtons {...paging} />
    </div>
  );
}
