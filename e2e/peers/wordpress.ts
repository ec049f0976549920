import { type ChildProcess, execFile, spawn, spawnSync } from 'node:child_process';
import { once } from 'node:events';
import { cpSync, existsSync, mkdirSync, mkdtempSync, readdirSync, renameSync, rmSync, writeFileSync } from 'node:fs';
import { createServer, type ServerResponse } from 'node:http';
import { connect } from 'node:net';
import { homedir, tmpdir, userInfo } from 'node:os';
import { dirname, join } from 'node:path';
import { buffer } from 'node:stream/consumers';
import { promisify } from 'node:util';
import { serve_as_https } from './https-names.ts';
import { apt_get, free_port, type Peer, until_ready } from './peer.ts';

const HOST = 'www.cabinet-essai.fr';
const MARIADB = '/usr/sbin/mariadbd';
const SYSTEM_COPY = '/usr/share/wordpress';
/** The package is only unpacked, since installing it would also install and start a web server. */
const UNPACKED = join(homedir(), '.cache', 'zelu', 'wordpress');
const ROLES = ['editor', 'contributor', 'subscriber'] as const;

const sources = () => [UNPACKED, SYSTEM_COPY].find((folder) => existsSync(join(folder, 'wp-load.php')));

export const WORDPRESS: Peer = {
  name: 'WordPress (paquet wordpress), avec PHP et MariaDB',
  packages: ['mariadb-server-core', 'php-cli', 'php-mysql'],
  is_installed: () =>
    sources() !== undefined && existsSync(MARIADB) && /^mysqli$/m.test(String(spawnSync('php', ['-m']).stdout)),
  finish_installation() {
    if (sources()) return;
    mkdirSync(dirname(UNPACKED), { recursive: true });
    const cwd = mkdtempSync(`${UNPACKED}-`);
    try {
      apt_get(['download', 'wordpress'], cwd);
      const [file] = readdirSync(cwd);
      const is_unpacked = file && spawnSync('dpkg', ['-x', file, '.'], { cwd, stdio: 'ignore' }).status === 0;
      // Another test file may have been quicker.
      if (is_unpacked && !sources()) renameSync(join(cwd, SYSTEM_COPY), UNPACKED);
    } finally {
      rmSync(cwd, { recursive: true, force: true });
    }
  },
};

export type Account = { wp_username: string; wp_application_password: string };
export type NewPost = { title: string; content: string; status?: string; password?: string };
export type StoredPost = { id: number; status: string; slug: string; title: { raw: string }; content: { raw: string } };

/** A request of the back end. `route` is what follows `/wp/v2`. */
export type SiteRequest = { method: string; route: string; query: URLSearchParams };
/** Stands between the back end and the site. `forward` has WordPress handle the request, and returns its response. */
export type Interference = (response: ServerResponse, forward: () => Promise<Response>) => unknown;

export type WordPress = Awaited<ReturnType<typeof open_wordpress>>;

