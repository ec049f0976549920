import { constants, cpSync, mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { vi } from 'vitest';
import { open_backend, type RunningBackend } from '#backend/open-backend.ts';
import { at_the_end } from './at-the-end.ts';
import { make_data_template } from './database-template.ts';

export { join_firm, last_letter, make_client, open_firm, PASSWORD } from './firms.ts';

/** A database opens in half a second, but in many on a machine that is busy with other tests. */
vi.setConfig({ testTimeout: 60_000, hookTimeout: 60_000 });

export type TestBackend = RunningBackend & { data_folder: string };

/** A back end of its own for one test file, on a copy of the prepared database; it ends with the file. */
export async function open_test_backend(): Promise<TestBackend> {
  const data_folder = mkdtempSync(join(tmpdir(), 'zelu-test-'));
  cpSync(await make_data_template(), data_folder, { recursive: true, mode: constants.COPYFILE_FICLONE });
  const backend = await open_backend({ data_folder, port: 0, durable: false });
  at_the_end(async () => {
    await backend.close();
    rmSync(data_folder, { recursive: true, force: true });
  });
  return { ...backend, data_folder };
}

/** Lets a test use the page's own clients in Node, against this back end. Import them after it. */
export function act_as_page(origin: string): void {
  vi.stubGlobal('location', { origin });
  vi.stubGlobal('WebSocket', class {});
}
