import { expect, test } from 'vitest';
import type { z } from 'zod';
import { issues_of } from '#e2e/contract-issues.ts';
import { BatchIngestRequest, BatchIngestResponse } from './batch-ingest.ts';
import { ComparisonRequest, DuplicatesPrecheckRequest, MergeRequest } from './comparison-and-duplicates.ts';
import { ConverseRequest, ConverseStreamEvent } from './conversation.ts';
import { DocumentMetadataEditRequest, DocumentModulesSetRequest } from './document-edits.ts';
import { DocumentationActivityRequest, DocumentationListsRequest, DocumentViewResponse } from './document-reads.ts';
import {
  CATEGORIES_SECONDAIRES_ABANDONNEES_MESSAGE,
  FILE_BASE64_MAX,
  IngestDocumentRequest,
  ReservedIngestRequest,
} from './ingest.ts';
import { ConverseQuotesOutput, QueryExpansionOutput } from './model-outputs.ts';
import { FondsPageRequest, PassageAssemblyRequest, RagCollectionRequest, RagCollectionResponse } from './passages.ts';
import { ReprocessBulkRequest, ReprocessEstimateDocument, ReprocessEstimateRequest } from './reprocessing.ts';
import { DateSearchRequest, FullTextSearchRequest, SearchRequest } from './search.ts';
import { UploadReport } from './uploads.ts';
import { DocumentPurgeRequest, DocumentReprocessFromRequest, LotsListRequest } from './versions-and-lots.ts';

const ID = 'aaaaaaaa-1111-1111-1111-111111111111';
const OTHER_ID = 'bbbbbbbb-1111-1111-1111-111111111111';

const TEXT = { title: 'Bail', content_markdown: '# Bail' };
const FILE = { title: 'Bail', file_base64: 'AAAA', file_mime: 'application/pdf' };
const RELAUNCH = { document_id: ID, reprocess: true };
const CHECKED_FILE = { client_key: 'a', file_sha256: 'a'.repeat(64) };
const CHECKED_TEXTS = many(11, (index) => ({
  ...CHECKED_FILE,
  client_key: `${index}`,
  text: { sha256: 'b'.repeat(64), prefix: 'Bail', length: 4 },
}));
const MERGE = {
  kept_record_id: ID,
  trashed_record_ids: [OTHER_ID],
  revisions: {},
  choices: {},
  content: { source: 'kept' },
};
const LIBRARY_PAGE = { projection: 'fonds_page', apres_document: null, apres_rang: null, limit: 9 };
const REFUSED = { document_id: ID, requested: ['hash'], status: 'refused', reason_code: 'RUN_IN_PROGRESS' };

function many<T>(count: number, item: (index: number) => T): T[] {
  return Array.from({ length: count }, (_, index) => item(index));
}

type Refusal = [message: string, schema: z.ZodType, value: unknown, path?: PropertyKey[]];

