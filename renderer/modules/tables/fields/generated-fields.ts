/*
 * Turns attribute profile rows into the field descriptors of generated tables and creation forms.
 * The rows that win along the pack chain are judged one by one: each becomes a field or goes on a
 * list of exclusions with its reason. From the accepted fields, the builder takes out the
 * attribute that names the records, then splits the rest into readable columns, which receive
 * options and perhaps editability, and sensitive ones, which only get a handle that fetches a
 * single value on demand. Descriptors start as not editable, and later steps copy them instead of
 * changing them, so the full list keeps its first state.
 */
import { DERIVED_ATTRIBUTE_ORDER } from '#contract/directory/attribute-profile.ts';
import { ENTITY_PAYLOAD_KEYS_MAX } from '#contract/kit/json-bounds.ts';
import { entites_reveler_sensible } from '#renderer/app/clients/directory.ts';
import type { ValueListValue } from '#renderer/app/clients/value-lists.ts';
import type {
  EnumOption,
  FieldDescriptor,
  FilterCondition,
  Revelation,
  Row,
} from '#renderer/core/views/model/types.ts';
import { is_list, is_one_of, own_entry } from '#renderer/core/views/model/unknown-values.ts';
import { type TextKey, translate } from '#renderer/i18n/translate.ts';
import { ENTITY_STATUS_OPTIONS } from '#renderer/manifest/runtime/natures.ts';
import type { FieldType } from '#renderer/manifest/types/field-type.ts';
import { type AttributeProfileRow, best_profile_rows, type PackScope } from './attribute-profiles.ts';
import { designation_source_of_profile, is_plain_text_attribute } from './designations.ts';

/** The types that a creation form can take. */
export const CREATABLE_FIELD_TYPES: readonly FieldType[] = [
  'text',
  'text_multiline',
  'text_array',
  'enum',
  'number',
  'boolean',
  'date',
];

/** The types that a generated table can show. */
export const CONTRACT_FIELD_TYPES: readonly FieldType[] = [
  ...CREATABLE_FIELD_TYPES,
  'timestamp',
  'uuid',
  'relation',
  'jsonb',
  'adresse',
  'identifiant',
  'role',
  'provenance',
  'statut',
  'date_precision',
];

/** The columns of the row itself: no attribute may take their name. */
export const RESERVED_ATTRIBUTE_CODES: readonly string[] = [
  'noeud_id',
  'statut',
  'created_at',
  'updated_at',
  'categorie_id',
  'categorie',
  'designation',
  'nature',
  'projection_conditions_verifiees',
];

/**
 * An attribute stored anywhere else is excluded. Of these four, only `payload` also allows
 * creation, editing in a list and reveals.
 */
const READABLE_STORAGES = ['payload', 'coordonnee', 'identifiant', 'name_variant'];
/**
 * Shared by the fixed status column and the filter conditions, so that both name the same field.
 */
const STATUS_KEY = 'statut';

/**
 * `creation` adds two refusals: an enum without a list, and any field beyond the key limit. Only
 * `liste` looks for a designation source, so a creation form keeps the naming attribute among its
 * fields.
 */
export type FieldRegime = 'liste' | 'creation';

export type ExcludedAttribute = {
  code: string;
  label: string;
  /** Translated when the set is built; it does not follow later language changes. */
  motif: string;
  /**
   * Coarser than `motif`: an unknown type and an incomplete condition, for example, both give
   * `stockage_non_lisible`. Unlike the text, it doesn't depend on the language.
   */
  motif_code: 'technique_interne' | 'stockage_non_lisible' | 'saisie_indisponible' | 'limite_creation';
};

export type GeneratedFieldSet = {
  /** The fields whose values a list reads: neither sensitive nor the designation source. */
  champs: FieldDescriptor[];
  /**
   * The keys of `champs`, in the same order, so neither a sensitive code nor the designation
   * source is among them.
   */
  codes_lisibles: string[];
  /** Read-only columns whose value is revealed on demand. */
  sensibles: FieldDescriptor[];
  /** Every accepted field, before value lists and editability are applied. */
  tous: FieldDescriptor[];
  ecartes: ExcludedAttribute[];
  /**
   * Null in the creation regime, when the natures are named by different attributes, or when the
   * shared one isn't plain text or was excluded. In those cases no field is taken out of the
   * columns.
   */
  designation_source: string | null;
};

type ProfileRows = readonly AttributeProfileRow[];
type Fields = readonly FieldDescriptor[];
type ListValue = Pick<ValueListValue, 'code' | 'label' | 'origine' | 'actif'>;
type Translate = (key: TextKey) => string;

export type NatureProfile = { nature: string; lignes: ProfileRows };

