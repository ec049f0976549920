// `npm start`: installs and builds what is missing, starts the local back end on its data folder and opens the
// application in its window, or prints the address to open in a browser. Ctrl+C ends all of it.
import { spawn } from 'node:child_process';
import { homedir } from 'node:os';
import { join } from 'node:path';
import { build_page } from './build-page.mjs';
import { find_chromium } from './chromium.mjs';
import { find_electron } from './electron.mjs';
import { install_packages, main, PlainError, ROOT, require_node } from './setup.mjs';

const children = [];

await main(async () => {
  require_node();
  await install_packages();

  const port = read_port();
  const data_folder = process.env.ZELU_DATA || default_data_folder();
  const environment = { ...process.env, ZELU_DATA: data_folder, ZELU_PORT: String(port) };
  const [origin] = await Promise.all([start_back_end(environment), build_page()]);

  const page_url = `${origin}/app/`;
  const window_process = await open_window({ ...environment, ZELU_PAGE_URL: page_url });
  if (!window_process) {
    console.log(`zelu est prêt : ouvrez ${page_url} dans un navigateur. Ctrl+C l’arrête.`);
    return await ended(children[0]);
  }
  console.log(`zelu est ouvert. La même page dans un navigateur : ${page_url}`);
  const code = await Promise.race([ended(window_process), ended(children[0])]);
  await stop_all();
  return code;
});

function read_port() {
  const text = process.env.ZELU_PORT || '54321';
  const port = Number(text);
  if (Number.isInteger(port) && port > 0 && port < 65536) return port;
  throw new PlainError(`ZELU_PORT doit être un numéro de port ; « ${text} » n’en est pas un.`);
}

/** Outside the source folder, so that a new copy of the sources finds the firm's data again. */
function default_data_folder() {
  if (process.platform === 'win32') return join(process.env.APPDATA || join(homedir(), 'AppData', 'Roaming'), 'zelu');
  if (process.platform === 'darwin') return join(homedir(), 'Library', 'Application Support', 'zelu');
  return join(process.env.XDG_DATA_HOME || join(homedir(), '.local', 'share'), 'zelu');
}

function start_node(file, environment) {
  const loader = process.features.typescript ? [] : ['--import', 'tsx'];
  const child = spawn(process.execPath, [...loader, join(ROOT, file)], {
    cwd: ROOT,
    env: environment,
    stdio: ['ignore', 'inherit', 'inherit', 'ipc'],
  });
  children.push(child);
  return child;
}

/** Resolves to the origin once the back end answers. What prevents it is said by the back end itself. */
async function start_back_end(environment) {
  const child = start_node('backend/start.ts', environment);
  const origin = await new Promise((resolve) => {
    child.once('message', (message) => resolve(message.origin));
    child.once('exit', () => resolve(undefined));
  });
  if (!origin) process.exit(1);
  return origin;
}

/** The desktop window where this machine has a screen and something to draw it with. */
async function open_window(environment) {
  const has_display = process.platform !== 'linux' || process.env.DISPLAY || process.env.WAYLAND_DISPLAY;
  if (!has_display) return undefined;

  const electron = await find_electron();
  if (electron) {
    await ended(start_node('main/host/electron/build.ts', environment));
    const child = spawn(electron, [join(ROOT, 'dist', 'main', 'start.js')], { env: environment, stdio: 'inherit' });
    children.push(child);
    return child;
  }
  return find_chromium() ? start_node('main/host/chromium/start.ts', environment) : undefined;
}

function ended(child) {
  if (child.exitCode !== null) return child.exitCode;
  return new Promise((resolve) => child.once('exit', (code, signal) => resolve(signal ? 0 : (code ?? 0))));
}

async function stop_all() {
  const running = children.filter((child) => child.exitCode === null && child.signalCode === null);
  for (const child of running) child.kill('SIGTERM');
  await Promise.all(running.map(ended));
}

for (const signal of ['SIGINT', 'SIGTERM']) {
  process.on(signal, async () => {
    await stop_all();
    process.exit(0);
  });
}
