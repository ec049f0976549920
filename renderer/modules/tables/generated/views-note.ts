import { is_filter_group } from '#renderer/core/views/model/filter-tree.ts';
import type { FilterCondition, FilterTree, Row } from '#renderer/core/views/model/types.ts';
import { own_entry } from '#renderer/core/views/model/unknown-values.ts';
import type { TextKey } from '#renderer/i18n/translate.ts';
import type { Translate } from '#renderer/i18n/use-translate.ts';
import type { ExcludedAttribute } from '../fields/generated-fields.ts';

/** By the status that a view shows: the status that it hides, and the word for one and for several of these rows. */
const HIDDEN_STATUSES: Record<string, { status: string; one: TextKey; several: TextKey }> = {
  validee: { status: 'candidate', one: 'core.entity_status.candidate', several: 'generated.views.proposed' },
  candidate: { status: 'validee', one: 'core.entity_status.approved', several: 'generated.views.approved' },
};

/** How many rows the view's status condition hides; null when there are none or the filter has no such condition. */
export function hidden_rows_note(filter: FilterTree, rows: readonly Row[], t: Translate): string | null {
  if (filter.conjunction !== 'and') return null;
  const shown = filter.children
    .filter((node): node is FilterCondition => !is_filter_group(node))
    .find(
      ({ field, operator, value }) => field === 'statut' && operator === 'is' && typeof value === 'string' && value,
    );
  const hidden = own_entry(HIDDEN_STATUSES, String(shown?.value));
  const count = hidden ? rows.filter(({ statut }) => statut === hidden.status).length : 0;
  if (!hidden || count === 0) return null;
  return t('generated.views.hidden_count', {
    count,
    status: t(count === 1 ? hidden.one : hidden.several).toLowerCase(),
  });
}

export function excluded_attributes_note(excluded: readonly ExcludedAttribute[], t: Translate): string | null {
  const named = excluded
    .filter(({ motif_code }) => motif_code !== 'technique_interne')
    .map(({ label, motif }) => `${label} (${motif})`);
  return named.length > 0 ? t('generated.views.excluded', { fields: named.join(' ; ') }) : null;
}
