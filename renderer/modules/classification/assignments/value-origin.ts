type ValueOrigin = { provenance?: string; approbation?: string | null; protegee?: boolean };

const MACHINE_ORIGINS = ['extraite', 'inferee', 'importee', 'enrichie'];

/** A person entered or approved this category or tag. */
export function is_protected_value({ provenance, approbation, protegee }: ValueOrigin): boolean {
  return protegee === true || provenance === 'manuelle' || approbation === 'humaine';
}

/** Only such a value can be approved or refused. */
export function is_proposed_value(value: ValueOrigin): boolean {
  return MACHINE_ORIGINS.includes(value.provenance ?? '') && !is_protected_value(value);
}
