import { useQuery } from '@tanstack/react-query';
import { useId } from 'react';
import { HISTORY_TERM_MAX, type AttributeHistoryLine as HistoryLine } from '#contract/directory/entity-records.ts';
import { QUERY_FRESHNESS } from '#renderer/app/backend/freshness.ts';
import { useQueryKeys } from '#renderer/app/backend/query-keys.ts';
import { entites_historique_attributs } from '#renderer/app/clients/directory.ts';
import { error_user_message } from '#renderer/app/errors/capability-error.ts';
import { useMembers } from '#renderer/core/records/sheet/use-members.ts';
import { useWriteDate } from '#renderer/core/views/templates/use-date-pattern.ts';
import { Message } from '#renderer/i18n/message.tsx';
import { describe_message } from '#renderer/i18n/translate.ts';
import { useResolveMessage, useTranslate } from '#renderer/i18n/use-translate.ts';
import { read_sensitive_codes } from '#renderer/modules/tables/fields/attribute-profiles.ts';
import { Badge } from '#renderer/ui/badge.tsx';
import { band_text_classes } from '#renderer/ui/band-classes.ts';
import { ErrorState } from '#renderer/ui/error-state.tsx';
import { ListView } from '#renderer/ui/list-view.tsx';
import { PendingState } from '#renderer/ui/pending-state.tsx';
import { Skeleton } from '#renderer/ui/skeleton.tsx';

export const HISTORY_SEARCH_LIMIT = 5;
export const HISTORY_SEARCH_MIN_CHARS = 3;
const DEFAULT_SENSITIVE_CODES = new Set(['date_naissance', 'date_deces']);
/** The history does not trace a change of this attribute's type. */
const IDENTIFIER_CODE = 'identifiant_externe';
const NOTE_CLASSES = 'text-small text-text-secondary';

/** Until the firm's own codes are known, dates of birth and death count as sensitive. */
export function is_sensitive_attribute(code: string | null | undefined, codes?: ReadonlySet<string>): boolean {
  return Boolean(code && (codes ?? DEFAULT_SENSITIVE_CODES).has(code));
}

type AttributeHistoryResultsProps = { query: string; submitId: number };

/** The former values of directory attributes that match a search. */
export function AttributeHistoryResults(props: AttributeHistoryResultsProps) {
  const t = useTranslate();
  const title_id = useId();
  return (
    <section aria-labelledby={title_id} data-slot="attribute-history" className="flex shrink-0 flex-col gap-1 px-5">
      <h2 id={title_id} className={band_text_classes('colonne')}>
        {t('search.history_results.title')}
      </h2>
      <HistoryContent {...props} />
    </section>
  );
}

function HistoryContent({ query, submitId }: AttributeHistoryResultsProps) {
  const t = useTranslate();
  const resolve = useResolveMessage();
  const { root } = useQueryKeys().entites;
  const term = query.trim();
  const is_long_enough = term.length >= HISTORY_SEARCH_MIN_CHARS;
  const is_too_long = term.length > HISTORY_TERM_MAX;
  const sensitive_codes = useQuery({
    queryKey: [...root, 'attributs-sensibles'],
    queryFn: ({ signal }) => read_sensitive_codes(signal),
    staleTime: QUERY_FRESHNESS.referentiel,
  }).data;
  const history = useQuery({
    queryKey: [...root, 'historique-recherche', term, submitId],
    queryFn: ({ signal }) => entites_historique_attributs({ recherche: term, limite: HISTORY_SEARCH_LIMIT }, signal),
    staleTime: QUERY_FRESHNESS.liste,
    enabled: is_long_enough && !is_too_long,
  });

  if (!is_long_enough) {
    return <p className={NOTE_CLASSES}>{t('search.history_results.min_chars', { count: HISTORY_SEARCH_MIN_CHARS })}</p>;
  }
  if (is_too_long) {
    return <ErrorState message={t('search.history_results.too_long', { count: HISTORY_TERM_MAX })} />;
  }
  if (history.isPending) {
    // As tall as the usual answer of one line, so that the documents below do not move.
    return (
      <PendingState label={t('search.history_results.searching')} className="flex-row items-center">
        <Skeleton className="h-3 w-1/4" />
      </PendingState>
    );
  }
  if (history.isError) {
    const error = resolve(error_user_message(history.error)) || t('search.history_results.unknown_error');
    return (
      <ErrorState
        message={t('search.history_results.failed')}
        detail={t('search.history_results.error', { error })}
        retry={history.refetch}
      />
    );
  }

  const { lignes, tronque, limite } = history.data;
  if (lignes.length === 0) return <p className={NOTE_CLASSES}>{t('search.history_results.no_match', { term })}</p>;
  const is_sensitive = (line: HistoryLine) => is_sensitive_attribute(line.attribut_code, sensitive_codes);
  return (
    <>
      <ListView
        role="list"
        itemRole="listitem"
        ariaLabel={t('search.history_results.title')}
        items={lignes}
        getItemKey={({ id }) => id}
        estimateSize={150}
        gap={16}
        className="max-h-[calc(6*var(--row-h))]"
        renderItem={(line) => <AttributeHistoryLine line={line} sensitive={is_sensitive(line)} />}
      />
      {tronque && <p className={NOTE_CLASSES}>{t('search.history_results.partial_list', { count: limite })}</p>}
      {lignes.some(is_sensitive) && <p className={NOTE_CLASSES}>{t('search.history_results.sensitive_message')}</p>}
      {lignes.some(({ attribut_code }) => attribut_code === IDENTIFIER_CODE) && (
        <p className={NOTE_CLASSES}>{t('search.history_results.identifier_warning')}</p>
      )}
    </>
  );
}

function AttributeHistoryLine({ line, sensitive }: { line: HistoryLine; sensitive: boolean }) {
  const t = useTranslate();
  const { name_of } = useMembers();
  const write_date = useWriteDate();
  const shown = (value: string | null) =>
    line.masque ? t('search.history_results.masked_value') : (value ?? t('search.history_results.deleted_value'));
  const attribute = <span className="font-medium text-text-primary">{line.attribut_code}</span>;
  return (
    <div data-slot="attribute-history-line" className="wrap-anywhere">
      <p className="font-medium">{shown(line.valeur_avant)}</p>
      <p className={NOTE_CLASSES}>
        <Message
          value={describe_message('search.history_results.attribute_became')}
          parametres={{ attribute, value: shown(line.valeur_apres) }}
        />
      </p>
      <div className="flex flex-wrap items-center gap-x-3 text-meta text-text-secondary">
        <span>{write_date(line.created_at, true)}</span>
        <span>{line.actor ? name_of(line.actor) : t('search.history_results.system_actor')}</span>
        <span className="font-mono">{line.noeud_id}</span>
        {sensitive && <Badge tone="confidential">{t('search.history_results.sensitive')}</Badge>}
      </div>
    </div>
  );
}
