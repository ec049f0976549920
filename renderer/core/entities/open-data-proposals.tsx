/*
 * Queries the public registries through the source and renders the section that shows their
 * answer. The hook holds the last answer with its term, and the picker passes answer and running
 * state on to the section. A failed request becomes an answer marked as unavailable, so the
 * section has a single shape to deal with. The picker and the section both take their rows from
 * the same helper, which keeps their option indices equal.
 */
import { useEffect, useRef, useState } from 'react';
import { error_text } from '#renderer/app/errors/capability-error.ts';
import type { EntityPickerSource, OpenDataProposals } from '#renderer/core/views/model/entity-source.ts';
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { Icon } from '#renderer/ui/icons/icon.tsx';
import { ENTITY_SEARCH_LIMIT, outcome_of } from './entity-search.ts';
import { EntityPickerOption, PickerNote, PickerRow, type PickerRowBinding, PickerSection } from './picker-rows.tsx';

/**
 * A translation key that also serves as a marker: the section translates a `motif` equal to it and
 * shows any other as it stands.
 */
const SOURCE_UNAVAILABLE = 'core.entity_picker.source_unavailable';

/** Searches the public registries, only on request: the term leaves the firm. */
export function useOpenDataSearch(source: EntityPickerSource, term: string) {
  const [last, set_last] = useState<{ term: string; answer: OpenDataProposals }>();
  const [running, set_running] = useState(false);
  const request = useRef<AbortController>(undefined);
  // Only unmounting and a newer search abort a request; changing the text doesn't.
  useEffect(() => () => request.current?.abort(), []);

  async function search() {
    const search_registries = source.rechercherOpenData?.bind(source);
    if (!search_registries) return;
    request.current?.abort();
    request.current = new AbortController();
    const { signal } = request.current;
    set_running(true);
    const outcome = await outcome_of(() => search_registries(term, signal));
    // Leaves `running` alone, since a newer search may have set it to true and will reset it
    // itself.
    if (signal.aborted) return;
    set_last({ term, answer: outcome.ok ? outcome.value : unavailable(outcome.error) });
    set_running(false);
  }

  // An answer shows only for its own term: typing "abcd" hides the one for "abc", and deleting the
  // "d" brings it back without a new request.
  return { answer: last?.term === term ? last.answer : undefined, running, search };
}

function unavailable(error: unknown): OpenDataProposals {
  return { items: [], disponible: false, motif: error instanceof Error ? error_text(error) : SOURCE_UNAVAILABLE };
}

export function shown_proposals(answer: OpenDataProposals): OpenDataProposals['items'] {
  // An unavailable answer gives no rows, even if it carries items.
  return answer.disponible ? answer.items.slice(0, ENTITY_SEARCH_LIMIT) : [];
}

type OpenDataSectionProps = {
  answer: OpenDataProposals | undefined;
  running: boolean;
  /** The firm's own records are still being searched. */
  waiting: boolean;
  canSearch: boolean;
  /** Binds the section's n-th option. */
  bind: (position: number) => PickerRowBinding;
};

export function OpenDataSection({ answer, running, waiting, canSearch, bind }: OpenDataSectionProps) {
  const t = useTranslate();
  // While the firm's records are still being searched, the row explains why it is disabled.
  const idle_text = waiting ? t('core.entity_picker.checking_existing') : t('core.entity_picker.search_public');
  const reason = answer?.motif === SOURCE_UNAVAILABLE ? t(SOURCE_UNAVAILABLE) : answer?.motif;
  return (
    <PickerSection slot="entity-picker-section-opendata" title={t('core.entity_picker.public_proposals')}>
      {!answer && (
        <PickerRow {...bind(0)} slot="entity-picker-opendata-chercher" disabled={!canSearch}>
          <Icon.Globe className="size-4" />
          {running ? t('core.entity_picker.consulting') : idle_text}
        </PickerRow>
      )}
      {answer &&
        shown_proposals(answer).map((item, position) => (
          <EntityPickerOption key={item.id} item={item} {...bind(position)} />
        ))}
      {answer?.disponible && answer.items.length === 0 && (
        <PickerNote>{t('core.entity_picker.no_public_proposal')}</PickerNote>
      )}
      {answer && !answer.disponible && (
        <PickerNote>
          {reason
            ? // The sentence brings its own full stop.
              t('core.entity_picker.public_unavailable_reason', { reason: reason.replace(/\.$/, '') })
            : t('core.entity_picker.public_unavailable')}
        </PickerNote>
      )}
      {answer && answer.items.length > ENTITY_SEARCH_LIMIT && (
        <PickerNote data-slot="entity-picker-opendata-tronque">{t('core.entity_picker.too_many_public')}</PickerNote>
      )}
      <PickerNote data-slot="entity-picker-opendata-avertissement">{t('core.entity_picker.public_scope')}</PickerNote>
    </PickerSection>
  );
}
