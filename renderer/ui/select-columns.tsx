import { type CSSProperties, createContext } from 'react';
import { translate } from '#renderer/i18n/translate.ts';
import type { Translate } from '#renderer/i18n/use-translate.ts';

export type SelectColumnHeader = { label: string; title?: string };

/** `spoken` is read out instead of `text`, where that is a sign such as a dash. */
export type SelectColumnCell = { text: string; title?: string; spoken?: string };

/** Figures beside each option of a select, such as the price of a model. */
export type SelectColumns = {
  /** Heads the column of the options. */
  label?: string;
  headers: readonly SelectColumnHeader[];
  /** A line above the headers. */
  caption?: string;
};

/** The headers of the select around an item. */
export const SelectColumnsContext = createContext<readonly SelectColumnHeader[]>([]);

/** The options take the remaining space beside `count` columns of fixed width. */
export function select_columns_style(count: number): CSSProperties & Record<`--${string}`, string> {
  return {
    '--select-columns-template': `minmax(0, 1fr) repeat(${count}, var(--select-column-w))`,
    '--select-columns-w': `calc(var(--menu-wide-width) + ${count} * var(--select-column-w))`,
  };
}

/** The cells of an option as one text, each with its header. */
export function spoken_columns(
  headers: readonly SelectColumnHeader[],
  cells: readonly SelectColumnCell[],
  t: Translate = translate,
): string {
  return cells
    .map((cell, index) => {
      const detail = cell.spoken ?? cell.text;
      const label = headers[index]?.label;
      return label ? t('core.common.label_detail', { label, detail }) : detail;
    })
    .join(' · ');
}

/** The row of headers above the options. */
export function SelectColumnsHeader({ columns }: { columns: SelectColumns }) {
  return (
    <div
      aria-hidden="true"
      className="sticky -top-1 z-band -mx-1 -mt-1 bg-surface-elevated px-1 pt-1 shadow-[0_-1px_var(--color-surface-elevated)] text-small text-text-secondary"
    >
      {columns.caption && (
        <div data-slot="columns-caption" className="px-2 pb-1">
          {columns.caption}
        </div>
      )}
      <div className="grid grid-cols-(--select-columns-template) border-b border-border-subtle px-2 pb-1 font-medium">
        <span className="truncate">{columns.label}</span>
        <SelectColumnCells cells={columns.headers.map(({ label, title }) => ({ text: label, title }))} />
      </div>
    </div>
  );
}

/** One grid cell for each column; what they say is read out with the option. */
export function SelectColumnCells({ cells }: { cells: readonly SelectColumnCell[] }) {
  return cells.map((cell, column) => (
    <span
      // biome-ignore lint/suspicious/noArrayIndexKey: a column is known by its place only
      key={column}
      aria-hidden="true"
      title={cell.title}
      className="whitespace-nowrap text-end tabular-nums"
    >
      {cell.text}
    </span>
  ));
}
