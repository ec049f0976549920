/*
 * Places three view toolbars one below the other, which differ only in the name they are given: a
 * plain string, a read-only title with a reason, and a title that can be edited. A shared case
 * component supplies the rest of the toolbar's props, so any difference on screen comes from the
 * name.
 */
import { type ReactNode, useState } from 'react';
import { ViewToolbar } from '#renderer/core/views/host/view-toolbar.tsx';
import type { ColumnVisibility, FieldDescriptor } from '#renderer/core/views/model/types.ts';
import { EditableTitle } from '#renderer/ui/editable-title.tsx';
import { Tooltip } from '#renderer/ui/tooltip.tsx';
import { do_nothing, PAGE_CLASSES } from '../showcase-section.tsx';

/**
 * A single column is enough here, since no table is drawn. Being a module constant, it keeps the
 * same identity on each render.
 */
const VIEW_NAME_DESCRIPTORS: readonly FieldDescriptor[] = [{ key: 'label', label: 'Libellé', type: 'text' }];

/** The three forms of a view's name in its toolbar. */
export function NomDeVueShowcase() {
  return (
    <Tooltip.Provider>
      <section data-showcase="nom-de-vue" className={PAGE_CLASSES}>
        <div data-case="texte-brut">
          <ViewNameCase name="Pièces du lot" />
        </div>
        <div data-case="lecture-seule">
          <ViewNameCase
            name={
              <EditableTitle slot="view-name-title" value="Ajouts en cours" readOnly readOnlyReason="Vue système" />
            }
          />
        </div>
        <div data-case="renommable">
          <ViewNameCase
            name={
              <EditableTitle
                slot="view-name-title"
                value="Ma vue des conclusions"
                label="Renommer la vue"
                onCommit={do_nothing}
              />
            }
          />
        </div>
      </section>
    </Tooltip.Provider>
  );
}

function ViewNameCase({ name }: { name: ReactNode }) {
  // Each case has its own visibility, so hiding the column in one toolbar leaves the other two
  // alone.
  const [visibility, set_visibility] = useState<ColumnVisibility>({});
  return (
    <div className="border border-border-subtle bg-surface-core">
      <ViewToolbar
        viewName={name}
        descriptors={VIEW_NAME_DESCRIPTORS}
        template="table"
        availableTemplates={['table']}
        onTemplateChange={do_nothing}
        globalFilter=""
        onGlobalFilterChange={do_nothing}
        columnVisibility={visibility}
        onColumnVisibilityChange={set_visibility}
      />
    </div>
  );
}
