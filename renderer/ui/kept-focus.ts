import { type ComponentProps, type SyntheticEvent, useState } from 'react';

type ButtonProps = ComponentProps<'button'>;

function ignore_press(event: SyntheticEvent): void {
  event.preventDefault();
  event.stopPropagation();
}

/**
 * Attributes for a button that may be disabled while it has the focus, as by its own press. The browser would drop the
 * focus, and the keyboard start again from the top of the page. The button keeps it instead until it moves on, and ignores
 * presses meanwhile.
 */
export function useKeptFocus<Props extends ButtonProps>({ disabled, onFocus, onBlur, ...attributes }: Props) {
  const [has_focus, set_has_focus] = useState(false);
  return {
    ...attributes,
    onFocus: (event: Parameters<NonNullable<ButtonProps['onFocus']>>[0]) => {
      set_has_focus(true);
      onFocus?.(event);
    },
    onBlur: (event: Parameters<NonNullable<ButtonProps['onBlur']>>[0]) => {
      // It is still the focused one when only the window has lost the focus, as to a file dialog.
      set_has_focus(document.activeElement === event.currentTarget);
      onBlur?.(event);
    },
    ...(disabled && has_focus
      ? { 'aria-disabled': true, onClick: ignore_press, onPointerDown: undefined, onKeyDown: undefined }
      : { disabled }),
  };
}
