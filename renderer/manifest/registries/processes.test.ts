/*
 * Checks the process registry against the registries it refers to: models, verbs, source routes
 * and the record execution schema. The checks read data that is built when the modules load, so
 * they run no process. Some expected lists are written out by id, so adding, removing or moving a
 * registry row can mean updating them here.
 */
import { expect, test } from 'vitest';
import { PROCESS_ID_PATTERN } from '../types/module-constants.ts';
import { AI_MODEL_REGISTRY } from './ai-models.ts';
import { leaf_processes_for_table, PROCESS_REGISTRY, type ProcessRegistryEntry } from './processes.ts';
import { RecordExecution } from './record-execution.ts';
import { SOURCE_ROUTES } from './source-routes.ts';
import { VERB_REGISTRY } from './verbs/verb-registry.ts';

const by_id = new Map(PROCESS_REGISTRY.map((entry) => [entry.id, entry]));

// The order comes from the rows of the registry. Parents such as hash and semantic are absent
// because their children stand in for them.
test('the processes that run on documents are listed in running order', () => {
  expect(leaf_processes_for_table('documents')).toEqual([
    'source_extraction',
    'structure',
    'datation_auteurs',
    'date_par_modele',
    'classement_categories_etiquettes',
    'themes_resume',
    'chunking',
    'embeddings',
    'graph',
  ]);
  expect(leaf_processes_for_table('dossiers')).toEqual([]);
});

test('children name their parent, and no process waits for itself', () => {
  const waits_for = (entry: ProcessRegistryEntry, path: string[] = []): void => {
    // The path holds the ids already crossed on this branch, so a cycle fails here instead of
    // recursing forever.
    expect(path).not.toContain(entry.id);
    for (const id of entry.depends_on) waits_for(by_id.get(id) ?? expect.fail(id), [...path, entry.id]);
  };
  for (const entry of PROCESS_REGISTRY) {
    expect(entry.id).toMatch(PROCESS_ID_PATTERN);
    if (entry.parent) expect(by_id.get(entry.parent)?.enfants).toContain(entry.id);
    waits_for(entry);
  }
  // A map keeps one entry per id, so equal sizes prove that no id is used twice.
  expect(by_id.size).toBe(PROCESS_REGISTRY.length);
});

test('a launch on a record goes through a capability that the same record can run', () => {
  const triggered = PROCESS_REGISTRY.flatMap(({ id, record_execution }) => {
    if (!record_execution) return [];
    const execution = RecordExecution.parse(record_execution);
    if (!execution.triggerable) return [];
    const verb = VERB_REGISTRY.find(({ capacite }) => capacite === execution.capability);
    // The table and the confirmation are declared on both sides, and a change to one must be made
    // to the other.
    expect(verb?.record_execution).toMatchObject({
      record_table: execution.applicability.table,
      confirmation: execution.confirmation,
    });
    // The argument that the verb reserves for the row must be filled with the row id, not with a
    // constant.
    expect(execution.input[verb?.record_execution?.row_argument ?? '']).toEqual({ source: 'row_id' });
    return [id];
  });
  expect(triggered).toEqual([
    'process_knowledge',
    'hash',
    'structure',
    'date_par_modele',
    'chunking',
    'embeddings',
    'graph',
  ]);
});

test('a default model exists, and serves a usage that the process needs', () => {
  for (const { modeles_par_defaut, modeles_requis } of PROCESS_REGISTRY) {
    for (const { usage, provider, model } of modeles_par_defaut) {
      // The check goes one way: a required usage may have no default, as with embeddings.
      expect(modeles_requis).toContain(usage);
      expect(AI_MODEL_REGISTRY).toContainEqual(expect.objectContaining({ id: model, fournisseur: provider, usage }));
    }
  }
});

test('a PDF takes the route of digital documents, whatever it holds', () => {
  // The first route that lists the extension wins, so the order of the routes matters.
  expect(SOURCE_ROUTES.find(({ extensions }) => extensions.includes('.pdf'))?.id).toBe('pdf_digital');
  expect(SOURCE_ROUTES.filter(({ status }) => status === 'not_routed').map(({ id }) => id)).toEqual(['image', 'email']);
});
