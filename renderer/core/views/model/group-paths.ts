import { without_accents } from '#contract/kit/letter-forms.ts';
import { translate } from '#renderer/i18n/translate.ts';
import { own_entry } from './unknown-values.ts';

export const GROUP_PATH_SEPARATOR = '›';

const JOINER = ` ${GROUP_PATH_SEPARATOR} `;

/** Older saved layouts name their groups in French. */
export const FRENCH_GROUP_SEGMENTS: ReadonlyMap<string, string> = new Map([
  ['Général', 'general'],
  ['Classification', 'classification'],
  ['Relations', 'relations'],
  ['Technique', 'technical'],
  ['Modèles', 'models'],
  ['Pays', 'countries'],
  ['Prix', 'price'],
  ['Volume', 'volume'],
  ['Qualité', 'quality'],
  ['Empreinte', 'imprint'],
  ['Résolution', 'resolution'],
  ['Fonds', 'collection'],
  ['Constaté', 'observed'],
  ['Détection', 'detection'],
  ['Veto', 'veto'],
  ['Dates', 'dates'],
  ['Effectifs', 'counts'],
  ['Hiérarchie', 'hierarchy'],
  ['Identité', 'identity'],
  ['Coordonnées', 'details'],
  ['Pratique', 'usage'],
  ['Rédaction', 'writing'],
  ['Identifiants', 'identifiers'],
  ['Fichier', 'file'],
  ['IA', 'ai'],
  ['Pipeline', 'pipeline'],
  ['Administration', 'administration'],
  ['Vectorisation', 'vectorization'],
  ['Découpage', 'chunking'],
]);

export const GROUP_LABEL_KEYS = {
  general: 'core.meta_field_groups.general',
  classification: 'core.meta_field_groups.classification',
  processes: 'core.field_groups.processes',
  relations: 'core.meta_field_groups.relations',
  technical: 'core.meta_field_groups.technical',
  models: 'settings.ai_usage_fields.models',
  countries: 'core.field_groups.countries',
  price: 'settings.ai_usage_fields.price',
  volume: 'settings.ai_usage_fields.volume',
  quality: 'settings.benchmark_fields.quality',
  imprint: 'settings.team_fields.imprint',
  audit_trail: 'settings.structure_regex_fields.audit_trail',
  resolution: 'settings.used_models_fields.resolution',
  collection: 'settings.used_models_fields.collection',
  observed: 'settings.used_models_fields.observed',
  detection: 'settings.structure_regex_fields.detection',
  veto: 'settings.structure_regex_fields.veto',
  dates: 'settings.tag_fields.group_dates',
  counts: 'settings.tag_fields.group_counts',
  hierarchy: 'settings.category_fields.hierarchy',
  identity: 'settings.firm_profile_sections.identity',
  details: 'settings.firm_profile_sections.details',
  usage: 'settings.firm_profile_sections.usage',
  writing: 'settings.firm_profile_sections.writing',
  identifiers: 'settings.firm_profile_sections.identifiers',
  'technical › file': 'documentation.document_fields.group_technical_file',
  'technical › ai': 'documentation.document_fields.group_technical_ai',
  'technical › pipeline': 'documentation.document_fields.group_technical_pipeline',
  'technical › vectorization': 'settings.rag_fields.technical_vectorization',
  'technical › chunking': 'settings.rag_fields.technical_chunking',
} as const;

/** The columns of the manifest name their group by a message key. */
export const LEGACY_GROUP_KEYS: Readonly<Record<string, string>> = {
  'documentation.document_fields.group_general': 'general',
  'documentation.document_fields.group_classification': 'classification',
  'core.field_groups.processes': 'processes',
  'documentation.document_fields.group_relations': 'relations',
  'documentation.document_fields.group_technical_file': 'technical › file',
  'documentation.document_fields.group_technical_ai': 'technical › ai',
  'documentation.document_fields.group_technical_pipeline': 'technical › pipeline',
  'settings.team_fields.imprint': 'imprint',
  'settings.firm_profile_sections.identity': 'identity',
  'settings.firm_profile_sections.details': 'details',
  'settings.firm_profile_sections.usage': 'usage',
  'settings.firm_profile_sections.writing': 'writing',
  'settings.firm_profile_sections.identifiers': 'identifiers',
};

/** "Technique › IA" becomes "technical › ai". */
export function normalize_group_path(path: string): string {
  return path_segments(path).map(segment_id).join(JOINER);
}

export function group_top_segment(path: string, map_french_labels = false): string {
  const [top = ''] = path_segments(path);
  return map_french_labels ? segment_id(top) : top;
}

export function group_subpath(path: string): string | null {
  const [, ...below] = path_segments(path).filter((segment) => segment !== '');
  return below.length > 0 ? below.join(JOINER) : null;
}

/** For the ids of a record sheet's sections. */
export function group_slug(path: string): string {
  if (path === 'technical') return 'technique';
  return without_accents(path)
    .toLowerCase()
    .replace(/[^a-z0-9]+/g, '-')
    .replace(/^-|-$/g, '');
}

/** Throws on an unknown key: that is a mistake in a declaration. */
export function group_from_legacy_key(key: string): string {
  const path = own_entry(LEGACY_GROUP_KEYS, key);
  if (path === undefined) throw new Error(`field-groups : clé de groupe inconnue « ${key} »`);
  return path;
}

export function group_label(path: string): string {
  const normalized = normalize_group_path(path);
  const key = own_entry(GROUP_LABEL_KEYS, normalized);
  if (key) return translate(key);

  const top_key = own_entry(GROUP_LABEL_KEYS, group_top_segment(normalized));
  const subpath = group_subpath(normalized);
  if (!top_key || !subpath) return normalized;
  const sublabel = subpath === 'administration' ? translate('core.meta_categories.administration') : subpath;
  return `${translate(top_key)}${JOINER}${sublabel}`;
}

function path_segments(path: string): string[] {
  return path.split(GROUP_PATH_SEPARATOR).map((segment) => segment.trim());
}

function segment_id(segment: string): string {
  return FRENCH_GROUP_SEGMENTS.get(segment) ?? segment;
}
