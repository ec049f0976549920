import { type ComponentProps, type FocusEvent, type KeyboardEvent, type SyntheticEvent, useState } from 'react';

type FocusHandlers<Control> = {
  onFocus?: (event: FocusEvent<Control>) => void;
  onBlur?: (event: FocusEvent<Control>) => void;
};

function useHasFocus<Control extends Element>({ onFocus, onBlur }: FocusHandlers<Control>) {
  const [has_focus, set_has_focus] = useState(false);
  const handlers = {
    onFocus: (event: FocusEvent<Control>) => {
      set_has_focus(true);
      onFocus?.(event);
    },
    onBlur: (event: FocusEvent<Control>) => {
      // It is still the focused one when only the window has lost the focus, as to a file dialog.
      set_has_focus(document.activeElement === event.currentTarget);
      onBlur?.(event);
    },
  };
  return { has_focus, handlers };
}

function ignore_press(event: SyntheticEvent): void {
  event.preventDefault();
  event.stopPropagation();
}

/**
 * Attributes for a button that may be disabled while it has the focus, as by its own press. The browser would drop the
 * focus, and the keyboard start again from the top of the page. The button keeps it instead until it moves on, and ignores
 * presses meanwhile.
 */
export function useKeptFocus<Props extends ComponentProps<'button'>>({ disabled, ...attributes }: Props) {
  const { has_focus, handlers } = useHasFocus(attributes);
  return {
    ...attributes,
    ...handlers,
    ...(disabled && has_focus
      ? { 'aria-disabled': true, onClick: ignore_press, onPointerDown: undefined, onKeyDown: undefined }
      : { disabled }),
  };
}

/** Enter would send the form again. */
const ignore_enter = (event: KeyboardEvent) => event.key === 'Enter' && event.preventDefault();

/** The same for a text field, which is disabled while what was typed is being saved: it can't be changed meanwhile. */
export function useKeptFieldFocus<Control extends Element>(
  attributes: FocusHandlers<Control> & { disabled?: boolean },
) {
  const { has_focus, handlers } = useHasFocus(attributes);
  const { disabled } = attributes;
  return disabled && has_focus
    ? { ...handlers, disabled: false, 'aria-disabled': true, readOnly: true, onKeyDown: ignore_enter }
    : { ...handlers, disabled };
}
