import {
  COMPARISON_CALL,
  type ComparisonCell,
  type ComparisonField,
  type ComparisonRecord,
} from '#contract/documents/comparison-and-duplicates.ts';
import type { Channel, FirmTransaction } from '../../database/transaction.ts';
import { define_operation } from '../../http/operation.ts';
import { refuse } from '../../http/refusals.ts';
import { IS_PROTECTED } from '../../processing/classification/vocabularies.ts';
import { KNOWN_DATE } from '../../processing/search/document-filters.ts';

const TEXT_SHOWN = 2000;
const ITEMS_SHOWN = 20;

type Authorship = Pick<ComparisonCell, 'origin' | 'human'>;
type Item = { label: string; provenance: string; human: boolean };
type Trace = { field_id: string; canal: Channel; run_id: string | null; human: boolean };
type Document = Pick<ComparisonRecord, 'record_id' | 'label' | 'status' | 'in_trash' | 'revision'> & {
  size_bytes: number | null;
  date: string;
  cells: Record<string, string | string[] | null>;
  lists: Record<string, Item[] | null>;
  traces: Trace[] | null;
};

/** `path` leads to a value whose changes are traced; `is_computed` marks what processing may still bring. */
type Field = ComparisonField & { path?: string; is_computed?: true };

const FIELDS: Field[] = [
  { code: 'title', merge_mode: 'choice', path: 'title' },
  { code: 'content_markdown', merge_mode: 'content', path: 'content_markdown', is_computed: true },
  { code: 'document_date', merge_mode: 'choice', path: 'document_date', is_computed: true },
  { code: 'description', merge_mode: 'choice', path: 'description', is_computed: true },
  { code: 'categories', merge_mode: 'union', is_computed: true },
  { code: 'tags', merge_mode: 'union', is_computed: true },
  { code: 'dossiers', merge_mode: 'union' },
  { code: 'themes', merge_mode: 'read_only', path: 'themes', is_computed: true },
  { code: 'summary', merge_mode: 'read_only', path: 'metadata.summary', is_computed: true },
];

const labels_of = (table: string) =>
  `(select jsonb_agg(jsonb_build_object('label', libelle, 'provenance', provenance, 'human', ${IS_PROTECTED}) order by libelle)
    from ${table} where noeud_id = documents.id and recu_id is null)`;

/** Documents side by side in the order asked for, trashed ones included. Unknown ids are left out. */
export const comparison = define_operation({
  ...COMPARISON_CALL,
  rights: 'member',
  action: 'document_comparison_read',
}).run(async ({ request, tx }) => {
  const documents = await tx.rows<Document>(
    `select id as record_id, title as label, status, deleted_at is not null as in_trash, updated_at as revision,
       created_at as date, (select size_bytes from fichiers where document_id = documents.id) as size_bytes,
       jsonb_build_object(
         'title', title, 'content_markdown', left(content_markdown, $2), 'document_date', ${KNOWN_DATE},
         'description', description, 'themes', themes, 'summary', metadata ->> 'summary'
       ) as cells,
       jsonb_build_object(
         'categories', ${labels_of('classement_categories')}, 'tags', ${labels_of('classement_etiquettes')},
         'dossiers', (
           select jsonb_agg(jsonb_build_object(
             'label', piece.label, 'provenance', provenance, 'human', provenance = 'manuelle' or approved_by is not null
           ) order by piece.label)
           from documents_dossiers as piece
           join relations on source_id = piece.document_id and target_id = piece.dossier_id and date_fin is null
           join types_relations as type on type.id = relations.type_id and type.code = 'piece_du_dossier'
           where piece.document_id = documents.id
         )
       ) as lists,
       (select jsonb_agg(jsonb_build_object('field_id', field_id, 'canal', canal, 'run_id', run_id, 'human', human))
        from cell_value_provenance where row_id = documents.id and current) as traces
     from documents where id = any ($1) order by array_position($1, id)`,
    [request.document_ids, TEXT_SHOWN + 1],
  );
  if (documents.length === 0) throw refuse('not_found', 'Ces documents n’existent plus.');
  return {
    version: 1,
    fields: FIELDS.map(({ code, merge_mode }) => ({ code, merge_mode })),
    records: documents.map((document) => record_of(tx, document)),
  };
});

function record_of(tx: FirmTransaction, document: Document): ComparisonRecord {
  const { record_id, label, status, in_trash, revision, size_bytes, date } = document;
  const cells = Object.fromEntries(FIELDS.map((field) => [field.code, cell_of(tx, document, field)]));
  return {
    role: 'existing',
    record_id,
    label,
    meta: { size_bytes, date },
    status,
    in_trash,
    match: null,
    revision,
    cells,
  };
}

function cell_of(tx: FirmTransaction, document: Document, { code, path, is_computed }: Field): ComparisonCell {
  const items = document.lists[code];
  const value = items?.map(({ label }) => label) ?? document.cells[code];
  const field = tx.declarations.cells.get('documents')?.fields.find((known) => known.path.join('.') === path);
  const trace = document.traces?.find(({ field_id }) => field_id === field?.id);
  const authorship = items ? list_authorship(items) : traced_authorship(trace);
  if (!value?.length) {
    const is_pending = is_computed && (document.status === 'pending' || document.status === 'processing');
    return { state: is_pending ? 'pending_processing' : 'empty', origin: null, human: false };
  }
  if (Array.isArray(value)) {
    const cut = { total: value.length, truncated: value.length > ITEMS_SHOWN };
    return { state: 'value', value: value.slice(0, ITEMS_SHOWN), ...cut, ...authorship };
  }
  const characters = [...value];
  const truncated = characters.length > TEXT_SHOWN;
  return { state: 'value', value: characters.slice(0, TEXT_SHOWN).join(''), truncated, ...authorship };
}

function traced_authorship(trace: Trace | undefined): Authorship {
  if (!trace) return { origin: 'unknown', human: false };
  if (trace.human) return { origin: 'person', human: true };
  if (trace.run_id) return { origin: 'process', human: false };
  return { origin: trace.canal === 'mcp' ? 'agent' : 'system', human: false };
}

/** "inferee" is written by models and by external assistants alike, so it names no origin. */
const ORIGINS: Record<string, Authorship['origin']> = { manuelle: 'person', extraite: 'process' };

/** A list counts as written by a person when each of its items was entered or approved by one. */
function list_authorship(items: Item[]): Authorship {
  const [origin = 'unknown', ...others] = new Set(items.map(({ provenance }) => ORIGINS[provenance] ?? 'unknown'));
  return { origin: others.length === 0 ? origin : 'unknown', human: items.every(({ human }) => human) };
}
