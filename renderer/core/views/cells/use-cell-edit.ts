import { type RefObject, useContext, useRef, useState } from 'react';
import { apply_list_edit } from '#renderer/app/clients/list-edits.ts';
import { ValueConflict } from '#renderer/app/errors/value-conflict.ts';
import { useUnsavedInput } from '#renderer/ui/unsaved-input.ts';
import { focus_edited_cell, focus_is_lost } from './cell-focus.ts';
import type { FieldCellProps } from './cell-props.ts';
import { edit_text_to_value, list_texts, refusal_of, value_to_edit_text } from './edit-values.ts';
import { NoteRefusalContext, type RefusedValue, useLeftEdits } from './left-edits.ts';

/** A value to hand to `onCommit`. A `typed` one is kept for the next edit if it is refused; `from` is what it changes. */
export type Change = { value: unknown; typed: boolean; from?: readonly string[] };

/** What somebody else has stored meanwhile. `open` tells whether the choice shows where it needs a bubble. */
export type CellConflict = { stored: unknown; open: boolean };

type EditState = {
  editing: boolean;
  /** The last typed value, as long as it stands refused. */
  refused: (RefusedValue & Pick<Change, 'from'>) | null;
  /** The refused value would have replaced another one than the person has seen. Only their choice sends it again. */
  conflict: CellConflict | null;
  /** The editor is open, its commit is running or its value was refused: unmounting the cell would lose input. */
  unsettled: boolean;
};

export type CellEdit = EditState & {
  /** The cell as it shows itself: with the value that is being written, or with the one that is stored by now. */
  cell: FieldCellProps;
  /** For the read box, which gets the focus back. */
  boxRef: RefObject<HTMLDivElement | null>;
  begin: () => void;
  /** For an editor that always shows: what it shows now is what the person changes. */
  touch: () => void;
  /** The change that a typed text makes, if any. */
  text_change: (text: string) => Change | null;
  /** The value that the editor was opened with, whatever the list has read since. */
  opened_on: () => unknown;
  /** Hands a value over without ending the edit. */
  send: (change: Change | null) => void;
  /** Ends the edit, with its change if there is one. */
  finish: (change: Change | null) => void;
  cancel: () => void;
  show_conflict: (open: boolean) => void;
  keep_mine: () => void;
  keep_stored: () => void;
};

type Progress = {
  closed: boolean;
  /** Until it is answered. */
  last_sent: Change | null;
  /** What is left of the edit when the cell leaves the screen. The state may be a render behind. */
  refused: EditState['refused'];
};

const SETTLED = { refused: null, conflict: null, unsettled: false };

