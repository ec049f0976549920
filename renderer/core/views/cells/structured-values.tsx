import { Tag } from '#renderer/ui/tag.tsx';
import { clip_line } from './cell-rules.ts';
import { CHIP_TEXT_CLASSES, SHRINKING_CHIP_CLASSES } from './value-chip.tsx';
import {
  clean_text_part,
  extra_identifier_count,
  type Identifier,
  parse_address,
  parse_identifiers,
  parse_role,
} from './value-parts.ts';

export const PERIOD_ARROW = '\u00A0→\u00A0';
const NOTE_CLASSES = 'shrink-0 text-meta text-text-secondary';

/** `fallback` is shown for a value whose main part cannot be read. */
type StructuredValueProps = { value: unknown; fallback: string; inSheet: boolean };

/** "+N" after the values that are shown. */
export function MoreCount({ count }: { count: number }) {
  return count > 0 && <span className={NOTE_CLASSES}>{`+${count}`}</span>;
}

export function RoleValue({ value, fallback }: StructuredValueProps) {
  const parts = parse_role(value);
  if (!parts) return <span className="truncate">{clip_line(fallback)}</span>;
  return (
    <Tag size="compact" className={SHRINKING_CHIP_CLASSES}>
      <span className={CHIP_TEXT_CLASSES}>
        {parts.role ?? clip_line(fallback)} {parts.level && <span className={NOTE_CLASSES}>{parts.level}</span>}
      </span>
    </Tag>
  );
}

export function AddressValue({ value, fallback, inSheet }: StructuredValueProps) {
  const { literal = clean_text_part(fallback), country } = parse_address(value) ?? {};
  return (
    <span className={inSheet ? 'flex min-w-0 flex-col' : 'flex min-w-0 items-baseline gap-1 overflow-hidden'}>
      <span className={inSheet ? 'whitespace-pre-wrap wrap-anywhere' : 'truncate'}>{literal}</span>
      {country && <span className={NOTE_CLASSES}>{country}</span>}
    </span>
  );
}

export function IdentifiersValue({ value, fallback, inSheet }: StructuredValueProps) {
  const identifiers = parse_identifiers(value);
  if (identifiers.length === 0) {
    return <span className="truncate font-mono text-text-secondary">{clip_line(fallback)}</span>;
  }
  return (
    <span className={`flex min-w-0 items-center gap-1 ${inSheet ? 'flex-wrap' : 'overflow-hidden'}`}>
      {identifiers.map((identifier, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: identifiers may repeat, and their chips hold no state
        <IdentifierChip key={index} identifier={identifier} />
      ))}
      <MoreCount count={extra_identifier_count(value)} />
    </span>
  );
}

export function IdentifierChip({ identifier: { value, kind, country, start, end } }: { identifier: Identifier }) {
  const period = (start ?? end) && `${start ?? '…'}${PERIOD_ARROW}${end ?? '…'}`;
  return (
    <Tag size="compact" title={[kind, value, country, period].filter(Boolean).join(' ')} className="max-w-full">
      <span className={CHIP_TEXT_CLASSES}>
        {kind && <span className={NOTE_CLASSES}>{`${kind} `}</span>}
        <span className="font-mono">{value ?? '—'}</span>
        {country && <span className={NOTE_CLASSES}>{` ${country}`}</span>}
        {period && <span className={NOTE_CLASSES}>{` ${period}`}</span>}
      </span>
    </Tag>
  );
}
