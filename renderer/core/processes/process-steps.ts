/*
 * Runs the declared steps of a process one after another, for the whole run or for a single row.
 * For each step, run_process_steps checks whether to skip it, binds its inputs from the run, the
 * row or the previous result, and dispatches it to a built-in, an adapter or the general writer.
 * The value reached so far is passed on from step to step, and each attempted step leaves an entry
 * in the list of writes.
 */
import { set_cle_plateforme_ia } from '#renderer/app/clients/ai-providers.ts';
import { category_attach_relation, category_create } from '#renderer/app/clients/classification.ts';
import { connect_seo_site } from '#renderer/app/clients/seo-sites.ts';
import { edit_of, replace_values } from '#renderer/app/clients/value-edits.ts';
import type { Row } from '#renderer/core/views/model/types.ts';
import { is_list, is_record, own_entry, value_text } from '#renderer/core/views/model/unknown-values.ts';
import { strip_read_only_row_fields } from '#renderer/manifest/runtime/confirmed-process-inputs.ts';
import type { RowDecision } from '#renderer/manifest/runtime/row-decision.ts';
import type { ProcessStep, StepInput } from '#renderer/manifest/types/projection.ts';
import { is_process_file } from './process-files.ts';
import { validate_row_relations } from './row-checks.ts';
import type { ProcessContext, ProcessFileSource, ProcessRun, ProcessWrite } from './types.ts';
import { dispatch_writer_source, is_filled_text, value_or_throw } from './writer-adapters.ts';

/** What the steps of one row can bind besides the inputs of the whole run. */
export type RowContext = {
  row: Row;
  file: ProcessFileSource | undefined;
  decision: RowDecision | undefined;
  existing_id: unknown;
  context: ProcessContext;
};

/**
 * A failed step has an entry in writes with its error, even when it failed while its inputs were
 * bound, and a skipped step has none. When a returned identity is invalid, the write is listed
 * without an error and only step_error tells of it.
 */
export type StepsOutcome = { value: unknown; step_error: Error | null; writes: ProcessWrite[] };

/**
 * Needs the two slashes: 'localhost:8080' has a colon but no match, so it gets the https prefix.
 */
const SCHEME = /^[a-z][a-z\d+.-]*:\/\//i;

/** By source kind and name: the steps that need no adapter. */
const BUILT_IN_STEPS: Readonly<
  Record<string, (inputs: Row, process_id: string, context: ProcessContext, creation_key?: string) => Promise<unknown>>
> = {
  'rpc create_category': async ({ label, description }, id, _context, creation_key) => {
    if (!is_filled_text(label)) throw invalid_input(id, 'label');
    // The description only has to be a string, so an empty one is accepted, unlike the label.
    if (typeof description !== 'string') throw invalid_input(id, 'description');
    return value_or_throw(await category_create(label, description, { creation_key }));
  },
  'rpc attach_category_relation': async ({ parent_id, child_id }, id) => {
    if (!is_filled_text(parent_id)) throw invalid_input(id, 'parent_id');
    if (!is_filled_text(child_id)) throw invalid_input(id, 'child_id');
    // Returns nothing on purpose of the flow: an undefined result leaves the value of the step
    // before, such as a category just created, in place.
    value_or_throw(await category_attach_relation(parent_id, child_id));
  },
  'capacity set_cle_plateforme_ia': async ({ actif }, id) => {
    // A type test and not a truth test, because false is a valid choice here.
    if (typeof actif !== 'boolean') throw new Error(`Entrée booléenne invalide : ${id}.actif`);
    return value_or_throw(await set_cle_plateforme_ia(actif));
  },
  'capacity seo_site_connect': async (inputs, _id, { stored }) => {
    // Passing the stored record lets an emptied field through as an empty text when there is a
    // stored text to clear.
    const { url, name, ...options } = trimmed_inputs(inputs, is_record(stored) ? stored : {});
    const address = value_text(url);
    const complete = SCHEME.test(address) ? address : `https://${address}`;
    const request = { ...options, url: complete, name: value_text(name) };
    // Without a stored record this is a first connection, with no earlier values to compare, so
    // the request is sent directly.
    if (!is_record(stored)) return value_or_throw(await connect_seo_site(request));
    const { wp_username, gsc_property } = options;
    // The address is kept out of this comparison and added by hand below, because it must be
    // compared in its completed form, with the scheme.
    const { seen, changes } = edit_of(stored, { name: request.name, wp_username, gsc_property });
    const edit = {
      seen: { ...seen, url: stored.url },
      changes: complete === stored.url ? changes : { ...changes, url: complete },
    };
    // An address that a colleague has corrected meanwhile stays so.
    return replace_values(`site ${stored.id}`, edit, async ({ url: current }, marks) => {
      marks.site = value_text(stored.id);
      // The whole request is sent, with the address handed to the callback in place of the typed
      // one. The typed one is used when that address is null or undefined.
      return value_or_throw(await connect_seo_site({ ...request, url: value_text(current ?? complete) }, marks));
    });
  },
  'capacity set_storage_backend': (inputs) =>
    dispatch_writer_source({ kind: 'edge', name: 'configure-storage-backend', action: 'set_storage_backend' }, inputs),
};

