/*
 * Holds the writes of the metadata panel: date, taxonomy (categories, tags and description) and
 * linked matters. An input first passes `check_input`, which turns it into the value a writer
 * takes; the field writer then calls one of the adapters, and each adapter runs a mutation.
 * Whether it succeeds or fails, a mutation then refreshes the caches it may have touched and stays
 * pending until the record has been refetched. The check and the date write share the precision in
 * a ref, so the check must run first.
 */
import { useMutation, useQueryClient } from '@tanstack/react-query';
import { useRef } from 'react';
import { useQueryKeys } from '#renderer/app/backend/query-keys.ts';
import { classify_document, edit_document_labels } from '#renderer/app/clients/classification.ts';
import type { WriterAdapters } from '#renderer/core/processes/types.ts';
import { value_or_throw } from '#renderer/core/processes/writer-adapters.ts';
import { refresh_shown } from '#renderer/core/records/relations/decision-refresh.ts';
import type { ProjectionInputCheck } from '#renderer/core/records/sheet/projection-checks.ts';
import { type DatePrecision, parse_date_precision } from '#renderer/core/views/model/date-precision.ts';
import type { Row } from '#renderer/core/views/model/types.ts';
import { is_text_list, text_values, value_text } from '#renderer/core/views/model/unknown-values.ts';
import { translate } from '#renderer/i18n/translate.ts';
import { firm_tags_key } from '#renderer/modules/classification/assignments/tag-suggestions.ts';
import { edit_document_date, edit_document_description } from '../data/document-edits.ts';
import { DOCUMENTS_TABLE_ID, DOCUMENT_FIELD_KEYS as KEYS, MATTERS_RELATION_KEY } from '../data/document-tables.ts';
import { invalidate_around_active_list, refresh_edited_documents } from '../data/documents-list.ts';
import { edit_document_matters } from '../data/matter-edits.ts';
import { type Matter, matter_ids_from_labels } from '../data/matters.ts';
import type { DocumentMeta } from './metadata-record.ts';

/**
 * Names the projection under which the writer of a document field is looked up.
 */
export const DOCUMENT_PROJECTION = 'document_record';

/** The firm's categories, and how many a document may have. */
type Vocabulary = { categories: readonly string[]; cap: number };

export type MetadataWrites = ReturnType<typeof useMetadataWrites>;

