import { widget_id } from '#renderer/core/records/slots/widget-contribution.ts';
import type { DashboardLayout } from '#renderer/core/views/saved/dashboard-layout.ts';
import type { GeneratedModule } from '#renderer/manifest/declared-modules.ts';
import { DIRECTORY_TILES, recent_table_entries, TILE_SIZE } from './catalogues.ts';

const TRANSVERSE_TILE_ROWS = 5;
const TRANSVERSE_RECENT_ROWS = 13;

export const DEFAULT_TRANSVERSE_DASHBOARD: DashboardLayout = {
  blocks: [
    { id: widget_id('documentation', 'pending_count'), span: 6, rows: TRANSVERSE_TILE_ROWS },
    { id: widget_id('documentation', 'failed_count'), span: 6, rows: TRANSVERSE_TILE_ROWS },
    { id: widget_id('annuaire', 'natural_person_count'), span: 6, rows: TRANSVERSE_TILE_ROWS },
    { id: widget_id('annuaire', 'legal_person_count'), span: 6, rows: TRANSVERSE_TILE_ROWS },
    { id: widget_id('documentation', 'recent_documents'), span: 6, rows: TRANSVERSE_RECENT_ROWS },
    { id: widget_id('annuaire', 'place_count'), span: 6, rows: TRANSVERSE_TILE_ROWS },
  ],
};

export const DIRECTORY_DEFAULT_LAYOUT: DashboardLayout = {
  blocks: DIRECTORY_TILES.map(({ id }) => ({ id, ...TILE_SIZE })),
};

export function generated_default_layout(module: GeneratedModule): DashboardLayout {
  return { blocks: recent_table_entries(module).map(({ id, span, rows }) => ({ id, span, rows })) };
}
