/*
 * Finds the writer that a projection declares for a field, builds and checks its arguments, and
 * sends them to the writer's source. The edited field takes the new value while the other
 * arguments come from the record's context, and the result is keyed by input name rather than by
 * field key. A separate path turns flat values into nested patches for json_patch writers. The
 * exported functions all take the module list as a parameter, with the manifest as its default.
 */
import { ValueConflict } from '#renderer/app/errors/value-conflict.ts';
import type { Row } from '#renderer/core/views/model/types.ts';
import { is_finite_number, is_list, is_text_list, own_entry } from '#renderer/core/views/model/unknown-values.ts';
import { MODULE_MANIFEST } from '#renderer/manifest/modules/index.ts';
import { get_projection } from '#renderer/manifest/projection-lookups.ts';
import type { ModuleManifestEntry } from '#renderer/manifest/types/module-entry.ts';
import type { PatchField, ProjectionWriter, WriterInput } from '#renderer/manifest/types/projection.ts';
import type { WriterAdapters } from './types.ts';
import { dispatch_writer_source } from './writer-adapters.ts';

type Modules = readonly ModuleManifestEntry[];
type Patch = Record<string, unknown>;

const PATCH_SEGMENT = /^[a-z][a-z0-9_]*$/;
/**
 * 'prototype' and 'constructor' match the pattern above, so they need this list. '__proto__'
 * already fails the pattern because it starts with an underscore.
 */
const FORBIDDEN_SEGMENTS = ['__proto__', 'prototype', 'constructor'];

/** The id of the projection whose writer writes this field. */
export function field_writer_projection(
  module_id: string,
  projection_id: string,
  field_key: string,
  modules: Modules = MODULE_MANIFEST,
): string {
  const projection = get_projection(module_id, projection_id, modules);
  const writer_id = own_entry(projection.field_writers, field_key);
  if (!writer_id) throw new Error(`Écrivain de champ absent : ${module_id}.${projection_id}.${field_key}`);

  const { writer, record_context, columns = [] } = get_projection(module_id, writer_id, modules);
  // The named projection must have a writer that takes the field, work on the same record context
  // and have the field among its columns. Two projections without a record context also match,
  // since undefined equals undefined in both comparisons.
  const is_valid =
    writer?.inputs.some((input) => is_input_of_field(input, field_key)) &&
    record_context?.kind === projection.record_context?.kind &&
    record_context?.table === projection.record_context?.table &&
    columns.some(({ key }) => key === field_key);
  if (!is_valid) throw new Error(`Écrivain de champ invalide : ${module_id}.${writer_id}.${field_key}`);
  return writer_id;
}

/** The writer's arguments: the new value for the edited field, and the context's values for the others. */
export function writer_field_inputs(
  module_id: string,
  projection_id: string,
  context: Row,
  field_key: string,
  new_value: unknown,
  modules: Modules = MODULE_MANIFEST,
): Row {
  const { inputs } = required_writer(module_id, projection_id, modules);
  if (!inputs.some((input) => is_input_of_field(input, field_key))) {
    throw new Error(`Champ non inscriptible : ${field_key}`);
  }
  const values: Patch = {};
  for (const input of inputs) {
    const is_edited = is_input_of_field(input, field_key);
    // Another field may be left out when its input is optional. Inputs from other origins get no
    // such pass: a missing one fails the check below even if it is marked optional.
    if (input.from === 'field' && !is_edited && input.optional) continue;
    const value = is_edited ? new_value : own_entry(context, input.key);
    if (!fits_input(input, value)) throw new Error(`Entrée invalide : ${module_id}.${projection_id}.${input.name}`);
    values[input.name] = value;
  }
  return values;
}

/** The nested objects of a json_patch writer, by input name. An input that receives no value is left out. */
export function json_patch_inputs(
  module_id: string,
  projection_id: string,
  values: Row,
  modules: Modules = MODULE_MANIFEST,
): Record<string, Row> {
  const { writer } = get_projection(module_id, projection_id, modules);
  if (writer?.operation !== 'json_patch') throw new Error(`Écrivain json_patch absent : ${module_id}.${projection_id}`);

  const patches: Record<string, Row> = {};
  for (const { name, type, patch_fields } of writer.inputs) {
    if (type !== 'json' || !patch_fields) {
      throw new Error(`Entrée json_patch invalide : ${module_id}.${projection_id}.${name}`);
    }
    const patch: Patch = {};
    for (const field of patch_fields) add_patch_value(patch, field, own_entry(values, field.key));
    if (Object.keys(patch).length > 0) patches[name] = patch;
  }
  return patches;
}

