import type { MouseEvent } from 'react';
import { CHECKBOX_CLASSES, CheckboxMark } from '#renderer/ui/checkbox.tsx';

type SelectionBoxProps = {
  checked: boolean | 'indeterminate';
  label: string;
  onClick(event: MouseEvent): void;
  className?: string;
};

/** Looks like `Checkbox` without its hidden form input, which would be measured for every row that scrolls in. */
export function SelectionBox({ checked, label, onClick, className = '' }: SelectionBoxProps) {
  const state = checked === 'indeterminate' ? checked : checked ? 'checked' : 'unchecked';
  return (
    <button
      type="button"
      role="checkbox"
      aria-checked={checked === 'indeterminate' ? 'mixed' : checked}
      aria-label={label}
      data-state={state}
      onClick={onClick}
      // A click with Shift must not select the text between the two rows.
      onMouseDown={(event) => event.shiftKey && event.preventDefault()}
      className={`group/mark flex items-center justify-center text-text-inverse ${CHECKBOX_CLASSES} ${className}`}
    >
      {checked && <CheckboxMark />}
    </button>
  );
}
