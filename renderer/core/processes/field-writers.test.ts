import { afterEach, expect, test, vi } from 'vitest';
import { set_locale } from '#renderer/i18n/locale.ts';
import { MODULE_MANIFEST } from '#renderer/manifest/modules/index.ts';
import type { PatchField, ProjectionWriter, WriterInput } from '#renderer/manifest/types/projection.ts';
import { field_writer_projection, json_patch_inputs, write_projection_field } from './field-writers.ts';
import { projection_column_descriptors } from './projection-columns.ts';
import { dispatch_writer_source } from './writer-adapters.ts';

afterEach(() => set_locale('fr'));

/** The manifest with one projection, "settings.sample", that has this writer. */
function with_writer(inputs: WriterInput[], more?: Partial<ProjectionWriter>) {
  const source = { kind: 'rpc', name: 'save' } as const;
  const writer: ProjectionWriter = {
    operation: 'record',
    source,
    guard: 'member',
    locked_reason_key: '',
    inputs,
    ...more,
  };
  return MODULE_MANIFEST.map((module) => ({ ...module, projections: [{ id: 'sample', source, writer }] }));
}
const input = (key: string, type: WriterInput['type'], more?: Partial<WriterInput>): WriterInput => ({
  name: `p_${key}`,
  from: 'field',
  key,
  type,
  ...more,
});

test('every declared field writer and every list of columns of the manifest can be read', () => {
  for (const { id: module_id, projections = [] } of MODULE_MANIFEST) {
    for (const { id, field_writers = {}, columns, source } of projections) {
      for (const key of Object.keys(field_writers)) field_writer_projection(module_id, id, key);
      if (!columns || source.kind === 'table') continue;
      const shown = columns.filter(({ hidden }) => !hidden).map(({ key }) => key);
      expect(projection_column_descriptors(module_id, id).map(({ key }) => key)).toEqual(shown);
    }
  }
});

test('the date of a document is cleared through its own writer, which is told the field', async () => {
  const set_document_date = vi.fn();
  const writer = field_writer_projection('documentation', 'document_record', 'document_date');
  const context = { id: 'd1', document_id: 'd1', date_source: 'user' };
  await write_projection_field('documentation', writer, context, 'document_date', null, { set_document_date });
  const inputs = { p_document_id: 'd1', p_document_date: null, p_date_source: 'user' };
  expect(set_document_date).toHaveBeenCalledWith(inputs, 'document_date');
  expect(() => field_writer_projection('documentation', 'document_record', 'constructor')).toThrow('champ absent');
});

test.each<[WriterInput[], unknown, Partial<ProjectionWriter>, string | object]>([
  [[input('a', 'number'), input('b', 'string', { optional: true })], 2, {}, { p_a: 2 }],
  [
    [input('a', 'json'), input('b', 'string')],
    [1],
    { operation: 'process' },
    { p_a: [1], p_b: 'B', revectoriser: true },
  ],
  [[input('a', 'number')], Infinity, {}, 'Entrée invalide : settings.sample.p_a'],
  [[input('a', 'string[]')], ['x', 1], {}, 'Entrée invalide'],
  [[input('a', 'json')], null, {}, 'Entrée invalide'],
  [[input('a', 'string'), input('c', 'json', { from: 'context' })], 'x', {}, 'Entrée invalide : settings.sample.p_c'],
  [[input('b', 'string')], 'x', {}, 'Champ non inscriptible : a'],
  [[input('a', 'string', { nullable: true })], null, { on_null: 'clear' }, 'Vidage de champ sans capacité : sample.a'],
])('a writer receives checked inputs, or is not called: %#', async (inputs, value, more, expected) => {
  const context = { b: 'B', revectoriser: true };
  const adapters = { save: (sent: object) => sent };
  const write = write_projection_field(
    'settings',
    'sample',
    context,
    'a',
    value,
    adapters,
    undefined,
    with_writer(inputs, more),
  );
  if (typeof expected === 'string') await expect(write).rejects.toThrow(expected);
  else expect(await write).toEqual(expected);
});

test('a patch nests its values, omits or clears the empty ones, and refuses unsafe paths', () => {
  const values = { city: 'Lyon', zip: '', phones: [] };
  const patch = (...patch_fields: PatchField[]) => {
    const manifest = with_writer([input('patch', 'json', { patch_fields })], { operation: 'json_patch' });
    return json_patch_inputs('settings', 'sample', values, manifest);
  };
  const omitted = { key: 'zip', path: 'adresse.code_postal', empty: 'omit' } as const;
  expect(patch({ key: 'city', path: 'adresse.ville' }, omitted, { key: 'phones', path: 'adresse.tel' })).toEqual({
    p_patch: { adresse: { ville: 'Lyon', tel: null } },
  });
  expect(patch(omitted, { key: 'absent', path: 'a' })).toEqual({});
  for (const path of ['a.constructor', '__proto__.a', 'Ville']) {
    expect(() => patch({ key: 'city', path })).toThrow(`Chemin json_patch invalide : ${path}`);
  }
  expect(() => patch({ key: 'city', path: 'a' }, { key: 'city', path: 'a.b' })).toThrow('Collision json_patch : a.b');
});

test.each([
  [{ kind: 'capacity', name: 'set_process_model' }, 'EDGE_GUARD_REQUIRED : process-models'],
  [{ kind: 'edge', name: 'configure-provider', action: 'set_storage_backend' }, ': configure-storage-backend'],
  [{ kind: 'edge', name: 'process-models', action: 'other' }, "Edge d'écrivain non enregistrée : process-models"],
  [{ kind: 'edge', name: 'process-models', action: 'set_process_model' }, 'Choix de modèle incomplet ou invalide.'],
  [{ kind: 'rpc', name: 'toString' }, 'Adaptateur absent : toString'],
] as const)('%j is refused', async (source, message) => {
  await expect(dispatch_writer_source(source, {}, { set_process_model: () => 'done' })).rejects.toThrow(message);
});

test('a refused storage setting reports no emptied optional key, and never quotes the secret', async () => {
  const source = { kind: 'edge', name: 'configure-storage-backend', action: 'set_storage_backend' } as const;
  const inputs = {
    endpoint_url: 'https://s3.test',
    bucket: 'b',
    access_key_id: '',
    secret_access_key: 'S3CRET'.repeat(2000),
  };
  const error = Object(await dispatch_writer_source(source, inputs).catch((failure) => failure));
  expect(error.issues).toMatchObject([{ path: ['secret_access_key'] }]);
  expect(error.message).not.toContain('S3CRET');
});
