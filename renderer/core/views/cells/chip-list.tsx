import { useRef } from 'react';
import { translate } from '#renderer/i18n/translate.ts';
import type { ValueChip } from '../model/types.ts';
import { bind_block_approvals, useApprobationRelations } from './approval-context.ts';
import { chip_icon, keyed_chips } from './cell-rules.ts';
import { type ChipEntry, starts_origin } from './chip-fitting.ts';
import { ChipOverflow } from './chip-overflow.tsx';
import { proposals_first } from './proposal-rules.ts';
import { useChipFit } from './use-chip-fit.ts';
import { ListChip, SHRINKING_CHIP_CLASSES } from './value-chip.tsx';

export type ChipListProps = {
  items: readonly (ValueChip | string)[];
  alignement?: 'centre' | 'haut';
  /** The source cut the list at this many values and holds more. */
  limite?: number;
  /** The list mixes the values of several fields: chips show the glyph of theirs. */
  colonneFusionnee?: boolean;
  /** Wraps on as many lines as needed instead of hiding chips. */
  enveloppe?: boolean;
  /** Shared by lists of the same width, such as those of one column: they then fit at their first render. */
  widthKey?: string;
};

const ROW_CLASSES = {
  centre: 'flex min-w-0 flex-1 items-center gap-1 overflow-clip',
  haut: 'flex min-w-0 flex-1 items-start gap-1 overflow-clip',
  wrapping: 'flex min-w-0 flex-1 flex-wrap items-center gap-1',
};

/** The values of a multi-value field as chips, proposals first. On one line, those that do not fit hide behind "+N". */
export function ChipList(props: ChipListProps) {
  const { items, alignement = 'centre', limite, colonneFusionnee = false, enveloppe = false } = props;
  const chips = bind_block_approvals(
    items.map((item) => (typeof item === 'string' ? { label: item } : item)),
    useApprobationRelations(),
  );
  const values: readonly ChipEntry[] = proposals_first(keyed_chips(chips), ({ chip }) => chip);
  const entries = limite === undefined ? values : [...values, limit_entry(limite)];

  // A list of one plain value, the most frequent in a table, has nothing to measure and no focus to look after.
  if (!enveloppe && (entries.length > 1 || entries[0]?.chip.provenance)) {
    return <FittedRow {...props} entries={entries} />;
  }
  return (
    <span data-slot="chips" data-badges-liste="" className={ROW_CLASSES[enveloppe ? 'wrapping' : alignement]}>
      {entries.map((entry) => inline_chip(entry, colonneFusionnee, SHRINKING_CHIP_CLASSES))}
    </span>
  );
}

function FittedRow(props: ChipListProps & { entries: readonly ChipEntry[] }) {
  const { entries, alignement = 'centre', limite, colonneFusionnee: merged = false, widthKey } = props;
  const row = useRef<HTMLSpanElement>(null);
  const count = useChipFit(row, entries, merged, widthKey);
  return (
    <span ref={row} data-slot="chips" data-badges-liste="" className={ROW_CLASSES[alignement]}>
      {entries.slice(0, count).map((entry, index) => {
        const space = merged && starts_origin(entries, index) ? 'ms-1' : '';
        return inline_chip(entry, merged, index === count - 1 ? `${SHRINKING_CHIP_CLASSES} ${space}` : space, true);
      })}
      {count < entries.length && (
        <ChipOverflow entries={entries} visibleCount={count} limit={limite} merged={merged} rowRef={row} />
      )}
    </span>
  );
}

function inline_chip({ key, chip, is_limit }: ChipEntry, merged: boolean, className: string, fitted = false) {
  const icon = chip_icon(chip, merged);
  return <ListChip key={key} chip={chip} tagIcon={icon} isLimit={is_limit} fitted={fitted} className={className} />;
}

function limit_entry(count: number): ChipEntry {
  const chip = {
    key: 'chips-limite',
    label: `${count}+`,
    icon: null,
    title: translate('core.chip_overflow.limited_more', { count }),
    srLabel: translate('core.chip_overflow.limited', { count }),
  };
  return { key: chip.key, chip, is_limit: true };
}
