/*
 * Holds the shapes that configure a relation field and the pure helpers that compare, filter,
 * validate and label its links. The search at the end queries several relation types in parallel
 * and merges the answers into one option list, with a map that leads from a chosen option back to
 * the link to store. Options from a search and chips for stored links go through the same builder,
 * so both carry the same value and label format.
 */
import type { RelationApplicableType } from '#contract/directory/relation-reads.ts';
import type { relations_cibles, relations_cibles_table } from '#renderer/app/clients/relations.ts';
import { type CallResult, capability_error_text } from '#renderer/app/errors/capability-error.ts';
import { ENTITY_SEARCH_LIMIT } from '#renderer/core/entities/entity-search.ts';
import { validate_row_relations } from '#renderer/core/processes/row-checks.ts';
import type { RelationValue, WriterAdapters } from '#renderer/core/processes/types.ts';
import type { EnumOption } from '#renderer/core/views/model/types.ts';
import { is_list, is_record } from '#renderer/core/views/model/unknown-values.ts';
import { translate } from '#renderer/i18n/translate.ts';
import {
  join_relation_key,
  nature_icon_or_help,
  RELATION_SEARCH_PARALLEL_TYPES,
  relation_option_label,
  relation_option_title,
  relation_value_key,
} from '#renderer/manifest/runtime/relation-options.ts';
import type { ProcessStepSource } from '#renderer/manifest/types/projection.ts';

export type ApplicableType = Pick<RelationApplicableType, 'type_code' | 'sens' | 'label_forward' | 'natures_cibles'>;

/** Replacements for the three reads of the relations client. */
export type RelationServices = {
  /**
   * The signature is spelled out over ApplicableType, so a replacement has to supply just the four
   * picked fields of a type. The other two replacements must match the client functions exactly.
   */
  charger_types?: (nature: string, signal?: AbortSignal) => Promise<CallResult<{ types: readonly ApplicableType[] }>>;
  chercher_cibles?: typeof relations_cibles;
  chercher_table?: typeof relations_cibles_table;
};

export type RelationPresentation = {
  /** A table cell searches across the relation types instead of opening the add panel. */
  table_search?: boolean;
  loading_slot?: string;
  unavailable_slot?: string;
  empty_slot?: string;
  pending_label?: string;
  pending_slot?: string;
  creating_label?: string;
};

export type RelationPicker = {
  resource: string;
  tables: readonly string[];
  creation?: { table: string; source: ProcessStepSource; action_code: string };
};

export type RelationFieldDeclaration = {
  nature_source: string;
  services?: RelationServices;
  presentation?: RelationPresentation;
  picker?: RelationPicker;
  writer_adapters?: WriterAdapters;
  max_items?: number;
  loading: string;
  unavailable: string;
  empty: string;
};

/**
 * A link without a sens counts as 'sortant'. Comparisons must go through this default, or a link
 * stored without the field would differ from the same one stored with it.
 */
export const direction_of = ({ sens }: Pick<RelationValue, 'sens'>) => sens ?? 'sortant';

/**
 * The target is left out of the comparison. { type_code: 'a' } and { type_code: 'a', sens:
 * 'sortant' } are the same type, since the missing sens takes the default.
 */
export function is_same_type(a: Omit<RelationValue, 'cible'>, b: Omit<RelationValue, 'cible'>): boolean {
  return a.type_code === b.type_code && direction_of(a) === direction_of(b);
}

/**
 * Anything other than a list gives an empty list, and malformed items are dropped, so positions in
 * the result may differ from those in the stored value. The check stops at a string type_code and
 * a record as cible; the fields inside cible are not examined.
 */
export function as_relation_values(value: unknown): RelationValue[] {
  const is_relation = (item: unknown): item is RelationValue =>
    is_record(item) && typeof item.type_code === 'string' && is_record(item.cible);
  return is_list(value) ? value.filter(is_relation) : [];
}

/** False for too many links, a repeated link or a malformed one. */
export function is_valid_relation_list(values: readonly RelationValue[], max_items?: number): boolean {
  // The validator reports a broken rule by throwing. The exception becomes false here and its
  // message is lost, so a caller that must explain the refusal needs its own text.
  try {
    validate_row_relations(values, max_items);
    return true;
  } catch {
    return false;
  }
}

export function relation_chip_option(value: RelationValue, type_label: string | undefined): EnumOption {
  const { type_code, cible } = value;
  return {
    value: relation_value_key(value),
    label: relation_option_label(type_label, type_code, cible.designation),
    icon: nature_icon_or_help(cible.nature_code),
    title: relation_option_title(type_label, type_code, cible.nature_code),
  };
}

/** Searches the first types at once. `trouvees` holds the link behind each option, by the option's value. */
export async function search_relation_targets(
  types: readonly ApplicableType[],
  terme: string,
  signal: AbortSignal,
  search: typeof relations_cibles,
  limite = ENTITY_SEARCH_LIMIT,
) {
  const limit = RELATION_SEARCH_PARALLEL_TYPES;
  // Promise.all keeps the order of the types whatever order the answers arrive in, so options stay
  // grouped by type. Each search receives the full limite, so the merged list can be longer than
  // limite.
  const answers = await Promise.all(
    types.slice(0, limit).map(async (type) => ({
      type,
      answer: await search({ type_code: type.type_code, terme, limite }, signal),
    })),
  );
  const trouvees = new Map<string, RelationValue>();
  const options: EnumOption[] = [];
  let tronque = false;
  for (const { type, answer } of answers) {
    // One failed type fails the whole search, even when others succeeded. The error names the
    // first failed type in list order, not the first to fail in time.
    if (!answer.ok) {
      const error = capability_error_text(answer.error);
      throw new Error(translate('core.process_relations.search_failed', { type: type.label_forward, error }));
    }
    // One shortened answer is enough to mark the merged list as shortened.
    tronque ||= answer.value.tronque;
    for (const { noeud_id, nature_code, designation, statut, detail } of answer.value.cibles) {
      // This key must equal the relation_value_key that relation_chip_option gives the option,
      // because the link is looked up by the option's value. It includes the type, so one record
      // found under two types gives two options.
      const key = join_relation_key(type.type_code, noeud_id);
      if (trouvees.has(key)) continue;
      const value = { type_code: type.type_code, cible: { noeud_id, nature_code, designation, statut } };
      trouvees.set(key, value);
      options.push({ ...relation_chip_option(value, type.label_forward), description: detail ?? undefined });
    }
  }
  // With nine types and a limit of eight, slice(8) leaves one label and the note gets a count of
  // 1. With eight types or fewer the list is empty and the note is null.
  const left_out = types.slice(limit).map(({ label_forward }) => label_forward);
  const note =
    left_out.length > 0
      ? translate('core.process_relations.search_limit', { count: left_out.length, limit, types: left_out.join(', ') })
      : null;
  return { options, tronque, note, trouvees };
}
