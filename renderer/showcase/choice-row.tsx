import { Button } from '#renderer/ui/button.tsx';
import { CAPTION_CLASSES } from './showcase-section.tsx';

type ChoiceRowProps<Choice> = {
  label: string;
  choices: readonly Choice[];
  /** Without it the buttons are plain commands, not toggles. */
  current?: Choice;
  /** The attribute by which a screenshot run finds each button. */
  attribute: `data-${string}`;
  onChoose: (choice: Choice) => void;
};

/** One button for each named state of a gallery page. */
export function ChoiceRow<Choice extends string>({
  label,
  choices,
  current,
  attribute,
  onChoose,
}: ChoiceRowProps<Choice>) {
  return (
    <div className="flex flex-wrap items-center gap-2">
      <span className={CAPTION_CLASSES}>{label}</span>
      {choices.map((choice) => (
        <Button
          key={choice}
          size="sm"
          variant={choice === current ? 'primary' : 'secondary'}
          aria-pressed={current && choice === current}
          {...{ [attribute]: choice }}
          onClick={() => onChoose(choice)}
        >
          {choice}
        </Button>
      ))}
    </div>
  );
}