/**
 * Runs the steps in order and stops at the first failure. Outside a row, a failure of the first step is thrown, since
 * nothing was written yet; any other failure is returned with the value reached so far.
 */
export async function run_process_steps(
  run: ProcessRun,
  steps: readonly ProcessStep[],
  row?: RowContext,
  start_value?: unknown,
): Promise<StepsOutcome> {
  const writes: ProcessWrite[] = [];
  // Stays at start_value until a step returns something other than undefined, so a step bound to
  // 'result' can read start_value first.
  let value = start_value;
  for (const [position, step] of steps.entries()) {
    // A skipped step leaves both the value and the writes as they were.
    if (is_step_skipped(step, run.values)) continue;
    const writer = { writer_id: step.id, action_code: step.action_code };
    try {
      // Inputs are bound inside the try, so a missing or wrongly typed input is handled as a
      // failure of this step, and earlier writes are still reported.
      const result = await dispatch_step(run, step, bind_inputs(run, step, row, value), row !== undefined);
      if (result !== undefined) value = result;
    } catch (failure) {
      // The position is that in the declared list, skipped steps included. If step 0 is skipped
      // and step 1 fails, the failure is returned and not thrown.
      if (!row && position === 0) throw failure;
      const error = as_error(failure);
      return { value, step_error: error, writes: [...writes, { ...writer, error }] };
    }
    writes.push({ ...writer, value, error: null });
    // Checked after the push, because the writer has already run by now and its write must be
    // listed even when the identity is refused. The following steps do not run.
    if (row && !returned_valid_identity(run, step, row, value)) {
      return { value, step_error: new Error(`Identité rendue invalide : ${run.process.id}.${step.id}`), writes };
    }
  }
  return { value, step_error: null, writes };
}

/** Whether a writer's result names a record, and for a republication the very record that it was to replace. */
export function has_valid_identity(value: unknown, identity_key: string, replaced?: { existing_id: unknown }): boolean {
  // With identity_key 'id' and an existing_id of 'a', a result { id: 'b' } is refused for a
  // republication but accepted for a creation.
  const identity = is_record(value) ? value[identity_key] : undefined;
  return is_filled_text(identity) && (!replaced || identity === replaced.existing_id);
}

export function as_error(failure: unknown): Error {
  if (failure instanceof Error) return failure;
  // A thrown value that is not an Error, such as a plain record with a message, is wrapped. The
  // original stays reachable as the cause.
  return new Error(value_text(is_record(failure) ? failure.message : failure), { cause: failure });
}

function returned_valid_identity({ process }: ProcessRun, step: ProcessStep, row: RowContext, value: unknown): boolean {
  const writers = process.row_writers;
  // Only the steps named as the create or republish writer have to return an identity. Others pass
  // unchecked.
  if (!writers || (step.id !== writers.create && step.id !== writers.republish)) return true;
  return has_valid_identity(value, writers.identity_key, step.id === writers.republish ? row : undefined);
}

function is_step_skipped({ when_field, skip_value }: ProcessStep, values: Row): boolean {
  if (when_field === undefined) return false;
  const value = values[when_field];
  // An unset field skips the step even without a skip_value. False, 0 or an empty text still runs
  // it, unless it equals skip_value.
  return value === null || value === undefined || value === skip_value;
}

