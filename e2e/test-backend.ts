import { type BackendOptions, open_backend, type RunningBackend } from '#backend/open-backend.ts';
import { API_ORIGIN } from '#renderer/app/backend/build-settings.ts';
import { at_the_end } from './at-the-end.ts';
import { make_test_data } from './test-data.ts';

export { follow_link, join_firm, last_email, make_client, open_firm, PASSWORD } from './firms.ts';

export type TestBackend = RunningBackend & { data_folder: string };

/**
 * A back end of its own for one test file, on a copy of the prepared database; it ends with the file. A test file that
 * calls this runs twice: on the embedded engine, and in the "postgres" project on a server.
 */
export async function open_test_backend(options: Partial<BackendOptions> = {}): Promise<TestBackend> {
  const data = await make_test_data();
  const backend = await open_backend({ ...data, port: 0, durable: false, ...options });
  at_the_end(() => backend.close());
  return { ...backend, data_folder: data.data_folder };
}

/** Sends the calls of the page's own clients, which tests in Node address to `API_ORIGIN`, to this back end. */
export function act_as_page(origin: string): void {
  const send = globalThis.fetch;
  globalThis.fetch = (input, init) => send(typeof input === 'string' ? input.replace(API_ORIGIN, origin) : input, init);
}
