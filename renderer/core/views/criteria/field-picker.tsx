import { useState } from 'react';
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { DropdownMenu } from '#renderer/ui/dropdown-menu.tsx';
import { matches_search_text } from '../columns/column-catalogue.ts';
import { find_field } from '../model/field-descriptor.ts';
import type { FieldDescriptor } from '../model/types.ts';
import { PickerNote, PickerTrigger } from './picker-trigger.tsx';

export type FieldPickerProps = {
  candidates: readonly FieldDescriptor[];
  value: string;
  /** Also called when the current field is chosen again. */
  onChange: (key: string) => void;
  hint?: (descriptor: FieldDescriptor) => string;
  /** Shown while the value is empty. */
  placeholder?: string;
  className?: string;
};

export function FieldPicker(props: FieldPickerProps) {
  const { candidates, value, onChange, hint, placeholder, className = 'w-[11rem] shrink-0' } = props;
  const t = useTranslate();
  const [search, set_search] = useState('');
  const label =
    find_field(candidates, value)?.label ??
    (value === '' && placeholder ? placeholder : t('core.filter_builder.unknown_named', { name: value }));
  const matches = search === '' ? candidates : candidates.filter((field) => matches_search_text(field.label, search));

  return (
    <DropdownMenu.Root onOpenChange={() => set_search('')}>
      <DropdownMenu.Trigger asChild>
        <PickerTrigger
          label={label}
          ariaLabel={t('core.filter_builder.field_named', { name: label })}
          className={className}
        />
      </DropdownMenu.Trigger>
      <DropdownMenu.Content align="start" className={hint ? 'w-[26rem]' : 'w-(--menu-wide-width)'}>
        <DropdownMenu.Search
          value={search}
          onValueChange={set_search}
          label={t('core.filter_builder.search_property')}
        />
        {matches.length === 0 && <PickerNote>{t('core.filter_builder.no_property')}</PickerNote>}
        <DropdownMenu.RadioGroup value={value} onValueChange={onChange}>
          {matches.map((field) => (
            <DropdownMenu.RadioItem key={field.key} value={field.key} textValue={field.label} className="pe-2">
              <span className="inline-flex size-4 shrink-0">
                <DropdownMenu.ItemIndicator inline />
              </span>
              <span title={field.label} className="min-w-0 flex-1 truncate">
                {field.label}
              </span>
              {hint && <span className="shrink-0 text-meta text-text-secondary">{hint(field)}</span>}
            </DropdownMenu.RadioItem>
          ))}
        </DropdownMenu.RadioGroup>
      </DropdownMenu.Content>
    </DropdownMenu.Root>
  );
}
