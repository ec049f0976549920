import { memo } from 'react';
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { icon_button_classes } from '#renderer/ui/button.tsx';
import { Icon } from '#renderer/ui/icons/icon.tsx';
import { FieldCell } from '../cells/field-cell.tsx';
import { useLazyTooltip } from '../cells/lazy-tooltip.tsx';
import { field_value, resolve_descriptor_for_row, row_as_seen } from '../model/field-descriptor.ts';
import type { FieldDescriptor, Row } from '../model/types.ts';
import { value_text } from '../model/unknown-values.ts';
import type { RowCallbacks, RowSource } from '../table/types.ts';
import type { RowActions } from './use-row-actions.ts';

export type RowCardProps = {
  row: Row;
  rowId: string;
  titleDescriptor: FieldDescriptor;
  fieldDescriptors: readonly FieldDescriptor[];
  onOpen?: () => void;
  /** Its result goes back to the cell, which keeps what was typed when the value is refused. */
  onCommitCell?: (key: string, value: unknown, seen?: unknown) => unknown;
  openLabel: string;
};

export type CardFields = Pick<RowCardProps, 'titleDescriptor' | 'fieldDescriptors'>;

const OPEN_BUTTON_CLASSES = `${icon_button_classes({ sm: true })} ms-1`;

export function RowCard({
  row,
  rowId,
  titleDescriptor,
  fieldDescriptors,
  onOpen,
  onCommitCell,
  openLabel,
}: RowCardProps) {
  const cell = (descriptor: FieldDescriptor) => (
    <FieldCell
      descriptor={resolve_descriptor_for_row(descriptor, row)}
      value={field_value(descriptor, row)}
      place="card"
      recordLabel={value_text(field_value(titleDescriptor, row))}
      onCommit={onCommitCell && ((value, seen) => onCommitCell(descriptor.key, value, seen))}
    />
  );
  return (
    // biome-ignore lint/a11y/useSemanticElements: the layout elements of a virtual list stand between it and its list
    <div
      role="listitem"
      data-slot="row-card"
      data-row-id={rowId}
      className="h-full min-w-0 rounded-md border border-border-subtle bg-surface-elevated p-1"
    >
      <div className="flex items-center font-medium">
        {onOpen && <OpenButton label={openLabel} onOpen={onOpen} />}
        {cell(titleDescriptor)}
      </div>
      {fieldDescriptors.length > 0 && (
        <dl className="grid grid-cols-[var(--rowcard-label-w)_minmax(0,1fr)] items-center">
          {fieldDescriptors.map((descriptor) => (
            <div key={descriptor.key} className="contents">
              <dt title={descriptor.label} className="truncate ps-2 text-meta text-text-secondary uppercase">
                {descriptor.label}
              </dt>
              <dd>{cell(descriptor)}</dd>
            </div>
          ))}
        </dl>
      )}
    </div>
  );
}

type TemplateCardProps = { row: Row; fields: CardFields; source: Pick<RowSource, 'getRowId'> & RowCallbacks };

/** The card of a row, wired to the callbacks of its template. */
export function TemplateCard({ row, fields, source }: TemplateCardProps) {
  const t = useTranslate();
  const { getRowId, onOpenRow, onCommitCell, openRowLabel } = source;
  return (
    <WiredCard
      {...fields}
      row={row}
      rowId={getRowId(row)}
      openLabel={openRowLabel?.(row) ?? t('core.common.open_item')}
      onOpenRow={onOpenRow}
      onCommitCell={onCommitCell}
    />
  );
}

type WiredCardProps = Omit<RowCardProps, 'onOpen' | 'onCommitCell'> & RowActions;

const WiredCard = memo(function WiredCard({ onOpenRow, onCommitCell, ...card }: WiredCardProps) {
  const { row } = card;
  return (
    <RowCard
      {...card}
      onOpen={onOpenRow && (() => onOpenRow(row, { newTab: false }))}
      onCommitCell={onCommitCell && ((key, value, seen) => onCommitCell(row_as_seen(row, key, seen), key, value))}
    />
  );
});

/** The first field is the title and the next ones follow it. Undefined when there is no field to show. */
export function card_fields(
  descriptors: readonly FieldDescriptor[],
  count: number,
  left_out?: FieldDescriptor,
): CardFields | undefined {
  const [titleDescriptor, ...others] = descriptors.filter(({ hidden }) => !hidden);
  const fieldDescriptors = others.filter((descriptor) => descriptor !== left_out).slice(0, count);
  return titleDescriptor && { titleDescriptor, fieldDescriptors };
}

function OpenButton({ label, onOpen }: { label: string; onOpen: () => void }) {
  const { triggers, tooltip } = useLazyTooltip(label);
  return (
    <button
      type="button"
      data-slot="row-card-open"
      {...triggers}
      aria-label={label}
      aria-description={undefined}
      className={OPEN_BUTTON_CLASSES}
      onClick={() => onOpen()}
    >
      <Icon.Eye />
      {tooltip}
    </button>
  );
}
