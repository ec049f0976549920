import { useQueryClient } from '@tanstack/react-query';
import { useEffect, useState } from 'react';
import { useQueryKeys } from '#renderer/app/backend/query-keys.ts';
import { follow_ended_runs } from '../data/ended-runs.ts';
import { report_failed_uploads, request_upload_reservations } from '../data/ingest-client.ts';
import type { Matter } from '../data/matters.ts';
import { pending_lot_document_ids } from './batch-snapshot.ts';
import { create_lot_import_store, type LotImportStore } from './batch-store.ts';
import { track_batch_documents } from './batch-tracking.ts';
import { watch_page_exit } from './page-exit.ts';

/** Creates an import store and connects it to the back end and the query cache. It is emptied on unmount. */
export function useLotImport(): LotImportStore {
  const client = useQueryClient();
  const keys = useQueryKeys();
  const [store] = useState(() => create_lot_import_store());

  useEffect(() => {
    store.configurer({
      // The wizard has read them by the time a row can name one.
      dossiers: () => client.getQueryData<Matter[]>(keys.dossiers) ?? [],
      rafraichir() {
        void client.invalidateQueries({ queryKey: keys.documents.root });
        void client.invalidateQueries({ queryKey: keys.operationsRecent });
      },
      envoi: { reserver: request_upload_reservations, signaler: report_failed_uploads },
    });
    return track_batch_documents(store, client, keys);
  }, [store, client, keys]);
  useEffect(
    () => follow_ended_runs(client, keys, () => pending_lot_document_ids(store.getSnapshot()).length > 0),
    [store, client, keys],
  );
  useEffect(() => watch_page_exit(store), [store]);
  useEffect(() => store.vider, [store]);
  return store;
}
