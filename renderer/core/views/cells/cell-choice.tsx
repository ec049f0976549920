import { useEffect, useEffectEvent, useRef } from 'react';
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { useOutcomeToast } from '#renderer/ui/outcome-toast.tsx';
import type { CellInputProps } from './cell-inputs.tsx';
import { CellPopover, EXPANDED_CELL_WIDTH } from './cell-popover.tsx';
import { is_sheet_place } from './cell-rules.ts';
import { ValueChoice, WholeValue } from './value-choice.tsx';

/** What somebody else has stored in a cell, beside what was typed there: under the cell, or in a bubble over a table. */
export function CellChoice({ cell, edit }: CellInputProps) {
  const t = useTranslate();
  const panel = useRef<HTMLDivElement>(null);
  const { report, toast } = useOutcomeToast();
  const { place = 'table', descriptor } = cell;
  const { conflict, refused } = edit;
  const in_sheet = is_sheet_place(place);

  const note_change = useEffectEvent(() => {
    if (conflict && !conflict.open) {
      // The person has gone on to something else, which no bubble may cover and nothing may scroll away.
      report({ tone: 'warning', title: descriptor.label, description: t('core.field_cell.changed_hint') });
    } else if (in_sheet) {
      // Its buttons may be below the edge of the sheet.
      panel.current?.scrollIntoView({ block: 'nearest' });
    }
  });
  const stored = conflict?.stored;
  // biome-ignore lint/correctness/useExhaustiveDependencies: once for each value that somebody else has stored
  useEffect(() => note_change(), [stored]);
  if (!conflict) return null;

  const choice = (
    <ValueChoice
      values={[
        {
          stored: <WholeValue cell={cell} value={conflict.stored} />,
          mine: <WholeValue cell={cell} value={refused?.value} />,
        },
      ]}
      onKeepStored={edit.keep_stored}
      onKeepMine={edit.keep_mine}
    />
  );
  if (in_sheet) {
    return (
      <div ref={panel}>
        {choice}
        {toast}
      </div>
    );
  }
  if (!conflict.open) return toast;
  return (
    <CellPopover
      anchorRef={edit.boxRef}
      onClose={() => edit.show_conflict(false)}
      aria-label={t('core.field_cell.changed_hint')}
      className={`${EXPANDED_CELL_WIDTH} border-0 p-0`}
      ref={panel}
      // No button has the focus at first: a key that was meant for the cell must not decide.
      onOpenAutoFocus={(event) => {
        event.preventDefault();
        panel.current?.focus();
      }}
    >
      {choice}
    </CellPopover>
  );
}
