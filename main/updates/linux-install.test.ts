/*
 * Runs the update from the click to the relaunch with real files, real processes and, on Debian
 * systems, the real `dpkg`. `beforeEach` lays out an installed application and a separate package
 * root in a temporary folder. `open_updated` starts the update service on the fake desktop and
 * publishes a freshly built package, which a test may alter before the click or, through the
 * elevation line, after the application's own check. The outcome is read from the page states, the
 * journal, `done` and the package root.
 */
import { execFileSync } from 'node:child_process';
import { createHash } from 'node:crypto';
import {
  appendFileSync,
  existsSync,
  lstatSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { afterEach, beforeEach, describe, expect, test } from 'vitest';
import { open_desktop } from './desktop-for-tests.ts';
import { demarrer_mises_a_jour } from './service.ts';
import { lancer_installation, type UpdateSystem } from './system.ts';

const SCRIPT = fileURLToPath(new URL('../../resources/installer-mise-a-jour', import.meta.url));
const IS_DEBIAN = process.platform === 'linux' && existsSync('/usr/bin/dpkg');

let folder: string;
/**
 * `folder` changes with each test, so paths have to be built inside a test or hook, not at module
 * level.
 */
const at = (...path: string[]) => join(folder, ...path);

/** An installed application in a folder of the test, with a root of its own for the package manager. */
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'zelu-installation-'));
  for (const path of ['resources', 'temporaire', 'paquet/DEBIAN', 'paquet/opt/zelu', 'racine/var/lib/dpkg/info']) {
    mkdirSync(at(path), { recursive: true });
  }
  mkdirSync(at('racine/var/lib/dpkg/updates'));
  writeFileSync(at('racine/var/lib/dpkg/status'), '');
  // Corrupting the user's copy once the package manager runs must have no effect.
  const spoil_private_copy = `truncate --size=0 ${at('temporaire')}/*/zelu.deb`;
  const dpkg_settings = [
    `root=${at('racine')}`,
    `log=${at('dpkg.log')}`,
    'force-not-root',
    `pre-invoke=${spoil_private_copy}`,
  ];
  // The launched command gets this folder as `HOME`, where dpkg looks for `.dpkg.cfg`. The
  // settings send its work to `racine` and let it run without root.
  writeFileSync(at('.dpkg.cfg'), dpkg_settings.join('\n'));
  writeFileSync(at('resources/package-type'), 'deb');
  // The execute bits matter: a script without them is refused before anything is launched.
  writeFileSync(at('resources/installer-mise-a-jour'), readFileSync(SCRIPT), { mode: 0o755 });
});
afterEach(() => rmSync(folder, { recursive: true }));

/** A real package that holds one file. */
function build_package(): string {
  const control = [
    'Package: zelu',
    'Version: 2.0.0',
    'Architecture: all',
    'Maintainer: zelu',
    'Description: essai',
    '',
  ];
  writeFileSync(at('paquet/DEBIAN/control'), control.join('\n'));
  writeFileSync(at('paquet/opt/zelu/version'), '2.0.0');
  execFileSync('dpkg-deb', ['--build', '--root-owner-group', at('paquet'), at('zelu.deb')]);
  return at('zelu.deb');
}

const sha512 = (file: string) => createHash('sha512').update(readFileSync(file)).digest('base64');
const installed_version = () =>
  existsSync(at('racine/opt/zelu/version')) ? readFileSync(at('racine/opt/zelu/version'), 'utf8') : undefined;

/** The real system, with the elevation tool replaced by a shell line that gets its arguments, the script first. */
function system_with(elevation: string): UpdateSystem {
  return {
    plateforme: 'linux',
    // `pkexec` is reported present because a shell line replaces it. `apt-get` is reported absent
    // so that `dpkg`, which the settings file redirects, is chosen.
    existe: (path) => path === '/usr/bin/pkexec' || (path !== '/usr/bin/apt-get' && existsSync(path)),
    inspecter: (path) => {
      // `lstatSync` doesn't follow links, so a linked script or folder is still noticed. Clearing
      // the write bits lets a temporary folder with mode 1777 pass as 1755.
      const status = lstatSync(path);
      // Owned by root, as after a real installation.
      return Object.assign(status, { uid: 0, mode: status.mode & ~0o022 });
    },
    // Drops the option meant for `pkexec`. In the shell line `$0` is then `pkexec`, `$1` the
    // script, `$2` the package, `$3` the digest and `$4` the manager's name; `env -i` leaves only
    // `HOME` in the environment.
    lancer: (_program, [, ...command]) =>
      lancer_installation('/usr/bin/env', ['-i', `HOME=${folder}`, '/bin/sh', '-c', elevation, 'pkexec', ...command]),
  };
}

const AGREES = 'exec "$@"';
const PACKAGE_IN_ARGUMENTS = '"$2"';

/** An application that has downloaded its next version; the file can be tampered with afterwards. */
async function open_updated(elevation: string, spoil: (file: string) => string = (file) => file) {
  const desktop = open_desktop({ logs: folder, resources: at('resources'), temporary: at('temporaire') });
  await demarrer_mises_a_jour(desktop.host, system_with(elevation));
  const file = build_package();
  // The digest is taken before `spoil` runs, so it describes the package as published, not as
  // altered.
  const files = [{ url: 'zelu.deb', sha512: sha512(file) }];
  desktop.publish({ version: '2.0.0', files, downloaded_file: spoil(file) });
  const states = () =>
    desktop.first_page.received.filter(([channel]) => channel === 'updates:state').map(([, state]) => state);
  return { ...desktop, states };
}
const journal = () => readFileSync(at('mises-a-jour.log'), 'utf8');

