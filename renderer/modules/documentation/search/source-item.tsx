import { useContext } from 'react';
import { ConverseSource } from '#contract/documents/conversation.ts';
import { EntityContextMenu } from '#renderer/core/records/inspector/entity-context-menu.tsx';
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { useObjectActions } from '#renderer/manifest/runtime/use-object-actions.ts';
import { Icon } from '#renderer/ui/icons/icon.tsx';
import { CitationLink } from './citation-link.tsx';
import { DOCUMENT_DELETE_REQUEST_CONTEXT } from './document-delete.tsx';
import { passage_ref, useOpenChunk } from './open-chunk.tsx';

/** A surface hands over any item; anything but a cited source shows nothing. */
export function SurfaceSourceItem({ item }: { item: unknown }) {
  const source = ConverseSource.safeParse(item).data;
  return source && <ConversationSourceItem source={source} />;
}

/** One cited source under an answer. */
export function ConversationSourceItem({ source }: { source: ConverseSource }) {
  const t = useTranslate();
  const request_delete = useContext(DOCUMENT_DELETE_REQUEST_CONTEXT);
  const { actionsFor, errorToast } = useObjectActions();
  const title = source.title ?? source.heading_path.at(-1) ?? t('conversation.source_item.document');
  const { open_in_new_tab } = useOpenChunk(source, title, source.quote);
  const reference = passage_ref(source, title);
  const actions = actionsFor(reference, {
    openChunk: open_in_new_tab,
    requestDelete: request_delete && (({ id }) => request_delete({ id, title: source.title ?? '' })),
  });
  return (
    <>
      <EntityContextMenu entityRef={reference} actions={actions}>
        <div data-slot="conversation-source" className="flex min-w-0 items-center gap-2">
          <span className="flex shrink-0 items-center gap-0.5 font-medium text-accent text-meta tabular-nums">
            <Icon.FileText className="size-3" />[{source.marker}]
          </span>
          <CitationLink passage={source} excerpt={source.quote} unnamed={title} />
        </div>
      </EntityContextMenu>
      {errorToast}
    </>
  );
}
