import type { ApprovalAction, BlockOperations, ValueChip, ValueProvenance } from '../model/types.ts';

export function is_pending_provenance(provenance: ValueProvenance | null | undefined): boolean {
  return provenance?.proposee === true && provenance.protegee !== true;
}

/** A proposal that still waits for a decision. */
export function is_pending_proposal(chip: ValueChip): boolean {
  return is_pending_provenance(chip.provenance);
}

export function is_pending_or_processing(chip: ValueChip): boolean {
  return is_pending_proposal(chip) || chip.processState !== undefined;
}

function matching_first<T>(list: readonly T[], matches: (element: T) => boolean): readonly T[] {
  if (!list.some(matches)) return list;
  return [...list.filter(matches), ...list.filter((element) => !matches(element))];
}

export function proposals_first<T>(list: readonly T[], chip_of: (element: T) => ValueChip): readonly T[] {
  return matching_first(list, (element) => is_pending_proposal(chip_of(element)));
}

export function attention_first<T>(list: readonly T[], chip_of: (element: T) => ValueChip | null): readonly T[] {
  return matching_first(list, (element) => {
    const chip = chip_of(element);
    return chip !== null && is_pending_or_processing(chip);
  });
}

/** The pending proposals that offer this decision. */
export function values_with_gesture(values: readonly ValueChip[], gesture: ApprovalAction): ValueChip[] {
  return values.filter((value) => is_pending_proposal(value) && value.provenance?.[gesture] !== undefined);
}

export type OriginValues = { origine: string; libelle: string; valeurs: ValueChip[] };

export function approvable_by_origin(values: readonly ValueChip[]): OriginValues[] {
  const groups = new Map<string, OriginValues>();
  for (const value of values_with_gesture(values, 'approuver')) {
    const origine = value.origine ?? '';
    const group = groups.get(origine) ?? { origine, libelle: value.origineLabel ?? origine, valeurs: [] };
    group.valeurs.push(value);
    groups.set(origine, group);
  }
  return [...groups.values()];
}

export function first_block_operations(values: readonly ValueChip[]): BlockOperations | undefined {
  return values.find((value) => value.provenance?.lot)?.provenance?.lot;
}

export function values_busy(values: readonly ValueChip[]): boolean {
  return values.some((value) => value.provenance?.occupe === true);
}