test.skipIf(process.platform === 'win32')(
  'an installation ends with its command, whatever it left running',
  async () => {
    // `$0` is the test folder, so the background loop lasts until `afterEach` removes it. It keeps
    // stderr open meanwhile, and waiting for that stream to close would hang the test.
    const leaves_a_service = 'echo "la raison" >&2; while [ -e "$0" ]; do sleep 1; done & exit 3';
    expect(await lancer_installation('/bin/sh', ['-c', leaves_a_service, folder])).toEqual({
      code: 3,
      fin_stderr: 'la raison\n',
      erreur_lancement: null,
    });
  },
);

describe.skipIf(!IS_DEBIAN)('with the package manager of Debian', () => {
  test('a checked package is installed and the application starts again', async () => {
    const { click_install, done, states, open_window } = await open_updated(AGREES);
    click_install();
    // This page missed the broadcast made at the click and learns the state from its own load.
    const later_page = open_window();
    later_page.load_again();
    expect(later_page.received.at(-1)).toEqual(['updates:state', { etat: 'installation' }]);

    await expect.poll(() => done).toEqual(['relaunch', 'quit']);
    expect(installed_version()).toBe('2.0.0');
    expect(states()).toEqual([{ etat: 'installation' }]);
    // The downloaded file must end up readable and writable by its owner alone.
    expect(lstatSync(at('zelu.deb')).mode & 0o777).toBe(0o600);
    expect(readdirSync(at('temporaire'))).toEqual([]);
    expect(journal()).toMatch(/installation Linux réussie : zelu se relance\n$/);
  });

  const changed = (file: string) => {
    appendFileSync(file, 'x');
    return file;
  };
  // The content and digest still match through the link, so only the check of the file type can
  // refuse it.
  const linked = (file: string) => {
    renameSync(file, at('ailleurs.deb'));
    symlinkSync(at('ailleurs.deb'), file);
    return file;
  };
  // Five names of 200 characters with their separators make 1005, and `/zelu.deb` adds 9. The test
  // folder in front takes the path over 1024.
  const deep = (file: string) => {
    const long = at(...Array(5).fill('d'.repeat(200)));
    mkdirSync(long, { recursive: true });
    renameSync(file, join(long, 'zelu.deb'));
    return join(long, 'zelu.deb');
  };
  // The first three cases fail before the elevation line runs. The last two alter the private copy
  // inside that line, after the application's check, so the refusal comes from the script, with
  // code 3.
  test.each([
    ['changed after its download', AGREES, changed, 'paquet Linux invalide : empreinte'],
    ['replaced by a link', AGREES, linked, 'paquet Linux invalide : type'],
    ['under a path that is too long', AGREES, deep, "commande d'installation non construite"],
    [
      'changed after its check',
      `echo x >>${PACKAGE_IN_ARGUMENTS}; ${AGREES}`,
      undefined,
      "code 3 ; fin de stderr : Le paquet n'est pas",
    ],
    [
      'replaced by a link after its check',
      `ln -sf /etc/passwd ${PACKAGE_IN_ARGUMENTS}; ${AGREES}`,
      undefined,
      'code 3 ;',
    ],
  ])('a package %s is not installed', async (_case, elevation, spoil, detail) => {
    const { click_install, done, states } = await open_updated(elevation, spoil);
    click_install();
    await expect.poll(() => states().at(-1)).toEqual({ etat: 'echec', motif: 'echec' });
    // Polled separately, because the failure is sent to the pages without waiting for the journal.
    await expect.poll(journal).toContain(`installation Linux échouée (echec) : ${detail}`);
    expect(installed_version()).toBeUndefined();
    expect(readdirSync(at('temporaire'))).toEqual([]);
    expect(done).toEqual([]);
  });

  test('the user may refuse the administrator’s dialog and ask again', async () => {
    // The first run leaves a `refus` file and exits with 126, which means dismissed; the second
    // finds the file and goes on to the script.
    const { click_install, done, states } = await open_updated(
      `[ -e "$HOME/refus" ] || { : >"$HOME/refus"; exit 126; }; ${AGREES}`,
    );
    click_install();
    await expect.poll(() => states().at(-1)).toEqual({ etat: 'echec', motif: 'annulee' });
    click_install();
    await expect.poll(() => done).toEqual(['relaunch', 'quit']);
  });

  test('the journal keeps the end of a long error output', async () => {
    const { click_install, states } = await open_updated(
      "head -c 10000 /dev/zero | tr '\\0' a >&2; printf 'la raison' >&2; exit 1",
    );
    click_install();
    await expect.poll(states).toHaveLength(2);
    // Of 10009 bytes the last 4096 remain: 4087 times `a` and the 9 of `la raison`. That is beyond
    // the journal's default of 2000 characters, so the longer limit must be passed along.
    await expect.poll(journal).toMatch(/fin de stderr : a{4087}la raison\n$/);
  });
});
