import {
  CLASSIFICATION_DATA_CALL,
  CLASSIFICATIONS_PAGE_SIZE,
  type ClassificationDataRequest,
  type ClassificationDataResponse,
} from '#contract/classification/assignments.ts';
import type { DocumentMetadataResponse, DocumentViewResponse } from '#contract/documents/document-reads.ts';
import { runs_of } from '#contract/kit/lists.ts';
import { backend_client } from '#renderer/app/backend/client.ts';
import { read_invoke_error_body } from '#renderer/app/errors/invoke-errors.ts';
import { own_entry } from '#renderer/core/views/model/unknown-values.ts';
import { universal_classification_code } from '#renderer/manifest/classification-lookups.ts';
import type { UniversalClassificationKind } from '#renderer/manifest/types/classification-kinds.ts';
import { read_document_metadata, read_document_view } from './documents-read.ts';
import { invoke_function } from './function-calls.ts';
import { is_proposed_value } from './value-origin.ts';

/** Number of documents per request for their nodes. */
export const DOCUMENT_NODES_CHUNK = 50;

/** The codes under which categories and tags are stored. */
export const TYPE_HIERARCHIQUE = universal_code('hierarchique');
export const TYPE_ENTREE_LIBRE = universal_code('entree_libre');

function universal_code(kind: UniversalClassificationKind): string {
  const code = universal_classification_code(kind);
  if (code) return code;
  throw new Error('Types universels de classification absents ou ambigus.');
}

/** The classification columns of a document. */
export type DocumentClassification = {
  categories_primary: string[];
  tags: string[];
  /** Each category with where it comes from. */
  categories_source: string[];
  /** The origin of each value that nobody has approved yet, by column and label. Absent when there is none. */
  proposals?: Partial<Record<'categories_primary' | 'tags', Record<string, string>>>;
};

export const empty_classification_of = (): DocumentClassification => ({
  categories_primary: [],
  tags: [],
  categories_source: [],
});

export const classifications_of = (
  classifications: ReadonlyMap<string, DocumentClassification>,
  document_id: string,
): DocumentClassification => classifications.get(document_id) ?? empty_classification_of();

/** A refusal carries its code under two names, because callers use both. */
export async function read_classification_data(
  request: ClassificationDataRequest,
): Promise<ClassificationDataResponse> {
  try {
    return await invoke_function(CLASSIFICATION_DATA_CALL, request);
  } catch (error) {
    if (!(error instanceof Error) || !('context' in error)) throw error;
    const { code, message } = (await read_invoke_error_body(error)) ?? {};
    throw Object.assign(new Error(typeof message === 'string' ? message : error.message), { pg_code: code, code });
  }
}

let document_type: Promise<string> | undefined;

/** The id of the entity type of documents, read once; a failed read is tried again by the next caller. */
export function document_entity_type_id(): Promise<string> {
  document_type ??= read_document_type().catch((error: unknown) => {
    document_type = undefined;
    throw error;
  });
  return document_type;
}

async function read_document_type(): Promise<string> {
  const { data, error } = await backend_client.from('types_entites').select('id').eq('code', 'document').single();
  if (error) throw error;
  return String(data.id);
}

/** A locale-independent order. */
export function compare_code_points(one: string, other: string): number {
  const [left, right] = [[...one], [...other]];
  const place = left.findIndex((character, index) => character !== right[index]);
  const [first, second] = [left[place]?.codePointAt(0), right[place]?.codePointAt(0)];
  return first === undefined || second === undefined ? left.length - right.length : first - second;
}

/** The categories and tags of many documents. Documents that aren't in the graph have no entry. */
export async function read_document_classifications(
  document_ids: readonly string[],
): Promise<Map<string, DocumentClassification>> {
  const classifications = new Map<string, DocumentClassification>();
  if (document_ids.length === 0) return classifications;
  const type_id = await document_entity_type_id();
  for (const chunk of runs_of(document_ids, DOCUMENT_NODES_CHUNK)) {
    const documents = await read_nodes(chunk, type_id);
    if (documents.size === 0) continue;
    for (const value of await read_values([...documents.keys()])) {
      const document_id = documents.get(value.noeud_id);
      if (!document_id || !value.libelle) continue;
      const classification = classifications_of(classifications, document_id);
      classifications.set(document_id, classification);
      add_value(classification, value);
    }
  }
  return classifications;
}

/** Maps each node id to its document id. */
async function read_nodes(document_ids: string[], type_id: string): Promise<Map<string, string>> {
  const rows = await read_classification_data({ projection: 'document_nodes', document_ids, type_id });
  const documents = new Map(document_ids.map((id) => [`document::${id}`, id]));
  return new Map(
    rows.flatMap(({ label_norm, noeud_id }) => {
      const document_id = documents.get(String(label_norm));
      return document_id && typeof noeud_id === 'string' ? [[noeud_id, document_id]] : [];
    }),
  );
}

type ClassifyingValue = {
  id: string;
  noeud_id: string;
  classement: string;
  libelle: string;
  provenance: string;
  approbation: string;
  created_at: string;
};

async function read_values(node_ids: string[]): Promise<ClassifyingValue[]> {
  const values: ClassifyingValue[] = [];
  for (let offset = 0; ; offset += CLASSIFICATIONS_PAGE_SIZE) {
    const page = await read_classification_data({ projection: 'classifications', node_ids, offset });
    values.push(...page.map(to_value));
    if (page.length < CLASSIFICATIONS_PAGE_SIZE) break;
  }
  return values.sort(
    (one, other) =>
      compare_code_points(one.created_at, other.created_at) ||
      compare_code_points(one.libelle, other.libelle) ||
      compare_code_points(one.id, other.id),
  );
}

function to_value(row: Record<string, unknown>): ClassifyingValue {
  const text_of = (name: string) => (typeof row[name] === 'string' ? row[name] : '');
  return {
    id: text_of('id'),
    noeud_id: text_of('noeud_id'),
    classement: text_of('classement'),
    libelle: text_of('libelle'),
    provenance: text_of('provenance'),
    approbation: text_of('approbation'),
    created_at: text_of('created_at'),
  };
}

const COLUMNS = { [TYPE_HIERARCHIQUE]: 'categories_primary', [TYPE_ENTREE_LIBRE]: 'tags' } as const;

function add_value(to: DocumentClassification, value: ClassifyingValue) {
  const { classement, libelle, provenance } = value;
  const column = own_entry(COLUMNS, classement);
  if (!column) return;
  to[column].push(libelle);
  if (is_proposed_value(value)) {
    to.proposals = { ...to.proposals, [column]: { ...to.proposals?.[column], [libelle]: provenance } };
  }
  if (column === 'categories_primary') to.categories_source.push(provenance ? `${libelle} · ${provenance}` : libelle);
}

type Classified<T> = (NonNullable<T> & DocumentClassification) | null;

/** The document as it is read, with its categories and tags. */
export const read_document_view_classified = async (document_id: string): Promise<Classified<DocumentViewResponse>> =>
  with_classification(await read_document_view(document_id));

/** What the sheet of a document shows, with its categories and tags. */
export const read_document_meta = async (document_id: string): Promise<Classified<DocumentMetadataResponse>> =>
  with_classification(await read_document_metadata(document_id));

async function with_classification<T extends { id: string }>(document: T | null): Promise<Classified<T>> {
  if (!document) return null;
  const classifications = await read_document_classifications([document.id]);
  return { ...document, ...classifications_of(classifications, document.id) };
}
