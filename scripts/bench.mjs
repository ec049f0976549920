// `npm run bench`: measures the built application on this machine and prints a line for each subject.
// Its words and options are listed in e2e/bench/options.ts.
import { install_packages, main, require_chromium, require_node, run } from './setup.mjs';

await main(async () => {
  require_node();
  await install_packages();
  await require_chromium();
  const loader = process.features.typescript ? [] : ['--import', 'tsx'];
  const { code } = await run('node', [...loader, 'e2e/bench/run.ts', ...process.argv.slice(2)], { visible: true });
  return code;
});
