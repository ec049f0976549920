// `npm start`: installs and builds what is missing, starts the local back end on its data folder and opens the
// application in its window, or prints the address to open in a browser. Ctrl+C ends all of it.
// `npm start -- new-password anne@cabinet.fr` prints a link for a member who forgot the password, also while zelu runs.
import { spawn } from 'node:child_process';
import { homedir } from 'node:os';
import { join } from 'node:path';
import { build_page } from './build-page.mjs';
import { find_chromium } from './chromium.mjs';
import { find_electron } from './electron.mjs';
import { install_packages, main, ROOT, read_port, require_node } from './setup.mjs';

const CLOSING_LIMIT_MS = 10_000;
const children = new Set();
let is_stopped_by_user = false;

for (const signal of ['SIGINT', 'SIGTERM']) {
  process.on(signal, async () => {
    is_stopped_by_user = true;
    await stop_all();
    process.exit(0);
  });
}

await main(async () => {
  require_node();
  await install_packages();
  try {
    const code = await run_application();
    return is_stopped_by_user ? 0 : code;
  } finally {
    await stop_all();
  }
});

/** Resolves to the exit code when the window is closed, or the back end ends. */
async function run_application() {
  const port = read_port(54321);
  const data_folder = process.env.ZELU_DATA || default_data_folder();
  const environment = { ...process.env, ZELU_DATA: data_folder, ZELU_PORT: String(port) };
  const [command, email = ''] = process.argv.slice(2);
  if (command === 'new-password') return ended(start_node('backend/new-password.ts', environment, [email]));
  const [{ back_end, origin }] = await Promise.all([start_back_end(environment), build_page()]);
  const page_url = `${origin}/app/`;

  for (const open_window of window_openers()) {
    const window_process = await open_window({ ...environment, ZELU_PAGE_URL: page_url });
    if (!window_process) continue;
    const code = await Promise.race([ended(window_process), ended(back_end)]);
    // The window exits with 0 when the user closes it. Any other code means that it never opened.
    if (code === 0 || !children.has(back_end)) return code;
  }
  console.log(`zelu est prêt : ouvrez ${page_url} dans un navigateur. Ctrl+C l’arrête.`);
  return await ended(back_end);
}

/** Outside the source folder, so that a new copy of the sources finds the firm's data again. */
function default_data_folder() {
  if (process.platform === 'win32') return join(process.env.APPDATA || join(homedir(), 'AppData', 'Roaming'), 'zelu');
  if (process.platform === 'darwin') return join(homedir(), 'Library', 'Application Support', 'zelu');
  return join(process.env.XDG_DATA_HOME || join(homedir(), '.local', 'share'), 'zelu');
}

/** The ways to open a desktop window, in order of preference; none without a display. */
function window_openers() {
  const has_display = process.platform !== 'linux' || process.env.DISPLAY || process.env.WAYLAND_DISPLAY;
  return has_display ? [open_in_electron, open_in_chromium] : [];
}

async function open_in_electron(environment) {
  const electron = await find_electron();
  if (!electron) return undefined;
  const built = await ended(start_node('main/host/electron/build.ts', environment));
  if (built !== 0) return undefined;
  const start = join(ROOT, 'dist', 'main', 'start.js');
  return follow(spawn(electron, [start], { env: environment, stdio: 'inherit' }));
}

async function open_in_chromium(environment) {
  return find_chromium() ? start_node('main/host/chromium/start.ts', environment) : undefined;
}

/** Resolves once the back end answers. The back end prints its own start-up errors. */
async function start_back_end(environment) {
  const back_end = start_node('backend/start.ts', environment);
  const origin = await new Promise((resolve) => {
    back_end.once('message', (message) => resolve(message.origin));
    back_end.once('exit', () => resolve(undefined));
  });
  if (!origin) process.exit(1); // It has said why.
  return { back_end, origin };
}

function start_node(file, environment, words = []) {
  const loader = process.features.typescript ? [] : ['--import', 'tsx'];
  return follow(
    spawn(process.execPath, [...loader, join(ROOT, file), ...words], {
      cwd: ROOT,
      env: environment,
      stdio: ['ignore', 'inherit', 'inherit', 'ipc'],
    }),
  );
}

function follow(child) {
  children.add(child);
  child.once('exit', () => children.delete(child));
  return child;
}

/** The exit code; 1 for a process that a signal has ended. */
function ended(child) {
  if (child.exitCode !== null || child.signalCode !== null) return child.exitCode ?? 1;
  return new Promise((resolve) => child.once('exit', (code) => resolve(code ?? 1)));
}

/** Our own processes exit cleanly when disconnected, on every system; the others get a signal. */
async function stop_all() {
  const running = [...children];
  const timeout = setTimeout(() => {
    for (const child of running) child.kill('SIGKILL');
  }, CLOSING_LIMIT_MS);
  for (const child of running) {
    if (child.connected) child.disconnect();
    else child.kill('SIGTERM');
  }
  await Promise.all(running.map(ended));
  clearTimeout(timeout);
}
