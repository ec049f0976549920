import { type ReactNode, useId } from 'react';
import { merge_classes } from '#renderer/ui/merge-classes.ts';
import { RadioGroup } from '#renderer/ui/radio-group.tsx';

export const CHOICE_TITLE_CLASSES = 'text-small font-medium text-text-primary';
/** A short label in a column of its own, before its control. */
export const LABELLED_LINE_CLASSES = {
  line: 'grid min-h-(--row-h) grid-cols-[112px_minmax(0,1fr)] items-center',
  label: 'text-small text-text-secondary',
};

type AppearanceChoiceProps<Value extends string> = {
  label: string;
  options: readonly { value: Value; label: string }[];
  value: Value;
  onChange: (value: Value) => void;
  /** "row" and "column" put the options under the label, "line" beside it. */
  layout?: 'row' | 'column' | 'line';
  /** Drawn before an option's label. */
  preview?: (value: Value) => ReactNode;
  firstOptionId?: string;
};

export function AppearanceChoice<Value extends string>(props: AppearanceChoiceProps<Value>) {
  const { label, options, value, onChange, layout = 'row', preview, firstOptionId } = props;
  const id = useId();
  const is_line = layout === 'line';

  function choose(chosen: string) {
    const option = options.find((candidate) => candidate.value === chosen);
    if (option) onChange(option.value);
  }

  return (
    <div className={is_line ? LABELLED_LINE_CLASSES.line : 'flex flex-col gap-1'}>
      <span id={id} className={is_line ? LABELLED_LINE_CLASSES.label : CHOICE_TITLE_CLASSES}>
        {label}
      </span>
      <RadioGroup.Root
        aria-labelledby={id}
        value={value}
        onValueChange={choose}
        className={merge_classes('flex', layout === 'column' ? 'flex-col items-start' : 'flex-wrap gap-x-5')}
      >
        {options.map((option, index) => {
          const option_id = (index === 0 && firstOptionId) || `${id}-${index}`;
          return (
            <label
              key={option.value}
              htmlFor={option_id}
              className="flex min-h-[max(var(--row-h),24px)] items-center gap-2 text-small"
            >
              <RadioGroup.Item id={option_id} value={option.value} />
              {preview?.(option.value)}
              {option.label}
            </label>
          );
        })}
      </RadioGroup.Root>
    </div>
  );
}
