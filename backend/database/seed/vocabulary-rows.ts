/*
 * Turns the JSON files of the platform's vocabulary into rows ready for the database, table by
 * table. Ids are computed from the table's name and the row's codes, so a row can refer to another
 * one by code without looking it up, and a repeated run gives the same ids. The row builders
 * return identifying codes with the columns, and `table` adds the id. Changing a code, or the
 * codes that identify a row, therefore makes a different row.
 */
import { createHash } from 'node:crypto';
import { DERIVED_ATTRIBUTE_ORDER } from '#contract/directory/attribute-profile.ts';
import profiles from './attribute-profiles.json' with { type: 'json' };
import attributes from './attributes.json' with { type: 'json' };
import countries from './countries.json' with { type: 'json' };
import edited_lists from './professions-and-legal-forms.json' with { type: 'json' };
import relations from './relation-types.json' with { type: 'json' };
import value_lists from './value-lists.json' with { type: 'json' };
import vocabulary from './vocabulary.json' with { type: 'json' };

type Row = Record<string, unknown>;
/** The platform's rows of one table. */
export type SeededTable = { name: string; key: 'id' | 'code'; rows: Row[] };

type Labels = { fr: string; en: string };
type System = { code: string; parent?: string; labels: Labels };
type Nature = { code: string; module: string; labels: Labels; description: string };
type RelationType = {
  code: string;
  category: string;
  module?: string;
  description?: string;
  /** The label seen from the source, then the one seen from the target. */
  fr: string[];
  en: string[];
  /**
   * Each entry stands for every pairing of its `from` with its `to`.
   */
  links: { from: string[]; to: string[] }[];
};
type ValueList = Labels & {
  code: string;
  description?: string;
  /** Sort alphabetically, with the value of `first` on top; otherwise the file's order is kept. */
  by_label?: boolean;
  first?: string;
  values: (Labels & { code: string; metadata?: Row })[];
};
type Attribute = Labels & {
  code: string;
  type: string;
  list?: string;
  multiple?: boolean;
  sensitive?: boolean;
  storage?: string;
  mirror?: string;
  description?: string;
  constraints?: Row;
};
type ProfileLine = {
  attribute: string;
  pack?: string;
  required?: boolean;
  /** Computed by the back end from other attributes; not editable. */
  derived?: boolean;
  /** Only while this attribute has this value. */
  when?: string[];
  constraints?: Row;
};

const SYSTEMS: System[] = vocabulary.systems;
const NATURES: Nature[] = vocabulary.natures;
const RELATION_TYPES: RelationType[] = relations.relation_types;
/**
 * A list's id comes from its code alone, so a code may occur only once across these three sources.
 */
const LISTS: ValueList[] = [...value_lists, ...edited_lists, ...countries];
const ATTRIBUTES: Attribute[] = attributes;
const PROFILES: Record<string, ProfileLine[]> = profiles;

/** Never change it: every platform row would get another id. */
const NAMESPACE = Buffer.from('5d1f7c3e8a4b4e0d9f26b7a3c9e8d140', 'hex');

/** The same code gives the same id on every machine (UUID version 5). */
export function platform_id(table: string, ...codes: string[]): string {
  // A value is named by its table, list and code, as in `lists_valeurs:pays:FR`. Codes must not
  // contain a colon, or different sequences of codes could give the same name.
  const name = [table, ...codes].join(':');
  const hash = createHash('sha1').update(NAMESPACE).update(name).digest();
  // The high half of byte 6 holds the version: 0xa7 becomes 0x57.
  hash.writeUInt8((hash.readUInt8(6) & 0x0f) | 0x50, 6);
  // The two top bits of byte 8 hold the variant: 0xd3 becomes 0x93.
  hash.writeUInt8((hash.readUInt8(8) & 0x3f) | 0x80, 8);
  // SHA-1 gives 20 bytes, of which a UUID keeps the first 16, as 32 hex digits.
  return hash.toString('hex', 0, 16).replace(/^(.{8})(.{4})(.{4})(.{4})(.{12})$/, '$1-$2-$3-$4-$5');
}

/** All rows of the platform's vocabulary, in dependency order. */
export function vocabulary_rows(): SeededTable[] {
  // Lists come before the attributes that use them, and natures and attributes before the profiles
  // that join them. A new table belongs after all those its rows point to.
  return [
    {
      name: 'systemes_juridiques',
      key: 'code',
      rows: SYSTEMS.map(({ code, parent, labels }) => ({ code, parent_code: parent, labels })),
    },
    table(
      'types_entites',
      NATURES.map(({ module, ...nature }) => [[nature.code], { ...nature, module_id: module }]),
    ),
    table(
      'lists_referentiels',
      LISTS.map(({ code, fr, en, description }) => [[code], { code, ...labelled(fr, en), description }]),
    ),
    table('lists_valeurs', LISTS.flatMap(value_rows)),
    table('types_attributs', ATTRIBUTES.map(attribute_row)),
    table('profils_attributs', Object.entries(PROFILES).flatMap(profile_rows)),
    table(
      'categories_relations',
      relations.relation_categories.map(({ code, labels }) => [[code], { code, labels }]),
    ),
    table('types_relations', RELATION_TYPES.map(relation_type_row)),
    table('applicabilite_relations', RELATION_TYPES.flatMap(applicability_rows)),
  ];
}

