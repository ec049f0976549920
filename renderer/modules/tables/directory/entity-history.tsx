import { useCallback, useMemo } from 'react';
import { useQueryKeys } from '#renderer/app/backend/query-keys.ts';
import { useRevisionedRead } from '#renderer/core/entities/use-revisioned-read.ts';
import { useMembers } from '#renderer/core/records/sheet/use-members.ts';
import { ViewWidget } from '#renderer/core/views/host/view-widget.tsx';
import { useLocale, useTranslate } from '#renderer/i18n/use-translate.ts';
import { type EntityHistory, read_entity_history } from './directory-reads.ts';
import {
  entity_history_fields,
  history_row,
  history_row_id,
  is_identifier_history_row,
  is_sensitive_history_row,
} from './history-rows.ts';
import { PanelNotice, panel_view } from './panel-view.tsx';

export const ATTRIBUTE_HISTORY_WIDGET_KIND = 'annuaire:attribute_history';

const VIEW = panel_view(ATTRIBUTE_HISTORY_WIDGET_KIND, 'attribute-history', 'directory.panel.history', {
  sorts: [{ key: 'created_at', desc: true }],
});

/** Every change of an entity's attributes: when, by whom, and the values before and after. */
export function EntityHistoryWidget({ noeudId, title }: { noeudId: string; title?: string }) {
  const t = useTranslate();
  const { data, loading, failure, retry } = useEntityHistory(noeudId);
  const { name_of } = useMembers();
  const fields = useMemo(() => entity_history_fields(t), [t]);
  const rows = useMemo(
    () => data?.lignes.map((line) => history_row(line, data.label_map, name_of, t)) ?? [],
    [data, name_of, t],
  );
  const on_retry = useCallback(() => void retry(), [retry]);

  const notices = [
    data?.tronque && t('directory.history_widget.partial', { count: data.limite }),
    rows.some(is_sensitive_history_row) && t('directory.history_widget.sensitive_notice'),
    rows.some(is_identifier_history_row) && t('directory.history_widget.identifier_warning'),
  ].filter((notice) => typeof notice === 'string');

  return (
    <ViewWidget
      {...VIEW}
      title={title ?? t('directory.panel.history')}
      descriptors={fields}
      data={rows}
      getRowId={history_row_id}
      isLoading={loading}
      isError={failure !== null && rows.length === 0}
      errorMessage={failure?.message}
      onRetry={on_retry}
      emptyTitle={t('directory.history_widget.empty_title')}
      emptyDescription={t('directory.history_widget.empty_description')}
      sourceNotice={
        notices.length > 0 && (
          <PanelNotice>
            {notices.map((notice) => (
              <p key={notice}>{notice}</p>
            ))}
          </PanelNotice>
        )
      }
    />
  );
}

function useEntityHistory(noeud_id: string) {
  const root = [...useQueryKeys().entites.root, 'historique', noeud_id, useLocale()];
  return useRevisionedRead({
    key: (fingerprint) => (fingerprint === undefined ? root : [...root, fingerprint]),
    read: (signal) => read_entity_history(noeud_id, signal),
    fingerprint: history_fingerprint,
  });
}

/** The rows count too: a second change of one attribute brings no new label, and the long-lived copy would hide it. */
function history_fingerprint({ revision_fingerprint, lignes }: EntityHistory): string {
  return [revision_fingerprint, ...lignes.map(({ id }) => id)].join('|');
}
