import type { z } from 'zod';
import { ProviderCredentialInput } from '#contract/ai/provider-credentials.ts';
import { S3StorageInput } from '#contract/ai/storage-backends.ts';
import { configure_provider } from '#renderer/app/clients/ai-providers.ts';
import { set_process_model } from '#renderer/app/clients/process-models.ts';
import { configure_storage_backend } from '#renderer/app/clients/storage-backends.ts';
import { type CallResult, CapabilityError, new_capability_error } from '#renderer/app/errors/capability-error.ts';
import type { Row } from '#renderer/core/views/model/types.ts';
import { own_entry } from '#renderer/core/views/model/unknown-values.ts';
import { CAPABILITY_SETTINGS_PAGES } from '#renderer/manifest/types/module-constants.ts';
import type { ProcessStepSource } from '#renderer/manifest/types/projection.ts';
import type { WriterAdapters } from './types.ts';

/** By action. `CAPABILITY_SETTINGS_PAGES` names the one edge function that may run each. */
const EDGE_WRITERS: Readonly<Record<string, (inputs: Row) => Promise<CallResult<unknown>>>> = {
  set_tenant_provider_credential: (inputs) =>
    configure_provider(
      validated(ProviderCredentialInput, empty_to_null(inputs, ['model', 'endpoint_url', 'api_key', 'libelle'])),
    ),
  set_storage_backend: (inputs) =>
    configure_storage_backend(
      validated(S3StorageInput, empty_to_null(inputs, ['region', 'access_key_id', 'secret_access_key'])),
    ),
  set_process_model: ({ process_id, usage, provider, model, revectoriser }) => {
    if (is_filled_text(process_id) && is_filled_text(usage) && is_filled_text(provider) && is_filled_text(model)) {
      return set_process_model({ process_id, usage, provider, model, revectoriser: revectoriser === true });
    }
    throw new CapabilityError(new_capability_error('invalid_input', '', 'app.process_models.invalid_request'));
  },
};

/** Runs a registered edge writer, or the screen's adapter of that name. No adapter can replace an edge writer. */
export async function dispatch_writer_source(
  { kind, name, action = '' }: ProcessStepSource,
  inputs: Row,
  adapters: WriterAdapters = {},
  field_key?: string,
): Promise<unknown> {
  const guarding_edge = own_entry(CAPABILITY_SETTINGS_PAGES, kind === 'edge' ? action : name);
  if (guarding_edge !== undefined && (kind !== 'edge' || name !== guarding_edge)) {
    throw new Error(`EDGE_GUARD_REQUIRED : ${guarding_edge}`);
  }
  if (kind === 'edge') {
    const write = own_entry(EDGE_WRITERS, action);
    if (!write) throw new Error(`Edge d'écrivain non enregistrée : ${name}`);
    return value_or_throw(await write(inputs));
  }
  const adapter = own_entry(adapters, name);
  if (!adapter) throw new Error(`Adaptateur absent : ${name}`);
  return field_key === undefined ? adapter(inputs) : adapter(inputs, field_key);
}

export function value_or_throw<Value>(result: CallResult<Value>): Value {
  if (result.ok) return result.value;
  throw new CapabilityError(result.error);
}

export function is_filled_text(value: unknown): value is string {
  return typeof value === 'string' && value.trim() !== '';
}

/** Throws the sentence of the first issue: the message of the schema's own error is the whole list, as JSON. */
function validated<Schema extends z.ZodType>(schema: Schema, inputs: Row): z.output<Schema> {
  const parsed = schema.safeParse(inputs);
  if (parsed.success) return parsed.data;
  const { issues } = parsed.error;
  throw Object.assign(new Error(issues[0]?.message), { issues });
}

function empty_to_null(inputs: Row, keys: readonly string[]): Row {
  return Object.fromEntries(
    Object.entries(inputs).map(([key, value]) => [key, value === '' && keys.includes(key) ? null : value]),
  );
}
