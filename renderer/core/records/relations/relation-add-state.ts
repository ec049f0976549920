/*
 * Decides the steps of adding a relation as a pure reducer: a state and an event give the next
 * state and at most one effect, which the caller must carry out. The path is `table`, `entite`,
 * `type`, `termine`; a single table skips the first step, and a candidate with a single option is
 * written without the type step. An `ecrire` effect starts a write and `ecriture_terminee` must
 * answer it, because choices and escapes are ignored until then. The issue left in the final state
 * says how the addition ended.
 */
import { is_uuid } from '#contract/kit/uuid-form.ts';
import { describe_message, type MessageDescriptor, translate } from '#renderer/i18n/translate.ts';

export type RelationAddMessage = string | MessageDescriptor | Error;
export type RelationAddTable = { id: string; label: string };
/**
 * The code and the direction together identify an option; the label is just for display.
 */
export type RelationAddOption = { type_code: string; sens: 'sortant' | 'entrant'; libelle: string };

/** An entity that can be the target of the relation. */
export type RelationAddCandidate = {
  /** The graph node id, or an id of the caller's own. */
  id: string;
  noeud_id: string | null;
  nature_code: string;
  designation: string;
  /** Tells it from its namesakes. */
  detail?: string | null;
  statut: string | null;
  ref_id: string | null;
  /** The relation types that may link the row to it. */
  options: readonly RelationAddOption[];
};

export type RelationAddSearchResult = {
  candidats: readonly RelationAddCandidate[];
  tronque: boolean;
  /** Why the search was partial. */
  degradations: readonly (string | MessageDescriptor)[];
  /**
   * The graph node of the row, handed on unchanged to the write request.
   */
  ligne_noeud_id: string | null;
  /** Why no relation can be added from this row; it replaces the search. */
  bandeau: RelationAddMessage | null;
};

export type RelationAddRequest = {
  table: string;
  candidat: RelationAddCandidate;
  option: RelationAddOption;
  ligne_noeud_id: string | null;
};

export type RelationAddFailed = { ok: false; message: RelationAddMessage };
/**
 * A relation that was already there counts as a success, marked by `deja_posee`.
 */
export type RelationWriteResult = { ok: true; deja_posee: boolean } | RelationAddFailed;
export type RelationRemovalResult = { ok: true } | RelationAddFailed;

/** What a screen gives the panel, which knows nothing of the back end. The operations may be new at each render. */
export type RelationAddInputs = {
  libelleLigne: string;
  tables: readonly RelationAddTable[];
  rechercher: (search: { table: string; terme: string }, signal: AbortSignal) => Promise<RelationAddSearchResult>;
  ecrire: (request: RelationAddRequest) => RelationWriteResult | Promise<RelationWriteResult>;
  /** Proposals shown before anything is typed. */
  parcourir?: (search: { table: string }, signal: AbortSignal) => Promise<RelationAddSearchResult>;
  creer?: (creation: { table: string; terme: string }) => Promise<RelationAddCandidate>;
  creationIndisponibleMotif?: string;
  /** The tables in which `creer` is offered; all when absent. */
  creation_tables?: readonly string[];
  /** The relations already chosen in a creation form. */
  selection?: readonly RelationAddCandidate[];
  retirer?: (candidate: RelationAddCandidate) => RelationRemovalResult | Promise<RelationRemovalResult>;
};

export type RelationAddIssue = {
  statut: 'annulee' | 'ajoutee' | 'deja_posee';
  candidat: RelationAddCandidate | null;
  option: RelationAddOption | null;
};

export type RelationAddState = {
  etape: 'table' | 'entite' | 'type' | 'termine';
  tables: readonly RelationAddTable[];
  table: string | null;
  candidat: RelationAddCandidate | null;
  option: RelationAddOption | null;
  /**
   * Shown in the search and type steps: a refusal, or the lack of any relation type.
   */
  message: RelationAddMessage | null;
  ecriture_en_cours: boolean;
  ligne_noeud_id: string | null;
  /**
   * Null until the addition ends.
   */
  issue: RelationAddIssue | null;
};

export type RelationAddEvent =
  | { type: 'choisir_table'; table: string }
  | { type: 'reponse_recherche'; ligne_noeud_id: string | null }
  | { type: 'choisir_candidat'; candidat: RelationAddCandidate }
  | { type: 'choisir_option'; option: RelationAddOption }
  | { type: 'ecriture_terminee'; resultat: RelationWriteResult }
  | { type: 'retrait_termine'; resultat: RelationRemovalResult }
  | { type: 'acquitter' }
  | { type: 'echap' };

export type RelationAddEffect = { type: 'ecrire'; demande: RelationAddRequest } | { type: 'fermer' };
export type RelationAddStep = { etat: RelationAddState; effet: RelationAddEffect | null };

/**
 * Spread over a state to end it without a result.
 */
const CANCELLED = { etape: 'termine', issue: { statut: 'annulee', candidat: null, option: null } } as const;
const CLOSE = { type: 'fermer' } as const;

