import type { HTMLInputTypeAttribute } from 'react';
import type { BadgeTone } from '#renderer/manifest/types/badge-tone.ts';
import type { ColumnFormat, FieldDescriptor } from '../model/types.ts';
import type { CellPlace } from './cell-rules.ts';

export type FieldCellProps = {
  /** Already resolved for its row. */
  descriptor: FieldDescriptor;
  value?: unknown;
  display_format?: ColumnFormat | null;
  /**
   * Receives each new value; without it the field cannot be edited. The caller validates, writes and reports errors.
   * To refuse, return false, `{ ok: false }`, or a promise that gives one of them or rejects: what was typed is kept.
   * `seen` is the single value that the editor was opened with. A `ValueConflict` makes the cell show the stored one beside
   * what was typed, and let the person choose.
   */
  onCommit?: (value: unknown, seen?: unknown) => unknown;
  /** Called after each commit attempt and each cancelled edit. */
  onEditEnd?: () => void;
  /** Called once an edit has ended and its commit has answered, unless the cell is keeping a refused value. */
  onSettled?: () => void;
  place?: CellPlace;
  tone?: BadgeTone | null;
  /** A background colour; wins over `tone`. */
  fill?: string | null;
  /** The text of a button shown in place of an empty editable value. */
  inviteVide?: string;
  /** Opens the editor once, when the cell is first shown. */
  ouvreAuMontage?: boolean;
  /** Given to the cell's control, so that a label can point at it. */
  id?: string;
  /** The table row is taller than one line. */
  rangeeHaute?: boolean;
  className?: string;
  /** The name of its record, where nothing around the cell gives it. */
  recordLabel?: string;

  /** This prop and those below concern the text inputs of forms. Commits when left or on Enter, not at each key. */
  commitOnBlur?: boolean;
  disabled?: boolean;
  formInputType?: HTMLInputTypeAttribute;
  formRows?: number;
  inputPlaceholder?: string;
  inputTitle?: string;
  describedBy?: string;
  maxLength?: number;
  /** A change empties the input of a write-only secret. */
  secretResetKey?: string | number;
};
