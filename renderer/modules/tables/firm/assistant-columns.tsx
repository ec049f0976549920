import { type KeyboardEvent, memo, useCallback, useId, useMemo, useState } from 'react';
import { NOTEBOOK_FIELD_TYPES, type NotebookFieldType } from '#contract/notebook/schema.ts';
import { FieldCell } from '#renderer/core/views/cells/field-cell.tsx';
import type { FieldDescriptor } from '#renderer/core/views/model/types.ts';
import { is_one_of, value_text } from '#renderer/core/views/model/unknown-values.ts';
import type { TextKey } from '#renderer/i18n/translate.ts';
import { type Translate, useTranslate } from '#renderer/i18n/use-translate.ts';
import { Label } from '#renderer/ui/label.tsx';
import {
  ASSISTANT_COLUMNS_MAX,
  ASSISTANT_LIST_VALUES_MAX,
  blank_column,
  blank_value,
  type ColumnEntry,
} from './assistant-draft.ts';
import { type RepeatableRow, RepeatableRows } from './repeatable-rows.tsx';

export const ASSISTANT_TYPE_LABEL_KEYS: Record<NotebookFieldType, TextKey> = {
  text: 'notebook.assistant.types.text',
  text_multiline: 'notebook.assistant.types.long_text',
  text_array: 'notebook.assistant.types.text_list',
  enum: 'notebook.assistant.types.enum',
  number: 'notebook.assistant.types.number',
  boolean: 'notebook.assistant.types.boolean',
  date: 'notebook.assistant.types.date',
  timestamp: 'notebook.assistant.types.timestamp',
  date_precision: 'notebook.assistant.types.date_precision',
};

const VALUE_COLUMNS = [{ cle: 'label' }];
const LIMIT_CLASSES = 'text-small text-text-secondary';

type AssistantColumnsProps = {
  columns: readonly ColumnEntry[];
  /** Keep its identity: the value lists of the other columns are then not redrawn at each key. */
  onChange: (update: (columns: readonly ColumnEntry[]) => readonly ColumnEntry[]) => void;
  /** Why nothing can be edited; absent while it can. */
  lockedReason?: string;
};

/** The columns of the drafted table: a name, a type, whether it is required, and the values of a selector. */
export function AssistantColumns({ columns, onChange, lockedReason }: AssistantColumnsProps) {
  const t = useTranslate();
  const locked = lockedReason !== undefined;
  const fields = useMemo(() => entry_fields(t), [t]);
  const change = useCallback(
    (id: string, patch: Partial<ColumnEntry>) =>
      onChange((all) => all.map((column) => (column.id === id ? { ...column, ...patch } : column))),
    [onChange],
  );

  function column_row(column: ColumnEntry): RepeatableRow {
    const { id } = column;
    const name = column.label.trim() || t('notebook.assistant.unnamed_column');
    return {
      cle: id,
      retraitLabel: t('notebook.assistant.remove_named_column', { name }),
      cellules: [
        <EntryCell
          key="name"
          field={fields.name}
          value={column.label}
          locked={locked}
          onCommit={(value) => change(id, { label: value_text(value) })}
        />,
        <EntryCell
          key="type"
          field={fields.type}
          value={column.field_type || null}
          locked={locked}
          onCommit={(value) => change(id, { field_type: is_one_of(NOTEBOOK_FIELD_TYPES, value) ? value : '' })}
        />,
        <EntryCell
          key="required"
          field={fields.required}
          value={column.is_required}
          locked={locked}
          onCommit={(value) => change(id, { is_required: value === true })}
        />,
        column.field_type === 'enum' ? (
          <SelectorValues
            key="values"
            column={column}
            field={fields.value}
            lockedReason={lockedReason}
            onChange={change}
          />
        ) : (
          <span key="values" className="block py-1 text-text-secondary">
            —
          </span>
        ),
      ],
    };
  }

  const is_full = columns.length >= ASSISTANT_COLUMNS_MAX;
  return (
    <RepeatableRows
      data-slot="nouvelle-table-colonnes"
      colonnes={[
        { cle: 'name', libelle: fields.name.label },
        { cle: 'type', libelle: fields.type.label },
        { cle: 'required', libelle: fields.required.label, largeur: 'w-[5rem]' },
        { cle: 'values', libelle: t('notebook.assistant.status_values') },
      ]}
      lignes={columns.map(column_row)}
      nomLigne={t('notebook.assistant.column_row')}
      ajouterLabel={t('notebook.assistant.add_column')}
      onAjouter={is_full ? undefined : () => onChange((all) => [...all, blank_column()])}
      onRetrait={columns.length > 1 ? (key) => onChange((all) => all.filter(({ id }) => id !== key)) : undefined}
      disabled={locked}
      disabledReason={lockedReason}
    >
      {is_full && <p className={LIMIT_CLASSES}>{t('notebook.assistant.columns_limit')}</p>}
    </RepeatableRows>
  );
}

