import { MetaFieldList } from '#renderer/core/records/sheet/field-list.tsx';
import type { FieldDescriptor, Row } from '#renderer/core/views/model/types.ts';
import { DeclaredRowDialog } from '#renderer/modules/processes/dialog/declared-row-dialog.tsx';
import type { DeclaredRowDialogProps } from '#renderer/modules/processes/dialog/form-props.ts';
import { DeclaredRowPopoverForm, type DeclaredRowPopoverFormProps } from './declared-row-popover.tsx';
import { GeneratedCreationForm, type GeneratedCreationFormProps } from './entity-form.tsx';
import { SimpleTableCreationForm, type SimpleTableCreationFormProps } from './simple-table-form.tsx';

type RowSheetProps = {
  fiche_ligne: true;
  champs: readonly FieldDescriptor[];
  row: Row;
  onCommit?: (key: string, value: unknown) => unknown;
};

export type CreationFormProps =
  | (DeclaredRowDialogProps & { dialogue_ligne_declaree: true })
  | RowSheetProps
  | (DeclaredRowPopoverFormProps & { ligne_declaree: true })
  | SimpleTableCreationFormProps
  | GeneratedCreationFormProps;

/** The entry point to every creation form of a table. The props decide which form is shown. */
export function CreationForm(props: CreationFormProps) {
  if ('dialogue_ligne_declaree' in props) return <DeclaredRowDialog {...props} />;
  if ('fiche_ligne' in props) {
    return <MetaFieldList descriptors={props.champs} row={props.row} onCommit={props.onCommit} />;
  }
  if ('ligne_declaree' in props) return <DeclaredRowPopoverForm {...props} />;
  if ('simple_table' in props) return <SimpleTableCreationForm {...props} />;
  return <GeneratedCreationForm {...props} />;
}
