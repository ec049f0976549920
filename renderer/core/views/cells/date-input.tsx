import { type ComponentProps, useState } from 'react';
import { Input } from '#renderer/ui/input.tsx';
import { check_input } from './input-fault.ts';
import { OpenTooltip } from './lazy-tooltip.tsx';

type DateInputProps = Omit<ComponentProps<'input'>, 'type' | 'value' | 'onChange' | 'onBlur'> & {
  /** "YYYY-MM-DD", or empty. */
  value: string;
  /** Receives whole dates only, and an empty text once the field is cleared. */
  onChange: (day: string) => void;
};

/** A date that takes effect while it is typed, such as a filter's. What is wrong with it shows once it is left. */
export function DateInput({ value, onChange, ...attributes }: DateInputProps) {
  const [unfinished, set_unfinished] = useState<{ text: string; fault: string; left: boolean }>();

  function read(input: HTMLInputElement, left: boolean) {
    const fault = check_input(input);
    set_unfinished(fault ? { text: input.value, fault, left } : undefined);
    if (!fault && input.value !== value) onChange(input.value);
  }

  return (
    <span className="relative flex min-w-0 grow">
      <Input
        {...attributes}
        type="date"
        // Without a maximum the field takes years of six digits.
        max="9999-12-31"
        aria-invalid={unfinished?.left}
        aria-description={unfinished?.fault}
        value={unfinished?.text ?? value}
        onChange={(event) => read(event.currentTarget, false)}
        onBlur={(event) => read(event.currentTarget, true)}
      />
      {unfinished?.left && <OpenTooltip onClose={() => {}}>{unfinished.fault}</OpenTooltip>}
    </span>
  );
}
