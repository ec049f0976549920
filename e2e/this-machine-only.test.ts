/*
 * Checks that looking up an unknown host fails both in this process and in a Node process started
 * from it.
 */
import { execFileSync } from 'node:child_process';
import { lookup } from 'node:dns/promises';
import { expect, test } from 'vitest';

test('neither a test nor a process that it starts can resolve another machine', async () => {
  await expect(lookup('registre.invalid')).rejects.toThrow('is not on this machine');
  // The child prints the rejection instead of failing, so its text comes back as standard output.
  const program = "import('node:dns/promises').then((dns) => dns.lookup('registre.invalid')).catch(console.log)";
  expect(execFileSync(process.execPath, ['-e', program], { encoding: 'utf8' })).toContain('is not on this machine');
});
