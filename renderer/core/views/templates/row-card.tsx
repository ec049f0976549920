/*
 * Turns a row into a card with a title, labelled fields and an optional open button. `card_fields`
 * picks the descriptors once for a whole template; `TemplateCard` then takes the id, the active
 * state and the label from its source, `WiredCard` binds the callbacks to the row, and `RowCard`
 * draws. An edit travels back the same way, from the cell through `WiredCard` to the template's
 * `onCommitCell`, whose result returns to the cell.
 */
import { clsx } from 'clsx';
import { memo } from 'react';
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { icon_button_classes } from '#renderer/ui/button.tsx';
import { Icon } from '#renderer/ui/icons/icon.tsx';
import { FieldCell } from '../cells/field-cell.tsx';
import { KeepLine } from '../cells/keep-line.tsx';
import { useLazyTooltip } from '../cells/lazy-tooltip.tsx';
import { field_value, resolve_descriptor_for_row, row_as_seen } from '../model/field-descriptor.ts';
import type { FieldDescriptor, Row } from '../model/types.ts';
import { value_text } from '../model/unknown-values.ts';
import { record_gestures } from '../table/row-gestures.ts';
import { focus_next_card } from '../table/row-steps.ts';
import type { RowCallbacks, RowSource } from '../table/types.ts';
import type { RowActions } from './use-row-actions.ts';

/**
 * Each optional callback switches off its part of the card when left out: no open button without
 * `onOpen`, no pointer cursor without `gestures`, and no commit handler in the cells without
 * `onCommitCell`.
 */
export type RowCardProps = {
  row: Row;
  rowId: string;
  titleDescriptor: FieldDescriptor;
  fieldDescriptors: readonly FieldDescriptor[];
  onOpen?: () => void;
  active?: boolean;
  /** What makes the card selectable, like the row of a table. */
  gestures?: ReturnType<typeof record_gestures>;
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
  active = false,
  gestures,
  onCommitCell,
  openLabel,
}: RowCardProps) {
  // The descriptor is resolved for each row, as its options may differ from one row to the next.
  // The title's value goes along with every cell, so that a cell knows which record it belongs to.
  const cell = (descriptor: FieldDescriptor) => (
    <FieldCell
      descriptor={resolve_descriptor_for_row(descriptor, row)}
      value={field_value(descriptor, row)}
      place="card"
      recordLabel={value_text(field_value(titleDescriptor, row))}
      onCommit={onCommitCell && ((value, seen) => onCommitCell(descriptor.key, value, seen))}
    />
  );
  // `gestures` is spread before `className`, so the classes written here win. The `contents`
  // wrappers take no part in the layout, which lets each `dt` and `dd` fall into the two columns
  // of the `dl` grid.
  return (
    // biome-ignore lint/a11y/useSemanticElements: the layout elements of a virtual list stand between it and its list
    <div
      role="listitem"
      data-slot="row-card"
      data-row-id={rowId}
      {...gestures}
      className={clsx(
        'h-full min-w-0 rounded-md border p-1',
        active ? 'border-accent bg-accent-subtle' : 'border-border-subtle bg-surface-elevated',
        gestures && 'cursor-pointer',
      )}
    >
      {/* It may have the focus, from which the arrows go on. */}
      {active && <KeepLine />}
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

type TemplateCardProps = {
  row: Row;
  fields: CardFields;
  source: Pick<RowSource, 'getRowId'> & Pick<RowCallbacks, 'openRowLabel'> & RowActions & { active_id?: string | null };
};

/** The card of a row, wired to the callbacks of its template. */
export function TemplateCard({ row, fields, source }: TemplateCardProps) {
  const t = useTranslate();
  // The source is taken apart here because a template may pass a new object at each render.
  // Handing it on whole would make `WiredCard` redraw each time.
  const { getRowId, onOpenRow, onCommitCell, card_selection, openRowLabel } = source;
  const id = getRowId(row);
  return (
    <WiredCard
      {...fields}
      row={row}
      rowId={id}
      active={id === source.active_id}
      openLabel={openRowLabel?.(row) ?? t('core.common.open_item')}
      onOpenRow={onOpenRow}
      onCommitCell={onCommitCell}
      card_selection={card_selection}
    />
  );
}

type WiredCardProps = Omit<RowCardProps, 'onOpen' | 'gestures' | 'onCommitCell'> & RowActions;

/**
 * The memo compares props one by one, so row objects, callbacks and `card_selection` must keep
 * their identity for a card to be skipped. `active` is a boolean rather than the active id: moving
 * the selection from one card to another changes the props of those two cards and leaves the
 * others alone.
 */
const WiredCard = memo(function WiredCard({ onOpenRow, onCommitCell, card_selection, ...card }: WiredCardProps) {
  const { row, active = false } = card;
  // Without `card_selection` this stays undefined, and the card is drawn without selection or
  // keyboard steps.
  const gestures =
    card_selection &&
    record_gestures({
      active,
      can_open: onOpenRow !== undefined,
      can_preview: card_selection.can_preview,
      toggle_active: () => card_selection.toggle_active(row),
      follow_focus: () => card_selection.follow_focus(row),
      open: (newTab) => onOpenRow?.(row, { newTab }),
      open_pressed: card_selection.open_pressed,
      step: focus_next_card,
    });
  // The button opens in the same tab, whereas a gesture may ask for a new one. On a commit,
  // `row_as_seen` receives the value the cell reports as seen, and the row it returns is what the
  // template gets.
  return (
    <RowCard
      {...card}
      gestures={gestures}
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
  // Hidden fields go first, so the title is the first visible one. `left_out` is removed only from
  // the others: a pivot that comes first stays as the title. It is compared by identity, so it
  // must be an object from `descriptors`. With Titre, État, Date and Honoraires, leaving out État
  // gives Titre as title, then Date and Honoraires.
  const [titleDescriptor, ...others] = descriptors.filter(({ hidden }) => !hidden);
  const fieldDescriptors = others.filter((descriptor) => descriptor !== left_out).slice(0, count);
  return titleDescriptor && { titleDescriptor, fieldDescriptors };
}

function OpenButton({ label, onOpen }: { label: string; onOpen: () => void }) {
  // The `aria-description` set after the spread clears one that `triggers` may bring, which would
  // repeat the label. The click handler calls `onOpen` without the event.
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
