import { ENTITY_SEARCH_LIMIT } from '#renderer/core/entities/entity-search.ts';
import type { RelationValue } from '#renderer/core/processes/types.ts';
import type {
  RelationAddCandidate,
  RelationAddFailed,
  RelationAddOption,
  RelationAddSearchResult,
  RelationRemovalResult,
  RelationWriteResult,
} from '#renderer/core/records/relations/relation-add-state.ts';
import type { Row } from '#renderer/core/views/model/types.ts';
import { is_list } from '#renderer/core/views/model/unknown-values.ts';
import { normalise_search_text } from '#renderer/ui/option-search.ts';
import { DOSSIER_NATURE } from './document-tables.ts';
import type { Matter } from './matters.ts';

export const TYPE_PIECE_DU_DOSSIER = 'piece_du_dossier';
export const MATTER_LINK_OPTION: RelationAddOption = {
  type_code: TYPE_PIECE_DU_DOSSIER,
  sens: 'sortant',
  libelle: 'Pièce du dossier',
};

export const MSG_DOSSIER_INTROUVABLE = 'Ce dossier est introuvable dans votre cabinet.';
export const MSG_DOCUMENT_INTROUVABLE = 'Ce document est introuvable dans votre cabinet.';

export type MatterLinkConfig = {
  /** Read on every use, so it may be a getter. */
  readonly dossiers: readonly Matter[];
  /** The same once they are read. Until then, a matter would be taken for a missing one, and created again. */
  lire_dossiers(): Promise<readonly Matter[]>;
  identifiant(row: Row): string;
  /** Writes an edit of a document's matters, by label: from those of the row to `labels`. */
  ecrire_liaison(document_id: string, labels: readonly string[], row: Row): Promise<RelationRemovalResult>;
  creer_dossier(term: string): Promise<Matter>;
};

/** The writes of one document and the matters that the last one left. `seen` is the list that its row held then. */
type LinkQueue = { dossiers: readonly string[]; file: Promise<unknown>; pending: number; seen: unknown };

/** Searches, creates, links and unlinks the matters of documents. The writes of one document run one after the other. */
export function dossier_link_service(config: MatterLinkConfig) {
  const queues = new Map<string, LinkQueue>();

  async function on_queue<Result>(
    row: Row,
    step: (labels: readonly string[], write: (labels: string[]) => Promise<RelationRemovalResult>) => Promise<Result>,
  ): Promise<Result | RelationAddFailed> {
    const document_id = config.identifiant(row).trim();
    if (document_id === '') return { ok: false, message: MSG_DOCUMENT_INTROUVABLE };

    const queue = queues.get(document_id) ?? { dossiers: [], file: Promise.resolve(), pending: 0, seen: undefined };
    queues.set(document_id, queue);
    // A row that changed since the last edit is newer than the queue: another screen or a colleague may have written.
    if (queue.pending === 0 && row.dossiers !== queue.seen) queue.dossiers = dossiers_of(row);
    queue.seen = row.dossiers;

    const write = async (labels: string[]) => {
      const result = await config.ecrire_liaison(document_id, labels, { ...row, dossiers: queue.dossiers });
      if (result.ok) queue.dossiers = labels;
      return result;
    };
    queue.pending += 1;
    try {
      return await chain_on_queue(queue, () => step(queue.dossiers, write));
    } finally {
      queue.pending -= 1;
    }
  }

  const search = async (term: string | null): Promise<RelationAddSearchResult> => ({
    ...search_matters(await config.lire_dossiers(), term),
    degradations: [],
    ligne_noeud_id: null,
    bandeau: null,
  });

  return {
    rechercher: ({ terme }: { terme: string }) => search(terme),
    parcourir: () => search(null),

    async creer({ terme }: { terme: string }): Promise<RelationAddCandidate> {
      // A first attempt may have been refused because a colleague had just created it. Another one takes theirs.
      const known = matter_by_label(config.dossiers, terme);
      const { id, label } = known ?? (await config.creer_dossier(terme.trim()));
      return matter_candidate(id, label);
    },

    selection: (row: Row): RelationAddCandidate[] =>
      dossiers_of(row).map((label) => matter_candidate(matter_by_label(config.dossiers, label)?.id ?? label, label)),

    async ecrire(row: Row, { candidat }: { candidat: RelationAddCandidate }): Promise<RelationWriteResult> {
      const label = candidate_matter_label(config.dossiers, candidat);
      if (label === null) return { ok: false, message: MSG_DOSSIER_INTROUVABLE };
      return on_queue(row, async (labels, write): Promise<RelationWriteResult> => {
        if (labels.some((linked) => is_same_label(linked, label))) return { ok: true, deja_posee: true };
        const result = await write([...labels, label]);
        return result.ok ? { ok: true, deja_posee: false } : result;
      });
    },

    retirer: (row: Row, { designation }: RelationAddCandidate): Promise<RelationRemovalResult> =>
      on_queue(row, (labels, write) => write(labels.filter((linked) => !is_same_label(linked, designation)))),
  };
}

/** Starts the step once the previous one has ended, even in failure. */
export function chain_on_queue<Result>(holder: { file: Promise<unknown> }, step: () => Promise<Result>) {
  const outcome = holder.file.then(step);
  holder.file = outcome.catch(() => undefined);
  return outcome;
}

export function search_matters(matters: readonly Matter[], term: string | null) {
  const wanted = normalize_label(term ?? '');
  const found = wanted === '' ? matters : matters.filter(({ label }) => normalize_label(label).includes(wanted));
  return {
    candidats: found.slice(0, ENTITY_SEARCH_LIMIT).map(({ id, label }) => matter_candidate(id, label)),
    tronque: found.length > ENTITY_SEARCH_LIMIT,
  };
}

export function matter_candidate(id: string, label: string): RelationAddCandidate {
  return {
    id,
    noeud_id: null,
    nature_code: DOSSIER_NATURE,
    designation: label,
    statut: null,
    ref_id: id,
    options: [MATTER_LINK_OPTION],
  };
}

/** The link of a document that doesn't exist yet. A matter is a node of the graph, under the same id. */
export function matter_relation({ id, label }: Matter): RelationValue {
  const { type_code, sens } = MATTER_LINK_OPTION;
  const cible = { noeud_id: id, nature_code: DOSSIER_NATURE, designation: label, statut: null, ref_id: id };
  return { type_code, sens, cible };
}

export function candidate_matter_label(
  matters: readonly Matter[],
  { ref_id, designation }: Pick<RelationAddCandidate, 'ref_id' | 'designation'>,
): string | null {
  if (!ref_id?.trim()) return null;
  return matter_by_id(matters, ref_id)?.label ?? (designation.trim() || null);
}

export function matter_by_id(matters: readonly Matter[], id: string): Matter | undefined {
  return matters.find((matter) => matter.id === id);
}

export function matter_by_label(matters: readonly Matter[], label: string): Matter | undefined {
  return matters.find((matter) => is_same_label(matter.label, label));
}

export function dossiers_of({ dossiers }: Row): string[] {
  return is_list(dossiers) ? dossiers.filter((label) => typeof label === 'string') : [];
}

/** Without accents, case or surrounding blanks. */
export function normalize_label(text: string): string {
  return normalise_search_text(text).trim();
}

function is_same_label(a: string, b: string): boolean {
  return normalize_label(a) === normalize_label(b);
}
