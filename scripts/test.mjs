// `npm test`: installs what is missing, checks formatting, lint and types, then runs every test.
// `npm test -- <path or -t name>` runs only the tests named.
import { install_packages, main, PlainError, require_chromium, require_node, run } from './setup.mjs';

await main(async () => {
  require_node();
  await install_packages();
  await require_chromium();

  const selection = process.argv.slice(2);
  if (selection.length === 0) {
    const check = await run('node', ['scripts/check.mjs'], { visible: true });
    if (!check.ok) throw new PlainError('La mise en forme, les règles ou les types ne passent pas ; voir ci-dessus.');
    const build = await run('npx', ['--no-install', 'vite', 'build']);
    if (!build.ok) throw new PlainError(`La page ne se construit pas.\n${build.output}`);
    const peers = await run('node', ['--import', 'tsx', 'e2e/peers/install.ts'], { visible: true });
    if (!peers.ok) throw new PlainError('Un programme dont les tests ont besoin manque ; voir ci-dessus.');
  }
  const tests = await run('node', [...database_flags(), 'node_modules/vitest/vitest.mjs', 'run', ...selection], {
    visible: true,
  });
  return tests.code;
});

/** Many embedded databases, opened and closed on several threads, crash Node 22 and 24 while V8 guards its code pages. */
function database_flags() {
  const [major] = process.versions.node.split('.');
  return Number(major) >= 22 ? ['--no-memory-protection-keys'] : [];
}
