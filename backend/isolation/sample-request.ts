import { z } from 'zod';
import type { Operation } from '#backend/http/operation.ts';
import { FOREIGN_ID } from './fill-firm.ts';

const FOREIGN_LABEL = {
  kind: 'declared_table',
  source_id: FOREIGN_ID,
  legal_system: null,
  language: 'fr',
  expected_revision: null,
};
const FOREIGN_NAME = {
  node_id: FOREIGN_ID,
  variant: 'Bail',
  kind: 'alias',
  language: null,
  script: null,
  valid_from: null,
  valid_to: null,
};

/** The second id of requests that need two different ones. */
export const NOWHERE = '00000000-0000-4000-8000-000000000000';

/**
 * Handwritten requests, by path or by path and action, for operations whose contract has rules beyond its types. The
 * test reports missing ones.
 */
const WRITTEN: Record<string, unknown> = {
  'settings-write/installation-declare': { installation_id: FOREIGN_ID, app_version: '1.0.0', platform: 'web' },
  'settings-write/company-rename': { name: 'Cabinet du centre' },
  'invite-user': { email: 'nouveau@voisins.fr', role: 'membre' },
  'ingest-document': {
    title: 'Bail',
    content_markdown: 'Bail',
    lot: { id: FOREIGN_ID },
    relations: [{ type_code: 'cite', target_noeud_id: FOREIGN_ID }],
  },
  'documentation/modifier-metadata': { document_id: FOREIGN_ID, title: 'Bail' },
  'documents-read/duplicates-precheck': { items: [{ client_key: 'bail', file_sha256: 'a'.repeat(64) }] },
  'seo-site-connect': { url: 'https://site.exemple.fr', name: 'Site' },
  'seo-gsc-oauth exchange': {
    site_id: FOREIGN_ID,
    code: 'code',
    code_verifier: 'v'.repeat(43),
    redirect_uri: 'http://127.0.0.1:50000/gsc-callback',
  },
  'seo-briefs update': { brief_id: FOREIGN_ID, patch: { notes: 'Bail' } },
  'search-rag': { query: 'secret' },
  converse: { query: 'secret' },
  'documents-read/fts': { query: 'secret' },
  'documents-read/documents-changes': { view_mode: 'active', since: '1' },
  'documents-read/dates': { period_from: '2000-01-01' },
  'entites/concept-labels': {
    requests: [
      { kind: 'declared_table', source_id: FOREIGN_ID, system: null },
      { kind: 'classification_tag', source_id: FOREIGN_ID, system: null },
    ],
    language: 'fr',
  },
  'entites/concept-label-set': { ...FOREIGN_LABEL, label: 'Bail', gloss: null, machine_translated: false },
  'entites/concept-label-approve': { ...FOREIGN_LABEL, expected_revision: '1' },
  'entites/concept-label-reject': { ...FOREIGN_LABEL, expected_revision: '1' },
  'entites/creer': { nature: 'personne_physique', chemin: 'creation', payload: { nom: 'Bail' } },
  'entites/modifier-attribut': { noeud_id: FOREIGN_ID, attribut_code: 'nom', valeur: 'Durand' },
  'entites/reveler-sensible': { noeud_id: FOREIGN_ID, attribut_code: 'iban' },
  'entites/legal-system-change': { noeud_id: FOREIGN_ID, system_code: 'ca-qc' },
  'entites/name-variant-manage': { ...FOREIGN_NAME, action: 'update', variant_id: FOREIGN_ID },
  'entites/name-variant-propose': FOREIGN_NAME,
  'entites-opendata/preparer': { siren: '552 100 554' },
  'entites-opendata/enrichir-adresse': { localite: 'Lyon' },
  'entites-opendata/rapprocher-parcelle': { code_insee: '69123' },
  'entites-opendata/annonces-publiques': { siren: '552 100 554' },
  'entites/vocabulaire-modifier-valeur': { table_id: 'professions', code: 'avocat', label: 'Bail' },
  'entites/vocabulaire-ajouter-valeur': { table_id: 'professions', label: 'Bail' },
  'notebook/add-column': { table_id: FOREIGN_ID, label: 'Bail', field_type: 'text' },
  'notebook/create-row': { table_id: FOREIGN_ID, payload: { nom: 'Bail' } },
  'notebook/update-row': { row_id: FOREIGN_ID, set: { nom: 'Bail' } },
  'configure-storage-backend': { endpoint_url: 'https://s3.exemple.fr', bucket: 'dossiers' },
  'notebook/generated-entities': {
    natures: ['personne_physique'],
    codes: ['nom'],
    limit: 10,
    after_updated_at: null,
    after_noeud_id: null,
  },
  'classement/assigner': {
    ressource: { noeud_id: FOREIGN_ID },
    classement: 'categories',
    categories: [{ id: FOREIGN_ID }],
  },
  'classement/remplacer': { document_id: FOREIGN_ID, categories: [], etiquettes: ['Bail'] },
  'classement/update-category': { category_id: FOREIGN_ID, label: 'Baux' },
  'classement/attach-category-relation': { parent_id: FOREIGN_ID, child_id: NOWHERE },
  'classement/detach-category-relation': { parent_id: FOREIGN_ID, child_id: NOWHERE },
  'classement/etiquettes-fusionner': {
    mode: 'fusionner',
    source_id: FOREIGN_ID,
    cible_id: NOWHERE,
    motif: 'Doublon',
    empreinte: 'a'.repeat(32),
  },
  'relations/cibles': {
    ressource: 'documents',
    ligne_id: FOREIGN_ID,
    table: 'natural_persons',
    terme: 'secret des voisins',
  },
  'relations/colonne': { ressource: 'documents', table: 'natural_persons', operation: 'contient', terme: 'bail' },
  'relations/poser': { type_code: 'cite', source_noeud_id: FOREIGN_ID, target_noeud_id: NOWHERE },
  'relations/lire': { ressource: 'documents', ligne_ids: [FOREIGN_ID] },
  update_document_taxonomy: {
    p_document_id: FOREIGN_ID,
    p_categories_primary: [],
    p_tags: ['Bail'],
    p_description: 'Bail',
  },
  'shell-consultation': {
    action: 'consultation.ouverture',
    session_id: 'fenêtre',
    module: 'documentation',
    cible: `document:${FOREIGN_ID}`,
    titre: 'Bail',
    icone: null,
    automatique: false,
  },
};

