// `npm run bench`: measures the built application on this machine and prints a line for each subject.
import { build_page } from './build-page.mjs';
import { install_packages, main, require_chromium, require_node, run } from './setup.mjs';

await main(async () => {
  require_node();
  await install_packages();
  await require_chromium();
  await build_page();
  const loader = process.features.typescript ? [] : ['--import', 'tsx'];
  const { code } = await run('node', [...loader, 'e2e/bench/run.ts'], { visible: true });
  return code;
});
