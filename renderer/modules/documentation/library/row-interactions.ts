import { useQuery, useQueryClient } from '@tanstack/react-query';
import { useCallback, useLayoutEffect, useMemo, useRef } from 'react';
import { useQueryKeys } from '#renderer/app/backend/query-keys.ts';
import { role_query } from '#renderer/app/clients/auth-identity.ts';
import type { Row } from '#renderer/core/views/model/types.ts';
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import type { ObjectActionHandlers } from '#renderer/manifest/runtime/object-actions.ts';
import type { RowInteractions, RowMenu } from '#renderer/modules/tables/sql/sql-table-props.ts';
import { useOpenDocumentTab } from '#renderer/shell/state/document-tabs.ts';
import { document_view_query } from '../data/document-queries.ts';
import type { DocumentLifecycleSurface, LifecycleDocument } from '../tracking/document-lifecycle.tsx';
import {
  consult_documents_menu_action,
  document_object_ref,
  document_status_of,
  document_title_of,
  row_identifier,
} from '../views/screen-rules.ts';

export type DocumentRowGestures = {
  cycle_vie: DocumentLifecycleSurface;
  ouvrir_ajout?: () => void;
  ouvrir_version?: (document: LifecycleDocument) => void;
};

const document_of = (row: Row): LifecycleDocument => ({ id: row_identifier(row), title: document_title_of(row) });

/** What the rows of the documents table offer. The results keep their identity while the gestures change. */
export function useDocumentRowInteractions(gestures: DocumentRowGestures) {
  const t = useTranslate();
  const client = useQueryClient();
  const keys = useQueryKeys();
  const { open } = useOpenDocumentTab();
  const latest = useRef(gestures);
  useLayoutEffect(() => {
    latest.current = gestures;
  });

  const { data: role, isError } = useQuery(role_query(keys));
  const admin = role === 'admin';
  const may_write = !isError && (admin || role === 'membre');

  const ouvrir = useCallback(
    (row: Row, options: { newTab: boolean } = { newTab: false }) => open(document_of(row), options),
    [open],
  );

  const interactions = useMemo<RowInteractions>(() => {
    const untitled = t('documentation.documentation_home.document');
    const named = (row: Row) => ({ title: document_title_of(row) || untitled });
    return {
      titre: document_title_of,
      statut: document_status_of,
      libelle_sans_titre: untitled,
      droits_processus: { ecriture: may_write, admin, raison_verrou: t('core.record_processes.write_refused') },
      libelle_ouvrir: (row) => t('documentation.documentation_home.open_row', named(row)),
      survol: (row) => void client.prefetchQuery(document_view_query(keys, row_identifier(row))),
      supprimer: {
        libelle: (row) => t('documentation.documentation_home.delete_row', named(row)),
        demander: (row) => latest.current.cycle_vie.request_delete(document_of(row)),
      },
      restaurer: {
        libelle: (row) => t('documentation.documentation_home.restore_row', named(row)),
        demander: (rows) => latest.current.cycle_vie.request_restore(...rows.map(document_of)),
      },
    };
  }, [t, client, keys, may_write, admin]);

  const menu = useMemo<RowMenu>(() => {
    const lifecycle = () => latest.current.cycle_vie;
    const interruption: ObjectActionHandlers = {
      prepare_object_action: (...call) => lifecycle().interruption.prepare_object_action(...call),
      on_object_outcome: (...call) => lifecycle().interruption.on_object_outcome(...call),
      requestInterrupt: (document) => lifecycle().interruption.requestInterrupt(document),
    };
    return {
      ref: document_object_ref,
      consulter: consult_documents_menu_action,
      echec: (error) => lifecycle().notify_menu_failure(error),
      contexte: (_row, mode) => ({
        ...(may_write && mode === 'actifs' && interruption),
        openDocument: (document) => open(document, { newTab: false }),
        editVersion: latest.current.ouvrir_version && ((document) => latest.current.ouvrir_version?.(document)),
        addToFonds: latest.current.ouvrir_ajout && (() => latest.current.ouvrir_ajout?.()),
        requestDelete: (document) => lifecycle().request_delete(document),
        requestRestore: (document) => lifecycle().request_restore(document),
        requestPurge: (document) => lifecycle().request_purge(document),
      }),
    };
  }, [may_write, open]);

  return { interactions, menu, ouvrir };
}
