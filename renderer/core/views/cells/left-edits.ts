import { createContext, useContext, useEffectEvent, useLayoutEffect, useRef } from 'react';
import type { FieldCellProps } from './cell-props.ts';
import { LineKeyContext } from './keep-line.tsx';

export type EditedRecord = {
  label: string;
  /** Given where the records of this table can be opened. */
  table?: string;
  row_id?: string;
  /** The tab in which it was edited, and what shows it there. */
  tab_id?: string | null;
  show?: () => void;
};

/** A value that was not stored. `seen` is the one that it was to replace. */
export type RefusedValue = { value: unknown; seen: unknown; reason?: Error; record: EditedRecord | null };

/** A refused value whose cell has left the screen, with that cell as it was. */
export type LeftEdit = RefusedValue & { cell: FieldCellProps };

/** Given by what shows records: names the one that a cell belongs to, in a table by the key of its line. */
export const EditedRecordContext = createContext<(line_key: string) => EditedRecord | null>(() => null);
/** The id of the table around the rows. */
export const EditedTableContext = createContext<string | undefined>(undefined);
/** Told why a value was refused, when its cell keeps it, and again when the cell holds it no longer. */
export type NoteRefusal = (reason: Error, is_held: boolean) => void;
export const NoteRefusalContext = createContext<NoteRefusal>(() => {});
export const KeepLeftEditContext = createContext<(edit: LeftEdit) => void>(() => {});

/**
 * For a cell that may leave the screen, with its record or its tab, before its value is stored. `held` is the refused value
 * that it then hands over; `keep` is for a refusal that comes later.
 */
export function useLeftEdits(cell: FieldCellProps, held: () => RefusedValue | null | undefined) {
  const keep_edit = useContext(KeepLeftEditContext);
  const record_of = useContext(EditedRecordContext);
  const line_key = useContext(LineKeyContext);
  const note_refusal = useContext(NoteRefusalContext);
  const has_left = useRef(false);

  function keep(refused: RefusedValue) {
    // A form that is sent as a whole asks before it closes.
    const is_draft = cell.place === 'form' && !cell.commitOnBlur;
    if (!is_draft) keep_edit({ ...refused, cell });
  }
  const leave = useEffectEvent(() => {
    has_left.current = true;
    const refused = held();
    if (refused) keep(refused);
    if (refused?.reason) note_refusal(refused.reason, false);
  });
  useLayoutEffect(() => {
    has_left.current = false;
    return () => leave();
  }, []);
  return {
    has_left: () => has_left.current,
    keep,
    /** As it is called when the value is sent: a new title may be shown before it is stored. */
    edited_record: () => (cell.recordLabel ? { label: cell.recordLabel } : record_of(line_key)),
  };
}