/** Starts a site without posts, which the back end of this process reaches at `url`. Call `close` at the end. */
export async function open_wordpress() {
  const folder = mkdtempSync(join(tmpdir(), 'zelu-wordpress-'));
  const [site, socket] = [join(folder, 'site'), join(folder, 'db.sock')];
  const children: ChildProcess[] = [];
  const kill = () => children.filter((child) => child.kill('SIGKILL'));
  process.once('exit', kill);
  async function stop() {
    process.off('exit', kill);
    await Promise.all(kill().map((child) => once(child, 'exit')));
    rmSync(folder, { recursive: true, force: true });
  }
  const start = (command: string, ...options: string[]) => children.push(spawn(command, options, { stdio: 'ignore' }));

  /** Runs a script inside WordPress, with `$input`, and returns the JSON that it prints. */
  async function run_php(script: string, input: unknown) {
    const running = promisify(execFile)('php', ['-d', 'display_errors=stderr', '-r', PHP_INPUT + script], {
      cwd: site,
    });
    running.child.stdin?.end(JSON.stringify(input));
    return JSON.parse((await running).stdout);
  }

  const port = await free_port();
  let accounts: Record<(typeof ROLES)[number], Account>;
  try {
    mkdirSync(join(folder, 'db', 'wp'), { recursive: true });
    start(MARIADB, ...database_options(join(folder, 'db'), socket));
    copy_site(site, socket);
    await until_ready(async () => {
      const connection = connect(socket);
      await once(connection, 'data').finally(() => connection.destroy());
    });
    accounts = await run_php(INSTALL, ROLES);
    start('php', '-d', 'display_errors=0', '-S', `127.0.0.1:${port}`, '-t', site);
    await until_ready(() => rest('/users/me'));
  } catch (error) {
    await stop();
    throw error;
  }

  /** Calls the REST API as the editor: `rest('/posts/12?context=edit')`. With a body, a POST. */
  async function rest(path: string, body?: object): Promise<ReturnType<typeof JSON.parse>> {
    const { wp_username, wp_application_password } = accounts.editor;
    const response = await fetch(`http://127.0.0.1:${port}/?rest_route=/wp/v2${path.replace('?', '&')}`, {
      method: body ? 'POST' : 'GET',
      headers: {
        authorization: `Basic ${btoa(`${wp_username}:${wp_application_password}`)}`,
        'content-type': 'application/json',
      },
      body: JSON.stringify(body),
    });
    if (!response.ok) throw new Error(`WordPress, ${path}: ${await response.text()}`);
    return response.json();
  }

  const front = await open_front(port);
  const https = await serve_as_https([HOST], front.port);
  let made = 0;
  return {
    url: `https://${HOST}`,
    /** For `route_environment`, when the back end runs in another process. */
    route: https.route,
    accounts,
    rest,
    requests: front.requests,
    interfere: front.interfere,
    /** The hundred newest posts, in any status but the trash. */
    posts: (): Promise<StoredPost[]> => rest('/posts?context=edit&status=any&per_page=100&orderby=id'),
    /** Adds these posts, or so many sample ones, published and last modified in the past. Returns their ids. */
    add_posts: (posts: number | NewPost[]): Promise<number[]> =>
      run_php(ADD_POSTS, typeof posts === 'number' ? Array.from({ length: posts }, () => sample_post(++made)) : posts),
    async close() {
      await https.close();
      front.close();
      await stop();
    },
  };
}

/** A proxy that notes each request, and lets a test answer one in WordPress's place. */
async function open_front(php_port: number) {
  const requests: SiteRequest[] = [];
  const waiting: { matches(request: SiteRequest): boolean; act: Interference }[] = [];
  const pass_on: Interference = async (response, forward) => {
    const answer = await forward();
    response.writeHead(answer.status, Object.fromEntries(answer.headers)).end(await answer.text());
  };
  const server = createServer(async (incoming, response) => {
    const { method = 'GET', url = '/', headers } = incoming;
    const address = new URL(url, `http://127.0.0.1:${php_port}`);
    const query = address.searchParams;
    const request = { method, route: query.get('rest_route')?.replace('/wp/v2', '') ?? address.pathname, query };
    requests.push(request);
    const index = waiting.findIndex(({ matches }) => matches(request));
    const act = (index >= 0 && waiting.splice(index, 1)[0]?.act) || pass_on;
    try {
      const body = method === 'POST' ? String(await buffer(incoming)) : undefined;
      const passed = { authorization: headers.authorization ?? '', 'content-type': headers['content-type'] ?? '' };
      await act(response, () => fetch(address, { method, headers: passed, body, redirect: 'manual' }));
    } catch {
      response.destroy();
    }
  }).listen(0, '127.0.0.1');
  await once(server, 'listening');
  return {
    port: Number(Object(server.address()).port),
    requests,
    /** Acts once, on the next request that matches. */
    interfere(act: Interference, matches = (_request: SiteRequest) => true) {
      waiting.push({ matches, act });
    },
    close() {
      server.closeAllConnections();
      server.close();
    },
  };
}

