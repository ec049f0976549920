/*
 * Hands the bound inputs of one step to the function that performs it: an edge writer registered
 * here, or an adapter supplied by the screen. Edge writers validate their inputs and turn a failed
 * call result into a thrown error. When the record as the person saw it is given, an edge write
 * becomes an edit that compares the old values with the new ones. The small text and result
 * helpers are exported for other modules.
 */
import type { z } from 'zod';
import { ProviderCredentialInput } from '#contract/ai/provider-credentials.ts';
import { S3StorageInput } from '#contract/ai/storage-backends.ts';
import type { RequestMarks } from '#contract/kit/request-marks.ts';
import { configure_provider } from '#renderer/app/clients/ai-providers.ts';
import { set_process_model } from '#renderer/app/clients/process-models.ts';
import { configure_storage_backend } from '#renderer/app/clients/storage-backends.ts';
import { changed_values, replace_values } from '#renderer/app/clients/value-edits.ts';
import { type CallResult, CapabilityError, new_capability_error } from '#renderer/app/errors/capability-error.ts';
import type { Row } from '#renderer/core/views/model/types.ts';
import { own_entry } from '#renderer/core/views/model/unknown-values.ts';
import { CAPABILITY_SETTINGS_PAGES } from '#renderer/manifest/types/module-constants.ts';
import type { ProcessStepSource } from '#renderer/manifest/types/projection.ts';
import type { WriterAdapters } from './types.ts';

type EdgeWriter = {
  write: (inputs: Row, marks?: RequestMarks) => Promise<CallResult<unknown>>;
  /** What it writes over, in a record that a person has seen: under the names of the inputs. */
  replaced: (seen: Row) => Row;
};

/** By action. `CAPABILITY_SETTINGS_PAGES` names the one edge function that may run each. */
const EDGE_WRITERS: Readonly<Record<string, EdgeWriter>> = {
  set_tenant_provider_credential: {
    // The listed fields may arrive as empty strings from a form; they become null before the
    // schema sees them.
    write: (inputs, marks) =>
      configure_provider(
        validated(ProviderCredentialInput, empty_to_null(inputs, ['model', 'endpoint_url', 'api_key', 'libelle'])),
        marks,
      ),
    // The record says `modele` where the input says `model`. Both sides need the input's name, or
    // `changed_values` would not be comparing the same field.
    replaced: ({ modele: model, endpoint_url, libelle }) => ({ model, endpoint_url, libelle }),
  },
  set_storage_backend: {
    write: (inputs, marks) =>
      configure_storage_backend(
        validated(S3StorageInput, empty_to_null(inputs, ['region', 'access_key_id', 'secret_access_key'])),
        marks,
      ),
    replaced: ({ endpoint_url, bucket, region }) => ({ endpoint_url, bucket, region }),
  },
  set_process_model: {
    write: ({ process_id, usage, provider, model, revectoriser }, marks) => {
      if (is_filled_text(process_id) && is_filled_text(usage) && is_filled_text(provider) && is_filled_text(model)) {
        // Only the boolean true asks for `revectoriser`; the string "true" or a missing value
        // gives false.
        return set_process_model({ process_id, usage, provider, model, revectoriser: revectoriser === true }, marks);
      }
      throw new CapabilityError(new_capability_error('invalid_input', '', 'app.process_models.invalid_request'));
    },
    replaced: ({ demande_fournisseur: provider, demande_modele: model }) => ({ provider, model }),
  },
};

/** Runs a registered edge writer, or the screen's adapter of that name. No adapter can replace an edge writer. */
export async function dispatch_writer_source(
  { kind, name, action = '' }: ProcessStepSource,
  inputs: Row,
  adapters: WriterAdapters = {},
  field_key?: string,
  seen?: Row,
): Promise<unknown> {
  // An edge step is looked up by its action, any other kind by its name. A screen adapter named
  // "set_storage_backend" would therefore find a guarding edge and be refused if the settings
  // pages list that action. An edge step also has to name the very edge function listed for its
  // action.
  const guarding_edge = own_entry(CAPABILITY_SETTINGS_PAGES, kind === 'edge' ? action : name);
  if (guarding_edge !== undefined && (kind !== 'edge' || name !== guarding_edge)) {
    throw new Error(`EDGE_GUARD_REQUIRED : ${guarding_edge}`);
  }
  if (kind === 'edge') {
    const writer = own_entry(EDGE_WRITERS, action);
    if (!writer) throw new Error(`Edge d'écrivain non enregistrée : ${name}`);
    // Without a seen record there is nothing to compare, so the inputs are written directly and
    // without marks.
    if (!seen) return value_or_throw(await writer.write(inputs));
    const replaced = writer.replaced(seen);
    const edit = { seen: replaced, changes: changed_values(inputs, replaced) };
    // Tells apart edits of the same action on different records: the provider "p", process "x" and
    // usage "u" give "set_process_model p x u". Empty parts are left out.
    const record = [inputs.provider, inputs.process_id, inputs.usage].filter(Boolean);
    // The values handed to the callback are laid over the full inputs, so fields outside the
    // comparison, such as `api_key`, still reach the writer.
    return replace_values([action, ...record].join(' '), edit, async (values, marks) =>
      value_or_throw(await writer.write({ ...inputs, ...values }, marks)),
    );
  }
  const adapter = own_entry(adapters, name);
  if (!adapter) throw new Error(`Adaptateur absent : ${name}`);
  // The seen record is the third argument, so `field_key` keeps its place even when it is
  // undefined. Without a seen record, the adapter gets only the arguments that exist.
  if (seen) return adapter(inputs, field_key, seen);
  return field_key === undefined ? adapter(inputs) : adapter(inputs, field_key);
}

export function value_or_throw<Value>(result: CallResult<Value>): Value {
  if (result.ok) return result.value;
  throw new CapabilityError(result.error);
}

export function is_filled_text(value: unknown): value is string {
  // Text made of spaces alone counts as empty. A true result also narrows the value to a string
  // for the caller.
  return typeof value === 'string' && value.trim() !== '';
}

/** Throws the sentence of the first issue: the message of the schema's own error is the whole list, as JSON. */
function validated<Schema extends z.ZodType>(schema: Schema, inputs: Row): z.output<Schema> {
  const parsed = schema.safeParse(inputs);
  if (parsed.success) return parsed.data;
  const { issues } = parsed.error;
  // The full list of issues stays on the error, for a caller that needs more than the first
  // sentence.
  throw Object.assign(new Error(issues[0]?.message), { issues });
}

function empty_to_null(inputs: Row, keys: readonly string[]): Row {
  // Only an exact '' in a listed key becomes null. An empty string under any other key is left for
  // the schema to judge.
  return Object.fromEntries(
    Object.entries(inputs).map(([key, value]) => [key, value === '' && keys.includes(key) ? null : value]),
  );
}