export type GeneratedFieldInputs = {
  /** The profile rows of all the table's natures. */
  lignes: ProfileRows;
  chain: PackScope;
  regime: FieldRegime;
  /** When not empty, every other field is hidden by default. */
  colonnes_defaut?: readonly string[];
  /**
   * False by default. When true, it opens only the fields that pass `is_writable_in_list`.
   */
  ecriture?: boolean;
  /** The value lists whose fields belong to the classification group. */
  vocabulaires_declares?: ReadonlySet<string>;
  /** By list code. */
  valeurs_vocabulaires?: ReadonlyMap<string, readonly ListValue[]> | Readonly<Record<string, readonly ListValue[]>>;
  /**
   * Without it, `lignes` counts as a single profile when the designation source is chosen, but no
   * row can offer a reveal, since its nature is looked up here.
   */
  profils_par_nature?: readonly NatureProfile[];
};

/** Decides which attributes become fields, and why each of the others does not. */
export function generated_field_catalogue(
  rows: ProfileRows,
  chain: PackScope,
  regime: FieldRegime = 'liste',
  declared_vocabularies: ReadonlySet<string> = new Set(),
): { champs: FieldDescriptor[]; ecartes: ExcludedAttribute[] } {
  const winners = best_profile_rows(rows, chain);
  const champs: FieldDescriptor[] = [];
  const ecartes: ExcludedAttribute[] = [];
  for (const row of winners) {
    // Only accepted fields count toward the creation limit, so an excluded attribute takes no
    // place. Earlier winners are served first.
    const verdict = judge_attribute(row, regime, champs.length);
    // A string is the field's type; an object is an exclusion.
    if (typeof verdict !== 'string') {
      ecartes.push({ code: row.attribut_code, label: row.label, ...verdict });
      continue;
    }
    // Compared with all winners, even those that end up excluded. Two attributes labelled "Numéro"
    // with codes `num_a` and `num_b` become "Numéro (num_a)" and "Numéro (num_b)".
    const is_ambiguous = winners.some((other) => other !== row && other.label === row.label);
    const is_vocabulary = verdict === 'enum' && row.referentiel !== null && declared_vocabularies.has(row.referentiel);
    champs.push({
      ...attribute_field(row, verdict),
      label: is_ambiguous ? `${row.label} (${row.attribut_code})` : row.label,
      group: is_vocabulary ? 'classification' : 'general',
    });
  }
  return { champs, ecartes };
}

type Exclusion = Pick<ExcludedAttribute, 'motif' | 'motif_code'>;

/** The type of the attribute's field, or the first reason to leave it out. */
function judge_attribute(row: AttributeProfileRow, regime: FieldRegime, accepted: number): FieldType | Exclusion {
  const { type_champ: type } = row;
  const exclude = (motif_code: Exclusion['motif_code'], motif: string) => ({ motif, motif_code });
  // The checks run from the most basic to the most specific and the first hit gives the reason, so
  // a reserved code is reported as such even if its storage is unreadable too.
  if (RESERVED_ATTRIBUTE_CODES.includes(row.attribut_code)) {
    return exclude('technique_interne', translate('core.nature_fields.reserved_code'));
  }
  if (row.ordre >= DERIVED_ATTRIBUTE_ORDER) {
    return exclude('technique_interne', translate('core.nature_fields.derived_field'));
  }
  if (!is_one_of(READABLE_STORAGES, row.stockage)) {
    return exclude('stockage_non_lisible', translate('core.nature_fields.stored_elsewhere'));
  }
  if (!is_one_of(CONTRACT_FIELD_TYPES, type)) {
    return exclude('stockage_non_lisible', translate('core.nature_fields.type_outside_contract', { type }));
  }
  // Without a list there would be no options to choose from. A list table still shows such a
  // field, read-only.
  if (regime === 'creation' && type === 'enum' && !row.referentiel) {
    return exclude('saisie_indisponible', translate('core.nature_fields.enum_without_reference'));
  }
  // `accepted` is the count before this field: with a limit of 3, the third field arrives with 2
  // and passes, and the fourth arrives with 3 and is refused.
  if (regime === 'creation' && accepted >= ENTITY_PAYLOAD_KEYS_MAX) {
    const count = String(ENTITY_PAYLOAD_KEYS_MAX);
    return exclude('limite_creation', translate('core.nature_fields.key_limit', { count }));
  }
  // Both halves or neither. `attribute_field` drops a condition that lacks one half, so without
  // this check the field would appear as if it were unconditional.
  if ((row.condition_attribut_code === null) !== (row.condition_valeur === null)) {
    return exclude('stockage_non_lisible', translate('core.nature_fields.incomplete_condition'));
  }
  return type;
}

/**
 * The label is left to the catalogue, which alone can see whether another attribute has the same
 * one. Optional properties are left out rather than set to false, and `is_writable_in_list` relies
 * on this: a missing `creation` means that the field can't be filled in.
 */
