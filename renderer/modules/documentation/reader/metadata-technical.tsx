import { type UseQueryResult, useQuery } from '@tanstack/react-query';
import type { ReactNode } from 'react';
import { useQueryKeys } from '#renderer/app/backend/query-keys.ts';
import { native_file_query, storage_label_key } from '#renderer/core/files/native-file.ts';
import { MetaPlaceholder, MetaRow } from '#renderer/core/records/sheet/field-list.tsx';
import { SHEET_GRID_CLASSES } from '#renderer/core/views/cells/sheet-row.tsx';
import { format_date_pattern, to_local_datetime_input } from '#renderer/core/views/model/date-patterns.ts';
import { column_icon } from '#renderer/core/views/model/field-families.ts';
import { enum_value_label } from '#renderer/core/views/model/field-text.ts';
import { field_type_icon } from '#renderer/core/views/model/field-types.ts';
import { text_values, value_text } from '#renderer/core/views/model/unknown-values.ts';
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { useDocumentGraphNode, useGraphData } from '#renderer/modules/classification/graph/use-graph-data.ts';
import { useAppearanceOrDefaults } from '#renderer/shell/state/shell-accessors.ts';
import { Badge } from '#renderer/ui/badge.tsx';
import { Icon } from '#renderer/ui/icons/icon.tsx';
import { DOCUMENT_STATUS_VALUES, document_field } from '../data/document-fields.ts';
import { file_format_label } from '../data/document-metadata.ts';
import {
  chunk_count_query,
  type DocumentMeta,
  file_kind_label,
  file_size_label,
  has_undetermined_structure,
} from './metadata-record.ts';

type RecordProps = { record: DocumentMeta };

/** The edges of the graph that touch the document. */
export function GraphRelationRows({ record }: RecordProps) {
  const t = useTranslate();
  const node = useDocumentGraphNode(record.id);
  // Merges "not read yet" and "not in the graph" into null. The two are told apart below by
  // `isSuccess`.
  const node_id = node.data ?? null;
  // Hooks must run on every render, so this one is called even without a node and is held back by
  // `enabled` until the id is known.
  const graph = useGraphData({ rootNoeudId: node_id, depth: 1, enabled: node_id !== null });
  const note = (content: ReactNode) => <p className="py-1 text-small">{content}</p>;

  // Has to precede the null test: while the node is still loading, `node_id` is null too, and the
  // document would be reported as absent from the graph.
  if (!node.isSuccess) return note(<Unread query={node} />);
  if (node_id === null)
    return note(<MetaPlaceholder>{t('documentation.document_meta_panel.graph_absent')}</MetaPlaceholder>);
  if (!graph.isSuccess) return note(<Unread query={graph} />);

  // The graph read around the document can also hold edges between its neighbours. With D as the
  // document, D→A and B→D are kept and A→B is dropped.
  const edges = graph.data.edges.filter(({ source, target }) => source === node_id || target === node_id);
  if (edges.length === 0) {
    return note(<MetaPlaceholder>{t('documentation.document_meta_panel.graph_no_relations')}</MetaPlaceholder>);
  }
  // The edges carry ids only for their ends; this gives the name of the one at the far side.
  const labels = new Map(graph.data.nodes.map(({ id, label }) => [id, label]));
  // An edge leaving the document uses its own label, an arriving one the "incoming" wording around
  // it. An edge from the document to itself counts as leaving. The type is part of the key, so two
  // relations of different types between the same nodes remain separate rows. A far node with a
  // missing or empty label gets a placeholder.
  return (
    <dl className={SHEET_GRID_CLASSES}>
      {edges.map(({ source, target, type, label }) => (
        <MetaRow
          key={`${source}:${type}:${target}`}
          icone={Icon.Link}
          label={source === node_id ? label : t('documentation.document_meta_panel.incoming_relation', { label })}
        >
          {labels.get(source === node_id ? target : source) || (
            <MetaPlaceholder>{t('documentation.document_meta_panel.node_without_label')}</MetaPlaceholder>
          )}
        </MetaRow>
      ))}
    </dl>
  );
}

export function FileRows({ record }: RecordProps) {
  const t = useTranslate();
  const query = useQuery(native_file_query(useQueryKeys(), record.id));
  // Three states: undefined while there is nothing read, null when the document has no source
  // file, otherwise the file. That is why the rows below compare strictly with null and undefined.
  // Testing the data and not the query's status also keeps a file on screen when a later refetch
  // fails.
  const file = query.data;
  // Comes from the record and not from the file, so the format row appears whatever the state of
  // the file query. An empty locator hides only the locator row.
  const locator = value_text(record.locator);
  return (
    <dl className={SHEET_GRID_CLASSES}>
      <MetaRow label={t('documentation.document_meta_panel.source_file')} icone={Icon.FileText}>
        {file && (
          <Badge size="compact" tone="success" className="self-start">
            {file_kind_label(file.mime_type)}
          </Badge>
        )}
        {file === null && (
          <MetaPlaceholder>{t('documentation.document_meta_panel.source_file_missing')}</MetaPlaceholder>
        )}
        {file === undefined && <Unread query={query} />}
      </MetaRow>
      {file && (
        <>
          <MetaRow label={t('documentation.document_meta_panel.size')} icone={field_type_icon('number')}>
            {file_size_label(file.size_bytes)}
          </MetaRow>
          <MetaRow label={t('documentation.document_meta_panel.storage')} icone={Icon.Folder}>
            {t(storage_label_key(file.backend_id))}
          </MetaRow>
        </>
      )}
      <FieldRow field="format">{file_format_label(locator)}</FieldRow>
      {locator && (
        <FieldRow field="locator" code>
          {locator}
        </FieldRow>
      )}
      <FieldRow field="id" label={t('documentation.document_meta_panel.identifier')} code>
        {record.id}
      </FieldRow>
      <FieldRow field="content_hash" code>
        {value_text(record.content_hash)}
      </FieldRow>
    </dl>
  );
}

