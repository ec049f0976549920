import { useQuery } from '@tanstack/react-query';
import { useEffect } from 'react';
import { useQueryKeys } from '#renderer/app/backend/query-keys.ts';
import { role_query } from '#renderer/app/clients/auth-identity.ts';
import type { RecordPanelHost } from '#renderer/core/records/slots/record-panel-entry.ts';
import { SlotHost } from '#renderer/core/records/slots/slot-host.tsx';
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { type OwnedRecordPanel, record_panels_for_context } from '#renderer/manifest/record-panels.ts';
import { LocalGraphView } from '#renderer/modules/classification/graph/local-graph-view.tsx';
import { DOCUMENTS_MODULE_ID } from '#renderer/shell/state/document-tabs.ts';
import { useSetInspectorPanels } from '#renderer/shell/state/inspector-panels.ts';
import { useRetitleTabContent } from '#renderer/shell/state/shell-accessors.ts';
import { useRecordPanelTabId } from '#renderer/shell/state/tab-context.ts';
import { merge_classes } from '#renderer/ui/merge-classes.ts';
import { DOCUMENT_NATURE, DOCUMENTS_TABLE_ID } from '../data/document-tables.ts';
import { DocumentContent } from './document-content.tsx';
import { DocumentPreview } from './document-preview.tsx';
import { DocumentModeMenu } from './mode-menu.tsx';
import { TrashedDocumentNotice } from './trashed-document-notice.tsx';
import { type DocumentReader, useDocumentReader } from './use-document-reader.ts';

export type DocumentViewProps = {
  documentId: string;
  /** The title that the opener knows; shown until the document is read. */
  title: string;
  /** "object" fills a tab and feeds the inspector; "preview" sits inside an inspector. */
  mode?: 'object' | 'preview';
  /** The key of the hosting tab, which takes the document's title. */
  tabKey?: string;
};

/** The reader of one document. Nothing of its state carries over to another document. */
export function DocumentView(props: DocumentViewProps) {
  return <OneDocument key={props.documentId} {...props} />;
}

function OneDocument({ documentId, title, mode = 'object', tabKey }: DocumentViewProps) {
  const reader = useDocumentReader(documentId, title);
  return (
    <article data-slot="document-view" className="flex h-full min-h-0 flex-1 flex-col">
      {reader.record?.deleted_at && <TrashedDocumentNotice />}
      {mode === 'preview' ? (
        <DocumentPreview reader={reader} />
      ) : (
        <DocumentTab reader={reader} subjectTitle={title} tabKey={tabKey} />
      )}
    </article>
  );
}

function DocumentTab({
  reader,
  subjectTitle,
  tabKey,
}: {
  reader: DocumentReader;
  subjectTitle: string;
  tabKey?: string;
}) {
  useDocumentInspector(reader, subjectTitle);
  const tab_id = useRecordPanelTabId();
  const retitle = useRetitleTabContent();
  // While the document is being read, its title may be an outdated one from a list.
  const loaded_title = reader.query.isFetching ? '' : reader.record?.title.trim();
  useEffect(() => {
    if (tab_id && tabKey && loaded_title) retitle?.(tab_id, tabKey, loaded_title);
  }, [retitle, tab_id, tabKey, loaded_title]);

  return (
    <>
      <div className="shrink-0 border-border-subtle border-b px-5">
        <header
          data-slot="document-header"
          className={merge_classes(
            'mx-auto flex min-h-[calc(var(--frame)-1px)] items-center gap-3 py-2',
            reader.mode !== 'original' && 'max-w-(--reading-width)',
          )}
        >
          <h1 title={reader.title} className="wrap-anywhere line-clamp-2 min-w-0 flex-1 font-semibold text-h4">
            {reader.title}
          </h1>
          <DocumentModeMenu modes={reader.modes} value={reader.mode} onValueChange={reader.choose_mode} />
        </header>
      </div>
      <DocumentContent reader={reader} />
    </>
  );
}

/** Hands the document's outline, metadata, actions and graph to the inspector. */
function useDocumentInspector(reader: DocumentReader, subjectTitle: string) {
  const { document_id, query, record, position_store, navigate_to_section } = reader;
  const t = useTranslate();
  const set_panels = useSetInspectorPanels();
  const role = useQuery(role_query(useQueryKeys()));
  const may_write = role.isSuccess && (role.data === 'admin' || role.data === 'membre');
  const is_trashed = Boolean(record?.deleted_at);
  const writable = may_write && !query.isError && record?.deleted_at === null;

  useEffect(() => {
    const declared = record_panels_for_context({ table: DOCUMENTS_TABLE_ID }, DOCUMENTS_MODULE_ID);
    function mount(is_wanted: (panel: OwnedRecordPanel) => boolean, host?: RecordPanelHost) {
      const panel = declared.find(is_wanted);
      if (!panel) return undefined;
      return (
        <SlotHost
          reference="shell.record_panel@1"
          fill_host
          module_id={panel.module_id}
          panel_id={panel.id}
          consumer_id={DOCUMENTS_MODULE_ID}
          context={{ entity_id: document_id, entity_type: DOCUMENT_NATURE, table: DOCUMENTS_TABLE_ID }}
          record_panel_host={host}
        />
      );
    }
    const locked_reason = writable ? undefined : t('core.record_processes.write_refused');
    set_panels({
      mode: 'object',
      subjectTitle,
      plan: mount(is_structure_panel, { reading_position: position_store, on_navigate: navigate_to_section }),
      meta: mount(is_metadata_panel),
      actions: mount(is_actions_panel, { edit_permission: { writable, locked_reason } }),
      graph: <LocalGraphView documentId={document_id} isTrashed={is_trashed} />,
    });
  }, [set_panels, document_id, subjectTitle, writable, is_trashed, position_store, navigate_to_section, t]);
  useEffect(() => () => set_panels(null), [set_panels]);
}

const is_structure_panel = ({ panel_role }: OwnedRecordPanel) => panel_role === 'record_structure';
const is_metadata_panel = ({ panel_role }: OwnedRecordPanel) => panel_role === 'record_metadata';
const is_actions_panel = ({ id }: OwnedRecordPanel) => id === 'actions';