function attribute_field(row: AttributeProfileRow, type: FieldType): Omit<FieldDescriptor, 'label'> {
  const { sensible, stockage, cardinalite, contraintes } = row;
  const { condition_attribut_code: attribut_code, condition_valeur: valeur } = row;
  const is_creatable = stockage === 'payload' && CREATABLE_FIELD_TYPES.includes(type);
  return {
    key: row.attribut_code,
    type,
    editable: false,
    sensible,
    stockage,
    cardinalite,
    ...(contraintes && { contraintes }),
    ...(is_creatable && { creation: row.obligatoire ? 'requis' : 'facultatif' }),
    ...(attribut_code !== null && valeur !== null && { condition: { attribut_code, valeur } }),
    ...((sensible || cardinalite === 'multiple') && { sortable: false, filterable: false, groupable: false }),
    ...(sensible && { exportable: false }),
  };
}

export function build_generated_fields(inputs: GeneratedFieldInputs): GeneratedFieldSet {
  const { lignes, chain, regime, colonnes_defaut = [], ecriture = false, profils_par_nature = [] } = inputs;
  const { champs: tous, ecartes } = generated_field_catalogue(lignes, chain, regime, inputs.vocabulaires_declares);
  // Read again because the descriptors don't carry `referentiel`, which is needed below to find
  // each field's options.
  const winners = new Map(best_profile_rows(lignes, chain).map((row) => [row.attribut_code, row]));

  const candidate = regime === 'liste' ? winners.get(shared_designation_source(inputs) ?? '') : undefined;
  // The attribute must also have been accepted as a field. Otherwise the set would announce a
  // designation source that the catalogue has refused.
  const is_usable = candidate && is_plain_text_attribute(candidate) && tous.some(has_key(candidate.attribut_code));
  const designation_source = is_usable ? candidate.attribut_code : null;

  // The designation source gets no column of its own. Default columns only hide the others and
  // remove nothing, and this applies to sensitive fields too.
  const fields = tous
    .filter(({ key }) => key !== designation_source)
    .map((field) =>
      colonnes_defaut.length === 0 || colonnes_defaut.includes(field.key) ? field : { ...field, defaultHidden: true },
    );
  const champs = fields
    .filter(({ sensible }) => !sensible)
    .map((field) => {
      // Options must be attached before the test for editability, which refuses an enum that has
      // none.
      const enumValues = list_options(inputs, winners.get(field.key)?.referentiel);
      const listed = enumValues.length > 0 ? { ...field, enumValues } : field;
      return ecriture && is_writable_in_list(listed) ? { ...listed, editable: true } : listed;
    });
  // In a table of several natures, a row offers a reveal only if the profile of its own nature
  // holds the attribute. For the other rows the node is undefined, and so is the reveal.
  const sensibles = sensitive_fields(fields, (row, key) => {
    const profile = profils_par_nature.find(({ nature }) => nature === row.nature_code);
    return profile?.lignes.some(({ attribut_code }) => attribut_code === key) ? node_id_of(row) : undefined;
  });
  return { champs, codes_lisibles: champs.map(({ key }) => key), sensibles, tous, ecartes, designation_source };
}

function has_key(key: string) {
  return (field: FieldDescriptor) => field.key === key;
}

/** Null unless all the table's natures are named by the same attribute. */
function shared_designation_source({ lignes, chain, profils_par_nature = [] }: GeneratedFieldInputs): string | null {
  const profiles = profils_par_nature.length > 0 ? profils_par_nature : [{ lignes }];
  const [first = null, ...others] = profiles.map((profile) => designation_source_of_profile(profile.lignes, chain));
  return others.every((source) => source === first) ? first : null;
}

/** One option for each code: the firm's value takes the place of the platform's. */
function list_options({ valeurs_vocabulaires: lists }: GeneratedFieldInputs, list_code?: string | null): EnumOption[] {
  if (!lists || !list_code) return [];
  const values = is_map(lists) ? lists.get(list_code) : own_entry(lists, list_code);
  // A Map keeps the place of a code's first entry when its value is replaced. Platform values `a`,
  // `b` followed by a firm value `a` give the firm's `a`, then `b`.
  const options = new Map<string, EnumOption>();
  for (const { code, label, origine, actif } of values ?? []) {
    const option = { value: code, label, ...(actif === false && { inactive: true }) };
    // Works in either order: a platform value that comes after the firm's finds the code taken and
    // is ignored.
    if (!options.has(code) || origine === 'cabinet') options.set(code, option);
  }
  return [...options.values()];
}

/**
 * A plain `instanceof Map` would not rule out `ReadonlyMap` in the other branch, and the lookup by
 * `own_entry` would not be typed as a record.
 */
