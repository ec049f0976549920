import { existsSync, mkdtempSync, renameSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { TestProject } from 'vitest/node';
import { open_data_folder } from '#backend/database/data-folder.ts';
import { schema_fingerprint } from '#backend/database/migrate.ts';

declare module 'vitest' {
  export interface ProvidedContext {
    /** A closed data folder with an up-to-date, empty database. Copy it, never open it. */
    data_template: string;
  }
}

/** Made once for each state of the SQL files and kept between runs: a new database takes seconds, a copy doesn't. */
export async function make_data_template(): Promise<string> {
  const template = join(tmpdir(), `zelu-donnees-${schema_fingerprint()}`);
  if (existsSync(template)) return template;

  const draft = mkdtempSync(join(tmpdir(), 'zelu-donnees-nouvelles-'));
  const data = await open_data_folder(draft, { durable: false, declarations: { cells: new Map(), reads: new Map() } });
  await data.close();
  try {
    renameSync(draft, template);
  } catch {
    rmSync(draft, { recursive: true, force: true }); // Another run was faster.
  }
  return template;
}

export default async function setup(project: TestProject): Promise<void> {
  project.provide('data_template', await make_data_template());
}
