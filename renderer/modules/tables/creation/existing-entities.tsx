import { useMemo } from 'react';
import {
  COMPARED_VALUE_MAX,
  DEDUPLICATABLE_NATURES,
  type EntitySearchRequest,
  type EntitySearchResponse,
} from '#contract/directory/entity-creation.ts';
import { entites_rechercher } from '#renderer/app/clients/directory.ts';
import { error_text } from '#renderer/app/errors/capability-error.ts';
import { EntityChip } from '#renderer/core/entities/entity-chip.tsx';
import { ENTITY_SEARCH_MIN_CHARS, useDebouncedSearch } from '#renderer/core/entities/entity-search.ts';
import { useEntityNatureLabels } from '#renderer/core/entities/nature-labels.tsx';
import { useLocale, useTranslate } from '#renderer/i18n/use-translate.ts';
import { nature_label } from '#renderer/manifest/runtime/natures.ts';
import { ErrorState } from '#renderer/ui/error-state.tsx';
import { InlineAlert } from '#renderer/ui/inline-alert.tsx';
import { Skeleton } from '#renderer/ui/skeleton.tsx';

export const EXISTING_ENTITIES_MAX = 5;

export type ExistingEntitiesNoticeProps = {
  /** As typed. */
  designation: string;
  nature: string;
  rechercher?: (request: EntitySearchRequest, signal: AbortSignal) => Promise<EntitySearchResponse>;
};

/** Lists the records that resemble the one being entered. It only informs: the server checks again at creation. */
export function ExistingEntitiesNotice({
  designation,
  nature,
  rechercher = entites_rechercher,
}: ExistingEntitiesNoticeProps) {
  const t = useTranslate();
  const natures = useEntityNatureLabels();
  const term = designation.trim().slice(0, COMPARED_VALUE_MAX);
  const verification_partielle = !DEDUPLICATABLE_NATURES.includes(nature);
  const source = useMemo(() => ({ nature, rechercher }), [nature, rechercher]);
  const outcome = useDebouncedSearch(source, term, (_source, searched, signal) =>
    rechercher(
      { designation: searched, ...(!verification_partielle && { nature }), limite: EXISTING_ENTITIES_MAX },
      signal,
    ),
  );

  if (term.length < ENTITY_SEARCH_MIN_CHARS) return null;
  if (natures?.loading) {
    return (
      <div role="status" aria-label={t('core.entity_natures.loading')}>
        <Skeleton className="h-(--row-h) w-full" />
      </div>
    );
  }
  if (natures?.error) return <ErrorState message={t('core.entity_natures.load_failed')} retry={natures.retry} />;
  if (!outcome) return null;

  return (
    <div
      data-slot="entite-creation-doublons"
      className="col-span-2 flex min-w-0 flex-col gap-1 py-1 text-small text-text-secondary"
    >
      {outcome.ok ? (
        <Matches
          answer={outcome.value}
          nature={nature}
          natureLabel={nature_label(nature, natures?.labels)}
          partial={verification_partielle}
        />
      ) : (
        <InlineAlert tone="error" slot="entite-creation-doublons-erreur">
          {t('core.existing_entities.search_failed', {
            reason: error_text(outcome.error) || t('core.existing_entities.search_impossible'),
          })}
        </InlineAlert>
      )}
    </div>
  );
}

type MatchesProps = { answer: EntitySearchResponse; nature: string; natureLabel: string; partial: boolean };

function Matches({ answer, nature, natureLabel, partial }: MatchesProps) {
  const t = useTranslate();
  const lower_label = natureLabel.toLocaleLowerCase(useLocale());
  const matches = answer.resultats.filter((match) => match.nature === nature).slice(0, EXISTING_ENTITIES_MAX);
  const is_cut = answer.tronque || answer.scan_plafonne;
  const unavailable = answer.recherche_par_designation.find((entry) => entry.nature === nature && !entry.disponible);
  return (
    <>
      {matches.length === 0 && !partial && !is_cut && <p>{t('core.existing_entities.none')}</p>}
      {matches.length > 0 && (
        <>
          <p role="status">{t('core.existing_entities.close')}</p>
          <ul className="flex flex-col gap-1">
            {matches.map(({ noeud_id, designation, statut, cle, valeur_confrontee }) => (
              <li key={`${noeud_id}:${cle}`} className="flex min-w-0 flex-wrap items-center gap-x-2">
                <EntityChip nature={nature} designation={designation} statut={statut} />
                <span className="min-w-0 truncate">{`${cle === 'designation' ? t('generated.fields.designation') : cle} · ${valeur_confrontee}`}</span>
              </li>
            ))}
          </ul>
        </>
      )}
      {partial && <p>{t('core.existing_entities.nature_partial', { nature: natureLabel })}</p>}
      {is_cut && <p data-slot="entite-creation-doublons-tronque">{t('core.existing_entities.partial')}</p>}
      {unavailable && (
        <p>
          {unavailable.motif === null
            ? t('core.existing_entities.search_unavailable', { nature: lower_label })
            : t('core.existing_entities.search_unavailable_reason', { nature: lower_label, reason: unavailable.motif })}
        </p>
      )}
    </>
  );
}
