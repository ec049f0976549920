import { useQuery } from '@tanstack/react-query';
import { useEffect, useMemo, useRef } from 'react';
import type { SearchHit } from '#contract/documents/search.ts';
import { QUERY_FRESHNESS } from '#renderer/app/backend/freshness.ts';
import { useQueryKeys } from '#renderer/app/backend/query-keys.ts';
import { read_document_record } from '#renderer/app/clients/documents-read.ts';
import { MarkdownView } from '#renderer/core/files/markdown-view.tsx';
import { SlotHost } from '#renderer/core/records/slots/slot-host.tsx';
import { useWriteDate } from '#renderer/core/views/templates/use-date-pattern.ts';
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { record_panel_for_role } from '#renderer/manifest/record-panels.ts';
import { LocalGraphView } from '#renderer/modules/classification/graph/local-graph-view.tsx';
import { useSetInspectorPanels } from '#renderer/shell/state/inspector-panels.ts';
import { useRecordPanelActive } from '#renderer/shell/state/tab-context.ts';
import { Disclosure } from '#renderer/ui/disclosure.tsx';
import { InlineAlert } from '#renderer/ui/inline-alert.tsx';
import { clear_cited_highlight, highlight_cited_passage, reveal_citation } from '../reader/cited-passage.ts';
import { TextSkeleton } from '../reader/text-skeleton.tsx';
import { TrashedDocumentNotice } from '../reader/trashed-document-notice.tsx';
import { validity_text } from './search-hits.ts';

/** A passage that a search found or that an answer cites. */
export type Passage = Pick<
  SearchHit,
  'document_id' | 'heading_path' | 'index_chunk' | 'page' | 'validity_date' | 'validity_precision' | 'content'
> & { title?: string };

type ChunkViewerProps = { passage: Passage; excerpt?: string | null };

/** A passage inside its whole document, with the cited words highlighted. */
export function ChunkViewer({ passage, excerpt }: ChunkViewerProps) {
  const t = useTranslate();
  const { document_id, heading_path, page } = passage;
  const { data: record, isPending } = useQuery({
    queryKey: useQueryKeys().documentRaw(document_id),
    queryFn: () => read_document_record(document_id, 'source'),
    staleTime: QUERY_FRESHNESS.detail,
  });
  const title = (typeof record?.title === 'string' && record.title) || t('search.chunk_viewer.sourced_document');
  const markdown = record?.content_markdown;
  const whole = typeof markdown === 'string' && /\S/.test(markdown) ? markdown : null;
  const text = isPending ? null : (whole ?? passage.content);
  const column = useCitedColumn(text, whole !== null, heading_path, excerpt);
  const outline = useMemo(() => record_panel_for_role('record_structure', document_id), [document_id]);
  const date = validity_text(passage, useWriteDate());
  usePassageInspector(document_id, title);

  function navigate(path: unknown) {
    if (column.current && Array.isArray(path)) reveal_citation(column.current, { heading_path: path });
  }

  return (
    <article data-slot="chunk-viewer" className="flex h-full min-h-0 flex-col">
      {Boolean(record?.deleted_at) && <TrashedDocumentNotice />}
      <div className="shrink-0 border-border-subtle border-b px-5">
        <div className="mx-auto max-w-(--reading-width)">
          <header className="flex flex-col gap-0.5 pt-3 pb-1">
            <p className="truncate font-mono text-meta text-text-secondary">
              {heading_path.join(' › ') || t('search.chunk_viewer.document')}
            </p>
            <h1 className="wrap-anywhere line-clamp-2 font-semibold text-h4">{title}</h1>
            <p className="flex gap-3 text-meta text-text-secondary">
              {date && <span>{t('search.chunk_viewer.validity', { date })}</span>}
              {page !== null && <span>{t('search.chunk_viewer.page', { page: String(page) })}</span>}
            </p>
          </header>
          <Disclosure title={t('search.chunk_viewer.outline')} defaultOpen={false} nested>
            <div className="flex max-h-[30vh] flex-col overflow-y-auto">
              {outline && <SlotHost reference="shell.record_panel@1" {...outline} onNavigate={navigate} />}
            </div>
          </Disclosure>
        </div>
      </div>
      <div
        // biome-ignore lint/a11y/noNoninteractiveTabindex: the keyboard must be able to scroll it
        tabIndex={0}
        data-slot="chunk-body"
        data-main-focus
        className="relative min-h-0 flex-1 overflow-y-auto px-[14px] -outline-offset-2 [scrollbar-gutter:stable_both-edges]"
      >
        <div ref={column} className="mx-auto flex max-w-(--reading-width) flex-col gap-4 pt-4 pb-7">
          {text === null && <TextSkeleton label={t('search.chunk_viewer.loading_document')} />}
          {text !== null && whole === null && (
            <InlineAlert tone="info" slot="chunk-document-unavailable">
              {t('search.chunk_viewer.document_unavailable')}
            </InlineAlert>
          )}
          {/* Keyed, because a fallback highlight changes nodes that React would otherwise try to update. */}
          {text !== null && <MarkdownView key={text}>{text}</MarkdownView>}
        </div>
      </div>
    </article>
  );
}

/**
 * The page has one highlight: the visible tab takes it back, and a text that a colleague has changed, without moving the
 * reader a second time.
 */
function useCitedColumn(
  text: string | null,
  is_whole: boolean,
  heading_path: readonly string[],
  highlight: string | null | undefined,
) {
  const column = useRef<HTMLDivElement>(null);
  const active = useRecordPanelActive();
  const citation = useMemo(() => ({ heading_path, highlight, is_whole }), [heading_path, highlight, is_whole]);
  const revealed = useRef<unknown>(null);

  useEffect(() => {
    const root = column.current;
    if (!active || text === null || !root) return;
    const frame = requestAnimationFrame(() => {
      if (revealed.current !== citation) reveal_citation(root, citation);
      else if (citation.highlight) highlight_cited_passage(root, citation.highlight, { scroll: false });
      revealed.current = citation;
    });
    return () => {
      cancelAnimationFrame(frame);
      clear_cited_highlight();
    };
  }, [active, text, citation]);

  return column;
}

function usePassageInspector(document_id: string, subjectTitle: string) {
  const set_panels = useSetInspectorPanels();
  useEffect(() => {
    const metadata = record_panel_for_role('record_metadata', document_id);
    set_panels({
      mode: 'object',
      subjectTitle,
      meta: metadata && <SlotHost reference="shell.record_panel@1" fill_host {...metadata} />,
      graph: <LocalGraphView documentId={document_id} />,
    });
    return () => set_panels(null);
  }, [set_panels, document_id, subjectTitle]);
}
