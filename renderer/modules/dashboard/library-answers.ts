import { is_list, is_record, text_or_null } from '#renderer/core/views/model/unknown-values.ts';
import { type TextKey, translate } from '#renderer/i18n/translate.ts';

// The answers about the vectorised library. One that cannot be read throws: it is never taken for an empty library.

export type PassageCursor = { document_id: string; rang: number };
export type LibraryState = ReturnType<typeof parse_collection_state>;
export type LibraryDocument = ReturnType<typeof parse_document_rows>[number];
export type DocumentPassage = ReturnType<typeof parse_document_passage>;
export type LibraryPassage = ReturnType<typeof parse_page_passage>;

/** Of some documents only the month or the year is known. */
const DATE_PATTERN = /^\d{4}(-\d{2}){0,2}$/;

function number_or_null(value: unknown): number | null {
  return value === null || value === undefined || !Number.isFinite(Number(value)) ? null : Number(value);
}
const number_or_zero = (value: unknown) => number_or_null(value) ?? 0;
const string_or_empty = (value: unknown) => text_or_null(value) ?? '';
const list_or_empty = (value: unknown) => (is_list(value) ? value : []);
const record_or_empty = (value: unknown): Readonly<Record<string, unknown>> => (is_record(value) ? value : {});
const is_integer = (value: unknown): value is number => Number.isInteger(value);

function fail(key: TextKey, rpc?: string): never {
  throw new Error(translate(key, { rpc }));
}

export function parse_collection_state(answer: unknown) {
  if (!is_record(answer)) fail('app.rag.errors.state_response');
  return {
    documents: number_or_null(answer.documents),
    passages: number_or_null(answer.passages),
    caracteres: number_or_null(answer.caracteres),
    versions: list_or_empty(answer.versions)
      .map(record_or_empty)
      .map(({ version, passages }) => ({
        version: text_or_null(version) ?? translate('app.rag.unknown_version'),
        passages: number_or_null(passages),
      })),
  };
}

export function parse_document_rows(answer: unknown) {
  if (!is_list(answer)) throw new Error('CAPABILITY_INVALID_OUTPUT');
  return answer.map(record_or_empty).map((row) => ({
    document_id: string_or_empty(row.document_id),
    titre: string_or_empty(row.titre),
    statut: string_or_empty(row.statut),
    passages: number_or_zero(row.passages),
    caracteres: number_or_zero(row.caracteres),
    jetons: number_or_zero(row.jetons),
    versions_embedding: list_or_empty(row.versions_embedding),
    premiere_vectorisation: string_or_empty(row.premiere_vectorisation),
    derniere_vectorisation: string_or_empty(row.derniere_vectorisation),
    traite_le: string_or_empty(row.traite_le),
  }));
}

function parse_passage(passage: Readonly<Record<string, unknown>>, rpc: string) {
  if (typeof passage.texte !== 'string') fail('app.rag.errors.text_missing', rpc);
  return {
    rang: number_or_zero(passage.rang),
    page: number_or_null(passage.page),
    longueur: number_or_zero(passage.longueur),
    texte: passage.texte,
    version_embedding: text_or_null(passage.version_embedding),
    cree_le: string_or_empty(passage.cree_le),
    date_validite: string_or_empty(passage.date_validite),
  };
}

export function parse_document_passage(value: unknown) {
  const rpc = 'passages_du_document';
  const passage = record_or_empty(value);
  const parsed = parse_passage(passage, rpc);
  if (passage.date_validite !== null && !DATE_PATTERN.test(parsed.date_validite)) {
    fail('app.rag.errors.date_missing', rpc);
  }
  return parsed;
}

export function parse_passage_page(answer: unknown) {
  if (!is_record(answer)) fail('app.rag.errors.page_response');
  const { passages, suite, limite } = answer;
  if (!is_list(passages)) fail('app.rag.errors.page_passages_missing');
  if (typeof suite !== 'boolean') fail('app.rag.errors.page_suite_invalid');
  if (!is_integer(limite) || limite < 1) fail('app.rag.errors.page_limit_invalid');
  const curseur_suivant = suite ? parse_cursor(answer.curseur_suivant) : null;
  return { passages: passages.map(parse_page_passage), suite, curseur_suivant, limite };
}

function parse_cursor(value: unknown): PassageCursor {
  const { document_id, rang } = record_or_empty(value);
  if (typeof document_id !== 'string' || !is_integer(rang)) fail('app.rag.errors.page_cursor_missing');
  return { document_id, rang };
}

function parse_page_passage(value: unknown) {
  const passage = record_or_empty(value);
  return {
    chunk_id: string_or_empty(passage.chunk_id) || fail('app.rag.errors.page_chunk_id_missing'),
    ...parse_passage(passage, 'passages_du_fonds'),
    document_id: string_or_empty(passage.document_id),
    titre: string_or_empty(passage.titre),
    chemin: list_or_empty(passage.chemin).filter((step) => typeof step === 'string'),
    jetons: number_or_null(passage.jetons),
  };
}
