/*
 * Connects the generic panel for adding relations to a field that only holds a list of links.
 * Searches and record creations go out to services, and their answers are narrowed to the tables
 * and link types that the field allows. The panel then works with candidates, and its write and
 * remove calls build a new list from the latest one and commit it. A creation returns a candidate
 * and adds no link by itself; that takes a write afterwards.
 */
import { relations_cibles_table } from '#renderer/app/clients/relations.ts';
import { ENTITY_SEARCH_LIMIT } from '#renderer/core/entities/entity-search.ts';
import type { RelationValue } from '#renderer/core/processes/types.ts';
import { dispatch_writer_source, value_or_throw } from '#renderer/core/processes/writer-adapters.ts';
import type {
  RelationAddCandidate,
  RelationAddInputs,
  RelationAddOption,
} from '#renderer/core/records/relations/relation-add-state.ts';
import { is_record, own_entry } from '#renderer/core/views/model/unknown-values.ts';
import { translate } from '#renderer/i18n/translate.ts';
import { MANIFEST_TABLES, type ManifestTable, table_has_natures } from '#renderer/manifest/module-lookups.ts';
import { relation_value_key } from '#renderer/manifest/runtime/relation-options.ts';
import {
  type ApplicableType,
  direction_of,
  is_same_type,
  is_valid_relation_list,
  type RelationFieldDeclaration,
  type RelationPicker,
} from './relation-targets.ts';

/** The picker's tables that hold records of the entity graph. */
export function picker_tables(picker: RelationPicker | undefined): ManifestTable[] {
  // Keeps the order of the picker's ids. An id that is unknown or whose table has no natures gives
  // no entry, so the result can be shorter than the declared list, which callers use as a sign of
  // a missing table.
  return (picker?.tables ?? []).flatMap((id) =>
    MANIFEST_TABLES.filter((table) => table.id === id && table_has_natures(table)),
  );
}

/**
 * One nature can have several options, or none, in which case no link to such a target can be
 * made.
 */
function nature_options(types: readonly ApplicableType[], nature: string): RelationAddOption[] {
  return types
    .filter(({ natures_cibles }) => natures_cibles.includes(nature))
    .map((type) => ({ type_code: type.type_code, sens: direction_of(type), libelle: type.label_forward }));
}

function candidate_of(target: RelationValue['cible'], options: RelationAddOption[]) {
  const { noeud_id, nature_code, designation, statut, ref_id = null } = target;
  return { id: noeud_id, noeud_id, nature_code, designation: designation ?? '', statut, ref_id, options };
}

/** A link that the field holds, as a candidate with its chosen option alone. */
export function chosen_candidate(types: readonly ApplicableType[], value: RelationValue): RelationAddCandidate {
  // Empty when the link's type no longer applies, so readers of the first option need a fallback.
  const chosen = nature_options(types, value.cible.nature_code).filter((option) => is_same_type(option, value));
  // The id is the link's key, not the target's node: two links to one target need two ids, and
  // `retirer` finds the link to remove by this key.
  return { ...candidate_of(value.cible, chosen), id: relation_value_key(value) };
}

export type RelationPickerInputs = {
  title: string;
  declaration: RelationFieldDeclaration;
  picker: RelationPicker;
  types: readonly ApplicableType[];
  values: readonly RelationValue[];
  /** Read at each write: the panel may call back after the list has changed. */
  latest_values(): readonly RelationValue[];
  commit(values: RelationValue[]): void;
  /** Wraps the creation of a record; resolves to undefined when the editor no longer wants the result. */
  track_creation(creation: Promise<unknown>): Promise<unknown>;
};

