import { type RefObject, useEffect, useEffectEvent } from 'react';
import { stop_current_press } from './stop-current-press.ts';

/** A second press within this time belongs to the first: together they are a double click. */
export const DOUBLE_CLICK_MS = 500;

/**
 * A press outside an open editor may take it away, with its record's sheet or its tab. What can't be kept, such as a
 * half-typed date, would be lost: the first press then only shows what is wrong. `show_fault` tells whether anything is.
 */
export function useHeldPress(editor: RefObject<HTMLElement | null>, is_open: boolean, show_fault: () => boolean): void {
  const has_fault = useEffectEvent(show_fault);
  useEffect(() => {
    if (!is_open) return;
    let held_at: number | undefined;
    const is_inside = ({ target }: Event) => target instanceof Node && editor.current?.contains(target) === true;
    const on_press = (event: PointerEvent) => {
      if (is_inside(event) || !is_on_screen(editor.current)) return;
      const is_told = held_at !== undefined && event.timeStamp - held_at > DOUBLE_CLICK_MS;
      if (is_told || !has_fault()) return;
      held_at ??= event.timeStamp;
      event.stopPropagation();
      stop_current_press();
    };
    // What is typed elsewhere changes nothing here: the user has been told.
    const on_key = (event: KeyboardEvent) => {
      if (is_inside(event)) held_at = undefined;
    };
    window.addEventListener('pointerdown', on_press, true);
    window.addEventListener('keydown', on_key, true);
    return () => {
      window.removeEventListener('pointerdown', on_press, true);
      window.removeEventListener('keydown', on_key, true);
    };
  }, [editor, is_open]);
}

/** Not in a hidden tab, which stays mounted, nor behind a dialog: nobody would see why the press does nothing. */
const is_on_screen = (editor: HTMLElement | null) =>
  editor?.checkVisibility() === true && !editor.closest('[aria-hidden="true"]');
