import type { ContextualActionEntry } from '#renderer/core/records/slots/widget-contribution.ts';
import { lazy_component } from '#renderer/ui/lazy-component.tsx';

const SurfaceSourceItem = lazy_component(async () => (await import('./source-item.tsx')).SurfaceSourceItem);
const DocumentDeleteScope = lazy_component(async () => (await import('./document-delete.tsx')).DocumentDeleteScope);

/** How the documentation module draws the sources that an answer cites. */
export const DOCUMENTATION_CONTEXTUAL_ACTIONS: readonly ContextualActionEntry[] = [
  {
    id: 'conversation_source',
    renderer: {
      render: (item) => <SurfaceSourceItem item={item} />,
      scope: (children) => <DocumentDeleteScope>{children}</DocumentDeleteScope>,
    },
  },
];
