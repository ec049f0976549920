import { Suspense } from 'react';
import type { CellEditors, RelationEditorProps } from '#renderer/core/views/cells/cell-editors.tsx';
import { lazy_component } from '#renderer/ui/lazy-component.tsx';
import type { RelationFieldEditorProps } from './relation-field-editor.tsx';

const Editor = lazy_component(async () => (await import('./relation-field-editor.tsx')).RelationFieldEditor);

/** The editors that tables get through `CellEditorsContext`; each is fetched when a table first needs it. */
export const CELL_EDITORS: CellEditors = { RelationFieldEditor: LazyRelationFieldEditor };

function LazyRelationFieldEditor(props: RelationEditorProps & RelationFieldEditorProps) {
  return (
    <Suspense>
      <Editor {...props} />
    </Suspense>
  );
}
