import type { KeyboardEvent, MouseEvent } from 'react';
import { is_on_element_itself, is_plain_click } from './row-layout.ts';
import { is_row_step } from './row-steps.ts';

/** A record as a row or a card shows it, and what can be done with it there. */
type ShownRecord = {
  active: boolean;
  can_open: boolean;
  can_preview: boolean;
  toggle_active: () => void;
  /** Selects the record that the keyboard has reached, if another one was selected. */
  follow_focus: () => void;
  open: (new_tab: boolean) => void;
  /** Opens the record on which a double click began. */
  open_pressed: (new_tab: boolean) => void;
  /** Handles the arrows. */
  step: (event: KeyboardEvent<HTMLElement>) => void;
};

const EDIT_BUTTON_SELECTOR = '[data-slot="field-edit-trigger"]';

/** The attributes that make rows and cards behave alike: a press selects, the next one edits, a double click opens. */
export function record_gestures(record: ShownRecord) {
  const { active, can_open, can_preview } = record;

  function press(event: MouseEvent) {
    // The second click of a double one would take the first one back, and so would one that begins an edit. Without a
    // preview to close, nothing is taken back.
    const keeps_active = active && (event.defaultPrevented || !can_preview);
    if (event.detail < 2 && !keeps_active && is_plain_click(event)) record.toggle_active();
  }

  function open(event: MouseEvent | KeyboardEvent, open_record: (new_tab: boolean) => void) {
    if (event.defaultPrevented || !is_on_element_itself(event)) return;
    // A double click also selects the word under it.
    window.getSelection()?.removeAllRanges();
    open_record(event.ctrlKey || event.metaKey);
  }

  function press_key(event: KeyboardEvent<HTMLElement>) {
    // A key that is held down has just ended an edit.
    if (event.key === 'Enter' && can_open && !event.repeat) open(event, record.open);
    else if (event.key === 'F2' && is_on_element_itself(event)) {
      event.currentTarget.querySelector<HTMLElement>(EDIT_BUTTON_SELECTOR)?.click();
    } else record.step(event);
  }

  return {
    'aria-current': active || undefined,
    'data-takes-press': ['select', can_open && 'open', can_preview && 'preview'].filter(Boolean).join(' '),
    // A press focuses the record, so that Enter then opens it and the arrows leave it.
    tabIndex: -1,
    onClick: press,
    // The first click may have opened an editor that the second press closes: the browser then sends no double click.
    onMouseUp: can_open
      ? (event: MouseEvent) => event.button === 0 && event.detail === 2 && open(event, record.open_pressed)
      : undefined,
    onKeyDown: press_key,
    onKeyUp: (event: KeyboardEvent) => is_row_step(event) && record.follow_focus(),
  };
}
