import type { AttributeHistoryLine } from '#contract/directory/entity-records.ts';
import type { FieldDescriptor } from '#renderer/core/views/model/types.ts';
import type { TextKey } from '#renderer/i18n/translate.ts';
import type { Translate } from '#renderer/i18n/use-translate.ts';

export const SENSITIVITY_FILTER_VALUE = 'sensible';
export const EXTERNAL_IDENTIFIER_ATTRIBUTE = 'identifiant_externe';
const SENSITIVE_ATTRIBUTES: ReadonlySet<string> = new Set(['date_naissance', 'date_deces']);

export type HistoryRow = AttributeHistoryLine & {
  _rowId: string;
  attribut_libelle: string;
  acteur_libelle: string;
  sensibilite: typeof SENSITIVITY_FILTER_VALUE | null;
};

export function history_row(
  line: AttributeHistoryLine,
  labels: ReadonlyMap<string, string>,
  name_of: (user_id: string) => string,
  t: Translate,
): HistoryRow {
  const masked = line.masque ? t('directory.history_widget.masked_value') : undefined;
  return {
    ...line,
    _rowId: line.id,
    attribut_libelle: labels.get(line.attribut_code) ?? line.attribut_code,
    valeur_avant: masked ?? line.valeur_avant,
    valeur_apres: masked ?? line.valeur_apres ?? t('directory.history_widget.deleted_value'),
    acteur_libelle: line.actor ? name_of(line.actor) : t('directory.history_widget.system_actor'),
    sensibilite: SENSITIVE_ATTRIBUTES.has(line.attribut_code) ? SENSITIVITY_FILTER_VALUE : null,
  };
}

export const history_row_id = (row: HistoryRow) => row._rowId;
export const is_sensitive_history_row = (row: HistoryRow) => row.sensibilite === SENSITIVITY_FILTER_VALUE;
export const is_identifier_history_row = (row: HistoryRow) => row.attribut_code === EXTERNAL_IDENTIFIER_ATTRIBUTE;

export function entity_history_fields(t: Translate): FieldDescriptor[] {
  const locked = (label: TextKey, reason: TextKey) => ({ label: t(label), editable: false, lockedReason: t(reason) });
  return [
    {
      key: 'created_at',
      type: 'timestamp',
      ...locked('directory.history_fields.when', 'directory.history_fields.when_locked'),
    },
    {
      key: 'attribut_libelle',
      type: 'text',
      ...locked('directory.history_fields.attribute', 'directory.history_fields.attribute_locked'),
    },
    {
      key: 'sensibilite',
      type: 'statut',
      ...locked('directory.history_fields.sensitivity', 'directory.history_fields.sensitivity_locked'),
      non_masquable: true,
      enumValues: [{ value: SENSITIVITY_FILTER_VALUE, label: t('core.history.sensitivity'), tone: 'confidential' }],
    },
    {
      key: 'valeur_avant',
      type: 'text',
      ...locked('directory.history_fields.value_before', 'directory.history_fields.value_locked'),
      exportable: false,
    },
    {
      key: 'valeur_apres',
      type: 'text',
      ...locked('directory.history_fields.value_after', 'directory.history_fields.value_locked'),
      exportable: false,
    },
    {
      key: 'acteur_libelle',
      type: 'text',
      ...locked('directory.history_fields.who', 'directory.history_fields.who_locked'),
    },
    {
      key: 'origin',
      type: 'provenance',
      ...locked('directory.history_fields.origin', 'directory.history_fields.origin_locked'),
      defaultHidden: true,
      enumValues: [
        { value: 'app', label: t('core.history.origin_application') },
        { value: 'mcp', label: t('core.history.origin_agent') },
        { value: 'pipeline', label: t('core.history.origin_processing') },
      ],
    },
    {
      key: 'noeud_id',
      type: 'uuid',
      ...locked('directory.history_fields.entity', 'directory.history_fields.entity_locked'),
      defaultHidden: true,
    },
  ];
}
