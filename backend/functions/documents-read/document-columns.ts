/**
 * Every column that lists and sheets show of a document, except its text. Matters and import batch come as embedded
 * rows.
 */
export const DOCUMENT_COLUMNS = `
  documents.id, title, status, description, themes, document_date, document_date_precision, date_source, metadata,
  locator, content_hash, plan_confidence, last_run_id, lot_id, modules, ingestion_origin, ingestion_actor,
  documents.created_at, updated_at, processed_at, deleted_at, deleted_by,
  coalesce(
    (select jsonb_agg(jsonb_build_object('dossiers', jsonb_build_object('id', piece.dossier_id, 'label', piece.label)))
     from documents_dossiers as piece where piece.document_id = documents.id),
    '[]'
  ) as documents_dossiers,
  (select jsonb_build_object('id', lot.id, 'libelle', lot.libelle, 'ouvert_le', lot.ouvert_le)
   from documents_lots as lot where lot.id = documents.lot_id) as documents_lots`;