/** The edit of one cell. An edit ends once: Enter followed by a blur commits once, Escape followed by a blur never. */
export function useCellEdit(cell: FieldCellProps, in_form: boolean): CellEdit {
  const { descriptor, onCommit, onEditEnd, onSettled, ouvreAuMontage } = cell;
  const opens_at_once = ouvreAuMontage === true && !in_form;
  const [state, set_state] = useState<EditState>({
    ...SETTLED,
    editing: opens_at_once,
    unsettled: opens_at_once,
  });
  // While it is open, the editor knows whether anything was typed. What it has sent isn't lost with the cell.
  useUnsavedInput(state.refused ? 'typed' : !state.editing && state.unsettled && 'saving', true);
  /** Shown until it is written, so that a correction begins with it. */
  const [sending, set_sending] = useState<{ value: unknown } | null>(null);
  const boxRef = useRef<HTMLDivElement>(null);
  const progress = useRef<Progress>({ closed: !state.editing, last_sent: null, refused: null }).current;
  /** A value that was refused while the next edit was already open. Given up, that edit brings it back. */
  const refused_meanwhile = useRef<Pick<EditState, 'refused' | 'conflict'> | null>(null);
  const seen = useRef<{ value: unknown } | null>(opens_at_once ? { value: cell.value } : null);
  const is_list = descriptor.type === 'text_array';

  const instead = state.conflict ? { value: state.conflict.stored } : sending;
  const shown = instead && !is_list && !in_form ? { ...cell, value: instead.value } : cell;
  // The editor of a list begins with the stored one: what it sends is an edit of that.
  const is_list_sent = is_list && !in_form && !state.editing && sending;
  /** What a field of a form is saving while it stays open: its next edit begins with that. */
  const saving = useRef<Change | null>(null);
  const opened_on = () => (seen.current ?? saving.current ?? shown).value;

  function touch() {
    seen.current ??= { value: opened_on() };
  }

  function begin() {
    if (state.conflict) return show_conflict(true);
    progress.closed = false;
    if (!state.refused) seen.current = { value: shown.value };
    set_state((current) => ({ ...current, editing: true, unsettled: true }));
  }

  const left = useLeftEdits(cell, () => progress.refused);
  const note_refusal = useContext(NoteRefusalContext);

  /** Resolves to true when nothing is left to keep and no later edit has begun. */
  async function send(change: Change | null, replaced = opened_on()): Promise<boolean> {
    // The answer to what is being saved still counts.
    if (!change && progress.last_sent) return false;
    const was_retry = state.refused !== null;
    if (was_retry) set_state((current) => ({ ...current, refused: null, conflict: null }));
    const former = refused_meanwhile.current;
    refused_meanwhile.current = null;
    if (change || !former) progress.refused = null;
    if (!change) {
      if (former) set_state({ ...former, editing: false, unsettled: true });
      else seen.current = null;
      return !former;
    }
    progress.last_sent = change;
    const record = left.edited_record();
    const { from: before = [] } = change;
    // A list opens as it is stored, so this edit lacks what the one before it is still saving.
    const sent =
      is_list && sending
        ? { value: apply_list_edit(list_texts(sending.value), { before, after: list_texts(change.value) }) }
        : change;
    if (!in_form) set_sending(sent);
    else if (cell.commitOnBlur) {
      saving.current = change;
      seen.current = null;
    }
    // A list is sent as an edit of the one that is stored.
    const result = is_list ? onCommit?.(change.value) : onCommit?.(change.value, replaced ?? null);
    const refusal = await refusal_of(result);
    set_sending((current) => (current === sent ? null : current));
    if (saving.current === change) saving.current = null;
    // A correction that was sent already stands in its place.
    if (progress.last_sent !== change) return false;
    progress.last_sent = null;

    const reason = refusal?.reason;
    const conflict = reason instanceof ValueConflict ? { stored: reason.value, open: false } : null;
    const refused = refusal && { value: change.value, from: change.from, seen: replaced, reason, record };
    if (left.has_left()) {
      if (refused) left.keep(refused);
      return false;
    }
    const is_kept = refused !== null && (change.typed || conflict !== null);
    progress.refused = is_kept ? refused : null;
    if (is_kept && reason) note_refusal(reason, true);
    if (!in_form && !progress.closed) {
      // The next edit has begun meanwhile.
      if (is_kept) refused_meanwhile.current = { refused, conflict };
      return false;
    }
    if (!is_kept) {
      seen.current = null;
      return true;
    }

    if (in_form) seen.current = { value: replaced };
    // The editor opens again, unless the user has moved on or has already been brought back once.
    const is_near = focus_is_lost() || boxRef.current?.contains(document.activeElement) === true;
    const editing = !in_form && !was_retry && is_near && !conflict;
    progress.closed = !editing;
    set_state({ editing, refused, conflict: conflict && { ...conflict, open: is_near }, unsettled: true });
    return false;
  }

  function finish(change: Change | null, replaced?: unknown) {
    if (!in_form) {
      if (progress.closed) return;
      progress.closed = true;
      set_state((current) => ({ ...current, editing: false }));
      requestAnimationFrame(() => focus_is_lost() && focus_edited_cell(boxRef.current, descriptor));
    } else if (change) set_state((current) => ({ ...current, unsettled: true }));
    void send(change, replaced).then((settled) => settled && settle());
    onEditEnd?.();
  }
  function settle() {
    progress.refused = null;
    if (state.refused?.reason) note_refusal(state.refused.reason, false);
    set_state((current) => ({ ...current, ...SETTLED }));
    onSettled?.();
  }

  /** A field of a form is left and entered again while the choice stands: that decides nothing. */
  function keep_typing(change: Change | null) {
    if (!change || !state.refused) return;
    const refused = { ...state.refused, ...change };
    progress.refused = refused;
    set_state((current) => ({ ...current, refused }));
  }
  function show_conflict(open: boolean) {
    set_state((current) => ({ ...current, conflict: current.conflict && { ...current.conflict, open } }));
  }

  return {
    ...state,
    cell: is_list_sent ? { ...cell, value: is_list_sent.value } : shown,
    boxRef,
    begin,
    touch,
    opened_on,
    text_change(text) {
      const { type, datePrecision } = descriptor;
      // "mars 2026" opens as the first of March, which may be the day that the person types.
      const is_exact = !datePrecision || datePrecision === 'jour';
      // Of a value that stands refused, only the answer may have been lost: it is then the stored one.
      const is_stored = !state.refused || text === value_to_edit_text(type, cell.value);
      const is_unchanged = !state.conflict && is_exact && is_stored && text === value_to_edit_text(type, opened_on());
      return is_unchanged ? null : { value: edit_text_to_value(type, text), typed: true };
    },
    send: state.conflict ? keep_typing : send,
    finish: state.conflict ? keep_typing : finish,
    cancel() {
      if (!state.conflict) in_form ? void send(null) : finish(null);
    },
    show_conflict,
    keep_mine() {
      const { refused, conflict } = state;
      if (!refused || !conflict) return;
      progress.closed = false;
      seen.current = { value: conflict.stored };
      finish({ ...refused, typed: true }, conflict.stored);
    },
    keep_stored() {
      seen.current = null;
      settle();
      requestAnimationFrame(() => focus_is_lost() && focus_edited_cell(boxRef.current, descriptor));
    },
  };
}
