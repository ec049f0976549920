/*
 * Looks for the Electron executable in the installed npm package and, when it is missing, runs
 * that package's own install script, with a timestamp file limiting how often.
 */
import { existsSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { ROOT, run } from './setup.mjs';

const PACKAGE = join(ROOT, 'node_modules', 'electron');
const TRIED = join(ROOT, 'node_modules', '.electron-tried');
const ONE_DAY_MS = 86_400_000;

/** The path of the Electron binary, downloaded on first use; undefined if unavailable. Retried at most once a day. */
export async function find_electron() {
  const installed = installed_program();
  if (installed) return installed;
  // A stamp that is no number gives NaN, fails the comparison and allows a new try.
  if (!existsSync(PACKAGE) || (existsSync(TRIED) && Date.now() - Number(readFileSync(TRIED, 'utf8')) < ONE_DAY_MS)) {
    return undefined;
  }
  console.log('Téléchargement de la fenêtre de l’application…');
  await run('node', [join(PACKAGE, 'install.js')], { limit_ms: 120_000 });
  // Written whatever the exit code, so a failed download waits a day too.
  writeFileSync(TRIED, String(Date.now()));
  return installed_program();
}

function installed_program() {
  const path_file = join(PACKAGE, 'path.txt');
  if (!existsSync(path_file)) return undefined;
  const program = join(PACKAGE, 'dist', readFileSync(path_file, 'utf8').trim());
  return existsSync(program) ? program : undefined;
}
