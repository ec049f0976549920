/*
 * Draws one labelled cell for each declared field of a process, with its help text and, where the
 * field is locked, a note giving the reason. Values are read from the form's row and each change
 * goes back through `onCommit` with the field's key, so nothing is stored here. The lock note is
 * exported and needs only a slot, a descriptor and a value.
 */
import { FieldCell } from '#renderer/core/views/cells/field-cell.tsx';
import type { FieldDescriptor } from '#renderer/core/views/model/types.ts';
import { is_list } from '#renderer/core/views/model/unknown-values.ts';
import type { TextKey } from '#renderer/i18n/translate.ts';
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { InlineAlert } from '#renderer/ui/inline-alert.tsx';
import { Label } from '#renderer/ui/label.tsx';
import type { DeclaredRowDialogProps } from './form-props.ts';

/** The fields of the process itself, as opposed to those of its rows. */
export function ProcessFieldsBlock({ form }: { form: DeclaredRowDialogProps }) {
  const { slot, row, field_options } = form;
  return form.champs.map((descriptor) => {
    const { key, aide } = descriptor;
    // The label, the cell and the help text are tied together by this id, so the slot must differ
    // between forms shown at once.
    const id = `${slot}-${key}`;
    return (
      <div key={key} className="flex flex-col gap-1">
        <Label.Root htmlFor={id} required={descriptor.creation === 'requis'}>
          {descriptor.label}
        </Label.Root>
        <FieldCell
          id={id}
          descriptor={descriptor}
          value={descriptor.write_only_secret ? undefined : row[key]}
          secretResetKey={form.secret_reset_key}
          place="form"
          disabled={form.disabled || form.input_disabled}
          maxLength={field_options?.[key]?.max_length}
          inputPlaceholder={field_options?.[key]?.placeholder}
          describedBy={aide && `${id}-help`}
          onCommit={(value) => form.onCommit(key, value)}
        />
        <FieldLockNote slot={slot} descriptor={descriptor} value={row[key]} />
        {aide && (
          <p id={`${id}-help`} className="text-small text-text-secondary">
            {aide}
          </p>
        )}
      </div>
    );
  });
}

type FieldLockNoteProps = { slot: string; descriptor: FieldDescriptor; value: unknown };

/** Says why a field is locked and, under a hard cap, how many values it holds. */
export function FieldLockNote({ slot, descriptor, value }: FieldLockNoteProps) {
  const t = useTranslate();
  const { key, label, lockedReason, capDisplay, maxSelected: max } = descriptor;
  if (!lockedReason) return null;
  // A value that isn't a list counts as zero, so an empty field still gets its count under a hard
  // cap.
  const count = is_list(value) ? value.length : 0;
  return (
    <InlineAlert tone="info" slot={`${slot}-field-lock-${key}`}>
      {t('core.common.label_detail', { label, detail: lockedReason })}
      {capDisplay === 'hard' && max !== undefined && (
        <span className="block">{t(cap_key(count, max), { count, max })}</span>
      )}
    </InlineAlert>
  );
}

function cap_key(count: number, max: number): TextKey {
  // With a cap of 5, a count of 6 gives the "over" text, 5 gives "full" and 4 gives the plain
  // count. A list above the cap is thus reported and not cut.
  if (count > max) return 'core.classification_cap.over';
  return count === max ? 'core.classification_cap.hard_full' : 'core.classification_cap.hard_count';
}
