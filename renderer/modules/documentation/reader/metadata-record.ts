/*
 * Reads one document for the metadata panel and turns some of its raw values into display text.
 * The record query fetches the row, replaces its joined matters and batch with `dossiers` and
 * `lot`, and marks the provenance entries of that document stale on the way. The chunk count has a
 * query key of its own, so it can be refreshed without the record. The label helpers work on plain
 * values and need no query.
 */
import type { Query, QueryClient } from '@tanstack/react-query';
import { QUERY_FRESHNESS } from '#renderer/app/backend/freshness.ts';
import type { QueryKeys } from '#renderer/app/backend/query-keys.ts';
import { type DocumentClassification, read_document_meta } from '#renderer/app/clients/document-classifications.ts';
import { read_document_chunks } from '#renderer/app/clients/documents-read.ts';
import { format_number } from '#renderer/core/views/model/locale-formats.ts';
import type { Row } from '#renderer/core/views/model/types.ts';
import { own_entry } from '#renderer/core/views/model/unknown-values.ts';
import { translate } from '#renderer/i18n/translate.ts';
import { metadata_value } from '../data/document-metadata.ts';
import { record_batch_label, record_matters } from '../data/document-rows.ts';
import type { Matter } from '../data/matters.ts';

/** What the metadata panel shows of a document. */
export type DocumentMeta = Row & DocumentClassification & { id: string; dossiers: Matter[]; lot: string | null };

/** Null for a document that does not exist in this firm. */
export const document_meta_query = (keys: QueryKeys, document_id: string) => ({
  queryKey: keys.documentMeta(document_id),
  staleTime: QUERY_FRESHNESS.detail,
  async queryFn({ client }: { client: QueryClient }): Promise<DocumentMeta | null> {
    const record = await read_document_meta(document_id);
    // The known origins may be those of former values.
    const is_of_document = ({ queryKey }: Query) => JSON.stringify(queryKey).includes(document_id);
    // Runs before the null check, so a document that no longer exists also has its cached origins
    // marked stale. It is not awaited: the record is returned without waiting for those refetches.
    void client.invalidateQueries({ queryKey: keys.cellProvenance.root, predicate: is_of_document });
    if (!record) return null;
    const { documents_dossiers, documents_lots, ...columns } = record;
    return { ...columns, dossiers: record_matters(documents_dossiers), lot: record_batch_label(documents_lots) };
  },
});

export const chunk_count_query = (keys: QueryKeys, document_id: string) => ({
  queryKey: keys.documentChunksCount(document_id),
  staleTime: QUERY_FRESHNESS.detail,
  // An absent count becomes 0, which the panel shows as a number and not as a value still being
  // read.
  queryFn: async () => (await read_document_chunks(document_id, 'count')).count ?? 0,
});

export function has_undetermined_structure({ metadata }: DocumentMeta): boolean {
  // Strict comparison: a text such as "true" would not count.
  return metadata_value(metadata, 'structure_indeterminee') === true;
}

/** In decimal units; gigabytes are the largest. */
export function file_size_label(bytes: number, format = format_number): string {
  // Must come first: NaN fails every `<` test below and would otherwise end up labelled in
  // gigabytes.
  if (!Number.isFinite(bytes) || bytes < 0) return translate('documentation.document_meta_panel.size_unknown');
  if (bytes < 1e3) return translate('documentation.document_meta_panel.size_bytes', { bytes });
  // For 1 234 567 bytes the unit is 1e6, the quotient 1.234567, and one decimal leaves 1,2 in
  // French. The unit is chosen from the raw byte count, before this rounding.
  const scaled = (unit: number) => ({ value: format(bytes / unit, { maximumFractionDigits: 1 }) });
  if (bytes < 1e6) return translate('documentation.document_meta_panel.size_kilobytes', scaled(1e3));
  if (bytes < 1e9) return translate('documentation.document_meta_panel.size_megabytes', scaled(1e6));
  return translate('documentation.document_meta_panel.size_gigabytes', scaled(1e9));
}

const FILE_KINDS = {
  'application/pdf': 'PDF',
  'application/vnd.openxmlformats-officedocument.wordprocessingml.document': 'DOCX',
  'text/markdown': 'Markdown',
};

export function file_kind_label(media_type: string): string {
  if (media_type === 'text/plain') return translate('documentation.document_meta_panel.file_kind_text');
  // A media type without an entry is shown as it stands.
  return own_entry(FILE_KINDS, media_type) ?? media_type;
}
