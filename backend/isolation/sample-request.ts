import { z } from 'zod';
import type { Operation } from '#backend/http/operation.ts';
import { FOREIGN_ID } from './fill-firm.ts';

/**
 * Requests for operations whose contract asks for more than its types tell, by path or by path and action. The test
 * names those that are missing.
 */
const WRITTEN: Record<string, unknown> = {
  'settings-write/installation-declare': { installation_id: FOREIGN_ID, app_version: '1.0.0', platform: 'web' },
  'settings-write/company-rename': { name: 'Cabinet du centre' },
  'invite-user': { email: 'nouveau@voisins.fr', role: 'membre' },
  'documentation/modifier-metadata': { document_id: FOREIGN_ID, title: 'Bail' },
  'documents-read/duplicates-precheck': { items: [{ client_key: 'bail', file_sha256: 'a'.repeat(64) }] },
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

/** Requests that the contract accepts, one for each form that it knows. Every id in them is one of the other firm. */
export function sample_requests(operation: Operation): unknown[] {
  const schema = z.toJSONSchema(operation.request, { io: 'input', unrepresentable: 'any' });
  const name = operation.body_action ? `${operation.path} ${operation.body_action}` : operation.path;
  const made = [...(schema.oneOf ?? schema.anyOf ?? [schema]).map(sample), WRITTEN[name]];
  const requests = made.filter((body) => operation.request.safeParse(body).success);
  if (requests.length === 0) throw new Error(`${name}: write a request for it in isolation/sample-request.ts`);
  if (!operation.body_action) return requests;
  return requests.map((request) => ({ action: operation.body_action, ...Object(request) }));
}

type Schema = z.core.JSONSchema.JSONSchema;

function sample(schema: Schema): unknown {
  const alternative = schema.anyOf?.[0] ?? schema.oneOf?.[0];
  if (alternative) return sample(alternative);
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
