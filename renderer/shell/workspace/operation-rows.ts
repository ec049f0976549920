import { process_issues_summary } from '#renderer/core/processes/process-labels.ts';
import type { EnumOption, FieldDescriptor } from '#renderer/core/views/model/types.ts';
import { type TextKey, translate } from '#renderer/i18n/translate.ts';
import type { Translate } from '#renderer/i18n/use-translate.ts';
import type { BadgeTone } from '#renderer/manifest/types/badge-tone.ts';
import type { FieldType } from '#renderer/manifest/types/field-type.ts';
import type { OperationRun } from './operations.ts';

export type OperationRow = Pick<OperationRun, 'document_id' | 'title'> & {
  id: string;
  objet: string;
  statut: string;
  contexte: string;
  termine_le: string | null;
};

const status = (value: string, label_key: TextKey, tone: BadgeTone): EnumOption => ({
  value,
  get label() {
    return translate(label_key);
  },
  tone,
});

const field = (key: keyof OperationRow, label_key: TextKey, type: FieldType, more?: Partial<FieldDescriptor>) => ({
  key,
  get label() {
    return translate(label_key);
  },
  type,
  editable: false,
  ...more,
});

const NOTIFICATION_STATUS_VALUES = [
  status('processed', 'core.notification_fields.processed', 'success'),
  status('degraded', 'core.notification_fields.degraded', 'warning'),
  status('failed', 'core.notification_fields.failed', 'error'),
  status('processing', 'core.notification_fields.processing', 'info'),
  status('pending', 'core.notification_fields.pending', 'info'),
  status('purge', 'core.notification_fields.purge', 'neutral'),
];

/** Their labels are getters that follow the language. */
export const NOTIFICATION_FIELDS: readonly FieldDescriptor[] = [
  field('objet', 'core.notification_fields.object', 'text'),
  field('statut', 'core.notification_fields.status', 'enum', { enumValues: NOTIFICATION_STATUS_VALUES }),
  field('contexte', 'core.notification_fields.context', 'text'),
  field('termine_le', 'core.notification_fields.completed_on', 'timestamp'),
];

export function operation_row(run: OperationRun, t: Translate): OperationRow {
  return {
    id: run.run_id,
    document_id: run.document_id,
    title: run.title,
    objet: run.title ?? t('core.notification_center.deleted_document'),
    statut: run.status ?? 'purge',
    contexte: run.deleted_at ? t('core.notification_center.in_trash') : process_issues_summary(run, t),
    // A run that has not ended has no end time.
    termine_le: run.is_terminal ? iso_timestamp(run.finished_at ?? run.started_at) : null,
  };
}

function iso_timestamp(text: string): string {
  return new Date(text).toJSON() ?? text;
}