export function RecordRows({ record }: RecordProps) {
  const t = useTranslate();
  const { dateFormat } = useAppearanceOrDefaults();
  const chunks = useQuery(chunk_count_query(useQueryKeys(), record.id));
  // A status outside the known list gives undefined; the badge then shows the raw text without a
  // tone.
  const status = DOCUMENT_STATUS_VALUES.find(({ value }) => value === record.status);
  // `relative: false` comes after the spread so that it overrides the user's preference: these
  // rows ask for absolute times even if dates are relative elsewhere.
  const time = (key: string) =>
    format_date_pattern(to_local_datetime_input(record[key]) ?? '', { ...dateFormat, relative: false });
  // Read ahead of the markup because an empty text removes these two rows altogether, whereas
  // other empty fields keep their row with a placeholder.
  const [actor, deleted_by] = [value_text(record.ingestion_actor), value_text(record.deleted_by)];
  // The chunk count goes straight into a `MetaRow` and is tested with `??`, so 0 remains a valid
  // count. `FieldRow` tests for any falsy child and would replace that 0 with its placeholder.
  return (
    <dl className={SHEET_GRID_CLASSES}>
      <FieldRow field="created_at">{time('created_at')}</FieldRow>
      <FieldRow field="processed_at" empty={t('documentation.document_meta_panel.pending_processing')}>
        {time('processed_at')}
      </FieldRow>
      <FieldRow field="updated_at">{time('updated_at')}</FieldRow>
      {Boolean(record.deleted_at) && <FieldRow field="deleted_at">{time('deleted_at')}</FieldRow>}
      <FieldRow field="status">
        <span className="flex flex-wrap gap-1 py-0.5">
          <Badge size="compact" tone={status?.tone} processState={status?.processState}>
            {status?.label ?? value_text(record.status)}
          </Badge>
          {has_undetermined_structure(record) && (
            <Badge size="compact" icon={null}>
              {t('documentation.document_meta_panel.structure_undetermined')}
            </Badge>
          )}
        </span>
      </FieldRow>
      <MetaRow label={t('documentation.document_meta_panel.chunks')} icone={field_type_icon('number')}>
        {chunks.data ?? <Unread query={chunks} />}
      </MetaRow>
      <FieldRow field="ingestion_origin">
        {enum_value_label(document_field('ingestion_origin'), record.ingestion_origin)}
      </FieldRow>
      <FieldRow field="lot" empty={t('documentation.document_meta_panel.no_batch')}>
        {record.lot}
      </FieldRow>
      {actor && (
        <FieldRow field="ingestion_actor" code>
          {actor}
        </FieldRow>
      )}
      <FieldRow field="modules">
        {text_values(record.modules)
          .map((id) => enum_value_label(document_field('modules'), id))
          .join(' · ')}
      </FieldRow>
      {deleted_by && (
        <FieldRow field="deleted_by" code>
          {deleted_by}
        </FieldRow>
      )}
    </dl>
  );
}

type FieldRowProps = {
  /** The key of the documents field that gives the row its label and icon. */
  field: string;
  /**
   * Takes the place of the descriptor's own label.
   */
  label?: string;
  /** An identifier or a path: stacked, in a fixed-width font. */
  code?: boolean;
  /**
   * Placeholder text for an empty value, when the general "not provided" would say too little.
   */
  empty?: string;
  children: ReactNode;
};

/**
 * The placeholder appears for any falsy child: null, undefined, an empty text, but also 0 or
 * false. Pass a number as text if zero has a meaning. An element counts as filled even if it
 * renders nothing.
 */
export function FieldRow({ field, label, code = false, empty, children }: FieldRowProps) {
  const t = useTranslate();
  const descriptor = document_field(field);
  return (
    <MetaRow
      label={label ?? descriptor.label}
      icone={column_icon(descriptor)}
      type={descriptor.type}
      stacked={code}
      mono={code}
    >
      {children || <MetaPlaceholder>{empty ?? t('documentation.document_meta_panel.not_provided')}</MetaPlaceholder>}
    </MetaRow>
  );
}

/** In place of a value that is still being read, or could not be. */
function Unread({ query }: { query: Pick<UseQueryResult, 'isError'> }) {
  const t = useTranslate();
  // Callers show this only when they have no usable value, so anything that isn't an error is
  // taken as still loading.
  return query.isError ? (
    <MetaPlaceholder>{t('documentation.document_meta_panel.read_unavailable')}</MetaPlaceholder>
  ) : (
    '…'
  );
}