/**
 * Extra requests for a path whose operations are distinguished by body. Each is sent to the operations that accept it.
 */
const OTHER_SHAPES: Record<string, unknown[]> = {
  'ingest-document': [
    { document_id: FOREIGN_ID, reprocess: true, process_id: 'chunking' },
    { title: 'Bail', file_base64: 'QmFpbA==', file_mime: 'text/plain', reservation: { document_id: FOREIGN_ID } },
    { documents: [{ title: 'Bail', content_markdown: 'Bail', dossier_id: FOREIGN_ID }] },
  ],
};

/** One valid request for each variant of the contract. Every id in them belongs to the other firm. */
export function sample_requests(operation: Operation): unknown[] {
  const schema = z.toJSONSchema(operation.request, { io: 'input', unrepresentable: 'any' });
  const name = operation.body_action ? `${operation.path} ${operation.body_action}` : operation.path;
  const made = [
    ...(schema.oneOf ?? schema.anyOf ?? [schema]).map(sample),
    WRITTEN[name],
    ...(OTHER_SHAPES[name] ?? []),
  ];
  const requests = made.filter((body) => operation.request.safeParse(body).success);
  if (requests.length === 0) throw new Error(`${name}: write a request for it in isolation/sample-request.ts`);
  if (!operation.body_action) return requests;
  return requests.map((request) => ({ action: operation.body_action, ...Object(request) }));
}

type Schema = z.core.JSONSchema.JSONSchema;

/** A value of the schema's type, with its required fields only. */
export function sample(schema: Schema): unknown {
  const alternative = schema.anyOf?.[0] ?? schema.oneOf?.[0];
  if (alternative) return sample(alternative);
  if (Array.isArray(schema.type)) return sample({ ...schema, type: schema.type[0] });
  if (schema.const !== undefined) return schema.const;
  if (schema.enum) return schema.enum[0];
  if (schema.type === 'object') {
    const required = schema.required ?? [];
    return Object.fromEntries(required.map((key) => [key, sample_of(schema.properties?.[key])]));
  }
  if (schema.type === 'array') return [sample_of(Array.isArray(schema.items) ? schema.items[0] : schema.items)];
  if (schema.type === 'string') return SAMPLE_TEXTS[schema.format ?? ''] ?? 'texte';
  if (schema.type === 'boolean') return true;
  return schema.minimum ?? 1;
}

const sample_of = (schema: Schema | boolean | undefined) => (typeof schema === 'object' ? sample(schema) : null);

const SAMPLE_TEXTS: Record<string, string> = {
  uuid: FOREIGN_ID,
  date: '2026-01-01',
  'date-time': '2026-01-01T00:00:00Z',
};
