/*
 * Turns a row of the import list into what the library receives: a reservation made from the row's
 * details alone, and a payload that needs the file's content. For the payload, relations are
 * cleaned and the matter is worked out before the file is read; a text then goes out as Markdown,
 * other natures as base64 with a media type. Content that can't be imported raises an
 * `ImportSourceError` with a code, while a row that should not have come this far raises a plain
 * `Error`.
 */
import { DOCUMENT_TEXT_MAX, DOCUMENT_TITLE_MAX } from '#contract/documents/document-fields.ts';
import {
  type ImportLotDeclaration,
  type IngestRelation,
  RELATIONS_PER_DOCUMENT_MAX,
} from '#contract/documents/ingest.ts';
import type { UploadReservationRequest } from '#contract/documents/uploads.ts';
import type { RelationValue } from '#renderer/core/processes/types.ts';
import { describe_message } from '#renderer/i18n/translate.ts';
import { route_of_file } from '#renderer/manifest/registries/source-routes.ts';
import { DOSSIER_NATURE } from '../data/document-tables.ts';
import type { IngestPayload } from '../data/ingest-client.ts';
import { TYPE_PIECE_DU_DOSSIER } from '../data/matter-links.ts';
import type { Matter } from '../data/matters.ts';
import type { ImportRow } from './import-rows.ts';
import {
  ImportSourceError,
  known_hash,
  markdown_of_source,
  SOURCE_READERS,
  source_media_type,
} from './import-sources.ts';

/** What every payload of a batch starts from. */
export type PayloadBase = Pick<IngestPayload, 'detect_date' | 'lot' | 'doublon_acquitte'>;

const route_of_row = ({ nom, source }: ImportRow) => route_of_file(nom, source_media_type(source));

/** Reads the row's file. Throws an `ImportSourceError` when it is empty or, for a text, not UTF-8. */
export async function build_ingest_payload(
  row: ImportRow,
  base: PayloadBase,
  readers = SOURCE_READERS,
  matters: readonly Matter[] = [],
): Promise<IngestPayload> {
  // Refused rows have a null nature, so they stop here before anything is read.
  if (!row.nature) throw new Error('Source non classée');
  const relations = normalize_ingest_relations(row.relations);
  // Takes the row's own relations, not the normalized ones, so a matter link beyond the cap still
  // sets the matter.
  const dossier_id = matter_id_from_relations(row.relations, matters);
  // Optional fields are left out entirely when empty, instead of being sent as blank strings or
  // empty lists.
  const body = {
    ...base,
    title: row.titre.trim() ? row.titre : row.nom,
    ...(row.document_date && { document_date: row.document_date }),
    ...(row.categories_primary.length > 0 && { categories_primary: [...row.categories_primary] }),
    ...(row.tags.length > 0 && { tags: [...row.tags] }),
    ...(relations.length > 0 && { relations }),
    ...(dossier_id && { dossier_id }),
  };
  if (row.nature === 'texte') {
    // The order counts: blankness is judged on the text as read, but length only after conversion,
    // because the added Markdown characters count towards the limit.
    const text = markdown_of_source(row.source, not_blank(await readers.texte(row.source)));
    return { ...body, content_markdown: not_too_long(text) };
  }
  // An empty file encodes to an empty string, so the same blank check covers binary files.
  return { ...body, file_base64: not_blank(await readers.base64(row.source)), file_mime: route_media_type(row) };
}

function not_blank(content: string): string {
  if (/\S/.test(content)) return content;
  throw new ImportSourceError(
    'fichier vide',
    describe_message('documentation.lot_import_table.empty_file_reason'),
    'FICHIER_VIDE',
  );
}

/** A plain text grows a little as Markdown. */
function not_too_long(markdown: string): string {
  if (markdown.length <= DOCUMENT_TEXT_MAX) return markdown;
  throw new ImportSourceError(
    'texte trop long',
    describe_message('documentation.document_view.save_max_size'),
    'FICHIER_TROP_LONG',
  );
}

function route_media_type(row: ImportRow): string {
  const route = route_of_row(row);
  // The type comes from the route, not from the browser, which may report none.
  const media_type = route?.status === 'routed' ? route.media_types[0] : undefined;
  if (!media_type) throw new Error('Route binaire absente');
  return media_type;
}

/** Drops incomplete and repeated relations, and those beyond the cap. */
export function normalize_ingest_relations(values: readonly RelationValue[]): IngestRelation[] {
  const relations = new Map<string, IngestRelation>();
  for (const { type_code, sens, cible } of values) {
    // A relation without a direction counts as outgoing, so it repeats one marked `sortant`. The
    // same target under another type or direction is kept.
    const key = [type_code, cible.noeud_id, sens ?? 'sortant'].join(' ');
    if (!type_code.trim() || !cible.noeud_id.trim() || relations.has(key)) continue;
    relations.set(key, { type_code, target_noeud_id: cible.noeud_id, ...(sens && { sens }) });
  }
  // A `Map` keeps insertion order, so the first of two repeats wins and the cap drops the latest
  // relations.
  return [...relations.values()].slice(0, RELATIONS_PER_DOCUMENT_MAX);
}

/** The matter of the first matter link, found by its label when the link carries no id. */
export function matter_id_from_relations(values: readonly RelationValue[], matters: readonly Matter[]) {
  const target = values.find(
    ({ type_code, sens, cible }) =>
      type_code === TYPE_PIECE_DU_DOSSIER && sens !== 'entrant' && cible.nature_code === DOSSIER_NATURE,
  )?.cible;
  // Case and outer spaces are ignored: ` DUPONT ` finds the matter `Dupont`. Without a target the
  // label is undefined and matches no matter. An id on the link takes precedence over this search.
  const label = target?.designation?.trim().toLowerCase();
  return target?.ref_id ?? matters.find((matter) => matter.label.trim().toLowerCase() === label)?.id;
}

/**
 * Unlike the payload, this never reads the file and accepts refused rows: the media type falls
 * back to the source's own, then to a generic one, and the hash is present only if `read_hash` ran
 * before.
 */
export function reservation_item(row: ImportRow, cle: string): UploadReservationRequest['items'][number] {
  // With the `u` flag, the clean-up below matches only unpaired surrogates, so whole emoji
  // survive. A title with nothing left becomes `?`.
  const title = (row.titre.trim() || row.nom).slice(0, DOCUMENT_TITLE_MAX);
  return {
    // The cut may have split an emoji, and one invalid title would get the whole batch refused.
    title: title.replace(/\p{Surrogate}/gu, '').trim() || '?',
    size_bytes: Math.max(0, Math.trunc(row.taille)),
    file_mime: route_of_row(row)?.media_types[0] || source_media_type(row.source) || 'application/octet-stream',
    hash: known_hash(row.source),
    cle,
  };
}

/** The reference of a new batch of `count` files. */
export function upload_item(count: number): ImportLotDeclaration {
  // A count of zero leaves the announced size out instead of declaring an empty batch.
  return { id: crypto.randomUUID(), ...(count > 0 && { taille_annoncee: count }) };
}
