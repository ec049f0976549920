/*
 * Declares the panels that can be drawn beside a settings row, each as an id with a draw function.
 * `settings_panel` wraps that function in a renderer that checks the row's id and finds its
 * projection in the manifest, which leaves the draw function to choose the component and its
 * props. The components come through dynamic imports, so loading this list does not load them.
 */
import type { ReactNode } from 'react';
import { variant_concept_kind } from '#renderer/app/clients/label-variant-form.ts';
import type { RecordPanelEntry, RecordPanelHost } from '#renderer/core/records/slots/record-panel-entry.ts';
import { MODULE_MANIFEST } from '#renderer/manifest/modules/index.ts';
import type { ProjectionDeclaration } from '#renderer/manifest/types/projection.ts';
import { lazy_component } from '#renderer/ui/lazy-component.tsx';

const ConceptLabelVariantsPanel = lazy_component(
  async () => (await import('./label-variants-panel.tsx')).ConceptLabelVariantsPanel,
);
const LinkedProjectionPanel = lazy_component(
  async () => (await import('./linked-projection.tsx')).LinkedProjectionPanel,
);
const CategoryHierarchyPanel = lazy_component(
  async () => (await import('./category-hierarchy-panel.tsx')).CategoryHierarchyPanel,
);
const TagDocumentsPanel = lazy_component(async () => (await import('./tag-documents-panel.tsx')).TagDocumentsPanel);

/** The panels beside a row of a settings table. */
export const SETTINGS_RECORD_PANELS: readonly RecordPanelEntry[] = [
  settings_panel('concept_label_variants', (id, projection) => {
    // A missing projection or context is replaced by `{}`, and the panel is drawn only if a kind
    // comes back.
    const kind = variant_concept_kind(projection?.record_context ?? {});
    const admin_required = projection?.writer?.guard === 'admin';
    return kind && <ConceptLabelVariantsPanel kind={kind} source_id={id} admin_required={admin_required} />;
  }),
  settings_panel('linked_projection', (record_key, projection) => {
    // Only the first `linked_projection` declaration is used, and it must name both a target
    // projection and a filter key. The row's own id becomes the value to look for in that field.
    const panel = projection?.record_panels?.find(({ component }) => component === 'linked_projection');
    if (!panel?.projection || !panel.filter_key) return null;
    const linked = { projection_id: panel.projection, filter_key: panel.filter_key, record_key };
    return <LinkedProjectionPanel linked={linked} />;
  }),
  settings_panel('hierarchy', (id, _, host) =>
    id === '' ? null : <CategoryHierarchyPanel category_id={id} host={host} />,
  ),
  settings_panel('documents', (label) => <TagDocumentsPanel etiquette={label} />),
];

type DrawPanel = (entity_id: string, projection: ProjectionDeclaration | undefined, host: RecordPanelHost) => ReactNode;

function settings_panel(id: string, draw: DrawPanel): RecordPanelEntry {
  return {
    id,
    renderer: {
      render({ entity_id, entity_type }, _, host) {
        // An empty string passes this test, so a panel that cannot work without a selected row
        // must check for it, as the hierarchy panel does.
        if (typeof entity_id !== 'string') return null;
        const projections = MODULE_MANIFEST.flatMap((module) => module.projections ?? []);
        // Undefined when no module declares the row's type; draw functions must accept that.
        const projection = projections.find((candidate) => candidate.id === entity_type);
        return draw(entity_id, projection, host);
      },
    },
  };
}
