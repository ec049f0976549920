/*
 * Builders and constants for chips, related records and the fields that show them. The chip
 * builder stamps one origin on a list of labels, the relation builder derives ids and an overall
 * status from a short list of pairs, and the proposal builder pairs a value with approval
 * callbacks. The sheet row at the end ties in with the descriptors: each field reads the row
 * property that has its key.
 */
import type { RelationCell } from '#renderer/core/records/relations/relation-cells.ts';
import type { FieldDescriptor, Row, ValueChip, ValueProvenance } from '#renderer/core/views/model/types.ts';
import { type GlyphComponent, Icon } from '#renderer/ui/icons/icon.tsx';

/**
 * Makes the origin icon mandatory, since `chips_of` also uses it as the chip's own icon.
 */
type Origin = Pick<ValueChip, 'origine' | 'origineLabel'> & { iconOrigine: GlyphComponent };

/**
 * `satisfies` checks each entry against Origin yet keeps the exact keys, so `ORIGINS.matters` is
 * known to exist and a misspelt name fails to compile.
 */
export const ORIGINS = {
  categories: { origine: '1', origineLabel: 'Catégories', iconOrigine: Icon.Star },
  tags: { origine: '2', origineLabel: 'Étiquettes', iconOrigine: Icon.Tag },
  matters: { origine: '3', origineLabel: 'Dossiers', iconOrigine: Icon.Folder },
  persons: { origine: '4', origineLabel: 'Personnes', iconOrigine: Icon.User },
  documents: { origine: '5', origineLabel: 'Documents', iconOrigine: Icon.FileText },
} satisfies Record<string, Origin>;

export function chips_of(origin: Origin, labels: readonly string[]): ValueChip[] {
  // Tags with the label bail give a chip with that label, origine 2, the label Étiquettes, and the
  // tag icon both as `icon` and as `iconOrigine`. An empty list gives no chips. Some displays use
  // the label as a React key, so labels in one list should differ.
  return labels.map((label) => ({ label, icon: origin.iconOrigine, ...origin }));
}

/**
 * Resolves without doing anything, so a proposal's buttons can be pressed with no effect on the
 * data.
 */
const resolve_at_once = async () => {};

/** A proposed value whose approval and refusal change nothing. */
export function proposal_provenance(id: string, detail: string, approve = resolve_at_once): ValueProvenance {
  // A caller can supply its own approval, but refusal is fixed to the callback that does nothing.
  return { assignation_id: id, protegee: false, proposee: true, detail, approuver: approve, refuser: resolve_at_once };
}

/** A related record. Each of its relations is a label and a status, and takes its id from the record's. */
export function relation_target(
  id: string,
  label: string,
  relations: readonly (readonly [label: string, status: RelationCell['status']])[],
  nature = 'personne_morale',
): RelationCell {
  // The first relation takes the record's own id and later ones add their index: two relations on
  // `tilleuls` become `tilleuls` and `tilleuls-1`. One proposed relation is enough to mark the
  // whole record as proposed; with none, or with an empty list, it counts as approved.
  return {
    cible_id: id,
    libelle: label,
    nature,
    types: relations.map(([libelle, status], index) => ({
      libelle,
      status,
      relation_id: index === 0 ? id : `${id}-${index}`,
    })),
    status: relations.some(([, status]) => status === 'proposed') ? 'proposed' : 'approved',
  };
}

export const CATEGORY_FIELD: FieldDescriptor = {
  key: 'categories',
  label: 'Catégories',
  type: 'text_array',
  group: 'classification',
  icon: Icon.Star,
};
export const TAG_FIELD: FieldDescriptor = {
  key: 'etiquettes',
  label: 'Étiquettes',
  type: 'text_array',
  group: 'classification',
  icon: Icon.Tag,
};

/**
 * The shared properties are added by the map, so these fields are all read-only relation lists.
 * SHEET_ROW has no addresses, which leaves the third field without a value.
 */
export const RELATION_DESCRIPTORS: readonly FieldDescriptor[] = [
  { key: 'relation_table_legal_entities', label: 'Personnes morales', icon: Icon.User },
  { key: 'relation_table_natural_persons', label: 'Personnes physiques', icon: Icon.User },
  { key: 'relation_table_addresses', label: 'Lieux', icon: Icon.Folder },
].map((field) => ({ ...field, type: 'text_array', group: 'relations', readOnly: true }));

/**
 * Relations are stored twice: as plain labels under the field key, and as detailed cells under the
 * same name without its `relation_table_` prefix. Labels and order should agree between the two.
 * Natural persons pass their nature explicitly, because the builder defaults to `personne_morale`.
 */
export const SHEET_ROW: Row = {
  categories: ['Droit des sociétés'],
  etiquettes: ['bail', 'caution'],
  relation_table_legal_entities: ['SCI des Trois Tilleuls', 'Minoterie Vasselin'],
  relation_table_natural_persons: ['Odile Marceau'],
  relations_cellules: {
    legal_entities: [
      relation_target('tilleuls', 'SCI des Trois Tilleuls', [
        ['Client', 'approved'],
        ['Partie', 'approved'],
      ]),
      relation_target('vasselin', 'Minoterie Vasselin', [['Partie', 'approved']]),
    ],
    natural_persons: [relation_target('marceau', 'Odile Marceau', [['Avocat de', 'approved']], 'personne_physique')],
  },
};
