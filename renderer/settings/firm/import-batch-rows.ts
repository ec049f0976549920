import type { ImportLot } from '#contract/documents/versions-and-lots.ts';
import { member_label } from '#renderer/app/clients/team.ts';
import { projection_column_descriptors } from '#renderer/core/processes/projection-columns.ts';
import { to_local_datetime_input } from '#renderer/core/views/model/date-patterns.ts';
import type { FieldDescriptor } from '#renderer/core/views/model/types.ts';
import type { Translate } from '#renderer/i18n/use-translate.ts';
import { merge_column_presentations } from '#renderer/manifest/runtime/declared-projections.ts';
import { batch_label } from '#renderer/modules/documentation/data/document-rows.ts';

export type ImportBatchRow = ReturnType<typeof import_batch_rows>[number];

export function import_batch_rows(
  batches: readonly ImportLot[],
  user_id: string | null,
  emails: ReadonlyMap<string, string>,
  t: Translate,
) {
  const member = (id: string | null) => member_label(id, id === user_id, emails, t);
  const time = (instant: string | null) => (instant && to_local_datetime_input(instant)) ?? '';
  return batches.map((batch) => ({
    ...batch,
    libelle: batch_label(batch),
    ouvert_le: time(batch.ouvert_le),
    ouvert_par: member(batch.ouvert_par),
    etat: batch.annule_le === null ? 'actif' : 'annule',
    annule_le: time(batch.annule_le),
    annule_par: member(batch.annule_par),
  }));
}

export function import_batch_fields(t: Translate): FieldDescriptor[] {
  const general = () => ({ group: 'general' });
  const technical = (more?: Partial<FieldDescriptor>) => () => ({ group: 'technical', ...more });
  return merge_column_presentations<FieldDescriptor>(projection_column_descriptors('documentation', 'import_batches'), {
    libelle: general,
    ouvert_le: technical(),
    ouvert_par: technical(),
    canal: technical({
      enumValues: [
        { value: 'app', label: t('settings.batch_import_fields.application') },
        { value: 'mcp', label: t('settings.batch_import_fields.assistant') },
      ],
    }),
    taille_annoncee: general,
    documents_total: technical(),
    documents_actifs: technical({ shortLabel: t('settings.batch_import_fields.active_short') }),
    etat: technical({
      enumValues: [
        { value: 'actif', label: t('settings.batch_import_fields.active'), tone: 'success' },
        { value: 'annule', label: t('settings.batch_import_fields.canceled'), tone: 'neutral' },
      ],
    }),
    annule_le: technical({ defaultHidden: true }),
    annule_par: technical({ defaultHidden: true }),
    id: technical({ hidden: true }),
  });
}
