import type { Row, ValueProvenances } from '#renderer/core/views/model/types.ts';
import { is_record, own_entry, value_text } from '#renderer/core/views/model/unknown-values.ts';
import { PROVENANCE_ORIGIN_LABELS } from './classification-limits.ts';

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

/** The categories or tags of a listed document that nobody had approved when the list was read. */
export function listed_proposals({ proposals }: Row, column: string): ValueProvenances | undefined {
  const origins = is_record(proposals) ? own_entry(proposals, column) : undefined;
  if (!is_record(origins)) return undefined;
  return Object.fromEntries(
    Object.entries(origins).map(([label, origin]) => {
      const detail = own_entry(PROVENANCE_ORIGIN_LABELS, value_text(origin)) ?? value_text(origin);
      return [label, { detail, proposee: true }];
    }),
  );
}
