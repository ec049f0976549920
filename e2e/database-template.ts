import { existsSync, mkdtempSync, renameSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { open_data_folder } from '#backend/database/data-folder.ts';
import { schema_fingerprint } from '#backend/database/migrate.ts';

/**
 * A closed data folder with an empty, up-to-date database: copy it, never open it. Made once for each state of the SQL
 * files and kept between runs, since a new database takes seconds and a copy doesn't.
 */
export async function make_data_template(): Promise<string> {
  const fingerprint = schema_fingerprint();
  const template = join(tmpdir(), `zelu-donnees-${fingerprint}`);
  if (existsSync(template)) return template;

  const draft = mkdtempSync(join(tmpdir(), 'zelu-donnees-nouvelles-'));
  const data = await open_data_folder(draft, { durable: false, declarations: { cells: new Map(), reads: new Map() } });
  await data.close();
  const is_outdated = schema_fingerprint() !== fingerprint; // Somebody is editing the SQL files.
  try {
    if (!is_outdated) renameSync(draft, template);
  } catch {
    // Another run was faster.
  }
  rmSync(draft, { recursive: true, force: true });
  return is_outdated ? make_data_template() : template;
}

/** Before all test files, so that they needn't make it all at once. */
export default async function setup(): Promise<void> {
  await make_data_template();
}
