import { MetaLigneHorsGraphe, type MetaLigneHorsGrapheProps } from '#renderer/core/records/sheet/projection-sheet.tsx';
import { resolve_descriptors_for_row } from '#renderer/core/views/model/field-descriptor.ts';
import { useLocale } from '#renderer/i18n/use-translate.ts';
import { projection_owner } from '#renderer/manifest/projection-lookups.ts';
import type { ModelChoices } from './use-model-choices.ts';
import { USED_MODELS_PROJECTION } from './used-model-fields.ts';
import type { UsedModelRow } from './used-model-rows.ts';

/** The provider and the model belong to the technical group, which sheets fold by default. */
const OPEN_GROUPS = { groupesOuverts: ['general', 'technical'] } as const;

type UsedModelSheetProps = Pick<MetaLigneHorsGrapheProps, 'champs' | 'presentation' | 'stacked_keys'> & {
  row: UsedModelRow;
  actions: ModelChoices['actions'];
};

/** The sheet of one line of the plan, in which its provider and model can be changed. */
export function UsedModelSheet({ row, actions, champs, ...layout }: UsedModelSheetProps) {
  useLocale();
  return (
    <MetaLigneHorsGraphe
      module_id={projection_owner(USED_MODELS_PROJECTION)}
      projection_id={USED_MODELS_PROJECTION}
      record_key={row.id}
      champs={resolve_descriptors_for_row(champs, row)}
      row={row}
      group_props={OPEN_GROUPS}
      {...layout}
      {...actions.sheet_callbacks(row)}
    />
  );
}