export function relation_add_initial_state(tables: readonly RelationAddTable[]): RelationAddState {
  const state: RelationAddState = {
    etape: 'table',
    tables,
    table: null,
    candidat: null,
    option: null,
    message: null,
    ecriture_en_cours: false,
    ligne_noeud_id: null,
    issue: null,
  };
  // With no table the state starts out ended, but no `fermer` effect goes with it: the caller has
  // to look at the first state itself.
  const [first, second] = tables;
  if (!first) return { ...state, ...CANCELLED };
  // A single table is chosen in advance, so the panel opens on the search.
  return second ? state : { ...state, etape: 'entite', table: first.id };
}

/** An event that does not apply returns the same state. At most one write runs, and nothing dismisses it. */
export function relation_add_reducer(state: RelationAddState, event: RelationAddEvent): RelationAddStep {
  const { etape, table, candidat, option, message, ecriture_en_cours, ligne_noeud_id } = state;
  const unchanged = { etat: state, effet: null };
  const change = (changes: Partial<RelationAddState>, effet: RelationAddEffect | null = null) => ({
    etat: { ...state, ...changes },
    effet,
  });
  // Keeps the current step, so a write can run in `entite` as well as in `type`. The candidate and
  // option are stored because the end of the write reads them for the issue.
  const write = (target: RelationAddCandidate, chosen: RelationAddOption, into: string) =>
    change(
      { candidat: target, option: chosen, ecriture_en_cours: true, message: null },
      { type: 'ecrire', demande: { table: into, candidat: target, option: chosen, ligne_noeud_id } },
    );

  switch (event.type) {
    case 'choisir_table':
      // A table that is not among those offered is ignored.
      if (etape !== 'table' || !state.tables.some(({ id }) => id === event.table)) return unchanged;
      return change({ etape: 'entite', table: event.table, message: null });

    case 'reponse_recherche':
      // Accepted in the type step too, as an answer may come after the candidate was picked. An
      // equal id changes nothing, which avoids a new state for each search.
      if ((etape !== 'entite' && etape !== 'type') || event.ligne_noeud_id === ligne_noeud_id) return unchanged;
      return change({ ligne_noeud_id: event.ligne_noeud_id });

    case 'choisir_candidat': {
      if (etape !== 'entite' || ecriture_en_cours || table === null) return unchanged;
      const [first, second] = event.candidat.options;
      // The step stays `entite`, so the message takes the place of the search until it is
      // acknowledged.
      if (!first)
        return change({ candidat: null, option: null, message: describe_message('core.relation_add.no_type') });
      // One option leaves nothing to choose: the write starts at once.
      if (!second) return write(event.candidat, first, table);
      return change({ etape: 'type', candidat: event.candidat, option: null, message: null });
    }

    case 'choisir_option': {
      if (etape !== 'type' || ecriture_en_cours || table === null || !candidat) return unchanged;
      const { type_code, sens } = event.option;
      // The option written is the candidate's own object, found by code and direction, and not the
      // one in the event. An option that the candidate does not offer is ignored.
      const own = candidat.options.find((offered) => offered.type_code === type_code && offered.sens === sens);
      return own ? write(candidat, own, table) : unchanged;
    }

    case 'ecriture_terminee': {
      if (!ecriture_en_cours) return unchanged;
      const { resultat } = event;
      // A refusal leads to `type` even when the write began in `entite`. A candidate with one
      // option, written at once and refused, thus shows that option with the message, and choosing
      // it tries again.
      if (!resultat.ok)
        return change({ etape: 'type', ecriture_en_cours: false, message: resultat.message, option: null });
      const issue: RelationAddIssue = { statut: resultat.deja_posee ? 'deja_posee' : 'ajoutee', candidat, option };
      const notice = resultat.deja_posee ? describe_message('core.relation_add.already_present') : null;
      return change({ etape: 'termine', ecriture_en_cours: false, message: notice, issue }, CLOSE);
    }

    // Applies in each step, since removals run beside the steps. A success clears the current
    // message.
    case 'retrait_termine': {
      const next = event.resultat.ok ? null : event.resultat.message;
      return next === message ? unchanged : change({ message: next });
    }

    case 'acquitter':
      return etape === 'entite' && message !== null ? change({ message: null }) : unchanged;

    case 'echap':
      // A running write cannot be cancelled, so the panel stays to show its result.
      if (ecriture_en_cours || etape === 'termine') return unchanged;
      if (etape === 'type') return change({ etape: 'entite', candidat: null, option: null, message: null });
      // In the search the first escape clears a message and the next one closes. In the table step
      // the first one closes.
      return etape === 'entite' && message !== null ? change({ message: null }) : change(CANCELLED, CLOSE);
  }
}

/** A bare identifier is no name. */
export function candidate_designation({ designation }: Pick<RelationAddCandidate, 'designation'>): string {
  // Runs of white space, line breaks included, become one space: " Port  nord " gives "Port nord".
  // The uuid test comes after the trim, so spaces around an identifier do not hide it.
  const name = designation.replace(/\s+/g, ' ').trim();
  return name === '' || is_uuid(name) ? translate('core.relation_add.unnamed_entity') : name;
}
