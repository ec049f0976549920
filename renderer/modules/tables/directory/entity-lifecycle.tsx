import { useQuery } from '@tanstack/react-query';
import { useCallback, useMemo } from 'react';
import {
  LIFE_STATE_PRECISIONS,
  LIFE_STATES,
  type LifeState,
  type LifeStatePrecision,
} from '#contract/directory/entity-records.ts';
import { QUERY_FRESHNESS } from '#renderer/app/backend/freshness.ts';
import { type QueryKeys, useQueryKeys } from '#renderer/app/backend/query-keys.ts';
import { ViewWidget } from '#renderer/core/views/host/view-widget.tsx';
import type { FieldDescriptor } from '#renderer/core/views/model/types.ts';
import type { TextKey } from '#renderer/i18n/translate.ts';
import { type Translate, useTranslate } from '#renderer/i18n/use-translate.ts';
import { evaluate_entity_lifecycle } from './directory-reads.ts';
import { PanelNotice, panel_view } from './panel-view.tsx';

export const EVALUATE_LIFECYCLE_CAPABILITY = 'entites.evaluer_cycle_de_vie';
const UNCERTAIN_SUFFIX = '_uncertain';

export const LIFECYCLE_STATUS_LABELS: Record<LifeState, TextKey> = {
  actif: 'directory.lifecycle_status.active',
  cesse: 'directory.lifecycle_status.ceased',
  decede: 'directory.lifecycle_status.deceased',
  inconnu: 'directory.lifecycle_status.unknown',
  sans_objet: 'directory.lifecycle_status.not_applicable',
};

export const LIFECYCLE_PRECISION_LABELS: Record<LifeStatePrecision, TextKey> = {
  complet: 'directory.lifecycle_precision.complete',
  sans_date_deces: 'directory.lifecycle_precision.no_death_date',
  sans_date_cessation: 'directory.lifecycle_precision.undated_cessation',
  date_deces_protegee: 'directory.lifecycle_precision.protected_death_date',
  date_deces_illisible: 'directory.lifecycle_precision.protected_death_date',
  etat_administratif_absent: 'directory.lifecycle_precision.no_registration_status',
  nature_sans_cycle_de_vie: 'directory.lifecycle_precision.no_lifecycle',
  noeud_introuvable: 'directory.lifecycle_precision.entity_not_found',
  aucun_noeud: 'directory.lifecycle_precision.no_entity',
};

const VIEW = panel_view(EVALUATE_LIFECYCLE_CAPABILITY, 'entity-lifecycle', 'directory.panel.lifecycle');

const lifecycle_query = (keys: QueryKeys, entity_id: string) => ({
  queryKey: [...keys.entites.root, 'cycle-de-vie', entity_id],
  queryFn: () => evaluate_entity_lifecycle(entity_id),
  staleTime: QUERY_FRESHNESS.liste,
});

/** Whether a person is alive or a company in business, and how sure that is. */
export function EntityLifecycleWidget({ entity_id }: { entity_id: string }) {
  const t = useTranslate();
  const { data, isPending, error, refetch } = useQuery(lifecycle_query(useQueryKeys(), entity_id));
  const fields = useMemo(() => entity_lifecycle_fields(t), [t]);
  const rows = useMemo(
    () => (data ? [{ ...data, id: entity_id, etat: data.certain ? data.etat : data.etat + UNCERTAIN_SUFFIX }] : []),
    [data, entity_id],
  );
  const retry = useCallback(() => void refetch(), [refetch]);

  return (
    <ViewWidget
      {...VIEW}
      title={t('directory.panel.lifecycle')}
      descriptors={fields}
      data={rows}
      isLoading={isPending}
      isError={error !== null}
      errorMessage={error?.message}
      onRetry={retry}
      emptyTitle={t('directory.panel.lifecycle_unavailable_no_data')}
      sourceNotice={data?.acquittement_requis && <PanelNotice>{t('directory.panel.action_required')}</PanelNotice>}
      // The error state, with its button, is taller than the one row.
      bodyHeight={error ? '16rem' : '10rem'}
    />
  );
}

function entity_lifecycle_fields(t: Translate): FieldDescriptor[] {
  const states = LIFE_STATES.map((value) => ({ value, label: t(LIFECYCLE_STATUS_LABELS[value]) }));
  const uncertain_states = states.map(({ value, label }) => ({
    value: value + UNCERTAIN_SUFFIX,
    label: t('directory.panel.lifecycle_unknown', { state: label }),
  }));
  return [
    {
      key: 'etat',
      label: t('directory.lifecycle_fields.status'),
      type: 'enum',
      editable: false,
      enumValues: [...states, ...uncertain_states],
    },
    { key: 'date', label: t('directory.lifecycle_fields.date'), type: 'date', editable: false },
    {
      key: 'precision',
      label: t('directory.lifecycle_fields.precision'),
      type: 'enum',
      editable: false,
      enumValues: LIFE_STATE_PRECISIONS.map((value) => ({ value, label: t(LIFECYCLE_PRECISION_LABELS[value]) })),
    },
  ];
}
