import type { CSSProperties, ReactNode } from 'react';
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { Badge } from '#renderer/ui/badge.tsx';
import { EmptyState } from '#renderer/ui/empty-state.tsx';
import { clip_line } from '../cells/cell-rules.ts';
import { FieldCell } from '../cells/field-cell.tsx';
import { field_value, resolve_descriptor_for_row } from '../model/field-descriptor.ts';
import { value_display_text } from '../model/field-text.ts';
import { useLocaleFormat } from '../model/locale-formats.ts';
import type { Row } from '../model/types.ts';
import type { RowCallbacks, RowSource } from '../table/types.ts';

/** A template fills the area of the data view. */
export const TEMPLATE_CLASSES = 'relative flex h-full min-h-0 min-w-0 flex-1 flex-col';

/** Says why there is nothing to draw. Without a title: no row is left. */
export function TemplateNote({ title }: { title: string | undefined }) {
  const t = useTranslate();
  return (
    <div className="flex h-full min-h-0 flex-1 items-center justify-center p-4 text-center">
      <EmptyState density="band" headingLevel="h6" title={title ?? t('core.data_view.empty_filter')} />
    </div>
  );
}

export function TemplateFootnote({ slot, children }: { slot: string; children: ReactNode }) {
  if (!children) return null;
  return (
    <p
      data-slot={slot}
      className="shrink-0 border-border-subtle border-t bg-surface-structure px-3 py-1 text-meta text-text-secondary"
    >
      {children}
    </p>
  );
}

/** Hidden from screen readers: the count is in the name of the section around it. */
export function CountBadge({ count }: { count: number }) {
  const { format_number } = useLocaleFormat();
  return (
    <Badge size="compact" aria-hidden="true" className="shrink-0 tabular-nums">
      {format_number(count)}
    </Badge>
  );
}

export type MarkSource = Omit<RowSource, 'data'> & Omit<RowCallbacks, 'onCommitCell'>;

type RowMarkProps = { row: Row; source: MarkSource; className: string; style?: CSSProperties };

const MARK_CLASSES =
  'h-(--row-h) cursor-pointer overflow-hidden rounded-sm bg-accent-subtle text-start text-small -outline-offset-2 ring-(--badge-border-data) ring-1 ring-inset hover:ring-accent';

/** A row on a calendar or timeline: one line with its title, which opens the row. */
export function RowMark({ row, source, className, style }: RowMarkProps) {
  const t = useTranslate();
  const descriptor = source.descriptors.find(({ hidden }) => !hidden);
  const id = source.getRowId(row);
  const value = descriptor && field_value(descriptor, row);
  const title = descriptor && clip_line(value_display_text(descriptor, value));
  return (
    <button
      type="button"
      data-slot="row-mark"
      data-row-id={id}
      aria-label={source.openRowLabel?.(row) ?? `${t('core.common.open_item')} ${title ?? id}`}
      title={title}
      className={`${MARK_CLASSES} ${className}`}
      style={style}
      onClick={(event) => source.onOpenRow?.(row, { newTab: event.ctrlKey || event.metaKey })}
    >
      {/* Inert, or a link or an expandable text in the cell would take the click and add a tab stop. */}
      <span inert className="block">
        {descriptor ? (
          <FieldCell descriptor={resolve_descriptor_for_row(descriptor, row)} value={value} place="card" />
        ) : (
          <span className="block truncate px-2">{id}</span>
        )}
      </span>
    </button>
  );
}