function entry_fields(t: Translate): Record<'name' | 'type' | 'required' | 'value', FieldDescriptor> {
  const types = NOTEBOOK_FIELD_TYPES.map((value) => ({ value, label: t(ASSISTANT_TYPE_LABEL_KEYS[value]) }));
  return {
    name: { key: 'label', label: t('notebook.assistant.column_name'), type: 'text', editable: true },
    type: {
      key: 'field_type',
      label: t('notebook.assistant.column_type'),
      type: 'enum',
      editable: true,
      enumValues: types,
    },
    required: { key: 'is_required', label: t('notebook.assistant.required_column'), type: 'boolean', editable: true },
    value: { key: 'label', label: t('notebook.assistant.status_value'), type: 'text', editable: true },
  };
}

type SelectorValuesProps = {
  column: ColumnEntry;
  field: FieldDescriptor;
  lockedReason?: string;
  onChange: (column_id: string, patch: Partial<ColumnEntry>) => void;
};

const SelectorValues = memo(function SelectorValues({ column, field, lockedReason, onChange }: SelectorValuesProps) {
  const t = useTranslate();
  const { values } = column;
  const locked = lockedReason !== undefined;
  const is_full = values.length >= ASSISTANT_LIST_VALUES_MAX;
  const [entered_id, set_entered_id] = useState<string>();
  const set_values = (next: ColumnEntry['values']) => onChange(column.id, { values: next });
  const rename = (id: string, label: string) =>
    set_values(values.map((value) => (value.id === id ? { id, label } : value)));

  /** Values are typed one after the other: Enter in the last one begins another. */
  function begin_next(event: KeyboardEvent, { id, label }: ColumnEntry['values'][number]) {
    if (event.key !== 'Enter' || event.nativeEvent.isComposing || id !== values.at(-1)?.id) return;
    event.preventDefault();
    if (label.trim() === '' || is_full) return;
    const next = blank_value();
    set_entered_id(next.id);
    set_values([...values, next]);
  }

  return (
    <RepeatableRows
      data-slot={`nouvelle-table-valeurs-${column.id}`}
      colonnes={VALUE_COLUMNS}
      lignes={values.map((value) => ({
        cle: value.id,
        retraitLabel: t('notebook.assistant.remove_named_value', {
          name: value.label.trim() || t('notebook.assistant.unnamed_value'),
        }),
        cellules: [
          <EntryCell
            key="label"
            field={field}
            value={value.label}
            locked={locked}
            focused={value.id === entered_id}
            onCommit={(label) => rename(value.id, value_text(label))}
            onKeyDown={(event) => begin_next(event, value)}
          />,
        ],
      }))}
      nomLigne={t('notebook.assistant.value_row')}
      ajouterLabel={t('notebook.assistant.add_value')}
      onAjouter={is_full ? undefined : () => set_values([...values, blank_value()])}
      onRetrait={(key) => set_values(values.filter(({ id }) => id !== key))}
      disabled={locked}
      disabledReason={lockedReason}
    >
      {is_full && <p className={LIMIT_CLASSES}>{t('notebook.assistant.values_limit')}</p>}
    </RepeatableRows>
  );
});

type EntryCellProps = {
  field: FieldDescriptor;
  value: unknown;
  locked: boolean;
  /** Takes the focus when it appears. */
  focused?: boolean;
  onCommit: (value: unknown) => void;
  onKeyDown?: (event: KeyboardEvent) => void;
};

function EntryCell({ field, value, locked, focused, onCommit, onKeyDown }: EntryCellProps) {
  const id = useId();
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the keys come from the field inside
    <div className="relative" onKeyDown={onKeyDown}>
      <Label.Root htmlFor={id} visuallyHidden>
        {field.label}
      </Label.Root>
      <FieldCell
        id={id}
        place="form"
        descriptor={field}
        value={value}
        disabled={locked}
        ouvreAuMontage={focused}
        onCommit={onCommit}
      />
    </div>
  );
}
