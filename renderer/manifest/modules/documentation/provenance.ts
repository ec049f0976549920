/*
 * Describes, for cells of the documents and of their passages, where a value is stored, which
 * processes are tied to it and whether a read may preview it. Compact rows are expanded by
 * `provenance_field` and grouped by table. The code is a name of its own and can differ from the
 * stored path: `rank` lies at `index_chunk`. An empty process list, as for `title`, ties the value
 * to no process. The ids are written out, not computed, so a new row needs its own.
 */
import type { CellProvenanceDeclaration, CellProvenanceField } from '../../types/module-entry.ts';

/** The dotted path locates the value in the stored record; values that a read can't show have the kind "none". */
type FieldRow = [
  code: string,
  path: string,
  processes: readonly string[],
  kind: 'text' | 'number' | 'collection' | 'none',
  id: string,
  source_field?: string,
];

/**
 * Rows of both tables share this one array, and `provenance_field` passes it on without copying,
 * so a change to it reaches each of them.
 */
const DATING = ['datation_auteurs', 'date_par_modele'];

// biome-ignore format: one field a line
const DOCUMENT_FIELDS: FieldRow[] = [
  ['title', 'title', [], 'text', 'dc2c4049-7863-8945-ac8c-05bf17ebbea8'],
  ['ingestion_origin', 'ingestion_origin', [], 'text', '652bb67e-3bbe-806a-a20f-3a2562605196'],
  ['content_markdown', 'content_markdown', ['structure'], 'none', '4101ee72-749c-8826-ad49-60f58266d63c'],
  ['outline', 'structure_hn', ['structure'], 'none', '22e3bde6-b3fa-88fe-a2b8-ff9946fa3b3f'],
  ['document_date', 'document_date', DATING, 'text', 'd6f567d6-b985-87cc-ae7f-07b46ddec1d8'],
  ['document_date_precision', 'document_date_precision', DATING, 'text', '46626e7d-f780-8373-afd4-baeee342da39'],
  ['date_source', 'date_source', DATING, 'text', '5267fd7d-a541-8c1c-a705-9b03c4ba36ec'],
  ['themes', 'themes', ['themes_resume'], 'collection', 'd0114746-0666-8e80-af12-90573194fee9'],
  ['description', 'description', ['themes_resume'], 'text', '3b33c349-48b5-8241-a8f8-a9cd23faf521'],
  ['summary', 'metadata.summary', ['themes_resume'], 'text', 'f0008525-ca97-8015-a16b-62d4d72e7cf2'],
  ['stored_summary', 'semantic_extract.summary', ['themes_resume'], 'none', '4543a34c-05d8-82bd-af74-31139b910c3b', 'summary'],
  ['stored_description', 'semantic_extract.description', ['themes_resume'], 'none', '43b5d60b-b17b-86f6-a4b1-adb391854993', 'description'],
  ['stored_themes', 'semantic_extract.themes', ['themes_resume'], 'none', '6a6e8e9e-6f6f-80ef-ab01-bcc6818b6355', 'themes'],
  ['stored_date', 'semantic_extract.detected_date', DATING, 'none', 'b42aa3a1-bd7b-8697-aab4-658897f20658', 'document_date'],
  ['notice_collection', 'metadata.notice.collection', ['datation_auteurs'], 'text', '1c509b59-7a0e-8463-ae9d-3dedf26f09de'],
  ['notice_reference', 'metadata.notice.reference', ['datation_auteurs'], 'text', '2d6be8f9-ae55-8bec-a826-4eed9d775a90'],
  ['notice_dates', 'metadata.notice.datation', ['datation_auteurs'], 'collection', 'e0b0d0a8-579c-8007-a8d2-e36b8f078fb0'],
  ['notice_relations', 'metadata.notice.relations', ['datation_auteurs'], 'collection', 'd8964374-766f-87b1-acd6-d1f17cbd5447'],
];

// biome-ignore format: one field a line
const PASSAGE_FIELDS: FieldRow[] = [
  ['content', 'content', ['chunking'], 'none', '45d9a1c2-afc3-873c-a0c6-129b9dc967de'],
  ['heading_path', 'heading_path', ['chunking'], 'collection', 'f5fd33d3-aefb-8d03-ae64-0750f014f3ee'],
  ['rank', 'index_chunk', ['chunking'], 'number', 'cefa1668-5552-8b6e-a83d-336df71c487f'],
  ['tokens', 'tokens', ['chunking', 'embeddings'], 'number', '4f5d9f52-7077-802a-aa0f-b8b8a429a18a'],
  ['vector', 'embedding', ['embeddings'], 'none', 'd06e9f8e-d860-8613-a0b1-789e28b11a8d'],
  ['vector_version', 'embedding_version', ['embeddings'], 'text', 'f49782c5-deb9-8a92-a1e3-8c8ce00195cf'],
  ['themes', 'themes', ['themes_resume'], 'collection', 'ddaf15de-a79b-8e02-af5a-c47ddf13ebf1', 'themes'],
  ['validity_date', 'validity_date', DATING, 'text', '5fb01783-0f1b-803e-a23f-2e493fc66d18', 'document_date'],
];

/**
 * Splits the path at its dots, so `metadata.notice.reference` becomes `['metadata', 'notice',
 * 'reference']`, and a plain name becomes a path of one part. A stored key that itself contains a
 * dot can't be expressed this way. The function takes a single row, which lets `map` call it
 * directly: the index it also passes is ignored.
 */
function provenance_field([code, path, processes, type, id, source_field]: FieldRow): CellProvenanceField {
  // The kind decides the exposure: `none` gives `excluded`, and the other three give `preview`.
  // There is no way to mark a text as excluded and keep its kind. A row of five entries leaves
  // `source_field` undefined, and spreading that adds no key.
  return {
    code,
    path: path.split('.'),
    processes,
    ...(source_field && { source_field }),
    read: { type, exposure: type === 'none' ? 'excluded' : 'preview' },
    id,
  };
}

/**
 * A `source_field` names the code of a documents field, also in the passage rows: a passage's
 * `validity_date` points to `document_date`, and `stored_summary` to `summary`. Renaming a code in
 * `DOCUMENT_FIELDS` therefore means checking both lists. Passages declare their record runs as
 * unsupported and have no label column.
 */
export const DOCUMENTATION_CELL_PROVENANCE: readonly CellProvenanceDeclaration[] = [
  {
    module: 'documentation',
    table: 'documents',
    id: '440c3a85-5d02-861a-a242-4bf022737884',
    read: { resolver: 'document', record_runs: 'document', label_column: 'title' },
    fields: DOCUMENT_FIELDS.map(provenance_field),
  },
  {
    module: 'documentation',
    table: 'documents_chunks',
    id: 'bbafbfa4-28fd-854b-a7b1-3b4060ee4802',
    read: { resolver: 'document_chunk', record_runs: 'unsupported' },
    fields: PASSAGE_FIELDS.map(provenance_field),
  },
];