/**
 * Writes one edited value through the writer of `projection_id`, in place of the one of the record `seen`. Nothing is called
 * before all inputs are checked.
 */
export async function write_projection_field(
  module_id: string,
  projection_id: string,
  context: Row,
  field_key: string,
  new_value: unknown,
  adapters: WriterAdapters = {},
  seen?: Row,
  modules: Modules = MODULE_MANIFEST,
): Promise<unknown> {
  const writer = required_writer(module_id, projection_id, modules);
  // A writer that declares on_null does not take null on this path, even if its input is nullable.
  if (new_value === null && writer.on_null !== undefined) {
    throw new Error(`Vidage de champ sans capacité : ${projection_id}.${field_key}`);
  }
  // True when some projection of the module names this one as the writer of the field. Only then
  // is the field key handed to the dispatch; otherwise it receives undefined.
  const is_field_writer = modules
    .find(({ id }) => id === module_id)
    ?.projections?.some(({ field_writers }) => own_entry(field_writers, field_key) === projection_id);
  // The revectoriser flag is added after the checked inputs, for process writers only, and only
  // when the context holds exactly true.
  const inputs = {
    ...writer_field_inputs(module_id, projection_id, context, field_key, new_value, modules),
    ...(writer.operation === 'process' && context.revectoriser === true && { revectoriser: true }),
  };
  try {
    // The await is needed: without it a rejected dispatch would leave this function without
    // passing through the catch.
    return await dispatch_writer_source(writer.source, inputs, adapters, is_field_writer ? field_key : undefined, seen);
  } catch (error) {
    if (!(error instanceof ValueConflict)) throw error;
    // A conflict is tied to the input name of the edited field. Other errors are passed on
    // unchanged.
    throw error.about(writer.inputs.find((input) => is_input_of_field(input, field_key))?.name ?? '');
  }
}

function required_writer(module_id: string, projection_id: string, modules: Modules): ProjectionWriter {
  const { writer } = get_projection(module_id, projection_id, modules);
  if (!writer) throw new Error(`Écrivain absent : ${module_id}.${projection_id}`);
  return writer;
}

function is_input_of_field({ from, key }: WriterInput, field_key: string): boolean {
  return from === 'field' && key === field_key;
}

/**
 * Undefined is refused first, so a nullable input must still receive an explicit null. The type
 * 'json' accepts whatever else arrives, without looking inside it.
 */
function fits_input({ type, nullable = false }: WriterInput, value: unknown): boolean {
  if (value === undefined) return false;
  if (value === null) return nullable;
  if (type === 'number') return is_finite_number(value);
  if (type === 'string[]') return is_text_list(value);
  return type === 'json' || typeof value === type;
}

/**
 * Places one value at its dotted path inside the patch. With the path 'a.b' and an empty list, an
 * empty patch becomes { a: { b: null } }, unless empty is 'omit', in which case it stays as it
 * was.
 */
function add_patch_value(patch: Patch, { path, empty }: PatchField, value: unknown): void {
  if (value === undefined) return;
  const segments = path.split('.');
  // A bad path throws even when its value would be omitted as empty, but an undefined value
  // returns before the path is read.
  if (segments.some((segment) => !PATCH_SEGMENT.test(segment) || FORBIDDEN_SEGMENTS.includes(segment))) {
    throw new Error(`Chemin json_patch invalide : ${path}`);
  }
  // Zero and false are not empty and are written as they are.
  const is_empty = value === null || value === '' || (is_list(value) && value.length === 0);
  if (is_empty && empty === 'omit') return;

  const leaf = segments.pop() ?? '';
  let parent = patch;
  for (const segment of segments) {
    const held = own_entry(parent, segment);
    // Paths may share a parent object, but text, a number, a list or null cannot be descended
    // into. If 'a' already holds text, the path 'a.b' throws here.
    if (held !== undefined && (typeof held !== 'object' || held === null || is_list(held))) {
      throw new Error(`Collision json_patch : ${path}`);
    }
    // A copy, because the object may be one of the caller's values.
    const child: Patch = { ...held };
    parent[segment] = child;
    parent = child;
  }
  parent[leaf] = is_empty ? null : value;
}
