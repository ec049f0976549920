// `npm run dev`: serves the page with hot reload on ZELU_PORT, in front of a back end that restarts when its sources
// change. The data is in ZELU_DATA, by default a folder of this checkout and never the user's real data.
import { fork } from 'node:child_process';
import { once } from 'node:events';
import { join, relative } from 'node:path';
import { install_packages, main, PlainError, ROOT, read_port, require_node } from './setup.mjs';

const BACK_END_FOLDERS = ['backend', 'contract', 'renderer/manifest'];
const BACK_END_SOURCE = /^(backend|contract|renderer\/manifest(?!\/runtime))\/.*(?<!\.test)\.(ts|sql|json)$/;
const BACK_END_PATHS = '^/((auth|rest|functions|storage)/v1|courrier|mcp)\\b';
/** Vite would otherwise serve the whole checkout to anybody on this machine, data folder and master key included. */
const PAGE_FOLDERS = ['renderer', 'contract', 'bridge', 'node_modules'];
/** An editor or a formatter saves several files in a row. */
const RESTART_DELAY_MS = 200;

const data_folder = process.env.ZELU_DATA || join(ROOT, '.zelu');
let back_end;
/** Any free port at first, then the same one after each restart. */
let back_end_port = '0';

await main(async () => {
  require_node();
  await install_packages();
  const port = read_port(5173);
  const origin = await start_back_end();
  if (!origin) return 1;
  try {
    const page = await serve_page(port, origin);
    restart_on_change(page.watcher);
    console.log(`zelu est prêt : http://127.0.0.1:${port}/ (données : ${data_folder}). Ctrl+C l’arrête.`);
    await Promise.race([once(process, 'SIGINT'), once(process, 'SIGTERM')]);
    await page.close();
  } finally {
    await stop_back_end();
  }
});

async function serve_page(port, target) {
  const { createServer } = await import('vite');
  const page = await createServer({
    configFile: join(ROOT, 'vite.config.ts'),
    root: join(ROOT, 'renderer'),
    server: {
      host: '127.0.0.1',
      port,
      strictPort: true,
      fs: { allow: PAGE_FOLDERS.map((folder) => join(ROOT, folder)) },
      proxy: { [BACK_END_PATHS]: { target, changeOrigin: true } },
    },
  });
  return page.listen().catch(async (error) => {
    await page.close();
    throw new PlainError(`La page ne peut pas être servie : ${error.message}. Choisissez un port avec ZELU_PORT.`);
  });
}

/** Resolves to the back end's origin, or to undefined when it failed and has printed why. */
async function start_back_end() {
  back_end = fork(join(ROOT, 'backend/start.ts'), {
    cwd: ROOT,
    execArgv: process.features.typescript ? [] : ['--import', 'tsx'],
    env: { ...process.env, ZELU_DATA: data_folder, ZELU_PORT: back_end_port },
  });
  const [message] = await Promise.race([once(back_end, 'message'), once(back_end, 'exit')]);
  if (message?.origin) back_end_port = new URL(message.origin).port;
  return message?.origin;
}

async function stop_back_end() {
  if (back_end.exitCode !== null || back_end.signalCode !== null) return;
  const exit = once(back_end, 'exit');
  if (back_end.connected) back_end.disconnect();
  await exit;
}

/** One restart at a time: two back ends can't share a data folder. */
function restart_on_change(watcher) {
  let restarts = Promise.resolve();
  let timer;
  const restart = async () => {
    await stop_back_end();
    console.log((await start_back_end()) ? 'Serveur relancé.' : 'Serveur arrêté jusqu’à la prochaine modification.');
  };
  watcher.add(BACK_END_FOLDERS.map((folder) => join(ROOT, folder)));
  watcher.on('all', (_event, path) => {
    if (!BACK_END_SOURCE.test(relative(ROOT, path).replaceAll('\\', '/'))) return;
    clearTimeout(timer);
    timer = setTimeout(() => (restarts = restarts.then(restart)), RESTART_DELAY_MS).unref();
  });
}
