import { type ComponentProps, type RefObject, useRef, useState } from 'react';
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { BADGE_BASE_CLASSES, BADGE_PROPOSED_CLASSES, badge_size_classes } from '#renderer/ui/badge-tones.ts';
import type { GlyphComponent } from '#renderer/ui/icons/icon.tsx';
import { merge_classes } from '#renderer/ui/merge-classes.ts';
import { CELL_SELECTOR, focus_cell, focus_is_lost } from './cell-focus.ts';
import { CellPopover } from './cell-popover.tsx';
import { chip_icon } from './cell-rules.ts';
import { type ChipEntry, group_hidden_by_origin, order_hidden, shows_origin_icon } from './chip-fitting.ts';
import { ApprobationGroupee } from './grouped-approval.tsx';
import { is_pending_or_processing, is_pending_proposal } from './proposal-rules.ts';
import { ListChip, SHRINKING_CHIP_CLASSES } from './value-chip.tsx';

const TRIGGER_CLASSES = `${BADGE_BASE_CLASSES} ${badge_size_classes('compact')} cursor-pointer border-border-strong bg-transparent text-text-secondary -outline-offset-2 hover:text-text-primary`;
const ATTENTION_TRIGGER_CLASSES = merge_classes(TRIGGER_CLASSES, BADGE_PROPOSED_CLASSES);

/** The "+N" after the chips that fit. `attention`: a hidden value waits for a decision or a process. */
export function ChipOverflowTrigger({
  attention = false,
  className,
  ...attributes
}: ComponentProps<'button'> & { attention?: boolean }) {
  const classes = attention ? ATTENTION_TRIGGER_CLASSES : TRIGGER_CLASSES;
  return (
    <button
      type="button"
      data-slot="chips-overflow"
      data-attention={attention ? 'true' : undefined}
      className={className ? merge_classes(classes, className) : classes}
      {...attributes}
    />
  );
}

type ChipOverflowProps = {
  entries: readonly ChipEntry[];
  visibleCount: number;
  limit: number | undefined;
  merged: boolean;
  rowRef: RefObject<HTMLElement | null>;
};

/** The trigger of a chip list's hidden values and, once pressed, their panel. */
export function ChipOverflow({ entries, visibleCount, limit, merged, rowRef }: ChipOverflowProps) {
  const t = useTranslate();
  const trigger = useRef<HTMLButtonElement>(null);
  const [open, set_open] = useState(false);

  const hidden = entries.slice(visibleCount);
  const count = hidden.length - (limit === undefined ? 0 : 1);
  const name =
    count === 0
      ? t('core.chip_overflow.limited', { count: limit })
      : t(limit === undefined ? 'core.chip_overflow.hidden' : 'core.chip_overflow.hidden_limited', { count, limit });

  // A decision may remove the trigger, so the focus then goes to the cell.
  function return_focus(event: Event) {
    event.preventDefault();
    if (!focus_is_lost()) return;
    const cell = rowRef.current?.closest<HTMLElement>(CELL_SELECTOR) ?? null;
    if (!entries.some(({ chip }) => chip.provenance) || !focus_cell(cell)) trigger.current?.focus();
  }

  return (
    <>
      <ChipOverflowTrigger
        ref={trigger}
        attention={hidden.some(({ chip }) => is_pending_or_processing(chip))}
        aria-label={name}
        title={name}
        aria-haspopup="dialog"
        aria-expanded={open}
        onClick={() => set_open(!open)}
      >
        {count === 0 ? '…' : `+${count}`}
      </ChipOverflowTrigger>
      {open && (
        <CellPopover
          data-slot="chips-overflow-panel"
          data-badges-liste=""
          aria-label={t('core.chip_overflow.hidden_values')}
          anchorRef={trigger}
          onClose={() => set_open(false)}
          onCloseAutoFocus={return_focus}
          className="flex min-w-0 max-w-(--cell-expand-width) flex-wrap gap-1"
        >
          {entries.some(({ chip }) => is_pending_proposal(chip)) && (
            <div data-slot="chips-overflow-approbation" className="flex w-full justify-end pb-1 empty:hidden">
              <ApprobationGroupee valeurs={entries.filter((entry) => !entry.is_limit).map(({ chip }) => chip)} />
            </div>
          )}
          <HiddenChips entries={order_hidden(hidden)} merged={merged} />
        </CellPopover>
      )}
    </>
  );
}

function HiddenChips({ entries, merged }: { entries: readonly ChipEntry[]; merged: boolean }) {
  if (!merged || !entries.some(({ chip }) => shows_origin_icon(chip))) {
    return entries.map((entry) => panel_chip(entry, chip_icon(entry.chip)));
  }
  return group_hidden_by_origin(entries).map((group) => {
    const first = group[0]?.chip;
    const OriginGlyph = first?.iconOrigine;
    return (
      <div
        key={`${first && is_pending_or_processing(first)}:${first?.origine}`}
        data-slot="chips-overflow-group"
        className="flex w-full flex-wrap items-center gap-1"
      >
        {OriginGlyph && (
          <span aria-hidden="true" title={first.origineLabel} className="flex text-text-secondary">
            <OriginGlyph className="size-3.5" />
          </span>
        )}
        {group.map((entry) => panel_chip(entry, null))}
      </div>
    );
  });
}

function panel_chip({ key, chip, is_limit }: ChipEntry, icon: GlyphComponent | null) {
  return (
    <ListChip key={key} chip={chip} tagIcon={icon} isLimit={is_limit} inPanel className={SHRINKING_CHIP_CLASSES} />
  );
}
