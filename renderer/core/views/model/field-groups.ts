import { type GlyphComponent, Icon } from '#renderer/ui/icons/icon.tsx';
import { group_subpath, group_top_segment, normalize_group_path } from './group-paths.ts';
import type { FieldDescriptor, MetaCategory } from './types.ts';
import { is_one_of, own_entry } from './unknown-values.ts';

/** The sections of a record sheet, in order. No screen may add one. */
export const FIELD_GROUPS_CLOSED = ['general', 'classification', 'relations', 'technical'] as const;
export type ClosedGroup = (typeof FIELD_GROUPS_CLOSED)[number];

export type FieldSection = {
  groupe: ClosedGroup;
  champs: FieldDescriptor[];
  /** A null title holds the fields placed directly in the section. */
  sousGroupes: { titre: string | null; champs: FieldDescriptor[] }[];
};

export const META_CATEGORY_GROUPS: Readonly<Record<MetaCategory, string>> = {
  general: 'general',
  contenu: 'general',
  classification: 'classification',
  ia: 'technical › ai',
  technique: 'technical',
  admin: 'technical › administration',
};

/** Headings of Columns menus that are not sections of a record sheet, each with the reason why it exists. */
export const GROUPES_COLONNES_HORS_FICHE: Readonly<Record<string, string>> = {
  processes: 'États des processus que déclare le module de la table.',
  models: 'Fournisseur et modèle appelés, dans la consommation IA.',
  countries: 'Pays du siège et de l’éditeur, dans les tables de fournisseurs.',
  price: 'Montants en euros et tarifs, dans les tables de coûts.',
  volume: 'Compteurs de jetons et d’appels, dans les tables de consommation.',
  quality: 'Notes de qualité d’un passage de banc d’essai.',
  imprint: 'Horodatages et identifiants d’une ligne de réglage.',
  audit_trail: 'Trace du calcul, dans les journaux de détection et les bancs d’essai.',
  resolution: 'Choix, clé, surcharge, défaut et verdict d’un modèle utilisé.',
  collection: 'Compteurs du fonds vectorisé, dans les modèles utilisés.',
  observed: 'Ce que le dernier passage réel a enregistré, dans les modèles utilisés.',
  detection: 'Motif et options d’une expression de détection de structure.',
  veto: 'Conditions de rejet d’une expression de détection de structure.',
  dates: 'Horodatages de la vie d’un tag.',
  counts: 'Nombre de documents qui portent un tag ou une catégorie.',
  hierarchy: 'Parents et sous-catégories d’une catégorie.',
  identity: 'Identité, dans le profil du cabinet.',
  details: 'Coordonnées, dans le profil du cabinet.',
  usage: 'Pratique, dans le profil du cabinet.',
  writing: 'Rédaction, dans le profil du cabinet.',
  identifiers: 'Identifiants, dans le profil du cabinet.',
};

const GROUP_ICONS: Readonly<Record<ClosedGroup, GlyphComponent>> = {
  general: Icon.Info,
  classification: Icon.Layers,
  relations: Icon.Link,
  technical: Icon.Cog,
};

export function is_closed_group(id: string): id is ClosedGroup {
  return is_one_of(FIELD_GROUPS_CLOSED, id);
}

/** True when the field's group is neither a section nor a declared heading of a Columns menu. */
export function has_improvised_group(descriptor: FieldDescriptor): boolean {
  const path = normalize_group_path(descriptor.group ?? '');
  const top = group_top_segment(path);
  return path !== '' && !is_closed_group(top) && !Object.hasOwn(GROUPES_COLONNES_HORS_FICHE, top);
}

/** A field's group on a record sheet. Throws on an undeclared group, which is a mistake in a declaration. */
export function field_group_path(descriptor: FieldDescriptor): string | null {
  const path = normalize_group_path(descriptor.group ?? '');
  const top = group_top_segment(path);
  if (is_closed_group(top)) return path;
  if (has_improvised_group(descriptor)) {
    throw new Error(
      `field-groups : groupe improvisé sur le champ « ${descriptor.key} » — premier niveau « ${top} » (chemin « ${path} »). Le premier niveau est CLOS : ${FIELD_GROUPS_CLOSED.join(' · ')}. Un intitulé de menu Colonnes se déclare dans GROUPES_COLONNES_HORS_FICHE avec son motif.`,
    );
  }
  return descriptor.metaCategory ? META_CATEGORY_GROUPS[descriptor.metaCategory] : null;
}

export function field_top_group(descriptor: FieldDescriptor): ClosedGroup {
  const top = group_top_segment(field_group_path(descriptor) ?? '');
  return is_closed_group(top) ? top : 'general';
}

export function field_subgroup(descriptor: FieldDescriptor): string | null {
  return group_subpath(field_group_path(descriptor) ?? '');
}

/** The sections that hold a field. Sub-groups come in the order of their first field. */
export function group_fields(descriptors: readonly FieldDescriptor[]): FieldSection[] {
  return FIELD_GROUPS_CLOSED.flatMap((groupe) => {
    const champs = descriptors.filter((descriptor) => field_top_group(descriptor) === groupe);
    const sousGroupes = [...new Set(champs.map(field_subgroup))].map((titre) => ({
      titre,
      champs: champs.filter((descriptor) => field_subgroup(descriptor) === titre),
    }));
    return champs.length > 0 ? { groupe, champs, sousGroupes } : [];
  });
}

export function field_group_icon(group: string): GlyphComponent | undefined {
  return own_entry(GROUP_ICONS, group);
}
