import type { MessageDescriptor } from '#renderer/i18n/translate.ts';

/** One entity that a picker offers or has chosen. */
export type EntityPickerItem = {
  id: string;
  nature: string | null;
  designation: string | null;
  statut?: string | null;
  /** A line of secondary text, such as the value that matched. */
  detail?: string;
};

export type EntityPickerResults = {
  items: readonly EntityPickerItem[];
  /** The source cut its list. */
  tronque: boolean;
  /** The parts of the search that could not run. */
  degradations: readonly (string | MessageDescriptor)[];
};

/** What public registries propose; `motif` says why they did not answer. */
export type OpenDataProposals = { items: readonly EntityPickerItem[]; disponible: boolean; motif: string | null };

/** Where an entity picker searches and creates. */
export type EntityPickerSource = {
  rechercherInternes: (term: string, signal: AbortSignal) => Promise<EntityPickerResults>;
  /** Suggestions shown before the user has typed a term. */
  proposerSansSaisie?: (signal: AbortSignal) => Promise<EntityPickerResults>;
  rechercherOpenData?: (term: string, signal: AbortSignal) => Promise<OpenDataProposals>;
  creer?: (term: string) => Promise<EntityPickerItem>;
  /** Shown under the creation row when `creer` is absent. */
  creationIndisponibleMotif?: string;
};
