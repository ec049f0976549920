/*
 * Simulates decisions on relations in memory, so that approval cells can be used with no backend
 * call. One map from a table name to its targets is the shared state, seeded with fixed examples.
 * The hook returns an approvals host and a row: a decision on the host passes through the pure
 * function to give a new map, and that map rebuilds the row.
 */
import { useMemo, useState } from 'react';
import {
  cell_badges_by_type,
  type RelationCell,
  relation_table_key,
} from '#renderer/core/records/relations/relation-cells.ts';
import type { ApprobationRelations } from '#renderer/core/views/cells/approval-context.ts';
import { APPROVAL_BLOCK_SIZE_DEFAULT } from '#renderer/core/views/cells/block-approval.ts';
import type { ApprovalAction, Row } from '#renderer/core/views/model/types.ts';
import { do_nothing } from '../showcase-section.tsx';
import { relation_target } from './chip-fixtures.ts';

type CellsByTable = Readonly<Record<string, readonly RelationCell[]>>;

const INITIAL_CELLS: CellsByTable = {
  legal_persons: [
    relation_target('tilleuls', 'SCI des Trois Tilleuls', [
      ['Client', 'proposed'],
      ['Partie', 'proposed'],
    ]),
    relation_target('vasselin', 'Minoterie Vasselin', [['Partie', 'proposed']]),
    relation_target('brunoy', 'Transports Brunoy', [['Adversaire', 'approved']]),
    relation_target('estuaire', 'Banque de l’Estuaire', [
      ['Créancier', 'approved'],
      ['Créancier', 'proposed'],
    ]),
  ],
  natural_persons: [relation_target('marceau', 'Odile Marceau', [['Avocat de', 'proposed']], 'personne_physique')],
};

/** Approves or removes the given relations. A target that has no relation left is removed too. */
export function apply_relation_decision(
  cells: CellsByTable,
  ids: readonly string[],
  decision: ApprovalAction,
): CellsByTable {
  // Returns a list so that flatMap can drop a target: an empty list removes it, a list of one
  // replaces it. Types whose id is not in the decision pass through unchanged.
  function decide(target: RelationCell): RelationCell[] {
    const types = target.types.flatMap((type): RelationCell['types'] => {
      if (!ids.includes(type.relation_id ?? '')) return [type];
      return decision === 'approuver' ? [{ ...type, status: 'approved' }] : [];
    });
    // The status is worked out again from the types that are left. For estuaire, refusing the
    // proposed type leaves one approved type, so the target becomes approved.
    const status = types.some((type) => type.status === 'proposed') ? 'proposed' : 'approved';
    return types.length === 0 ? [] : [{ ...target, types, status }];
  }
  return Object.fromEntries(Object.entries(cells).map(([table, targets]) => [table, targets.flatMap(decide)]));
}

/** An approvals host that decides on a local copy of the relations, and the row that shows them. */
export function useSimulatedRelationApprovals(may_decide: boolean): { host: ApprobationRelations; row: Row } {
  const [cells, set_cells] = useState(INITIAL_CELLS);
  const [is_busy, set_busy] = useState(false);

  const host = useMemo((): ApprobationRelations => {
    // The updater form starts from the latest map, so decisions sent one after another all count,
    // and the host need not be rebuilt when the cells change.
    const decide = async (decision: ApprovalAction, ids: readonly string[]) =>
      set_cells((current) => apply_relation_decision(current, ids, decision));
    return {
      peut: may_decide,
      occupe: is_busy,
      approuver: (ids) => decide('approuver', ids),
      refuser: (ids) => decide('refuser', ids),
      annonce_refus: do_nothing,
      lot: {
        debut: () => set_busy(true),
        fin: async () => set_busy(false),
        en_bloc: decide,
        taille_bloc: APPROVAL_BLOCK_SIZE_DEFAULT,
      },
    };
  }, [may_decide, is_busy]);

  const row = useMemo(() => {
    // A table that has lost all its targets keeps its key, with an empty list of labels.
    const labels = Object.entries(cells).map(([table, targets]) => [
      relation_table_key(table),
      targets.flatMap(cell_badges_by_type).map(({ cellule }) => cellule.libelle),
    ]);
    return { relations_cellules: cells, ...Object.fromEntries(labels) };
  }, [cells]);

  return { host, row };
}
