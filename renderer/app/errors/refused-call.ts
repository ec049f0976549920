import type { MessageDescriptor } from '#renderer/i18n/translate.ts';
import { capability_error_from_invoke, read_invoke_error_body } from './invoke-errors.ts';

/**
 * A refused or failed call. Screens show `message`, and programs compare `code`, the back end's own where it gave one: no
 * code stands in a message.
 */
export class RefusedCall extends Error {
  override name = 'RefusedCall';
  readonly code: string;
  constructor(code: string, message: string) {
    super(message);
    this.code = code;
  }
}

/** Reads why a call has failed. `fallback` is the message when nothing readable came back. */
export async function refused_call<Refusal extends RefusedCall>(
  error: unknown,
  fallback: string | MessageDescriptor,
  Kind: new (code: string, message: string) => Refusal,
): Promise<Refusal> {
  const { code, message } = await capability_error_from_invoke(error, fallback);
  const own_code = (await read_invoke_error_body(error))?.code;
  return new Kind(typeof own_code === 'string' && own_code !== '' ? own_code : code, message);
}
