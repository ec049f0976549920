/*
 * Runs the Vite build only if a fingerprint of its inputs differs from the one stored after the
 * last successful build.
 */
import { createHash } from 'node:crypto';
import { existsSync, readdirSync, readFileSync, statSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { PlainError, ROOT, run } from './setup.mjs';

const SOURCES = ['renderer', 'contract', 'bridge', 'main', 'vite.config.ts', 'package-lock.json'];
/**
 * Lies in the build's own folder, so deleting `dist` also forces a build.
 */
const STAMP = join(ROOT, 'dist', 'built-from');

/** Builds the page, unless nothing that it is made of has changed. */
export async function build_page() {
  // Taken before the build: a source edited while it runs no longer matches the stamp, and the
  // next call builds again.
  const wanted = fingerprint();
  if (existsSync(STAMP) && readFileSync(STAMP, 'utf8') === wanted) return;

  const { ok, output } = await run('npx', ['--no-install', 'vite', 'build']);
  if (!ok) throw new PlainError(`La page n’a pas pu être construite.\n${output.trim()}`);
  // Written only after success, so a failed build is tried again.
  writeFileSync(STAMP, wanted);
}

/** Names, sizes and times of the sources, with the settings that a build fixes. */
function fingerprint() {
  const hash = createHash('sha256');
  for (const name of ['ZELU_API_ORIGIN', 'ZELU_PUBLIC_KEY', 'ZELU_MCP_ADDRESS']) {
    hash.update(`${name}=${process.env[name] ?? ''}\n`);
  }
  for (const source of SOURCES) {
    const path = join(ROOT, source);
    const files = statSync(path).isDirectory()
      ? readdirSync(path, { recursive: true }).map((name) => join(path, name))
      : [path];
    // Sorted, as the order in which files are listed would otherwise change the hash.
    for (const file of files.sort()) {
      const { size, mtimeMs } = statSync(file);
      hash.update(`${file}:${size}:${mtimeMs}\n`);
    }
  }
  return hash.digest('hex');
}
