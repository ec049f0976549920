import { existsSync, mkdtempSync, renameSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { open_data_folder } from '#backend/database/data-folder.ts';
import { schema_fingerprint } from '#backend/database/migrate.ts';

/**
 * Returns a data folder with an empty, migrated database: copy it, never open it. It is cached between runs until the
 * SQL files change, since creating a database takes seconds.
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
    // A concurrent run created it first.
  }
  rmSync(draft, { recursive: true, force: true });
  return is_outdated ? make_data_template() : template;
}

/** Runs before all test files, so that they don't each create the template. */
export default async function setup(): Promise<void> {
  await make_data_template();
}