const database_options = (data: string, socket: string) => [
  ...['--no-defaults', `--user=${userInfo().username}`, `--datadir=${data}`, `--socket=${socket}`],
  ...['--skip-networking', '--skip-grant-tables', '--skip-innodb', '--default-storage-engine=MyISAM'],
];

/** WordPress looks for its configuration beside its own files, so each site has a copy of them. */
function copy_site(site: string, socket: string): void {
  const is_needed = (path: string) => !/\/(wp-config\.php|\.htaccess|js|css|images|fonts|plugins|themes)$/.test(path);
  cpSync(sources() ?? '', site, { recursive: true, verbatimSymlinks: true, filter: is_needed });
  const constants = {
    ...{ DB_NAME: 'wp', DB_USER: 'root', DB_PASSWORD: '', DB_HOST: `localhost:${socket}`, DB_CHARSET: 'utf8mb4' },
    ...{ WP_HOME: `https://${HOST}`, WP_SITEURL: `https://${HOST}`, WP_CONTENT_DIR: join(site, 'wp-content') },
    ...{ WP_HTTP_BLOCK_EXTERNAL: true, DISABLE_WP_CRON: true },
  };
  const lines = [
    ...Object.entries(constants).map(([name, value]) => `define('${name}', ${JSON.stringify(value)});`),
    // Application passwords work over https only.
    `$_SERVER['HTTPS'] = 'on'; $_SERVER['HTTP_HOST'] = '${HOST}';`,
    `$table_prefix = 'wp_'; require_once ABSPATH . 'wp-settings.php';`,
    // WordPress would still call its own public name.
    `add_filter('pre_http_request', fn () => new WP_Error('blocked'));`,
  ];
  writeFileSync(join(site, 'wp-config.php'), ['<?php', ...lines].join('\n'));
}

const PHP_INPUT = `$input = json_decode(file_get_contents('php://stdin'), true);`;

const INSTALL = `
  define('WP_INSTALLING', true);
  function wp_new_blog_notification() {}
  function wp_install_defaults() {}
  require 'wp-load.php';
  require 'wp-admin/includes/upgrade.php';
  wp_install('Cabinet', 'admin', 'admin@cabinet-essai.fr', true, '', wp_generate_password());
  update_option('timezone_string', 'Europe/Paris');
  $accounts = [];
  foreach ($input as $role) {
    $id = wp_insert_user(['user_login' => $role, 'user_pass' => wp_generate_password(), 'role' => $role]);
    [$password] = WP_Application_Passwords::create_new_application_password($id, ['name' => 'zelu']);
    $accounts[$role] = [
      'wp_username' => $role,
      'wp_application_password' => WP_Application_Passwords::chunk_password($password),
    ];
  }
  echo json_encode($accounts);`;

const ADD_POSTS = `
  require 'wp-load.php';
  $editor = get_user_by('login', 'editor');
  kses_remove_filters();
  echo json_encode(array_map(fn ($post) => wp_insert_post(wp_slash([
    'post_title' => $post['title'], 'post_content' => $post['content'], 'post_status' => $post['status'] ?? 'publish',
    'post_password' => $post['password'] ?? '', 'post_author' => $editor->ID, 'post_date' => '2025-03-10 09:00:00',
  ])), $input));`;

const SUBJECTS = ['bail commercial', 'divorce', 'licenciement', 'succession', 'copropriété', 'permis de construire'];
const ANGLES = ['les délais', 'les frais', 'les preuves', 'les recours', 'la procédure'];

function sample_post(number: number): NewPost {
  const [subject, angle] = [SUBJECTS[number % SUBJECTS.length], ANGLES[number % ANGLES.length]];
  return {
    title: `Fiche ${number}, ${subject} : ${angle}`,
    content: `<p>La fiche ${number} présente ${angle} en matière de ${subject}.</p>
      <h2>Ce qu’il faut retenir</h2><p>Réunissez les pièces du dossier avant le premier rendez-vous.</p>`,
  };
}
