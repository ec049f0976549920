import { useQueryClient } from '@tanstack/react-query';
import { useCallback, useEffect, useRef, useState } from 'react';
import { useQueryKeys } from '#renderer/app/backend/query-keys.ts';
import { text_values } from '#renderer/core/views/model/unknown-values.ts';
import { useOpenDocumentTab } from '#renderer/shell/state/document-tabs.ts';
import { useRecordPanelActive } from '#renderer/shell/state/tab-context.ts';
import { LazyBoundary } from '#renderer/ui/lazy-boundary.tsx';
import { lazy_component } from '#renderer/ui/lazy-component.tsx';
import { documents_list_query } from '../data/documents-list.ts';
import type { Matter } from '../data/matters.ts';
import { useSharedLotImport } from '../import/batch-context.ts';
import { type ImportRow, lot_fully_created } from '../import/import-rows.ts';
import type { ProcessingTracker } from '../tracking/status-tracking.tsx';
import { INGESTION_IN_PROGRESS_VIEW } from '../views/system-views.ts';
import type { ExistingDocument, VersionTarget } from './wizard-props.ts';

const IngestWizard = lazy_component(async () => (await import('./ingest-wizard.tsx')).IngestWizard);

type IngestDialogHostOptions = {
  ouvert_au_depart?: boolean;
  /** Applies a view of the documents table, by its id. */
  appliquer_vue: (view_id: string) => void;
  /** The matter that the screen shows. New documents start out in it, and the screen stays on it. */
  current_matter: () => Matter | undefined;
  suivi: Pick<ProcessingTracker, 'republier' | 'republication_en_cours'>;
  restaurer_et_attendre: (document: ExistingDocument) => Promise<unknown>;
};

type Opening = { version?: VersionTarget; matter?: Matter };

/**
 * Opens the import wizard from a screen, and closes it as soon as every file of its batch has a row in the library. It
 * leaves the window with the screen's tab, and comes back with it.
 */
export function useIngestDialogHost(options: IngestDialogHostOptions) {
  const { ouvert_au_depart = false, appliquer_vue, current_matter, suivi, restaurer_et_attendre } = options;
  const client = useQueryClient();
  const keys = useQueryKeys();
  const store = useSharedLotImport();
  const { open: open_document } = useOpenDocumentTab();
  const is_tab_active = useRecordPanelActive();
  const [opening, set_opening] = useState<Opening | null>(ouvert_au_depart ? {} : null);

  useEffect(() => (opening && !opening.version ? store.fermer_assistant : undefined), [opening, store]);

  const latest = useRef({ opening, is_tab_active });
  useEffect(() => {
    latest.current = { opening, is_tab_active };
  }, [opening, is_tab_active]);

  const ouvrir_version = useCallback(
    ({ id, title }: ExistingDocument) => {
      const row = client.getQueryData(documents_list_query(keys).queryKey)?.find((listed) => listed.id === id);
      const version = { document_id: id, title, tags: text_values(row?.tags), document_date: row?.document_date };
      set_opening({ version });
    },
    [client, keys],
  );

  /** `row` tells this batch from an earlier one that the store may still be sending. */
  function watched<Result>(row: ImportRow | undefined, start: () => Promise<Result>): Promise<Result> {
    const stop = store.subscribe(() => {
      const { lot } = store.getSnapshot();
      if (!lot?.some(({ cle }) => cle === row?.cle) || !lot_fully_created(lot)) return;
      stop();
      if (latest.current.opening !== opening) return;
      set_opening(null);
      // A user who has left the tab is at work elsewhere by now.
      if (!INGESTION_IN_PROGRESS_VIEW || opening?.matter || !latest.current.is_tab_active) return;
      appliquer_vue(INGESTION_IN_PROGRESS_VIEW.id);
    });
    return start().finally(stop);
  }

  return {
    ouvert: opening !== null,
    ouvrir_ajout: useCallback(() => set_opening({ matter: current_matter() }), [current_matter]),
    ouvrir_version,
    rendu: opening && (
      <LazyBoundary fallback={null}>
        <IngestWizard
          key={opening.version?.document_id}
          versionOf={opening.version}
          matter={opening.matter}
          pending={suivi.republication_en_cours}
          onClose={() => set_opening(null)}
          schedule_batch={(rows, base, send) => watched(rows[0], () => store.lancer_a_la_suite(rows, base, send))}
          schedule_retry={(rows, send) => watched(rows[0], () => store.reprendre_lignes(rows, send))}
          schedule_version={suivi.republier}
          // In place of this tab, it would end the wizard.
          onOpenExisting={(document) => open_document(document, { newTab: true })}
          onRestoreExisting={restaurer_et_attendre}
          onRemoveBatchSource={store.retirer_source}
        />
      </LazyBoundary>
    ),
  };
}
