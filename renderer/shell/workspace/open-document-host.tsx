import { useEffect, useRef } from 'react';
import { useOpenDocumentTab } from '#renderer/shell/state/document-tabs.ts';
import { useOpenDocRequest, useShellActions } from '#renderer/shell/state/shell-accessors.ts';

/** Serves the pending request to open a document: the active tab navigates to it. */
export function OpenDocumentRequestHost() {
  const request = useOpenDocRequest();
  const { open } = useOpenDocumentTab();
  const { ackOpenDocument, closeSettings } = useShellActions();
  const served_nonce = useRef<number>(undefined);

  useEffect(() => {
    if (!request || served_nonce.current === request.nonce) return;
    served_nonce.current = request.nonce;
    open({ id: request.id, title: request.title }, { newTab: false });
    ackOpenDocument(request.nonce);
    // The document would otherwise open unseen behind the settings.
    closeSettings();
  }, [request, open, ackOpenDocument, closeSettings]);

  return null;
}