/** The inputs of the add panel. Adding and removing only change the field's list: nothing is written yet. */
export function relation_add_inputs(inputs: RelationPickerInputs): RelationAddInputs {
  const { declaration, picker, types, latest_values, commit } = inputs;
  const { nature_source, services, writer_adapters = {}, max_items, unavailable } = declaration;
  const tables = picker_tables(picker);
  // An unknown table id gives an empty list, so the checks below turn it down without a separate
  // test.
  const natures_of = (table_id: string) => tables.find(({ id }) => id === table_id)?.natures ?? [];
  const { creation } = picker;
  // Creation is offered only if at least one nature of its table has an applicable type; otherwise
  // the new record couldn't be linked to the row.
  const creation_tables =
    creation && natures_of(creation.table).some((nature) => nature_options(types, nature).length > 0)
      ? [creation.table]
      : [];
  const refusal = { ok: false, message: unavailable } as const;

  async function create({ table, terme }: { table: string; terme: string }): Promise<RelationAddCandidate> {
    // Checked again here, since the table comes from the panel with each call.
    if (!creation || !creation_tables.includes(table)) throw new Error(unavailable);
    // A creation that the editor no longer wants resolves to undefined, which `created_target`
    // also turns into undefined, so it ends in the same error as an unusable answer.
    const target = created_target(
      await inputs.track_creation(dispatch_writer_source(creation.source, { table, term: terme }, writer_adapters)),
    );
    if (!target || !natures_of(table).includes(target.nature_code)) throw new Error(unavailable);
    const options = nature_options(types, target.nature_code);
    const [first] = options;
    // Tries the target in a list with one link, so that a malformed answer fails now and not when
    // the user adds the candidate.
    if (!first || !is_valid_relation_list([{ ...first, cible: target }])) throw new Error(unavailable);
    return candidate_of(target, options);
  }

  return {
    libelleLigne: inputs.title,
    tables: tables.map(({ id, label }) => ({ id, label })),
    creation_tables,
    creationIndisponibleMotif: translate('generated.creation.create_from_module'),
    selection: inputs.values.map((value) => chosen_candidate(types, value)),
    creer: creation && own_entry(writer_adapters, creation.source.name) ? create : undefined,

    async rechercher({ table, terme }, signal) {
      if (natures_of(table).length === 0) throw new Error(unavailable);
      const search = services?.chercher_table ?? relations_cibles_table;
      const request = {
        ressource: picker.resource,
        nature_ligne: nature_source,
        table,
        terme,
        limite: ENTITY_SEARCH_LIMIT,
      };
      const { cibles, tronque, degradations } = value_or_throw(await search(request, signal));
      const candidats = cibles.map((target) => {
        const allowed = nature_options(types, target.nature_code);
        // The service's types are cut down to those the field allows. A target left with none
        // stays in the results, with an empty list of options.
        const offered = target.types.filter((type) => allowed.some((option) => is_same_type(option, type)));
        return { ...candidate_of(target, offered), detail: target.detail };
      });
      // Partial trouble doesn't discard the targets that were found; any number of degradations
      // becomes a single message.
      const notes = degradations.length > 0 ? [unavailable] : [];
      return { candidats, tronque, degradations: notes, ligne_noeud_id: null, bandeau: null };
    },

    // Checks table, nature and type before touching the list, and answers with a refusal instead
    // of throwing. Only the last step commits, so a refused call changes nothing.
    async ecrire({ table, candidat, option }) {
      const { noeud_id, nature_code, designation, statut, ref_id } = candidat;
      if (!noeud_id || !natures_of(table).includes(nature_code)) return refusal;
      if (!nature_options(types, nature_code).some((allowed) => is_same_type(allowed, option))) return refusal;
      const values = latest_values();
      // The same target with the same type is reported as already set, without a second commit.
      // The same target with another type is a new link.
      if (values.some((value) => value.cible.noeud_id === noeud_id && is_same_type(value, option))) {
        return { ok: true, deja_posee: true };
      }
      const cible = { noeud_id, nature_code, designation, statut, ref_id };
      const next = [...values, { type_code: option.type_code, sens: option.sens, cible }];
      // The list is judged with the new link in it, because the limit and the other rules apply to
      // the whole.
      if (!is_valid_relation_list(next, max_items)) return refusal;
      commit(next);
      return { ok: true, deja_posee: false };
    },

    async retirer({ id }) {
      // An id that matches no link commits a list with the same links and still succeeds, so a
      // repeated removal does no harm.
      commit(latest_values().filter((value) => relation_value_key(value) !== id));
      return { ok: true };
    },
  };
}

/**
 * The writer's answer has no known type, so each property is checked before it is used.
 */
function created_target(result: unknown): RelationValue['cible'] | undefined {
  if (!is_record(result)) return undefined;
  // Anything but a string becomes null: a numeric `noeud_id` of 42 counts as absent, and the whole
  // target is then refused.
  const text = (key: string) => {
    const value = result[key];
    return typeof value === 'string' ? value : null;
  };
  const noeud_id = text('noeud_id');
  const nature_code = text('nature_code');
  // Node and nature are required, and an empty string fails as well. The other three may be null.
  if (!noeud_id || !nature_code) return undefined;
  return { noeud_id, nature_code, designation: text('designation'), statut: text('statut'), ref_id: text('ref_id') };
}
