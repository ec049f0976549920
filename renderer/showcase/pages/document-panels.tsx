/*
 * Builds a panel catalogue from the documentation module's record panels, swapping the `metadata`
 * one for a self-contained fixture sheet, while plain widget lookups resolve to null.
 */
import type { RecordPanelRenderer } from '#renderer/core/records/slots/record-panel-entry.ts';
import { widget_id } from '#renderer/core/records/slots/widget-contribution.ts';
import type { WidgetCatalogue } from '#renderer/core/records/slots/widget-registry-context.tsx';
import { DOCUMENTATION_MODULE_ID } from '#renderer/modules/documentation/data/document-tables.ts';
import { RECORD_PANELS } from '#renderer/modules/documentation/reader/record-panels.tsx';
import { FicheDocumentAutonome } from './document-sheet-page.tsx';

const FIXTURE_SHEET: RecordPanelRenderer = { render: () => <FicheDocumentAutonome /> };

/**
 * Keys are built with `widget_id` from module and panel id, so looking up the bare id `metadata`
 * finds nothing; callers must pass the combined id.
 */
const RENDERERS = new Map(
  RECORD_PANELS.map(({ id, renderer }) => [
    widget_id(DOCUMENTATION_MODULE_ID, id),
    id === 'metadata' ? FIXTURE_SHEET : renderer,
  ]),
);

/** The real panels of a document, except its metadata, which are those of the fixture document. */
export const FIXTURE_PANEL_RESOLVER: WidgetCatalogue = {
  version: 0,
  resolve: () => null,
  resolve_panel: (id) => RENDERERS.get(id) ?? null,
};
