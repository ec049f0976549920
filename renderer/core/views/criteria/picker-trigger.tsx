/*
 * Draws the controls of one criterion line: the button that opens a picker, a text input, a rank
 * label and a single-choice menu. ChoicePicker splits its props in two: what the menu needs stays
 * with it, and the look goes on to PickerTrigger, which the menu uses as its trigger. No choice is
 * held here: the caller passes the current value in, learns of a new one through onChange and has
 * to pass it back for the menu to show it.
 */
import type { ComponentProps, ReactNode } from 'react';
import { DropdownMenu } from '#renderer/ui/dropdown-menu.tsx';
import { Icon } from '#renderer/ui/icons/icon.tsx';
import { Input } from '#renderer/ui/input.tsx';
import { merge_classes } from '#renderer/ui/merge-classes.ts';

/** Shared by the pickers and inputs of a line, so that they have the same height. */
export const CRITERION_CONTROL_CLASSES =
  'h-(--criterion-h) min-h-0 rounded-sm border border-border-strong bg-surface-elevated px-2 py-0 text-small text-text-primary [--criterion-h:max(var(--row-h),24px)] focus-visible:-outline-offset-1';

export type PickerTriggerProps = Omit<ComponentProps<'button'>, 'children'> & {
  label: string;
  ariaLabel: string;
  /** A mark before the label, such as a colour swatch. */
  leading?: ReactNode;
};

/**
 * The spread has to stay, since DropdownMenu.Trigger with asChild hands its handlers and
 * data-state to this button through it, and the open styles read data-state. It comes before
 * aria-label and className, so neither can be replaced through it.
 */
export function PickerTrigger({ label, ariaLabel, leading, className, ...attributes }: PickerTriggerProps) {
  return (
    <button
      type="button"
      data-slot="picker-trigger"
      {...attributes}
      aria-label={ariaLabel}
      className={merge_classes(
        CRITERION_CONTROL_CLASSES,
        'inline-flex min-w-0 cursor-default select-none items-center gap-1 pe-1 transition-colors duration-fast',
        'hover:border-accent data-[state=open]:border-accent data-[state=open]:bg-accent-subtle',
        className,
      )}
    >
      {leading}
      <span title={label} className="min-w-0 flex-1 truncate text-start">
        {label}
      </span>
      <Icon.ChevronDown className="size-[14px] shrink-0 text-text-secondary" />
    </button>
  );
}

/**
 * Hidden from screen readers, so it must not be the sole carrier of information. The fixed width
 * keeps the controls after it aligned from line to line, whatever the length of the label.
 */
export function CriterionRankLabel({ label }: { label: string }) {
  return (
    <span aria-hidden="true" className="w-[5.75rem] shrink-0 whitespace-nowrap text-end text-small text-text-secondary">
      {label}
    </span>
  );
}

/**
 * A caller can override autoComplete, which comes before the spread, while its className is merged
 * with the shared look instead of replacing it.
 */
export function CriterionInput({ className, ...attributes }: ComponentProps<'input'>) {
  return <Input autoComplete="off" {...attributes} className={merge_classes(CRITERION_CONTROL_CLASSES, className)} />;
}

export type ChoicePickerProps<Value extends string> = PickerLook & {
  options: readonly { value: Value; label: string }[];
  /**
   * A plain string rather than Value, so the caller may pass a value that no option has; no item
   * is then marked.
   */
  value: string;
  /** Also called when the current choice is chosen again. */
  onChange: (value: Value) => void;
  heading?: string;
};

type PickerLook = Pick<PickerTriggerProps, 'label' | 'ariaLabel' | 'className'>;

/** A trigger and its single-choice menu. */
export function ChoicePicker<Value extends string>(props: ChoicePickerProps<Value>) {
  const { options, value, onChange, heading, ...look } = props;
  return (
    <DropdownMenu.Root>
      <DropdownMenu.Trigger asChild>
        <PickerTrigger {...look} />
      </DropdownMenu.Trigger>
      <DropdownMenu.Content align="start">
        {heading && <DropdownMenu.Label>{heading}</DropdownMenu.Label>}
        <DropdownMenu.RadioGroup value={value}>
          {options.map((option) => (
            <DropdownMenu.RadioItem key={option.value} value={option.value} onSelect={() => onChange(option.value)}>
              {option.label}
              <DropdownMenu.ItemIndicator />
            </DropdownMenu.RadioItem>
          ))}
        </DropdownMenu.RadioGroup>
      </DropdownMenu.Content>
    </DropdownMenu.Root>
  );
}

/** A line of text in a menu that has nothing to offer. */
export function PickerNote({ children }: { children: string }) {
  return <p className="flex min-h-(--row-h) items-center px-2 text-text-secondary">{children}</p>;
}
