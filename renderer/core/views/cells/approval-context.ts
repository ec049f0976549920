import { createContext, useContext } from 'react';
import type { ApprovalOptions, BlockOperations, ValueChip, ValueProvenance } from '../model/types.ts';

/** How proposed relations are decided, one by one or in blocks. */
export type ApprobationRelations = {
  /** The user may decide. */
  peut: boolean;
  occupe: boolean;
  approuver: (relation_ids: readonly string[], options?: ApprovalOptions) => Promise<unknown>;
  refuser: (relation_ids: readonly string[], options?: ApprovalOptions) => Promise<unknown>;
  /** Offers to undo a refusal that was made elsewhere; its receipts are undone together. */
  annonce_refus: (...receipt_ids: string[]) => void;
  lot: BlockOperations;
};

export const ApprobationRelationsContext = createContext<ApprobationRelations | null>(null);

export function useApprobationRelations(): ApprobationRelations | null {
  return useContext(ApprobationRelationsContext);
}

/** Gives a relation's provenance the decisions of the context. A provenance that brings its own is left alone. */
export function bind_block_approval(
  provenance: ValueProvenance | undefined,
  context: ApprobationRelations | null,
): ValueProvenance | undefined {
  const ids = provenance?.ids_en_bloc;
  if (!provenance || !ids?.length || !context || provenance.approuver) return provenance;
  const bound = context.occupe ? { ...provenance, occupe: true } : { ...provenance };
  if (!context.peut) return bound;
  return {
    ...bound,
    lot: context.lot,
    approuver: (options) => context.approuver(ids, options),
    refuser: (options) => context.refuser(ids, options),
  };
}

/** Returns the same list when no provenance changed. */
export function bind_block_approvals<Value extends string | Pick<ValueChip, 'provenance'>>(
  values: readonly Value[],
  context: ApprobationRelations | null,
): readonly Value[] {
  if (!context) return values;
  const bound = values.map((value) => {
    if (typeof value !== 'object') return value;
    const provenance = bind_block_approval(value.provenance, context);
    return provenance === value.provenance ? value : Object.assign({}, value, { provenance });
  });
  return bound.every((value, index) => value === values[index]) ? values : bound;
}
