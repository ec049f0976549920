/*
 * Supplies an entity picker with the entities found in one relation column and remembers their
 * names. Each search cancels its predecessor, waits for its turn and a short pause, then fetches
 * through the query client. The controller, the queue and the label map belong to one
 * `relation_column_search` call, so callers must keep its result for cancelling and remembered
 * names to work across searches.
 */
import type { QueryClient } from '@tanstack/react-query';
import type { QueryKeys } from '#renderer/app/backend/query-keys.ts';
import { ENTITY_SEARCH_MIN_CHARS } from '#renderer/core/entities/entity-search.ts';
import type { EntityPickerSource } from '#renderer/core/views/model/entity-source.ts';
import { translate } from '#renderer/i18n/translate.ts';
import { one_at_a_time, relation_column_query } from './relation-criteria.ts';

export const RELATION_COLUMN_SEARCH_DEBOUNCE_MS = 350;

/** `labels` remembers the name of every entity found, by id. */
export type RelationColumnSearch = { source: EntityPickerSource; labels: ReadonlyMap<string, string> };

/** Searches the entities that occur in one relation column. The newest search cancels the one before. */
export function relation_column_search(
  client: QueryClient,
  keys: QueryKeys,
  ressource: string,
  table: string,
): RelationColumnSearch {
  const labels = new Map<string, string>();
  const in_turn = one_at_a_time();
  let latest: AbortController | undefined;

  const source: EntityPickerSource = {
    // A getter translates at each access, so the text is not fixed when the source is created.
    get creationIndisponibleMotif() {
      return translate('core.relation_column.creation_unavailable');
    },
    async rechercherInternes(term, caller_signal) {
      const valeur = term.trim();
      if (valeur.length < ENTITY_SEARCH_MIN_CHARS) return { items: [], tronque: false, degradations: [] };
      latest?.abort();
      latest = new AbortController();
      // Either a newer search or the caller can end the pause, and a search cancelled there never
      // reaches `fetchQuery`.
      const signal = AbortSignal.any([latest.signal, caller_signal]);
      const answer = await in_turn(async () => {
        await pause(signal);
        return client.fetchQuery(relation_column_query(keys, ressource, { table, operation: 'valeurs', valeur }));
      });
      if (answer.operation !== 'valeurs') throw new Error('Réponse de recherche invalide.');
      // A missing name is stored as an empty string, which keeps an entity that was found distinct
      // from an id that is not in the map.
      for (const { cible_id, libelle } of answer.cibles) labels.set(cible_id, libelle ?? '');
      const items = answer.cibles.map(({ cible_id, nature, libelle }) => ({
        id: cible_id,
        nature,
        designation: libelle,
      }));
      return { items, tronque: answer.tronque, degradations: [] };
    },
  };
  return { source, labels };
}

function pause(signal: AbortSignal): Promise<void> {
  return new Promise((resolve, reject) => {
    const timer = setTimeout(resolve, RELATION_COLUMN_SEARCH_DEBOUNCE_MS);
    const cancel = () => {
      clearTimeout(timer);
      reject(new DOMException('Recherche annulée', 'AbortError'));
    };
    // A signal that is already aborted does not fire `abort` again, so a listener alone would let
    // a search cancelled while queued run its full pause.
    if (signal.aborted) cancel();
    else signal.addEventListener('abort', cancel, { once: true });
  });
}
