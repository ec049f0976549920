/*
 * Draws the headings of a document as a list, or whatever has to stand in its place. The reads
 * come from the host or from the panel's own hook; structure_panel_state reduces them to one
 * state, and StructureContent picks a skeleton, an error, an explanation, a note or the list by
 * it. The list follows the reading position in the store and marks the entries whose path ends
 * with it. A click hands the entry's path and page to onNavigate, and the panel itself scrolls
 * nothing.
 */
import { useQuery } from '@tanstack/react-query';
import { memo, useMemo } from 'react';
import { useQueryKeys } from '#renderer/app/backend/query-keys.ts';
import { error_user_message } from '#renderer/app/errors/capability-error.ts';
import type { ReadingPositionStore } from '#renderer/core/records/slots/record-panel-entry.ts';
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { EmptyState } from '#renderer/ui/empty-state.tsx';
import { ErrorState } from '#renderer/ui/error-state.tsx';
import { ListView } from '#renderer/ui/list-view.tsx';
import { merge_classes } from '#renderer/ui/merge-classes.ts';
import { PendingState } from '#renderer/ui/pending-state.tsx';
import { document_failure_key } from '../data/document-metadata.ts';
import { document_view_query } from '../data/document-queries.ts';
import type { OutlineNode } from './outline.ts';
import { ends_with_path, type HeadingPath, useReadingPosition } from './reading-position.ts';
import { TextSkeleton } from './text-skeleton.tsx';
import { type DocumentStructureReads, structure_panel_state, useDocumentStructure } from './use-document-structure.ts';

/** Where the focus goes when the outline opens as an overlay. */
export const STRUCTURE_FOCUS_SELECTORS = [
  '[data-slot="structure-node"] [aria-current="location"]',
  '[data-slot="structure-node"] button',
];
/** A longer outline is drawn only where it is visible. */
const PLAIN_LIST_MAX = 300;
/**
 * The estimate in pixels given to the virtualized list. It equals the 24px floor of an entry's
 * min-height, so the two should change together.
 */
const ENTRY_HEIGHT = 24;

/**
 * The page is the first one of the section, and is null when no passage under it has a page.
 */
export type NavigateToSection = (path: HeadingPath, page?: number | null) => void;

export type DocumentStructurePanelProps = {
  documentId: string;
  /** Without it the entries are plain text. */
  onNavigate?: NavigateToSection;
  /** Without a header, and no taller than its content. */
  embedded?: boolean;
  hideCounts?: boolean;
  /**
   * Without a store the position stays empty and no entry is marked.
   */
  positionStore?: ReadingPositionStore;
  /** The host's own reads; the panel then makes none. */
  lecture?: DocumentStructureReads;
};

export function DocumentStructurePanel({
  documentId,
  embedded = false,
  lecture,
  ...list
}: DocumentStructurePanelProps) {
  const t = useTranslate();
  // A hook can't be called conditionally, so it runs even when the host passes its reads, but
  // disabled.
  const own_reads = useDocumentStructure(documentId, { enabled: !lecture });
  const reads = lecture ?? own_reads;
  return (
    <div data-slot="document-structure-panel" className={merge_classes('flex min-h-0 flex-col', !embedded && 'h-full')}>
      {!embedded && (
        <header data-slot="structure-header" className="border-border-subtle border-b p-2 font-semibold text-small">
          {t('documentation.document_structure_panel.title')}
        </header>
      )}
      {reads.isProcessing && (
        <PendingState
          labelled
          className="p-2"
          label={t('documentation.document_structure_panel.refresh_in_progress')}
        />
      )}
      <StructureContent document_id={documentId} reads={reads} {...list} />
    </div>
  );
}

/**
 * These props pass untouched through the panel and StructureContent to the list, which keeps
 * positionStore and hands the rest to the entries.
 */
type ListProps = Pick<DocumentStructurePanelProps, 'onNavigate' | 'hideCounts' | 'positionStore'>;

/** Another extraction is only advised where it can run and help. */
function MissingStructure({ document_id, reads }: { document_id: string; reads: DocumentStructureReads }) {
  const t = useTranslate();
  // The document itself is read only here, once there is no outline to draw, because the outline's
  // reads don't tell whether it is in the trash.
  const { data: view, isPending } = useQuery(document_view_query(useQueryKeys(), document_id));
  // The trash comes before both the empty and the failed case: a trashed document has to be
  // restored before any other advice is of use.
  if (view?.deleted_at) return <EmptyState title={t('core.document_deletion.restore_first')} />;
  // The advice waits until the document is read, as it may turn out to be trashed, and stays away
  // while an extraction is running.
  if (structure_panel_state(reads) === 'vide') {
    return (
      <EmptyState
        title={t('documentation.document_structure_panel.empty')}
        description={!isPending && !reads.isProcessing && t('documentation.document_structure_panel.empty_description')}
      />
    );
  }
  // A file that can't be read, or never came, has a reason that says what to do.
  const reason = view && view.content_markdown === null && document_failure_key(view);
  // With a known reason the message carries it and the hint about the actions is dropped. If the
  // document has content or hasn't been read yet, the general message and the hint appear.
  return (
    <ErrorState
      data-slot="structure-failed"
      className="m-2"
      message={
        reason
          ? t('documentation.document_view.body_failed', { reason: t(reason) })
          : t('documentation.document_structure_panel.failed')
      }
      detail={reason ? undefined : t('documentation.document_structure_panel.actions_hint')}
    />
  );
}

