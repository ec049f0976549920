/*
 * Defines the `ingest-document` call, which takes a list of documents and answers with one list of
 * results. The request schema checks only the list and its length, and leaves the items as unknown
 * values. A result is either that of a single deposit or an error, and both carry an index that
 * leads back to the document sent. The limits quoted in the description come from constants, so
 * its text follows them when they change.
 */
import { z } from 'zod';
import { define_call } from '#contract/kit/call.ts';
import { COUNT } from '#contract/kit/numbers.ts';
import { closed, stripping } from '#contract/kit/object-modes.ts';
import { CLASSIFICATION_HARD_CAPS, UUID } from '#contract/kit/text-patterns.ts';
import { DEPOSIT_CATEGORY_MAX, DOCUMENT_TEXT_MAX, DOCUMENT_TITLE_MAX, TAG_LABEL_MAX } from './document-fields.ts';
import { DuplicateVerdictDetails } from './duplicate-verdict.ts';
import { FILE_BASE64_MAX, IngestDocumentResult, RELATIONS_PER_DOCUMENT_MAX } from './ingest.ts';

/**
 * Used both in the description and as the list's maximum, so the two can't drift apart. A list of
 * 101 documents fails as a whole, as does an empty one.
 */
export const BATCH_INGEST_DOCUMENTS_MAX = 100;

/** Describes an item to external assistants, since the schema leaves items unchecked. */
const DESCRIPTION = `\
Dépose de 1 à ${BATCH_INGEST_DOCUMENTS_MAX} documents dans le fonds du cabinet. Chacun est vérifié et mis en file \
séparément : un document refusé n'arrête pas les autres, et son résultat porte sa position dans la liste (\`index\`, \
à partir de 0) avec une erreur.

Un document s'écrit {title, content_markdown OU file_base64 avec file_mime, dossier_id, tags, document_date, \
detect_date, doublon_acquitte, categories_primary, relations} :
- \`title\` : ${DOCUMENT_TITLE_MAX} caractères au plus.
- \`content_markdown\` : ${DOCUMENT_TEXT_MAX} caractères au plus ; \`file_base64\` : ${FILE_BASE64_MAX} caractères \
au plus, et 25 Mo pour un fichier HTML.
- \`tags\` : ${CLASSIFICATION_HARD_CAPS.etiquettes} étiquettes au plus, de ${TAG_LABEL_MAX} caractères ; \
\`categories_primary\` : ${CLASSIFICATION_HARD_CAPS.categories} libellés de catégories au plus, de \
${DEPOSIT_CATEGORY_MAX} caractères. Au-delà des plafonds propres au cabinet, le document est refusé avec le code \
INGEST_PLAFOND_ETIQUETTES_DEPASSE (qui cite le plafond et le nombre reçu) ou INGEST_PLAFOND_CATEGORIES_DEPASSE (qui \
cite le plafond). Les catégories données priment sur le classement automatique, qui ne les remplace jamais.
- \`relations\` : ${RELATIONS_PER_DOCUMENT_MAX} au plus, chacune {type_code, target_noeud_id, sens}. Une relation \
posée par un agent a la provenance « inferee », jamais « manuelle ». Les types admis depuis la nature document se \
lisent avec l'outil rel_zelu_types_applicables.
- \`doublon_acquitte\` : seulement après un refus de code document_doublon, {documents_ecartes} avec l'identifiant de \
chaque document de ses \`voisins\`. Sans effet sur les verdicts exact_actif et exact_en_cours : un contenu déjà \
présent n'est jamais dupliqué.
- \`detect_date\` est déprécié et sans effet ; \`categories_secondary\` fait échouer le document qui le porte.
- \`lot\` est interdit et fait échouer tout l'appel : l'appel entier reçoit un identifiant de lot, rendu dans \
\`lot_id\`.`;

/** Items are checked one by one, each as a request of its own, so that a bad one doesn't refuse the whole call. */
export const BatchIngestRequest = closed(() => ({
  documents: z.array(z.unknown()).min(1).max(BATCH_INGEST_DOCUMENTS_MAX),
})).describe(DESCRIPTION);
/**
 * `documents` is inferred as `unknown[]`: a request that parses says nothing yet about its items,
 * and each must be parsed before its fields are read.
 */
export type BatchIngestRequest = z.infer<typeof BatchIngestRequest>;

/** `index` is the document's position in the request. */
export const BatchIngestItemResult = z.union([
  IngestDocumentResult.extend({ index: COUNT }),
  stripping(() => ({
    index: COUNT,
    error: stripping({
      code: z.string(),
      message: z.string(),
      doublon: DuplicateVerdictDetails.optional(),
    }),
  })),
]);
/**
 * The union tries the deposit result first and the error shape second. If the second of three
 * documents is refused, its entry has `index` 1 and an `error`.
 */
export type BatchIngestItemResult = z.infer<typeof BatchIngestItemResult>;

/**
 * No rule ties the number or order of the results to the request, so match them by `index`, not by
 * their place in the array. `lot_id` must be present but may be null.
 */
export const BatchIngestResponse = stripping(() => ({
  lot_id: UUID.nullable(),
  results: z.array(BatchIngestItemResult),
}));
export type BatchIngestResponse = z.infer<typeof BatchIngestResponse>;

/**
 * An answer that fits the schema may still hold refused documents: a caller has to go through
 * `results` to learn what became of each one.
 */
export const BATCH_INGEST_CALL = define_call({
  path: 'ingest-document',
  request: BatchIngestRequest,
  response: BatchIngestResponse,
});
