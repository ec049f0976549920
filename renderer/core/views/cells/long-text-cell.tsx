import { useRef, useState } from 'react';
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { Badge } from '#renderer/ui/badge.tsx';
import { Disclosure } from '#renderer/ui/disclosure.tsx';
import { is_record } from '../model/unknown-values.ts';
import { CellPopover, EXPANDED_CELL_WIDTH } from './cell-popover.tsx';
import { clip_line } from './cell-rules.ts';
import { CELL_LINK_CLASSES } from './link-cell.tsx';
import { CHIP_TEXT_CLASSES } from './value-chip.tsx';

export type LongTextCellProps = { value: unknown; label: string; place: 'table' | 'other' };

/** A long text from an outside source: behind a popover in a table, in a closed disclosure elsewhere. */
export function LongTextCell({ value, label, place }: LongTextCellProps) {
  const t = useTranslate();
  const trigger = useRef<HTMLButtonElement>(null);
  const [open, set_open] = useState(false);

  const { contenu, source, tronque, fiable } = is_record(value) ? value : { contenu: value };
  if (typeof contenu !== 'string' || contenu === '') return <span className="text-text-secondary">—</span>;

  const warning = typeof source === 'string' && fiable === false && (
    <Badge size="compact" tone="warning" className="min-w-0 max-w-full shrink">
      <span className={CHIP_TEXT_CLASSES}>{t('core.field_cell.external_source', { source: clip_line(source) })}</span>
    </Badge>
  );
  const body = (
    <>
      <p className="whitespace-pre-wrap text-small text-text-primary wrap-anywhere">{contenu}</p>
      {tronque === true && (
        <p className="text-meta text-text-secondary">{t('core.field_cell.source_text_truncated')}</p>
      )}
    </>
  );

  if (place !== 'table') {
    return (
      <Disclosure
        data-slot="field-long-text"
        title={<span className="text-small">{label}</span>}
        titleVariant="row"
        meta={warning}
        defaultOpen={false}
        nested
        className="min-w-0 flex-1"
      >
        {body}
      </Disclosure>
    );
  }
  return (
    <>
      <button
        ref={trigger}
        type="button"
        data-slot="field-long-text-trigger"
        aria-haspopup="dialog"
        aria-expanded={open}
        onClick={() => set_open(!open)}
        className={`truncate ${CELL_LINK_CLASSES}`}
      >
        {label}
      </button>
      {open && (
        <CellPopover
          data-slot="field-long-text-popover"
          aria-label={label}
          anchorRef={trigger}
          onClose={() => set_open(false)}
          className={`${EXPANDED_CELL_WIDTH} space-y-2`}
        >
          {warning}
          {body}
        </CellPopover>
      )}
    </>
  );
}