type StructureContentProps = ListProps & { document_id: string; reads: DocumentStructureReads };

function StructureContent({ document_id, reads, ...list }: StructureContentProps) {
  const t = useTranslate();
  // The outline is absent until it has been read, so both values need a default for the states
  // that come before it.
  const { nodes = [], degradedChunks: count = 0 } = reads.outline ?? {};
  switch (structure_panel_state(reads)) {
    case 'chargement':
      return (
        <TextSkeleton
          className="p-2"
          label={reads.isProcessing ? undefined : t('documentation.document_structure_panel.loading')}
        />
      );
    case 'erreur':
      return (
        <ErrorState
          className="m-2"
          message={t('documentation.document_structure_panel.unavailable')}
          detail={error_user_message(reads.query.error)}
          retry={reads.query.refetch}
        />
      );
    // Both states go to one component because each must look for the trash first; it then tells
    // them apart by asking for the state again.
    case 'echec':
    case 'vide':
      return <MissingStructure document_id={document_id} reads={reads} />;
    // Here the count of passages under no heading is the whole message, whereas beside a drawn
    // outline it is just a footer, and only when above zero.
    case 'degrade':
      return (
        <p data-slot="structure-degraded" className="p-2 text-small text-text-secondary">
          {t('documentation.document_structure_panel.degraded', { count })}
        </p>
      );
    case 'plan':
      return (
        <>
          <OutlineList nodes={nodes} {...list} />
          {count > 0 && (
            <p className="border-border-subtle border-t p-2 text-meta text-text-secondary">
              {t('documentation.document_structure_panel.orphan_footer', { count })}
            </p>
          )}
        </>
      );
  }
}

function OutlineList({ nodes, positionStore, ...entry }: ListProps & { nodes: readonly OutlineNode[] }) {
  // Subscribing here, and not in each entry, means one listener for the list however long it is.
  const position = useReadingPosition(positionStore);
  // A heading may repeat under the same parent, so the key alone could clash. Two nodes with the
  // key A at places 0 and 3 become 0:A and 3:A.
  const keys = useMemo(() => nodes.map(({ key }, index) => `${index}:${key}`), [nodes]);
  const list = {
    items: nodes,
    role: 'list',
    itemRole: 'listitem',
    getItemKey: (_: OutlineNode, index: number) => keys[index] ?? index,
    // The position holds at most the last levels of the breadcrumb, hence the comparison with the
    // end of the path. A node at A, B, C, D is current when the position is B, C, D.
    renderItem: (node: OutlineNode) => (
      <OutlineEntry node={node} current={ends_with_path(node.path, position)} {...entry} />
    ),
  };
  // An outline of 300 entries is still drawn whole; from 301 on the list is virtualized and needs
  // a bounded height of its own to know what is visible.
  if (nodes.length > PLAIN_LIST_MAX) {
    return <ListView {...list} estimateSize={ENTRY_HEIGHT} className="max-h-screen min-h-0 p-1" />;
  }
  return <ListView {...list} virtualized={false} className="min-h-0 overflow-y-auto p-1" />;
}

type OutlineEntryProps = Omit<ListProps, 'positionStore'> & { node: OutlineNode; current: boolean };

/**
 * Each move of the reading position renders the list again. Thanks to memo only the entries whose
 * current flag flips are drawn anew, as long as the host keeps the same onNavigate function
 * between renders.
 */
const OutlineEntry = memo(function OutlineEntry({ node, current, onNavigate, hideCounts }: OutlineEntryProps) {
  const t = useTranslate();
  const path = node.path.join(' › ');
  return (
    <div
      data-slot="structure-node"
      data-depth={node.depth}
      data-current={current || undefined}
      title={path}
      className={merge_classes(
        'flex min-h-[max(var(--row-h),24px)] items-center rounded-sm px-1 text-small',
        onNavigate && 'hover:bg-accent-subtle',
        node.structural && 'text-text-secondary',
        current && 'font-medium text-accent',
      )}
    >
      <OutlineIndent depth={node.depth} />
      {onNavigate ? (
        <button
          type="button"
          title={node.label}
          aria-label={t('documentation.document_structure_panel.navigate_section', { path })}
          aria-current={current ? 'location' : undefined}
          className="min-w-0 flex-1 cursor-pointer self-stretch truncate rounded-sm px-1 text-start -outline-offset-2"
          onClick={() => onNavigate(node.path, node.page)}
        >
          {node.label}
        </button>
      ) : (
        <span className="min-w-0 flex-1 truncate px-1">{node.label}</span>
      )}
      {!hideCounts && node.count > 0 && (
        <span
          data-slot="structure-count"
          className="rounded-sm bg-surface-sunken px-1 font-normal text-kbd text-text-secondary tabular-nums"
        >
          {node.count}
        </span>
      )}
    </div>
  );
});

/**
 * The width grows with the depth: an entry at depth 2 is set in by twice the indent, one at depth
 * 0 not at all.
 */
function OutlineIndent({ depth }: { depth: number }) {
  return (
    <span aria-hidden="true" className="shrink-0" style={{ width: `calc(${depth} * var(--disclosure-indent))` }} />
  );
}
