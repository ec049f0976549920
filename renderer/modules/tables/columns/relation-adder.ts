/*
 * Builds the action that a relation cell uses to add a relation, and the searches and writes
 * behind it. `useRelationAdder` keeps one action per row object and related table; mounting it
 * creates a panel whose search and write are bound to that row. By default the search asks the
 * directory for possible targets and returns the row's node id, which the write needs back in the
 * user's choice to create the relation. Overrides given per related table can replace single steps
 * of this path.
 */
import { type QueryClient, useQueryClient } from '@tanstack/react-query';
import { createElement, useMemo } from 'react';
import {
  RELATION_TYPES_PER_TARGET_MAX,
  type RelationTableTargetsResponse,
} from '#contract/directory/relation-reads.ts';
import { type QueryKeys, useQueryKeys } from '#renderer/app/backend/query-keys.ts';
import { relations_cibles_table, type TableTargetsRequest } from '#renderer/app/clients/relations.ts';
import { CapabilityError } from '#renderer/app/errors/capability-error.ts';
import { ENTITY_SEARCH_LIMIT, ENTITY_SEARCH_MIN_CHARS } from '#renderer/core/entities/entity-search.ts';
import { RelationAddPanel } from '#renderer/core/records/relations/relation-add-panel.tsx';
import type {
  RelationAddCandidate,
  RelationAddInputs,
  RelationAddRequest,
  RelationAddSearchResult,
  RelationAddTable,
} from '#renderer/core/records/relations/relation-add-state.ts';
import { add_relation } from '#renderer/core/records/relations/relation-writes.ts';
import type { RelationAdder, Row } from '#renderer/core/views/model/types.ts';
import { own_entry } from '#renderer/core/views/model/unknown-values.ts';
import { describe_message, type MessageDescriptor } from '#renderer/i18n/translate.ts';
import { useTranslate } from '#renderer/i18n/use-translate.ts';

/** Replaces steps of the add action for one related table, such as a link that is not an edge of the graph. */
export type RelationAddOverrides = Partial<
  Pick<RelationAddInputs, 'rechercher' | 'parcourir' | 'creer' | 'creationIndisponibleMotif'>
> & {
  /**
   * Replaces the whole write, including the checks that both sides have a node.
   */
  ecrire?(row: Row, choice: RelationAddRequest): ReturnType<RelationAddInputs['ecrire']>;
  selection?(row: Row): readonly RelationAddCandidate[];
  retirer?(row: Row, item: RelationAddCandidate): ReturnType<NonNullable<RelationAddInputs['retirer']>>;
};

/** The functions and the overrides should keep their identity: every cell of the columns redraws when one changes. */
export type RelationAdderInputs = {
  ressource: string;
  identifiant(row: Row): string;
  libelle(row: Row): string;
  /** By related table id. */
  surcharges?: Readonly<Record<string, RelationAddOverrides>>;
};

/** Gives each cell of a relation column its action to add a relation; a row without an id has none. */
export function useRelationAdder({ ressource, identifiant, libelle, surcharges }: RelationAdderInputs) {
  const client = useQueryClient();
  const keys = useQueryKeys();
  const reason = useTranslate()('core.relation_add.create_from_directory');

  return useMemo(() => {
    // The keys are row objects, not ids: a row that is replaced by a new object gets a new action
    // with its current label, and the entries of discarded rows can be garbage collected. A change
    // to any dependency of the memo starts an empty map.
    const gestures = new WeakMap<Row, Map<string, RelationAdder>>();
    return {
      ajout_pour(table: RelationAddTable, row: Row): RelationAdder | null {
        const row_id = identifiant(row).trim();
        if (row_id === '') return null;
        const of_row = gestures.get(row) ?? new Map<string, RelationAdder>();
        const overrides = own_entry(surcharges, table.id);
        // The same object is returned on later calls for this row and table, so a cell does not
        // see a new action at every render. `libelle` is called only when the action is first
        // built.
        const gesture =
          of_row.get(table.id) ??
          relation_add_gesture(table, row, row_id, libelle(row), ressource, overrides, client, keys, reason);
        gestures.set(row, of_row.set(table.id, gesture));
        return gesture;
      },
    };
  }, [ressource, identifiant, libelle, surcharges, client, keys, reason]);
}

export function relation_add_gesture(
  { id, label }: RelationAddTable,
  row: Row,
  row_id: string,
  row_label: string,
  ressource: string,
  overrides: RelationAddOverrides | undefined,
  client: QueryClient,
  keys: QueryKeys,
  default_reason: string,
): RelationAdder {
  // The reason for unavailable creation depends on `creer`. With `creer`, the override's reason
  // passes unchanged, even if undefined. Without it, a missing or blank reason gives way to
  // `default_reason`, so the panel always has a text to explain why nothing can be created.
  const { parcourir, creer, retirer, selection, creationIndisponibleMotif: reason } = overrides ?? {};
  const tables = [{ id, label }];
  return {
    // Everything inside is evaluated at each call, so `selection` reads the row when the panel is
    // mounted and not when the cell is drawn.
    monter: (anchor, onClose) =>
      createElement(RelationAddPanel, {
        anchor,
        onClose,
        tables,
        parcourir,
        creer,
        libelleLigne: row_label,
        rechercher: relation_target_search(ressource, row_id, overrides),
        ecrire: relation_write(ressource, row, overrides, client, keys),
        selection: selection?.(row),
        retirer: retirer && ((item: RelationAddCandidate) => retirer(row, item)),
        creationIndisponibleMotif: creer || reason?.trim() ? reason : default_reason,
      }),
  };
}

