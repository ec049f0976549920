/*
 * Supplies the building blocks of the picker's list: option rows, titled groups and notes. The
 * picker makes a binding for each option, which carries its id, active state and handlers, and the
 * entity option passes it on unchanged to the generic row. Rows hold no selection state of their
 * own. Notes are plain paragraphs outside the option indices.
 */
import { type ComponentProps, type ReactNode, useEffect, useId, useRef } from 'react';
import type { EntityPickerItem } from '#renderer/core/views/model/entity-source.ts';
import { merge_classes } from '#renderer/ui/merge-classes.ts';
import { EntityChip } from './entity-chip.tsx';

/** What ties a row to its place in the picker's list. */
export type PickerRowBinding = { id: string; actif: boolean; onClick: () => void; onPointerMove: () => void };

/**
 * `disabled` affects only the look and the ARIA state. Clicks are still passed on, so the action
 * behind `onClick` has to check for itself whether it may run.
 */
type PickerRowProps = PickerRowBinding & { slot: string; disabled?: boolean; children: ReactNode };

/** One option. The focus stays in the search field, which points at the active row. */
export function PickerRow({ id, actif, slot, disabled = false, onClick, onPointerMove, children }: PickerRowProps) {
  const row = useRef<HTMLDivElement>(null);
  useEffect(() => {
    // Brings a row reached by keyboard into view. A row under the pointer is left where it is, as
    // scrolling would move the list away beneath it.
    if (actif && !row.current?.matches(':hover')) row.current?.scrollIntoView({ block: 'nearest' });
  }, [actif]);
  return (
    // biome-ignore lint/a11y/useKeyWithClickEvents: the search field handles the keys of its options
    <div
      ref={row}
      id={id}
      role="option"
      tabIndex={-1}
      aria-selected={actif}
      aria-disabled={disabled || undefined}
      data-slot={slot}
      onMouseDown={(event) => event.preventDefault()}
      onClick={onClick}
      onPointerMove={onPointerMove}
      className={merge_classes(
        'flex min-h-[calc(var(--row-h)+4px)] cursor-default items-center gap-2 rounded-sm px-2 text-small',
        actif && 'bg-accent-subtle',
        disabled && 'cursor-not-allowed text-text-secondary',
      )}
    >
      {children}
    </div>
  );
}

export type EntityPickerOptionProps = PickerRowBinding & { item: EntityPickerItem; avecStatut?: boolean };

/**
 * The status is passed to the chip only on request; otherwise it receives null.
 */
export function EntityPickerOption({ item, avecStatut = false, ...binding }: EntityPickerOptionProps) {
  return (
    <PickerRow {...binding} slot="entity-picker-option">
      <EntityChip
        size="compact"
        nature={item.nature}
        designation={item.designation}
        statut={avecStatut ? item.statut : null}
      />
      {item.detail && <span className="min-w-0 shrink-4 truncate text-meta text-text-secondary">{item.detail}</span>}
    </PickerRow>
  );
}

export function PickerSection({ slot, title, children }: { slot: string; title: string; children: ReactNode }) {
  const title_id = useId();
  return (
    // biome-ignore lint/a11y/useSemanticElements: a group of options, not of form fields
    <div role="group" aria-labelledby={title_id} data-slot={slot} className="not-first:mt-1">
      <div
        id={title_id}
        role="presentation"
        className="flex min-h-(--row-h) items-center px-2 text-meta tracking-wide text-text-secondary uppercase"
      >
        {title}
      </div>
      {children}
    </div>
  );
}

export function PickerNote({ className, ...props }: ComponentProps<'p'>) {
  // The caller's classes come last, so they can override the text colour, as the error notes do.
  return <p {...props} className={merge_classes('px-2 py-1 text-meta text-text-secondary wrap-anywhere', className)} />;
}
