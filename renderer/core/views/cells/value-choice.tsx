import { type ReactNode, useId } from 'react';
import { same_value } from '#contract/kit/request-marks.ts';
import type { ValueConflict, Values } from '#renderer/app/errors/value-conflict.ts';
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { Button } from '#renderer/ui/button.tsx';
import { value_text } from '../model/unknown-values.ts';
import { value_props } from './cell-box.ts';
import type { FieldCellProps } from './cell-props.ts';
import { value_to_edit_text } from './edit-values.ts';
import { FieldValue } from './field-value.tsx';

/** One value that two people have changed. */
export type ContestedValue = {
  /** For a form that holds several. */
  label?: string;
  stored: ReactNode;
  mine: ReactNode;
};

export type ValueChoiceProps = {
  values: readonly ContestedValue[];
  onKeepStored: () => void;
  onKeepMine: () => void;
  disabled?: boolean;
};

/** What a colleague has saved meanwhile, beside what this person has typed, and the choice between the two. */
export function ValueChoice({ values, onKeepStored, onKeepMine, disabled }: ValueChoiceProps) {
  const t = useTranslate();
  const title_id = useId();
  return (
    <section
      aria-labelledby={title_id}
      data-slot="value-choice"
      className="flex min-w-0 flex-col gap-2 rounded-md border border-border-strong bg-surface-raised p-3 text-small text-text-primary shadow-sm"
    >
      <p id={title_id} role="alert" className="font-semibold">
        {t('core.field_cell.changed_title')}
      </p>
      {values.map(({ label, stored, mine }, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: the list never changes its order
        <div key={index} className="flex min-w-0 flex-col gap-2">
          {label && <p className="font-semibold">{label}</p>}
          <OneValue name={t('core.field_cell.changed_stored')}>{stored}</OneValue>
          <OneValue name={t('core.field_cell.changed_mine')}>{mine}</OneValue>
        </div>
      ))}
      <div className="flex flex-wrap justify-end gap-2">
        <Button size="sm" disabled={disabled} onClick={onKeepStored}>
          {t('core.field_cell.keep_stored')}
        </Button>
        <Button size="sm" disabled={disabled} onClick={onKeepMine}>
          {t('core.field_cell.keep_mine')}
        </Button>
      </div>
    </section>
  );
}

export function OneValue({ name, children }: { name: string; children: ReactNode }) {
  const name_id = useId();
  return (
    <div className="min-w-0">
      <p id={name_id} className="text-meta text-text-secondary">
        {name}
      </p>
      <section
        aria-labelledby={name_id}
        // biome-ignore lint/a11y/noNoninteractiveTabindex: the keyboard must be able to scroll it
        tabIndex={0}
        className="max-h-[30vh] overflow-y-auto rounded-sm bg-surface-core px-2 py-1 whitespace-pre-line wrap-anywhere select-text"
      >
        {children}
      </section>
    </div>
  );
}

/** A value of a cell where there is room for all of it. */
export function WholeValue({ cell, value }: { cell: FieldCellProps; value: unknown }) {
  const { type } = cell.descriptor;
  const text = (type === 'text' || type === 'text_multiline') && value_to_edit_text(type, value);
  return text || <FieldValue {...value_props({ ...cell, value, place: 'inspector' })} />;
}

export type FormChoiceProps = {
  /** What a save of the form was refused for. */
  conflict: ValueConflict | null;
  /** The form's values and their labels, by the request's names. */
  mine: Values;
  labels: Readonly<Record<string, string>>;
  /** The form goes on from the stored values, or is sent again in their place. */
  onKeepStored: (stored: Values) => void;
  onKeepMine: (stored: Values) => void;
  disabled?: boolean;
};

/** The same for a form that writes several values at once: only those that differ are shown. */
export function FormChoice({ conflict, mine, labels, onKeepStored, onKeepMine, disabled }: FormChoiceProps) {
  if (!conflict) return null;
  const { stored } = conflict;
  const contested = Object.keys(labels).filter((name) => name in stored && !same_value(stored[name], mine[name]));
  return (
    <ValueChoice
      values={contested.map((name) => ({
        label: labels[name],
        stored: value_text(stored[name]) || '—',
        mine: value_text(mine[name]) || '—',
      }))}
      disabled={disabled}
      onKeepStored={() => onKeepStored(stored)}
      onKeepMine={() => onKeepMine(stored)}
    />
  );
}
