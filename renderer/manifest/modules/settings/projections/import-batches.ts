import type { ProjectionDeclaration } from '../../../types/projection.ts';
import { IMPORT_BATCH_COLUMNS } from '../../documentation/projections.ts';

/** The import batches as records, each with a sheet that lists its documents. */
export const IMPORT_BATCHES_PROJECTION: ProjectionDeclaration = {
  id: 'import_batches_settings',
  source: { kind: 'capacity', name: 'lots_import_list' },
  columns: IMPORT_BATCH_COLUMNS.map((column) => ({ ...column, editable: false })),
  record_context: { kind: 'table', table: 'documents_lots', key: 'id' },
  record_panels: [
    {
      id: 'batch_documents',
      slot: 'shell.record_panel@1',
      label_key: 'settings.batch_import_fields.documents',
      icon: 'FileText',
      view: { table: 'documents', filtre_sur: 'lot_id' },
    },
  ],
};
