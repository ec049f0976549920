/*
 * Providers that sit near the root and hand documentation features to the screens below them. One
 * passes down a prebuilt conversation element together with the draft of its question, one passes
 * down the table readers built from the query client and keys, and one mounts the hosts that open
 * documents and searches beside its children.
 */
import { useQueryClient } from '@tanstack/react-query';
import { type ReactNode, useMemo } from 'react';
import { useQueryKeys } from '#renderer/app/backend/query-keys.ts';
import { InspectorConversationContext } from '#renderer/core/records/inspector/inspector-tabs.tsx';
import { SqlSourcesContext } from '#renderer/core/records/slots/sql-sources.ts';
import { documentation_table_readers } from '#renderer/modules/documentation/library/table-readers.ts';
import { QuestionDraftProvider } from '#renderer/modules/documentation/search/question-draft.tsx';
import { SearchTabController } from '#renderer/modules/documentation/search/search-tab-controller.tsx';
import { OpenDocumentRequestHost } from '#renderer/shell/workspace/open-document-host.tsx';
import { lazy_component } from '#renderer/ui/lazy-component.tsx';
import { UnsavedPlaceContext } from '#renderer/ui/unsaved-input.ts';

/**
 * The dynamic import keeps the conversation code out of the initial load until the view is first
 * rendered.
 */
const ConversationView = lazy_component(
  async () => (await import('#renderer/modules/documentation/search/conversation-view.tsx')).ConversationView,
);

/** One element for the life of the page, so that no render above it draws it again. No tab takes it along. */
const CONVERSATION = (
  <UnsavedPlaceContext value={null}>
    <ConversationView />
  </UnsavedPlaceContext>
);

export function PrebuiltElementProvider({ children }: { children: ReactNode }) {
  // The conversation element mounts wherever a consumer below places it, therefore still inside
  // the draft provider.
  return (
    <QuestionDraftProvider>
      <InspectorConversationContext value={CONVERSATION}>{children}</InspectorConversationContext>
    </QuestionDraftProvider>
  );
}

export function SqlSourcesProvider({ children }: { children: ReactNode }) {
  const keys = useQueryKeys();
  const client = useQueryClient();
  // The memo keeps one context value while client and keys stay the same; a new object would
  // redraw each consumer.
  const sources = useMemo(() => documentation_table_readers(client, keys), [client, keys]);
  return <SqlSourcesContext value={sources}>{children}</SqlSourcesContext>;
}

/** Opens the documents and the searches that the screens below ask for through the shell. */
export function DocumentOpenProvider({ children }: { children: ReactNode }) {
  return (
    <>
      <OpenDocumentRequestHost />
      <SearchTabController />
      {children}
    </>
  );
}
