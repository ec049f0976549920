import { type QueryClient, type QueryKey, useQueryClient } from '@tanstack/react-query';
import { useEffect } from 'react';
import { useQueryKeys } from '#renderer/app/backend/query-keys.ts';
import { read_document_view_classified } from '#renderer/app/clients/document-classifications.ts';
import { useOpenDocumentTab } from '#renderer/shell/state/document-tabs.ts';
import type { OpenRecordRequest } from '#renderer/shell/state/types.ts';

/** Reads the document afresh, then shows it in the active tab. A request that is replaced meanwhile opens nothing. */
export function DocumentRecordOpener({ request, done }: { request: OpenRecordRequest; done: () => void }) {
  const client = useQueryClient();
  const keys = useQueryKeys();
  const { open } = useOpenDocumentTab();

  useEffect(() => {
    let is_current = true;
    const id = request.row_id;
    void refresh_document_view(client, keys.documentView(id), id).then((title) => {
      if (!is_current) return;
      open({ id, title }, { newTab: false });
      done();
    });
    return () => {
      is_current = false;
    };
  }, [request, done, client, keys, open]);

  return null;
}

/** Returns the document's title, by which it is also remembered among the recent ones. */
async function refresh_document_view(client: QueryClient, queryKey: QueryKey, id: string): Promise<string | undefined> {
  try {
    await client.invalidateQueries({ queryKey, exact: true, refetchType: 'none' });
    const view = await client.fetchQuery({ queryKey, queryFn: () => read_document_view_classified(id) });
    return view?.title;
  } catch {
    // The document is still opened: its view reads it again and shows the error.
    client.removeQueries({ queryKey, exact: true });
    return undefined;
  }
}
