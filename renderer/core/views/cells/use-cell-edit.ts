import { type RefObject, useRef, useState } from 'react';
import { useUnsavedInput } from '#renderer/ui/unsaved-input.ts';
import { focus_edited_cell, focus_is_lost } from './cell-focus.ts';
import type { FieldCellProps } from './cell-props.ts';
import { edit_text_to_value, value_to_edit_text, was_refused } from './edit-values.ts';

/** A value to hand to `onCommit`. A `typed` one is kept for the next edit if it is refused; `from` is what it changes. */
export type Change = { value: unknown; typed: boolean; from?: readonly string[] };

export type CellEdit = {
  editing: boolean;
  /** The last typed value, as long as it stands refused. */
  refused: Omit<Change, 'typed'> | null;
  /** The editor is open, its commit is running or its value was refused: unmounting the cell would lose input. */
  unsettled: boolean;
  /** For the read box, which gets the focus back. */
  boxRef: RefObject<HTMLDivElement | null>;
  begin: () => void;
  /** Hands a value over without ending the edit. */
  send: (change: Change | null) => void;
  /** Ends the edit, with its change if there is one. */
  finish: (change: Change | null) => void;
  cancel: () => void;
};

/** The change that a typed text makes to the cell's value, if any. */
export function text_change({ descriptor: { type }, value }: FieldCellProps, text: string): Change | null {
  return text === value_to_edit_text(type, value) ? null : { value: edit_text_to_value(type, text), typed: true };
}

/** The edit of one cell. An edit ends once: Enter followed by a blur commits once, Escape followed by a blur never. */
export function useCellEdit(cell: FieldCellProps, in_form: boolean): CellEdit {
  const { onCommit, onEditEnd, onSettled, ouvreAuMontage } = cell;
  const opens_at_once = ouvreAuMontage === true && !in_form;
  const [state, set_state] = useState<Pick<CellEdit, 'editing' | 'refused' | 'unsettled'>>({
    editing: opens_at_once,
    unsettled: opens_at_once,
    refused: null,
  });
  // While it is open, the editor knows whether anything was typed.
  useUnsavedInput(state.refused ? 'typed' : !state.editing && state.unsettled && 'saving');
  const boxRef = useRef<HTMLDivElement>(null);
  const progress = useRef({ closed: !state.editing, step: 0 }).current;

  function begin() {
    progress.closed = false;
    progress.step += 1;
    set_state((current) => ({ ...current, editing: true, unsettled: true }));
  }

  /** Resolves to true when nothing is left to keep and no later edit has begun. */
  async function send(change: Change | null): Promise<boolean> {
    const step = ++progress.step;
    const was_retry = state.refused !== null;
    if (was_retry) set_state((current) => ({ ...current, refused: null }));
    if (!change) return true;
    const refused = await was_refused(onCommit?.(change.value));
    if (step !== progress.step) return false;
    if (!refused || !change.typed) return true;

    // The editor opens again, unless the user has moved on or has already been brought back once.
    const is_near = focus_is_lost() || boxRef.current?.contains(document.activeElement) === true;
    const editing = !in_form && !was_retry && is_near;
    progress.closed = !editing;
    set_state({ editing, refused: change, unsettled: true });
    return false;
  }

  function finish(change: Change | null) {
    if (!in_form) {
      if (progress.closed) return;
      progress.closed = true;
      set_state((current) => ({ ...current, editing: false }));
      requestAnimationFrame(() => focus_is_lost() && focus_edited_cell(boxRef.current, cell.descriptor));
    } else if (change) set_state((current) => ({ ...current, unsettled: true }));
    void send(change).then((settled) => {
      if (!settled) return;
      set_state((current) => ({ ...current, unsettled: false }));
      onSettled?.();
    });
    onEditEnd?.();
  }

  return { ...state, boxRef, begin, send, finish, cancel: () => (in_form ? void send(null) : finish(null)) };
}