test.each<Refusal>([
  ['Fournir EXACTEMENT une source', IngestDocumentRequest, { ...TEXT, ...FILE }],
  ['Fournir EXACTEMENT une source', IngestDocumentRequest, { title: 'Bail' }],
  ['Fournir EXACTEMENT une source', IngestDocumentRequest, { ...FILE, file_mime: undefined }],
  ['Fournir EXACTEMENT une source', IngestDocumentRequest, { ...TEXT, file_mime: 'text/html' }],
  [CATEGORIES_SECONDAIRES_ABANDONNEES_MESSAGE, IngestDocumentRequest, { ...TEXT, categories_secondary: [] }],
  [CATEGORIES_SECONDAIRES_ABANDONNEES_MESSAGE, ReservedIngestRequest, { ...TEXT, categories_secondary: [] }],
  [
    'RELANCE_SELECTEURS_EXCLUSIFS',
    DocumentReprocessFromRequest,
    { ...RELAUNCH, from_stage: 'hash', process_id: 'hash' },
  ],
  ['PROCESSUS_NON_DECLARE', DocumentReprocessFromRequest, RELAUNCH],
  ['MOTIF_ET_CONFIRMATION_REQUIS', DocumentPurgeRequest, { document_id: ID, motif: 'Demande du client' }],
  ['client_key dupliquée', DuplicatesPrecheckRequest, { items: [CHECKED_FILE, CHECKED_FILE] }, ['items']],
  ['au plus 10 éléments avec texte', DuplicatesPrecheckRequest, { items: CHECKED_TEXTS }, ['items']],
  ['document_ids en double', ComparisonRequest, { document_ids: [ID, ID.toUpperCase()] }, ['document_ids']],
  [
    'kept_record_id parmi trashed_record_ids',
    MergeRequest,
    { ...MERGE, trashed_record_ids: [OTHER_ID, ID.toUpperCase()] },
    ['trashed_record_ids'],
  ],
  ['Fournir au moins une borne de date', DateSearchRequest, { period_from: null, period_to: null }],
  ['Curseur incomplet', FondsPageRequest, { apres_document: ID }],
  ['vont ENSEMBLE', ConverseRequest, { query: 'Bail ?', model: 'gemma-4' }, ['provider']],
  ['vont ENSEMBLE', ConverseRequest, { query: 'Bail ?', provider: 'mistral' }, ['model']],
  ['ressemble à une clé', ConverseRequest, { query: 'Bail ?', provider: 'mistral', model: 'k'.repeat(40) }, ['model']],
])('refuses with the one issue "%s", case %#', (message, schema, value, path = []) => {
  expect(issues_of(schema, value)).toMatchObject([{ message: expect.stringContaining(message), path }]);
});

test('a selection is bounded by its documents, and by the processes of each', () => {
  const relaunch = (items: unknown[]) => issues_of(ReprocessBulkRequest, { reprocess_bulk: true, items });
  const documents = many(101, (index) => ({ document_id: `${ID.slice(0, -3)}${100 + index}`, process_id: 'hash' }));
  const processes = many(65, (index) => ({ document_id: ID, process_id: `p${index}` }));
  const twice = [ID, ID.toUpperCase()].map((document_id) => ({ document_id, process_id: 'hash' }));

  expect(relaunch(documents)).toMatchObject([{ message: 'REPROCESS_SELECTION_TOO_MANY_DOCUMENTS', path: [] }]);
  expect(issues_of(ReprocessEstimateRequest, { reprocess_estimate: true, items: documents })).toEqual([]);
  expect(relaunch(processes)).toMatchObject([{ message: 'REPROCESS_SELECTION_TOO_MANY_PROCESSES' }]);
  expect(relaunch(processes.slice(1))).toEqual([]);
  expect(relaunch(twice)).toMatchObject([{ message: 'REPROCESS_SELECTION_DUPLICATE_ITEM' }]);
});

test.each<[string, z.ZodType, accepted: object, change: object]>([
  ['a file that is too long', IngestDocumentRequest, FILE, { file_base64: 'A'.repeat(FILE_BASE64_MAX + 1) }],
  ['a live upload that failed', UploadReport, { document_id: ID, etat: 'vivant' }, { code: 'ENVOI_DELAI' }],
  [
    'a failure without its code',
    UploadReport,
    { document_id: ID, etat: 'echec', code: 'ENVOI_DELAI' },
    { code: undefined },
  ],
  [
    'a precision without a date',
    DocumentMetadataEditRequest,
    { document_id: ID, title: 'Bail' },
    { document_date_precision: null },
  ],
  [
    'an edit of nothing',
    DocumentMetadataEditRequest,
    { document_id: ID, document_date: null },
    { document_date: undefined },
  ],
  ['facets with a limit', DocumentationListsRequest, { projection: 'facets' }, { limit: 5 }],
  [
    '51 conversations',
    DocumentationActivityRequest,
    { projection: 'operations', limit: 51 },
    { projection: 'conversations' },
  ],
  ['a refused document with its volume', ReprocessEstimateDocument, REFUSED, { characters: 5 }],
  [
    '10 records in the trash',
    MergeRequest,
    MERGE,
    { trashed_record_ids: many(10, (index) => `${OTHER_ID.slice(0, -1)}${index}`) },
  ],
  [
    'themes in a full-text search',
    FullTextSearchRequest,
    { query: 'Bail', facet_tags: ['Bail'] },
    { facet_themes: [] },
  ],
  ['a library page without its cursor', RagCollectionRequest, LIBRARY_PAGE, { apres_rang: undefined }],
])('refuses %s', (_, schema, accepted, change) => {
  expect(issues_of(schema, accepted)).toEqual([]);
  expect(issues_of(schema, { ...accepted, ...change })).toHaveLength(1);
});