/** The three writes of the panel, each with its own pending and error state. Each ends once the record is read again. */
export function useMetadataWrites(record: DocumentMeta, vocabulary: Vocabulary) {
  const client = useQueryClient();
  const keys = useQueryKeys();
  const document_id = record.id;
  // The date's writer takes the day alone, so the precision of the accepted input waits here.
  const precision = useRef<DatePrecision>('jour');

  // Only the record's refetch is returned, and so awaited by `onSettled`. The other queries are
  // refreshed in the background, so a slow list does not keep the field pending.
  function refresh(...others: (readonly unknown[])[]): Promise<void> {
    for (const queryKey of others) void client.invalidateQueries({ queryKey });
    invalidate_around_active_list(client, keys);
    void refresh_edited_documents(client, keys, [document_id]);
    return client.invalidateQueries({ queryKey: keys.documentMeta(document_id) });
  }

  const date = useMutation({
    mutationFn: ({ inputs, seen }: { inputs: Row; seen: Row | undefined }) => {
      const day = value_text(inputs.p_document_date);
      // An empty day clears the date, and the stored precision is then ignored. Otherwise the
      // precision is the one left by the last date accepted in `check_input`.
      const value = day ? { date: day, precision: precision.current } : null;
      // Without a seen row, undefined is passed on: no earlier date is known, which differs from a
      // row that was seen with an empty date.
      return edit_document_date(document_id, value, seen && parse_date_precision(seen.document_date));
    },
    // `onSettled` runs after an error as well, so a refused edit also brings back the current
    // record.
    onSettled: () => refresh(keys.documentView(document_id)),
  });
  const taxonomy = useMutation({
    mutationFn: ({ inputs, field_key, seen }: { inputs: Row; field_key: string | undefined; seen: Row | undefined }) =>
      write_taxonomy(record, inputs, field_key, seen, vocabulary),
    // After a refusal too: a colleague may have filled the last free place.
    onSettled: () =>
      refresh(
        keys.documentView(document_id),
        keys.documentChunksCount(document_id),
        keys.searchFacets,
        keys.categoriesEnExces(DOCUMENTS_TABLE_ID),
        firm_tags_key(keys),
      ),
  });
  const matters = useMutation({
    // Sends the ids before and after the edit. The "before" side comes from the record of this
    // render, the "after" side from the ids that `check_input` made out of the labels.
    mutationFn: ({ p_dossier_ids }: Row) =>
      edit_document_matters(document_id, {
        before: record.dossiers.map(({ id }) => id),
        after: text_values(p_dossier_ids),
      }),
    onSettled: () => {
      void refresh_shown(client, keys, 'relation');
      return refresh();
    },
  });

  // `mutateAsync` rejects when the write fails, so the error reaches the field writer as well as
  // the mutation's own state. The matters adapter takes no seen row, since its starting point is
  // the record.
  const adapters: WriterAdapters = {
    set_document_date: (inputs, _field_key, seen) => date.mutateAsync({ inputs, seen }),
    update_document_taxonomy: (inputs, field_key, seen) => taxonomy.mutateAsync({ inputs, field_key, seen }),
    set_document_dossiers: (inputs) => matters.mutateAsync(inputs),
  };

  // Tells whether a value can be written and in what form: text for a description, a day for a
  // date, the labels themselves for categories and tags, ids for matters. The description and date
  // tests come first because everything after them must be a list of texts.
  function check_input(key: string, value: unknown): ProjectionInputCheck {
    if (key === KEYS.description) return { ok: true, valeur: value_text(value) };
    if (key === KEYS.document_date) {
      // Null means "clear the date" and must be accepted before parsing. The precision keeps its
      // old value, which the date write does not use without a day.
      if (value === null) return { ok: true, valeur: null };
      const parsed = parse_date_precision(value);
      if (!parsed) return { ok: false, motif: translate('core.field_cell.date_unavailable') };
      // The returned value carries only the day; this is the sole place where the precision typed
      // by the user is kept for the write.
      precision.current = parsed.precision;
      return { ok: true, valeur: parsed.date };
    }
    if (!is_text_list(value)) return { ok: false, motif: null };
    if (key !== MATTERS_RELATION_KEY) return { ok: true, valeur: value };

    // The document's own matters may be newer than the cached list: a colleague may have created or renamed one.
    const known = [...(client.getQueryData<Matter[]>(keys.dossiers) ?? []), ...record.dossiers];
    // All or nothing: if A is known and X is not, no ids are returned at all and the reason names
    // X. Writing the known part would silently lose a label.
    const { ids, unknown } = matter_ids_from_labels(value, known);
    if (unknown.length === 0) return { ok: true, valeur: ids };
    const names = unknown.join(', ');
    return { ok: false, motif: translate('documentation.document_meta_panel.matter_unknown', { names }) };
  }

  // The row given to the field writer alongside the edited value. It holds the current categories,
  // tags and description too, so the inputs of a taxonomy write may contain fields the user has
  // not touched.
  const context: Row = {
    id: document_id,
    document_id,
    date_source: 'user',
    categories_primary: record.categories_primary,
    tags: record.tags,
    description: value_text(record.description),
  };
  return { record, date, taxonomy, matters, adapters, check_input, context };
}

/** Only the edited field is sent: the two others may have been changed by a colleague since the panel was loaded. */
async function write_taxonomy(
  record: DocumentMeta,
  { p_categories_primary, p_tags, p_description }: Row,
  field_key: string | undefined,
  seen: Row | undefined,
  vocabulary: Vocabulary,
): Promise<void> {
  // The labels before the edit come from the record, so the change sent is the one made relative
  // to what the panel shows.
  const edit_labels = (kind: 'categories' | 'etiquettes', before: readonly string[], labels: unknown) =>
    edit_document_labels(record.id, kind, { before, after: text_values(labels) }, vocabulary);
  if (field_key === KEYS.categories_primary) {
    return value_or_throw(await edit_labels('categories', record.categories_primary, p_categories_primary));
  }
  if (field_key === KEYS.tags) return value_or_throw(await edit_labels('etiquettes', record.tags, p_tags));
  // Reached for every field key other than categories and tags, an undefined one included: a new
  // taxonomy field needs its own branch above, or its edit would be written as a description.
  const description = value_text(p_description);
  // The classification call is passed as a callback because it needs the marks that
  // `edit_document_description` supplies. It sends the description alone, with an empty label
  // list.
  await edit_document_description(record.id, description, seen?.description, async (marks) =>
    value_or_throw(
      await classify_document(record.id, { description }, vocabulary.categories, vocabulary.cap, [], marks),
    ),
  );
}