/** What identifies a row within its table, and its columns. */
type IdentifiedRow = [codes: string[], row: Row];

/**
 * The codes must be the same, in the same order, as those passed to `platform_id` wherever another
 * row refers to this one.
 */
const table = (name: string, rows: IdentifiedRow[]): SeededTable => ({
  name,
  key: 'id',
  rows: rows.map(([codes, row]) => ({ id: platform_id(name, ...codes), ...row })),
});

const labelled = (fr: string, en: string) => ({ label: fr, labels: { fr, en } });

function value_rows({ code: list, by_label, first, values }: ValueList): IdentifiedRow[] {
  return values.map(({ code, fr, en, metadata = {} }, index) => {
    // With `by_label`, the value named by `first` gets 0 and the others all get 1, which leaves
    // their order to a sort by label. Otherwise the values get 1, 2, 3 as in the file.
    const ordre = by_label ? Number(code !== first) : index + 1;
    const referentiel_id = platform_id('lists_referentiels', list);
    // The list is part of the identity, so two lists may each have a value with the same code.
    return [
      [list, code],
      { referentiel_id, code, ...labelled(fr, en), pack: 'universel', ordre, metadata, actif: true },
    ];
  });
}

function attribute_row(attribute: Attribute): IdentifiedRow {
  const { code, fr, en, type, list, storage = 'payload', constraints = {}, mirror, description } = attribute;
  // An attribute without a list keeps `referentiel_id` undefined, as no id may be computed from a
  // missing code.
  const row = {
    code,
    ...labelled(fr, en),
    description,
    type_champ: type,
    cardinalite: attribute.multiple ? 'multiple' : 'unique',
    sensible: attribute.sensitive ?? false,
    stockage: storage,
    referentiel_id: list && platform_id('lists_referentiels', list),
    contraintes: constraints,
    miroir: mirror,
  };
  return [[code], row];
}

/**
 * The position counts all lines of the nature, whatever their pack. The third line gets 30, and a
 * derived one gets `DERIVED_ATTRIBUTE_ORDER` on top of that. Inserting a line moves those after
 * it, but leaves their ids alone.
 */
function profile_rows([nature, lines]: [string, ProfileLine[]]): IdentifiedRow[] {
  return lines.map(({ attribute, pack = 'universel', required, derived, when, constraints = {} }, index) => {
    // `when` holds an attribute's code and then the value it must have. Without it, both condition
    // columns stay undefined.
    const [condition, value] = when ?? [];
    const row = {
      nature_id: platform_id('types_entites', nature),
      attribut_id: platform_id('types_attributs', attribute),
      pack,
      obligatoire: required ?? false,
      ordre: 10 * (index + 1) + (derived ? DERIVED_ATTRIBUTE_ORDER : 0),
      condition_attribut_id: condition && platform_id('types_attributs', condition),
      condition_valeur: value,
      contraintes: constraints,
    };
    // The pack counts too: one nature may list an attribute in several packs, and moving it to
    // another pack gives it a new id.
    return [[nature, pack, attribute], row];
  });
}

function relation_type_row({ code, category, module, description, fr, en }: RelationType): IdentifiedRow {
  // The code stands in for a missing French label here, but not in `labels`: with one label only,
  // `label_reverse` is the code while `labels.fr.reverse` is undefined.
  const [label_forward = code, label_reverse = code] = fr;
  const labels = { fr: { forward: fr[0], reverse: fr[1] }, en: { forward: en[0], reverse: en[1] } };
  const categorie_id = platform_id('categories_relations', category);
  return [[code], { code, label_forward, label_reverse, labels, description, categorie_id, module_id: module }];
}

function applicability_rows({ code, links }: RelationType): IdentifiedRow[] {
  // Two sources and three targets in one link give six pairs.
  const pairs = links.flatMap(({ from, to }) =>
    from.flatMap((source) => to.map((target) => [source, target] as const)),
  );
  // The id depends on the type and the pair, not on the link, so a pair repeated in another link
  // of the same type would give the same id twice.
  return pairs.map(([source, target]) => [
    [code, source, target],
    {
      type_id: platform_id('types_relations', code),
      nature_source_id: platform_id('types_entites', source),
      nature_cible_id: platform_id('types_entites', target),
    },
  ]);
}
