import {
  FONDS_PAGE_CALL,
  type FondsPageRequest,
  type FondsPassage,
  RAG_COLLECTION_CALL,
  RAG_DOCUMENT_PASSAGES_CALL,
} from '#contract/documents/passages.ts';
import type { FirmTransaction } from '../../database/transaction.ts';
import { define_operation } from '../../http/operation.ts';
import { KNOWN_DATE } from '../../processing/search/document-filters.ts';
import { ACTIVE_PASSAGES } from './passages.ts';

const EXCERPT_LENGTH = 300;
const BEFORE_EVERY_ID = '00000000-0000-0000-0000-000000000000';

/** The screens read the whole `texte`; external assistants get the `extrait`. */
type ListedPassage = FondsPassage & { texte: string };
const LISTED_PASSAGES = `
  select passage.id as chunk_id, document_id, title as titre, index_chunk as rang, page, heading_path as chemin,
    longueur, tokens as jetons, content as texte, left(content, ${EXCERPT_LENGTH}) as extrait,
    embedding_version as version_embedding, ${KNOWN_DATE} as date_validite, passage.created_at as cree_le
  from ${ACTIVE_PASSAGES}`;

export const vectorised_library = define_operation({
  ...RAG_COLLECTION_CALL,
  rights: 'member',
  action: 'rag_collection_read',
}).run(({ request, tx }) => {
  switch (request.projection) {
    case 'state':
      return read_state(tx);
    case 'documents':
      return read_documents(tx, request);
    case 'fonds_page':
      return read_page(tx, { ...request, limite: request.limit });
  }
});

export const passages_page = define_operation({
  ...FONDS_PAGE_CALL,
  rights: 'member',
  action: 'passages_du_fonds',
}).run(({ request, tx }) => read_page(tx, request));

export const document_passages = define_operation({
  ...RAG_DOCUMENT_PASSAGES_CALL,
  rights: 'member',
  action: 'rag_document_passages_read',
}).run(async ({ request: { document_id, limit }, tx }) => {
  const sql = `${LISTED_PASSAGES} where document_id = $1 order by index_chunk limit $2`;
  const passages = await tx.rows<ListedPassage>(sql, [document_id, limit]);
  return { passages, served: passages.length > 0 };
});

type Space = { version: string | null; passages: number; caracteres: number };

async function read_state(tx: FirmTransaction) {
  const spaces = await tx.rows<Space>(
    `select embedding_version as version, count(*)::integer as passages, sum(longueur)::float8 as caracteres
     from ${ACTIVE_PASSAGES} group by 1 order by 2 desc, 1`,
  );
  const { active, with_passages } = await tx.one<{ active: number; with_passages: number }>(
    `select count(*)::integer as active,
       count(*) filter (where id in (select distinct document_id from documents_chunks))::integer as with_passages
     from documents where deleted_at is null`,
  );
  const total = (key: 'passages' | 'caracteres') => spaces.reduce((sum, space) => sum + space[key], 0);
  return {
    documents: with_passages,
    passages: total('passages'),
    caracteres: total('caracteres'),
    versions: spaces.map(({ version, passages }) => ({ version, passages })),
    documents_actifs: active,
    documents_porteurs: with_passages,
    documents_sans_passage: active - with_passages,
    espaces: spaces.flatMap(({ version }) => version ?? []),
  };
}

/** Every active document, with or without passages, always in the same order. */
function read_documents(tx: FirmTransaction, { limit, offset }: { limit: number; offset: number }) {
  return tx.rows(
    `select document.id as document_id, title as titre, status as statut, processed_at as traite_le, totals.*
     from (
       select id, title, status, processed_at, created_at from documents where deleted_at is null
       order by created_at desc, id limit $1 offset $2
     ) as document, lateral (
       select count(*)::integer as passages, coalesce(sum(longueur), 0)::integer as caracteres,
         coalesce(sum(tokens), 0)::integer as jetons,
         coalesce(array_remove(array_agg(distinct embedding_version), null), '{}') as versions_embedding,
         min(created_at) as premiere_vectorisation, max(created_at) as derniere_vectorisation
       from documents_chunks where document_id = document.id
     ) as totals
     order by document.created_at desc, document.id`,
    [limit, offset],
  );
}

async function read_page(tx: FirmTransaction, { apres_document, apres_rang, limite }: FondsPageRequest) {
  const rows = await tx.rows<ListedPassage>(
    `${LISTED_PASSAGES} where (document_id, index_chunk) > ($1, $2::bigint) order by document_id, index_chunk limit $3`,
    [apres_document ?? BEFORE_EVERY_ID, apres_rang ?? -1, limite + 1],
  );
  const passages = rows.slice(0, limite);
  const last = rows.length > limite ? passages.at(-1) : undefined;
  const curseur_suivant = last ? { document_id: last.document_id, rang: last.rang } : null;
  return { passages, suite: curseur_suivant !== null, curseur_suivant, limite };
}
