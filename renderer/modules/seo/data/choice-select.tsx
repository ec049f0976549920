import { Icon } from '#renderer/ui/icons/icon.tsx';
import { Select } from '#renderer/ui/select.tsx';
import type { SeoSite } from './site-rows.ts';

export type Choice = { value: string; label: string };

type ChoiceSelectProps = {
  label: string;
  placeholder: string;
  choices: readonly Choice[];
  /** Absent or empty while nothing is chosen. */
  value: string | undefined;
  onChange: (value: string) => void;
};

export function site_choices(sites: readonly SeoSite[]): Choice[] {
  return sites.map(({ id, name }) => ({ value: id, label: name }));
}

/** Disabled while there is nothing to choose. */
export function ChoiceSelect({ label, placeholder, choices, value = '', onChange }: ChoiceSelectProps) {
  return (
    <Select.Root value={value} onValueChange={onChange} disabled={choices.length === 0}>
      <Select.Trigger aria-label={label} className="max-w-[20rem]">
        <Select.Value placeholder={placeholder} />
        <Icon.ChevronDown className="size-4 shrink-0 text-text-secondary" />
      </Select.Trigger>
      <Select.Content>
        {choices.map((choice) => (
          <Select.Item key={choice.value} value={choice.value}>
            {choice.label}
          </Select.Item>
        ))}
      </Select.Content>
    </Select.Root>
  );
}
