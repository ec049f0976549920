import type { ReaderState } from '#renderer/core/views/model/types.ts';
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { ErrorState } from '#renderer/ui/error-state.tsx';
import { InlineAlert } from '#renderer/ui/inline-alert.tsx';

export type RelationCriteriaNoticesProps = {
  /** How many criteria are not read at all. */
  overCap: number;
  /** The criteria that are read but not ready, by their key. */
  unready: readonly (readonly [string, ReaderState])[];
};

/** Says which sorts and filters on relation columns are not applied, and why. */
export function RelationCriteriaNotices({ overCap, unready }: RelationCriteriaNoticesProps) {
  const t = useTranslate();
  return (
    <div data-slot="relation-criteria" className="flex shrink-0 flex-col gap-1">
      {overCap > 0 && <Note tone="warning" text={t('core.relation_column.criteria_limit', { count: overCap })} />}
      {unready.map(([key, { statut, message, reessayer }]) => {
        if (statut === 'echec') {
          const text = t('core.relation_column.criterion_failed', { error: message });
          return <ErrorState key={key} message={text} retry={reessayer} />;
        }
        return statut === 'partiel' ? (
          <Note key={key} tone="warning" text={t('core.relation_column.partial_library')} />
        ) : (
          <Note key={key} tone="info" text={t('core.relation_column.calculation_pending')} />
        );
      })}
    </div>
  );
}

function Note({ tone, text }: { tone: 'warning' | 'info'; text: string }) {
  return (
    <InlineAlert tone={tone} slot="relation-criterion" density="inline" className="text-small text-text-secondary">
      {text}
    </InlineAlert>
  );
}