test.each<[string, z.ZodType, value: object, change: object]>([
  [
    'a deposit',
    ReservedIngestRequest,
    { ...FILE, file_mime: 'image/png', tags: [`  ${'b'.repeat(50)}  `], reservation: { document_id: ID } },
    { tags: ['b'.repeat(50)], detect_date: false, categories_primary: [], relations: [] },
  ],
  ['a batch with a bad item', BatchIngestRequest, { documents: [TEXT, 5] }, {}],
  ['a page of import batches', LotsListRequest, { avant: '2026-01-31T10:00:00+0100' }, { limite: 50 }],
  [
    'the modules of a document',
    DocumentModulesSetRequest,
    { document_id: ID, modules: [' SEO '] },
    { modules: ['seo'] },
  ],
  ['a search', SearchRequest, { query: ` ${'q'.repeat(2000)} ` }, { query: 'q'.repeat(2000), limit: 20 }],
  [
    'a passage',
    PassageAssemblyRequest,
    { pivot_chunk_id: ID },
    { include_subsections: false, max_chunks: 24, cosine_tau: 0.78, patience: 3 },
  ],
  ['a question', ConverseRequest, { query: 'Bail ?', provider: null }, { limit: 12 }],
])('%s is sent trimmed and with its defaults', (_, schema, value, change) => {
  expect(schema.parse(value)).toEqual({ ...value, ...change });
});

test('a batch answers for each document with its result or its error', () => {
  const deposited = { index: 0, document_id: ID, run_id: ID, chunks_count: 0, embeddings_count: 0 };
  const refused = { index: 1, error: { code: 'invalid_input', message: 'Titre manquant' } };
  const { results } = BatchIngestResponse.parse({ lot_id: ID, results: [deposited, refused] });
  expect(results).toMatchObject([{ ...deposited, status: 'pending', relations_refusees: [] }, refused]);
});

test('answers may have no document, one record or many, and columns that the contract does not name', () => {
  expect(DocumentViewResponse.parse(null)).toBeNull();
  expect(issues_of(DocumentViewResponse, { id: ID })).not.toEqual([]);
  expect(RagCollectionResponse.parse({ passages: 5 })).toEqual({ passages: 5 });
  expect(RagCollectionResponse.parse([{ titre: 'Bail' }])).toEqual([{ titre: 'Bail' }]);
});

test('a cited source may lack its chunk and its title, never its marker', () => {
  const source = {
    document_id: ID,
    heading_path: [],
    index_chunk: 0,
    page: null,
    validity_date: null,
    content: 'Bail',
  };
  const cited = { ...source, score: 1, rrf_score: 0.1, marker: 1, quote: null };
  expect(ConverseStreamEvent.parse({ type: 'sources', sources: [cited] })).toEqual({
    type: 'sources',
    sources: [cited],
  });
  expect(issues_of(ConverseStreamEvent, { type: 'sources', sources: [{ ...cited, marker: 0 }] })).toHaveLength(1);
});

test('what a language model wrote is cut, never refused for its length', () => {
  const synonyms = ['  ', `${'s'.repeat(119)}😀`, ...many(14, (index) => ` ${index} `)];
  const expansion = QueryExpansionOutput.parse({ hypothetical_document: 'h'.repeat(1300), synonyms });
  expect(expansion.hypothetical_document).toHaveLength(1200);
  expect(expansion.synonyms).toEqual(['s'.repeat(119), ...many(11, String)]);
  expect(QueryExpansionOutput.parse({})).toEqual({ hypothetical_document: '', synonyms: [] });

  const { quotes } = ConverseQuotesOutput.parse({ quotes: many(25, (index) => ({ marker: index + 1 })) });
  expect(quotes).toHaveLength(20);
  expect(quotes[0]).toEqual({ marker: 1, quote: '' });
});
