// Formatting, lint, types, class names and slow patterns, all at once. Prints only what is wrong.
import { spawn } from 'node:child_process';
import { fileURLToPath } from 'node:url';

const root = fileURLToPath(new URL('..', import.meta.url));
const CHECKS = [
  ['biome', 'check', '--error-on-warnings', '.'],
  ['tsc', '-p', 'tsconfig.json'],
  ['tsc', '-p', 'tsconfig.node.json'],
  ['tsc', '-p', 'tsconfig.page.json'],
  ['tsx', 'scripts/class-names.ts'],
  ['tsx', 'scripts/slow-patterns.ts'],
];

/**
 * The checks run side by side, and all are awaited so that one run reports every failing tool.
 */
const results = await Promise.all(CHECKS.map(run));
process.exit(results.every((code) => code === 0) ? 0 : 1);

function run([tool, ...options]) {
  return new Promise((resolve) => {
    // On Windows `npx` is a command script, which needs a shell to start.
    const child = spawn('npx', ['--no-install', tool, ...options], { cwd: root, shell: process.platform === 'win32' });
    // Held back until the tool ends, so that reports of parallel checks don't mix.
    let output = '';
    child.stdout.on('data', (text) => (output += text));
    child.stderr.on('data', (text) => (output += text));
    // `close` comes after both streams have ended, so the output is complete. A tool killed by a
    // signal gives null, which counts as a failure.
    child.on('close', (code) => {
      if (code !== 0) process.stdout.write(`${tool} ${options.join(' ')}\n${output}\n`);
      resolve(code);
    });
  });
}