function dispatch_step(
  { process, adapters, context, options }: ProcessRun,
  { source }: ProcessStep,
  inputs: Row,
  is_row: boolean,
) {
  // The key joins kind and name, as in 'rpc create_category'. own_entry is used for the lookup
  // here and for the adapters below.
  const built_in = own_entry(BUILT_IN_STEPS, `${source.kind} ${source.name}`);
  if (built_in) return built_in(inputs, process.id, context, options.creation_key);
  const adapter = source.kind === 'process' ? own_entry(adapters, source.name) : undefined;
  if (adapter) return adapter(inputs, undefined, undefined, options.creation_key);
  // Outside a row, only built-ins and process adapters can run, so any other source ends in the
  // error below.
  if (is_row && source.kind !== 'process') return dispatch_writer_source(source, inputs, adapters);
  throw new Error(`Écrivain de processus absent : ${source.name}`);
}

function bind_inputs(run: ProcessRun, step: ProcessStep, row: RowContext | undefined, previous: unknown): Row {
  return Object.fromEntries(
    step.inputs.map((input) => {
      const value = own_entry(input_source(run, input, row, previous), input.key);
      const place = `${run.process.id}.${input.name}`;
      // Only undefined counts as missing. A null goes on to the type check.
      if (value === undefined) throw new Error(`Entrée liée absente : ${place}`);
      if (!has_type(value, input.type)) throw new Error(`Type d'entrée invalide : ${place}`);
      return [input.name, value];
    }),
  );
}

/** The record in which an input reads its key. Outside a row there is none for the row sources. */
function input_source(
  { process, context, values, options, rows, decided }: ProcessRun,
  { from, key }: StepInput,
  row: RowContext | undefined,
  previous: unknown,
): Row | undefined {
  // Read-only fields are stripped wherever row values are sent, for one row as for the list of
  // rows.
  const sent = (row_values: Row) => strip_read_only_row_fields(process, row_values);
  switch (from) {
    case 'context':
    case 'target':
      return row?.context ?? context;
    case 'field':
      return values;
    case 'file':
      // Wrapped under the input's own key so that bind_inputs finds it there. Once rows are
      // decided, it is the list of their files, in the same order as the rows, instead of the
      // single file of the options.
      return { [key]: decided?.map(({ file }) => file) ?? options.file };
    case 'rows':
      // The decision is written last, so it replaces a field of the row that is also called
      // 'decision'.
      return { [key]: decided?.map((entry) => ({ ...sent(entry.row), decision: entry.decision })) ?? rows.map(sent) };
    case 'row':
      // Outside a row this gives undefined, which bind_inputs reports as a missing input.
      return row && sent(row.row);
    case 'row_file':
      return row && { [key]: row.file };
    case 'row_decision':
      return row && { decision: row.decision };
    case 'row_target':
      return row && { existing_id: row.existing_id };
    case 'row_relations': {
      const max_items = process.rows_input?.fields.find((field) => field.key === key)?.max_items;
      // An empty relation field binds an empty list, where an undefined one would fail as missing.
      // The values are converted to contract relations here, and a refused one throws.
      return row && { [key]: validate_row_relations(row.row[key] || [], max_items) };
    }
    case 'result':
      // A previous value that is not a record has no keys to read, so the input is reported as
      // missing.
      return is_record(previous) ? previous : undefined;
  }
}

function has_type(value: unknown, type: StepInput['type']): boolean {
  if (type === 'file') return is_process_file(value);
  if (type === 'array') return is_list(value);
  // Files, lists and records need their own tests, since typeof gives 'object' for arrays and null
  // too. Other types are compared by their typeof name.
  return type === 'object' ? is_record(value) : typeof value === type;
}

/** Texts are trimmed, and those that are then empty are left out, unless they empty a value that is `stored`. */
function trimmed_inputs(inputs: Row, stored: Row): Row {
  const trimmed = Object.entries(inputs).map(([name, value]) => ({
    name,
    value: typeof value === 'string' ? value.trim() : value,
  }));
  // With { name: 'A' } stored, the inputs { name: ' ', gsc_property: '' } become { name: '' }: the
  // name is cleared, and the property that was never filled is not sent.
  const sent = trimmed.filter(({ name, value }) => value !== '' || is_filled_text(stored[name]));
  return Object.fromEntries(sent.map(({ name, value }) => [name, value]));
}

function invalid_input(process_id: string, name: string): Error {
  return new Error(`Entrée invalide : ${process_id}.${name}`);
}
