/*
 * Lays out the fields of a single row in one of two ways, depending on whether the form carries a
 * creation presentation. With one, ordinary fields go to a grouped sheet and relation fields
 * follow it; without one, every field becomes a labelled input in declaration order. Both ways
 * share the same lock and the same commit function, and lock notes come first in either case.
 */
import { MetaFieldGroups } from '#renderer/core/records/sheet/field-groups.tsx';
import { FieldCell } from '#renderer/core/views/cells/field-cell.tsx';
import { DIALOG_BODY_BLEED_CLASSES } from '#renderer/ui/dialog.tsx';
import { Label } from '#renderer/ui/label.tsx';
import { form_table_type, is_row_locked, type RowsForm } from './form-rows.ts';
import { FieldLockNote } from './process-fields-block.tsx';
import { RelationFieldEditor } from './relation-field-editor.tsx';
import { as_relation_values } from './relation-targets.ts';

/** The fields of one row outside a table: a sheet in groups when the screen presents the form, plain inputs otherwise. */
export function RowFields({ form, index }: { form: RowsForm; index: number }) {
  const { rows_input, creation, slot } = form;
  const { champs, relations } = rows_input;
  // An index with no row yet reads as an empty object, so the fields still render, without values.
  const row = rows_input.rows[index] ?? {};
  const locked = is_row_locked(form, index);
  // Both layouts commit through here. The lock is tested again at this point, so a control that
  // still emits a value while the row is locked changes nothing.
  const commit = (key: string, value: unknown) => {
    if (!locked) rows_input.onCommit(index, key, value);
  };

  const inputs = champs.map((descriptor) => {
    const { key } = descriptor;
    // The index is part of the id so that two rows showing the same field do not collide: slot
    // 'form', row 1 and key 'title' give 'form-1-title'. The label's htmlFor relies on this id.
    const id = `${slot}-${index}-${key}`;
    const declaration = relations?.[key];
    const shared = { id, descriptor, disabled: locked, onCommit: (value: unknown) => commit(key, value) };
    // Undefined for a field without a relation declaration, and both branches below depend on
    // that. The stored value is filtered first, so the editor receives a list even when the row
    // holds nothing or malformed items.
    const relation_editor = declaration && (
      <RelationFieldEditor
        key={key}
        {...shared}
        family={creation !== undefined}
        declaration={declaration}
        value={as_relation_values(row[key])}
      />
    );
    // In the grouped layout this list keeps relation editors alone. Ordinary fields yield
    // undefined, which React skips, because the sheet below renders them; the sheet in turn
    // filters relation fields out, so no field appears twice.
    if (creation) return relation_editor;
    return (
      <div key={key} className="flex flex-col gap-1">
        <Label.Root htmlFor={id} required={descriptor.creation === 'requis'}>
          {descriptor.label} {index + 1}
        </Label.Root>
        {relation_editor ?? <FieldCell {...shared} value={row[key]} place="form" />}
      </div>
    );
  });

  return (
    <>
      {champs.map((descriptor) => (
        <FieldLockNote key={descriptor.key} slot={slot} descriptor={descriptor} value={row[descriptor.key]} />
      ))}
      {creation ? (
        <div data-slot={`${slot}-groups`} className={DIALOG_BODY_BLEED_CLASSES}>
          <MetaFieldGroups
            regime="creation"
            typeDeTable={form_table_type(form)}
            descriptors={champs
              .filter(({ key }) => !relations?.[key])
              .map((descriptor) => ({
                ...descriptor,
                group: creation.groups?.[descriptor.key]?.key,
                editable: !locked && descriptor.editable !== false,
                dateMin: creation.field_options?.[descriptor.key]?.date_min,
                dateMax: creation.field_options?.[descriptor.key]?.date_max,
              }))}
            row={row}
            disabled={locked}
            onCommit={commit}
          />
          {inputs}
        </div>
      ) : (
        inputs
      )}
    </>
  );
}