export function relation_target_search(
  ressource: string,
  ligne_id: string,
  overrides?: RelationAddOverrides,
): RelationAddInputs['rechercher'] {
  return async (request, signal) => {
    const terme = request.terme.trim();
    // This check comes before the override, which therefore receives only trimmed terms of
    // sufficient length. A shorter term gives an empty result without a request.
    if (terme.length < ENTITY_SEARCH_MIN_CHARS) {
      return { candidats: [], tronque: false, degradations: [], ligne_noeud_id: null, bandeau: null };
    }
    if (overrides?.rechercher) return overrides.rechercher({ ...request, terme }, signal);

    const found = await search_table_targets({ ressource, ligne_id, table: request.table, terme }, signal);
    // A row without a node cannot be the start of a graph relation, so the user is told in a
    // banner while still seeing the candidates. With its own `ecrire` the table does not depend on
    // that node, and the banner would mislead.
    if (found.ligne_noeud_id !== null || overrides?.ecrire) return found;
    return { ...found, bandeau: not_in_graph_message(ressource) };
  };
}

/** The entities of one table that a record, saved or not, can be related to. */
export async function search_table_targets(
  request: TableTargetsRequest,
  signal: AbortSignal,
): Promise<RelationAddSearchResult> {
  const terme = request.terme.trim();
  const answer = await relations_cibles_table({ ...request, terme, limite: ENTITY_SEARCH_LIMIT }, signal);
  // The client reports a failure as a value; throwing it makes the search promise reject for the
  // caller.
  if (!answer.ok) throw new CapabilityError(answer.error);
  const { cibles, tronque, degradations, ligne } = answer.value;
  // Several degradations can share a code, and each code should give one message. Two entries with
  // the same code and one with another leave two codes, and a code whose message is null is
  // dropped by the `flatMap` below.
  const codes = [...new Set(degradations.map(({ code }) => code))];
  return {
    candidats: cibles.map(relation_candidate),
    tronque,
    degradations: codes.flatMap((code) => relation_search_degradation_message({ code }) ?? []),
    ligne_noeud_id: ligne.noeud_id,
    bandeau: null,
  };
}

export function relation_write(
  ressource: string,
  row: Row,
  overrides: RelationAddOverrides | undefined,
  client: QueryClient,
  keys: QueryKeys,
): RelationAddInputs['ecrire'] {
  return async (choice) => {
    if (overrides?.ecrire) return overrides.ecrire(row, choice);
    const { ligne_noeud_id: row_node, candidat, option } = choice;
    // The row's node is checked before the candidate's, so when both are missing the message is
    // about the row. Both refusals are returned as results and nothing is sent.
    if (!row_node) return { ok: false, message: not_in_graph_message(ressource) };
    if (!candidat.noeud_id) return { ok: false, message: describe_message('core.relation_add.entity_not_in_graph') };
    return add_relation(client, keys, row_node, candidat.noeud_id, option);
  };
}

type Target = RelationTableTargetsResponse['cibles'][number];
type Degradation = Pick<RelationTableTargetsResponse['degradations'][number], 'code'>;

/**
 * The node id serves as the candidate's `id` and also stays in `noeud_id`, which the write reads.
 * The relation types become the options to choose from.
 */
export function relation_candidate({ types, ...target }: Target): RelationAddCandidate {
  return { ...target, id: target.noeud_id, options: types };
}

/** Null for a row without a node, which has a banner of its own. */
export function relation_search_degradation_message({ code }: Degradation): MessageDescriptor | null {
  // There is no default case, so under strict null checks a code added to the contract makes the
  // compiler report the missing return.
  switch (code) {
    case 'RELATIONS_TYPES_PAR_CIBLE_MAX':
      return describe_message('core.relation_add.too_many_types', { count: RELATION_TYPES_PER_TARGET_MAX });
    case 'TERME_TROP_COURT':
      return describe_message('core.relation_add.search_min_chars', { count: ENTITY_SEARCH_MIN_CHARS });
    case 'LIGNE_SANS_NOEUD':
      return null;
  }
}

export function not_in_graph_message(ressource: string): MessageDescriptor {
  return describe_message(
    ressource === 'documents' ? 'core.relation_add.document_not_in_graph' : 'core.relation_add.entity_not_in_graph',
  );
}
