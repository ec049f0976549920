/*
 * Lists the metadata, structure, actions and preview panels that a record's host can show beside a
 * document. Each entry pairs an id with a render function, and document_panel adapts the host's
 * generic arguments to a document id and a host. The components load lazily, so listing them here
 * doesn't pull in their code.
 */
import type { ReactNode } from 'react';
import type { RecordPanelEntry, RecordPanelHost } from '#renderer/core/records/slots/record-panel-entry.ts';
import { lazy_component } from '#renderer/ui/lazy-component.tsx';

const DocumentMetaPanel = lazy_component(async () => (await import('./metadata-panel.tsx')).DocumentMetaPanel);
const DocumentStructurePanel = lazy_component(async () => (await import('./outline-panel.tsx')).DocumentStructurePanel);
const DocumentActionsPanel = lazy_component(
  async () => (await import('../tracking/record-processes-panel.tsx')).DocumentActionsPanel,
);
/**
 * The preview is drawn only when the host gives a title; an empty string counts as one.
 */
const LazyDocumentView = lazy_component(async () => (await import('./document-view.tsx')).DocumentView);

/** The panels beside one document. Each is keyed by its document, so that no state passes from one to the next. */
export const RECORD_PANELS: readonly RecordPanelEntry[] = [
  document_panel('metadata', (id) => <DocumentMetaPanel key={id} documentId={id} />),
  document_panel('structure', (id, host) => (
    <DocumentStructurePanel
      key={id}
      documentId={id}
      embedded
      onNavigate={host.on_navigate}
      positionStore={host.reading_position}
    />
  )),
  document_panel('actions', (id, host) => <DocumentActionsPanel key={id} documentId={id} host={host} />),
  document_panel('preview', (id, { title }) =>
    title === undefined ? null : <LazyDocumentView key={id} documentId={id} title={title} mode="preview" />,
  ),
];

function document_panel(id: string, draw: (document_id: string, host: RecordPanelHost) => ReactNode): RecordPanelEntry {
  return {
    id,
    renderer: {
      // Draws nothing unless the entity id is a string. A navigation callback passed directly wins
      // over the host's own, and the panels read just the merged one.
      render: ({ entity_id }, on_navigate, host) =>
        typeof entity_id === 'string'
          ? draw(entity_id, { ...host, on_navigate: on_navigate ?? host.on_navigate })
          : null,
    },
  };
}
