/*
 * Turns back-end document records into table rows. `map_document_row` flattens the nested matters
 * and batch into labels and ids, and derives further columns from the metadata and the locator.
 * `rows_with_relations` then adds relation columns to such rows, taking the matters from the row's
 * own `dossiers`. The record readers treat their input as unknown and replace missing or malformed
 * values with an empty string, an empty list or null.
 */
import type { RelationRow } from '#contract/directory/relation-reads.ts';
import type { DocumentClassification } from '#renderer/app/clients/document-classifications.ts';
import { type IncompleteCell, merge_relation_rows } from '#renderer/core/records/relations/relation-cells.ts';
import type { Row } from '#renderer/core/views/model/types.ts';
import { is_list, is_record, text_or_null } from '#renderer/core/views/model/unknown-values.ts';
import { translate } from '#renderer/i18n/translate.ts';
import {
  ai_provider_label,
  file_format_label,
  metadata_value,
  pipeline_version,
  stage_versions_label,
} from './document-metadata.ts';
import { DOSSIERS_TABLE_ID, MATTERS_RELATION_KEY } from './document-tables.ts';
import { compare_matter_labels, type Matter } from './matters.ts';

/** A document as the back end lists it. */
export type DocumentRecord = Row & { id: string };

/** A document as the table shows it. The other keys of its record are kept under their own names. */
export type DocumentRow = DocumentRecord &
  DocumentClassification & {
    title: string;
    status: string;
    /** The labels of its matters; `dossier_ids` has the same order. */
    dossiers: string[];
    dossier_ids: string[];
    resume_llm: string | null;
    lot: string | null;
  };

export type ImportBatch = { id: string; libelle?: string | null; ouvert_le?: string | null };

export function map_document_row(record: DocumentRecord, classification: DocumentClassification): DocumentRow {
  // The two nested values are taken out so that they do not reach the row; their flattened forms
  // are added below.
  const { documents_dossiers, documents_lots, ...columns } = record;
  const { metadata } = record;
  const matters = record_matters(documents_dossiers);
  const labels = matters.map(({ label }) => label);
  const summary = text_or_null(metadata_value(metadata, 'summary'));
  // Later entries win: the classification replaces record columns of the same name, and the
  // derived fields replace both.
  return {
    ...columns,
    ...classification,
    id: record.id,
    title: text_or_null(record.title) ?? '',
    status: text_or_null(record.status) ?? '',
    dossiers: labels,
    dossier_ids: matters.map(({ id }) => id),
    format: file_format_label(text_or_null(record.locator)),
    modele_ia: text_or_null(metadata_value(metadata, 'model')),
    resume_llm: summary?.trim() ? summary : null,
    provider_ia: ai_provider_label(metadata),
    version_pipeline: pipeline_version(metadata),
    versions_etapes: stage_versions_label(metadata),
    lot: record_batch_label(documents_lots),
  };
}

/** The matters in a record's `documents_dossiers`, by label. */
export function record_matters(links: unknown): Matter[] {
  if (!is_list(links)) return [];
  // A link without a matter, or whose matter has no usable id, is dropped. A matter without a
  // label stays, with an empty one, so that its id is not lost.
  const matters = links.flatMap((link) => {
    const matter = is_record(link) ? link.dossiers : undefined;
    if (!is_record(matter) || typeof matter.id !== 'string' || matter.id === '') return [];
    return [{ id: matter.id, label: text_or_null(matter.label) ?? '' }];
  });
  // Sorting in place is harmless to the record, because `flatMap` has just made this array.
  return matters.sort(compare_matter_labels);
}

/** The label of the batch in a record's `documents_lots`, if it has one. */
export function record_batch_label(batch: unknown): string | null {
  if (!is_record(batch) || typeof batch.id !== 'string' || batch.id === '') return null;
  return batch_label({ id: batch.id, libelle: text_or_null(batch.libelle), ouvert_le: text_or_null(batch.ouvert_le) });
}

export function batch_label({ id, libelle, ouvert_le }: ImportBatch): string {
  // The batch's own name comes first, then its opening time, then the start of its id.
  if (libelle?.trim()) return libelle.trim();
  // The NaN stands in for a missing date. A plain null would give the first of January 1970, a
  // valid date, and the fallback by id would be skipped.
  const opened = new Date(ouvert_le ?? Number.NaN);
  if (Number.isNaN(opened.getTime())) return translate('app.batch_import.fallback', { id: id.slice(0, 8) });

  const padded = (value: number, digits = 2) => String(value).padStart(digits, '0');
  // Uses local time, and adds one because `getMonth` counts from zero: 5 March gives `05/03`.
  return translate('app.batch_import.with_date', {
    date: `${padded(opened.getDate())}/${padded(opened.getMonth() + 1)}/${padded(opened.getFullYear(), 4)}`,
    time: `${padded(opened.getHours())}:${padded(opened.getMinutes())}`,
  });
}

/** Merges graph relations into rows. The matters column comes from the row itself, never from the graph. */
export function rows_with_relations<Item extends { id: string; dossiers: readonly string[] }>(
  rows: readonly Item[],
  relations: readonly RelationRow[],
  incomplete_cells: readonly IncompleteCell[] = [],
): (Item & Row)[] {
  // A relation whose `table_id` is null passes this filter; only those of the matters table are
  // held back.
  const is_of_graph = ({ table_id }: { table_id: string | null }) => table_id !== DOSSIERS_TABLE_ID;
  // Incomplete cells are filtered like the relations, so the merge gets nothing about matters from
  // either. The matters key is then set last, from the row's labels, and replaces any value
  // already under it.
  return merge_relation_rows(
    rows,
    ({ id }) => id,
    relations.filter(is_of_graph),
    incomplete_cells.filter(is_of_graph),
  ).map((row) => ({ ...row, [MATTERS_RELATION_KEY]: row.dossiers }));
}
