import { useMutation } from '@tanstack/react-query';
import { useMemo, useState } from 'react';
import { notebook_create_row } from '#renderer/app/clients/notebook.ts';
import { MetaFieldGroups } from '#renderer/core/records/sheet/field-groups.tsx';
import type { FieldDescriptor, Row } from '#renderer/core/views/model/types.ts';
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { Button } from '#renderer/ui/button.tsx';
import { DIALOG_BODY_BLEED_CLASSES } from '#renderer/ui/dialog.tsx';
import { InlineAlert } from '#renderer/ui/inline-alert.tsx';
import { row_creation_error_message } from './creation-checks.ts';
import { FormDialog } from './form-dialog.tsx';

export type SimpleTableCreationFormProps = {
  simple_table: { id: string; name: string; type: string };
  champs: readonly FieldDescriptor[];
  onFermer: () => void;
  onCree: () => void;
};

/** Adds a row to one of the firm's own tables. The server alone checks the values. */
export function SimpleTableCreationForm({ simple_table, champs, onFermer, onCree }: SimpleTableCreationFormProps) {
  const t = useTranslate();
  const [values, set_values] = useState<Row>({});
  const { mutate, isPending, error } = useMutation({
    mutationFn: () => {
      const entered = Object.entries(values).filter(([, value]) => (value ?? '') !== '');
      return notebook_create_row({ table_id: simple_table.id, payload: Object.fromEntries(entered) });
    },
    onSuccess: () => {
      onCree();
      onFermer();
    },
  });
  const fields = useMemo(
    () => champs.map((field) => ({ ...field, editable: !isPending, creation: field.creation ?? 'facultatif' })),
    [champs, isPending],
  );

  return (
    <FormDialog
      slot="creation-generee"
      title={t('generated.creation.title', { table: simple_table.name })}
      busy={isPending}
      onClose={onFermer}
      onSubmit={() => !isPending && mutate()}
      alerts={
        error && (
          <InlineAlert tone="error" slot="creation-ligne-erreur">
            {row_creation_error_message(error, t, champs)}
          </InlineAlert>
        )
      }
      buttons={
        <>
          <Button type="button" variant="secondary" disabled={isPending} onClick={onFermer}>
            {t('generated.creation.cancel')}
          </Button>
          <Button type="submit" variant="primary" disabled={isPending}>
            {t('generated.creation.create')}
          </Button>
        </>
      }
    >
      <div className={DIALOG_BODY_BLEED_CLASSES}>
        <MetaFieldGroups
          regime="creation"
          typeDeTable={simple_table.type}
          filetHaut={false}
          descriptors={fields}
          row={values}
          onCommit={(key, value) => set_values((held) => ({ ...held, [key]: value }))}
        />
      </div>
    </FormDialog>
  );
}
