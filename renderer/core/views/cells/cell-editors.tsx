import { createContext, type ReactNode, useContext } from 'react';
import type { FieldDescriptor } from '../model/types.ts';

/** What a screen declares for a relation field. Tables only pass it on to the editor. */
export type RelationInputDeclaration = { readonly nature_source: string };

export type RelationEditorProps = {
  descriptor: FieldDescriptor;
  declaration: RelationInputDeclaration;
  value: readonly unknown[];
  place: 'table' | 'form';
  disabled: boolean;
  onCommit?: (value: unknown) => unknown;
};

/** Editors that live in higher layers. Declared as a method so that an editor may name its own declaration type. */
export type CellEditors = { RelationFieldEditor?(props: RelationEditorProps): ReactNode };

export const CellEditorsContext = createContext<CellEditors>({});

export function useCellEditors(): CellEditors {
  return useContext(CellEditorsContext);
}