function is_map(value: object): value is ReadonlyMap<string, readonly ListValue[]> {
  return value instanceof Map;
}

/**
 * Expects the options to be attached already. `date_precision` is named apart because it isn't a
 * creatable type and so never receives `creation`, yet a list can edit it.
 */
export function is_writable_in_list({ sensible, stockage, type, enumValues, creation }: FieldDescriptor): boolean {
  if (sensible || stockage !== 'payload' || (type === 'enum' && !enumValues?.length)) return false;
  return creation !== undefined || type === 'date_precision';
}

/** The sensitive ones among the fields, as columns that can do nothing but reveal one value on demand. */
export function sensitive_fields(
  fields: Fields,
  node_of: (row: Row, key: string) => string | null | undefined = node_id_of,
): FieldDescriptor[] {
  return fields
    .filter(({ sensible }) => sensible)
    .map(({ stockage, creation: _creation, ...field }) => ({
      ...field,
      editable: false,
      sortable: false,
      filterable: false,
      groupable: false,
      exportable: false,
      ...(stockage === 'payload' && {
        // Called for one row at a time. Fields stored outside the payload have no such method, and
        // a row without a usable node id gets undefined.
        revelation_pour(row: Row) {
          const node_id = node_of(row, field.key);
          // True only when the row lists its filled sensitive codes and this one is absent. If
          // `sensibles` isn't a list, nothing is known, so the cell still offers the reveal.
          const sans_valeur = is_list(row.sensibles) && !row.sensibles.includes(field.key);
          return node_id ? { ...sensitive_reveal_handle(node_id, field.key), sans_valeur } : undefined;
        },
      }),
    }));
}

function node_id_of({ noeud_id }: Row): string | undefined {
  return typeof noeud_id === 'string' && noeud_id !== '' ? noeud_id : undefined;
}

/** The value goes straight to the cell that asked: it must never pass through the query cache. */
export function sensitive_reveal_handle(noeud_id: string, attribut_code: string): Revelation {
  return {
    cle: `${noeud_id}:${attribut_code}`,
    // Nothing is fetched until this is called, and each call sends a new request. A failure
    // rejects to the caller.
    reveler: async (signal) => (await entites_reveler_sensible({ noeud_id, attribut_code }, signal)).valeur,
  };
}

/**
 * Neither the designation source nor the excluded attributes are in the result; a caller that
 * wants a name column passes it in `leading` or `trailing`.
 */
export function profile_fields_with(
  { champs, sensibles }: GeneratedFieldSet,
  leading: Fields = [],
  trailing: Fields = [],
): FieldDescriptor[] {
  return [...leading, ...champs, ...sensibles, ...trailing];
}

export const field_set_readable = (set: GeneratedFieldSet) => set.champs;
/**
 * Includes the designation source and the sensitive fields, but without options, reveals or
 * editability.
 */
export const field_set_all = (set: GeneratedFieldSet) => set.tous;
export const field_set_designation_source = (set: GeneratedFieldSet) => set.designation_source;

/** The columns that every generated table has. */
export function fixed_generated_fields(t: Translate = translate): FieldDescriptor[] {
  // These four keys are all in `RESERVED_ATTRIBUTE_CODES`, so no profile attribute can produce a
  // second column with the same key.
  const fields: FieldDescriptor[] = [
    { key: 'designation', label: t('generated.fields.designation'), type: 'text', group: 'general' },
    {
      key: STATUS_KEY,
      label: t('generated.fields.status'),
      type: 'statut',
      group: 'general',
      enumValues: ENTITY_STATUS_OPTIONS,
    },
    { key: 'created_at', label: t('generated.fields.created_at'), type: 'timestamp', group: 'technical' },
    { key: 'updated_at', label: t('generated.fields.updated_at'), type: 'timestamp', group: 'technical' },
  ];
  return fields.map((field) => ({ ...field, editable: false }));
}

/**
 * Options follow the order of `natures`. A nature without a label, or a missing map, shows its
 * code.
 */
export function nature_field(
  t: Translate,
  labels: ReadonlyMap<string, string> | undefined,
  natures: readonly string[],
): FieldDescriptor {
  return {
    key: 'nature',
    label: t('generated.fields.nature'),
    type: 'enum',
    group: 'general',
    editable: false,
    enumValues: natures.map((value) => ({ value, label: labels?.get(value) ?? value })),
  };
}

export function status_condition(id: string, value: string): FilterCondition {
  return { id, field: STATUS_KEY, operator: 'is', value };
}

/**
 * The id is fixed, so repeated calls describe the same condition.
 */
export const approved_status_condition = () => status_condition('approved-status', 'validee');
export const proposed_status_condition = () => status_condition('proposed-status', 'candidate');
