/*
 * Offers three ways to choose the value of a condition: one option, several options, or an entity
 * found through a picker. The chosen value stays with the caller, which gets each change through
 * onChange. In all three the visible label is worked out first and then added to the accessible
 * name. The entity chooser alone has state of its own: whether it is open, and a reference to its
 * button, used to give the focus back after closing.
 */
import { useRef, useState } from 'react';
import { EntityPicker } from '#renderer/core/entities/entity-picker.tsx';
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { DropdownMenu } from '#renderer/ui/dropdown-menu.tsx';
import { merge_classes } from '#renderer/ui/merge-classes.ts';
import type { FilterValueOption } from '../model/filter-operators.ts';
import type { FieldDescriptor, FilterCondition } from '../model/types.ts';
import { is_blank_value } from '../model/unknown-values.ts';
import { ChoicePicker, CRITERION_CONTROL_CLASSES, PickerNote, PickerTrigger } from './picker-trigger.tsx';

/** The value takes the room that the rest of its line leaves. */
export const VALUE_WIDTH_CLASSES = 'w-[10rem] shrink-0 grow';

type ValuePickerProps<Value> = {
  options: readonly FilterValueOption[];
  value: Value;
  onChange: (value: Value) => void;
  ariaLabel: string;
};

/** A button's name hides its text from screen readers, so the name has to carry the chosen value. */
const with_value = (name: string, value: string) => `${name}, ${value}`;

export function ValuePicker(props: ValuePickerProps<string>) {
  const t = useTranslate();
  // A value that no option has, such as one since withdrawn, is shown with the same text as no
  // value at all. The value itself is left unchanged.
  const label = props.options.find(({ value }) => value === props.value)?.label ?? t('core.filter_builder.no_value');
  return (
    <ChoicePicker
      {...props}
      label={label}
      ariaLabel={with_value(props.ariaLabel, label)}
      className={VALUE_WIDTH_CLASSES}
    />
  );
}

type MultiValuePickerProps = ValuePickerProps<readonly string[]> & {
  /** The options are still being read. */
  pending?: boolean;
};

/** Chosen values that no option offers any more stay in the list. */
export function MultiValuePicker({ options, value, onChange, ariaLabel, pending }: MultiValuePickerProps) {
  const t = useTranslate();
  // The set drops duplicates, so the count is of distinct values. With a, a and z chosen and only
  // a on offer, the label counts 2, because z is still part of the condition.
  const chosen = new Set(value);
  const label =
    chosen.size > 0
      ? t('core.filter_builder.selected_count', { count: chosen.size })
      : t('core.filter_builder.no_value');

  function toggle(toggled: string, checked: boolean) {
    // The toggled value is taken out first and then put back at the end if checked, so it cannot
    // appear twice. From a, b, checking c gives a, b, c, and unchecking a then gives b, c.
    const others = [...chosen].filter((other) => other !== toggled);
    onChange(checked ? [...others, toggled] : others);
  }

  // Selecting an item normally closes the menu. The items cancel that in onSelect, so several
  // values can be checked in one go.
  return (
    <DropdownMenu.Root>
      <DropdownMenu.Trigger asChild>
        <PickerTrigger label={label} ariaLabel={with_value(ariaLabel, label)} className={VALUE_WIDTH_CLASSES} />
      </DropdownMenu.Trigger>
      <DropdownMenu.Content align="start">
        {options.length === 0 && (
          <PickerNote>{t(pending ? 'core.data_view.loading' : 'core.filter_builder.no_value_available')}</PickerNote>
        )}
        {options.map((option) => (
          <DropdownMenu.CheckboxItem
            key={option.value}
            checked={chosen.has(option.value)}
            onCheckedChange={(checked) => toggle(option.value, checked)}
            onSelect={(event) => event.preventDefault()}
          >
            {option.label}
            <DropdownMenu.ItemIndicator />
          </DropdownMenu.CheckboxItem>
        ))}
      </DropdownMenu.Content>
    </DropdownMenu.Root>
  );
}

type EntityChooserProps = { descriptor: FieldDescriptor; condition: FilterCondition; onChange: (id: string) => void };

export function EntityChooser({ descriptor, condition: { value }, onChange }: EntityChooserProps) {
  const t = useTranslate();
  const [open, set_open] = useState(false);
  const button = useRef<HTMLButtonElement | null>(null);
  const entities = descriptor.lectureGlobale?.entites;
  // This return has to stay below the hooks, since React needs the same hooks in the same order on
  // each render.
  if (!entities) return null;

  // Tells an empty condition from one whose entity cannot be named, for instance because libelle
  // returns nothing for its id.
  const fallback = is_blank_value(value) ? 'core.filter_builder.choose_entity' : 'core.filter_builder.entity_not_found';
  // Stays null for anything but a non-empty string, so libelle is not called with another type. A
  // null also gives the button its muted colour.
  const known = typeof value === 'string' && value !== '' ? entities.libelle(value) : null;
  const label = known ?? t(fallback);
  const name = t('core.filter_builder.choose_entity_for', { name: descriptor.label });
  const anchor = (
    <button
      ref={button}
      type="button"
      aria-label={is_blank_value(value) ? name : with_value(name, label)}
      aria-haspopup="dialog"
      aria-expanded={open}
      onClick={() => set_open(!open)}
      className={merge_classes(
        CRITERION_CONTROL_CLASSES,
        VALUE_WIDTH_CLASSES,
        'truncate text-start hover:border-accent',
        !known && 'text-text-secondary',
      )}
    >
      {label}
    </button>
  );
  // While closed, the button stands alone and the picker is not mounted. Once open, the same
  // element is passed to the picker as its anchor.
  if (!open) return anchor;

  function close() {
    set_open(false);
    // The picker renders its own copy of the button, so the one that had the focus is gone.
    setTimeout(() => {
      // The timeout lets React draw the closed state first, so that the ref points to the new
      // button. The focus falls to the body when its element is removed; if the user has clicked
      // into another field meanwhile, it is left there.
      if (document.activeElement === document.body) button.current?.focus();
    });
  }

  return (
    <EntityPicker
      source={entities.source}
      label={descriptor.label}
      anchor={anchor}
      onSelect={({ id }) => {
        onChange(id);
        close();
      }}
      onClose={close}
    />
  );
}
