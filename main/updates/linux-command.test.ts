/*
 * Checks the decisions behind a Linux installation without touching the disk or starting a
 * process: which command is built or why it is refused, which published digest belongs to a
 * download, and what an exit code means. `command` describes a machine where the installation
 * would be accepted, and each refusal case changes one detail of it, so the reason returned can be
 * traced to that detail.
 */
import { expect, test } from 'vitest';
import { commande_installation_linux, empreinte_paquet_linux, motif_echec_installation } from './linux-command.ts';
import type { PathStatus } from './system.ts';

/**
 * 86 characters and two padding signs: the base64 form of the 64 bytes of a SHA-512 digest.
 */
const DIGEST = `${'A'.repeat(86)}==`;
const PACKAGE = '/home/a/.cache/zelu/pending/zelu_1.0.0_amd64.deb';
const SCRIPT = '/opt/zelu/resources/installer-mise-a-jour';

/**
 * A link answers false to both questions, as with a status that doesn't follow links.
 */
const status = (kind: 'file' | 'folder' | 'link', uid = 0, mode = 0o755): PathStatus => ({
  uid,
  mode,
  isFile: () => kind === 'file',
  isDirectory: () => kind === 'folder',
});
/** A machine with everything in order, except what a case changes. */
function command(
  change: {
    fichier?: string;
    empreinte?: string | null;
    type_paquet?: string;
    repertoire_ressources?: string;
    absent?: string[];
    paths?: Record<string, PathStatus>;
  } = {},
) {
  const { absent = [], paths = {}, ...rest } = change;
  return commande_installation_linux({
    type_paquet: 'deb',
    fichier: PACKAGE,
    empreinte: DIGEST,
    repertoire_ressources: '/opt/zelu/resources',
    ...rest,
    systeme: {
      existe: (path) => !absent.includes(path),
      // Paths without a status of their own are folders of root with mode 755, except the script,
      // which is a file. The folders above it therefore pass unless a case replaces one.
      inspecter: (path) => paths[path] ?? status(path === SCRIPT ? 'file' : 'folder'),
    },
  });
}

test('the command hands package, digest and manager to the script, as administrator', () => {
  expect(command()).toEqual({
    ok: true,
    programme: '/usr/bin/pkexec',
    arguments: ['--disable-internal-agent', SCRIPT, PACKAGE, DIGEST, 'apt'],
    gestionnaire: '/usr/bin/apt-get',
  });
  // The first manager that exists wins, so `dpkg` is reached only when `apt-get` is absent.
  // `gestionnaire` holds the program's path, whereas the script receives the short name.
  expect(command({ absent: ['/usr/bin/apt-get'] })).toMatchObject({ gestionnaire: '/usr/bin/dpkg' });
  const rpm = { type_paquet: 'rpm', fichier: '/tmp/zelu.rpm' };
  expect(command(rpm)).toMatchObject({ gestionnaire: '/usr/bin/zypper' });
  expect(command({ ...rpm, absent: ['/usr/bin/zypper'] })).toMatchObject({ gestionnaire: '/usr/bin/dnf' });
});

// Some cases sit right at a boundary. The long path has 1 + 1020 + 4 = 1025 characters, one over
// the limit. Mode 1777 is refused although it has the sticky bit, because 0o1777 & 0o022 isn't
// zero. The digest with a line break fails because `$` without the `m` flag matches only at the
// very end.
test.each<[string, string, Parameters<typeof command>[0]]>([
  ['a path that is too long', 'echec', { fichier: `/${'a'.repeat(1020)}.deb` }],
  ['a relative path', 'echec', { fichier: 'zelu.deb' }],
  ['a path that climbs', 'echec', { fichier: '/home/a/../b/zelu.deb' }],
  ['a path with a line break', 'echec', { fichier: '/home/a\n/zelu.deb' }],
  ['a package of the other type', 'echec', { type_paquet: 'rpm' }],
  ['a package that is gone', 'echec', { absent: [PACKAGE] }],
  ['no digest', 'echec', { empreinte: null }],
  ['a digest with something behind it', 'echec', { empreinte: `${DIGEST}\n` }],
  ['no way to ask for an administrator', 'sans_pkexec', { absent: ['/usr/bin/pkexec'] }],
  ['no package manager', 'sans_gestionnaire', { absent: ['/usr/bin/apt-get', '/usr/bin/dpkg'] }],
  ['a relative resources folder', 'echec', { repertoire_ressources: 'resources' }],
  ['no script', 'echec', { absent: [SCRIPT] }],
  ['a script of the user', 'echec', { paths: { [SCRIPT]: status('file', 1000) } }],
  ['a script that its group may write', 'echec', { paths: { [SCRIPT]: status('file', 0, 0o775) } }],
  ['a script that nobody may run', 'echec', { paths: { [SCRIPT]: status('file', 0, 0o644) } }],
  ['a script behind a link', 'echec', { paths: { [SCRIPT]: status('link') } }],
  ['a folder that everyone may write', 'echec', { paths: { '/opt': status('folder', 0, 0o1777) } }],
  ['a folder behind a link', 'echec', { paths: { '/opt/zelu': status('link') } }],
])('%s: refused with %s', (_case, motif, change) => {
  expect(command(change)).toEqual({ ok: false, motif });
});

// In the second case `%5F` decodes to `_`, and the query is left out of the name. Two entries with
// the same file name give null even when their digests agree, since the match must be unique. A
// lone `%` can't be decoded and counts as no match.
test.each([
  [
    [
      { url: 'zelu_1.0.0_amd64.deb', sha512: DIGEST },
      { url: 'zelu.rpm', sha512: 'x' },
    ],
    DIGEST,
  ],
  [[{ url: 'https://exemple.fr/a/zelu%5F1.0.0_amd64.deb?x=/b', sha512: DIGEST }], DIGEST],
  [
    [
      { url: 'zelu_1.0.0_amd64.deb', sha512: DIGEST },
      { url: 'b/zelu_1.0.0_amd64.deb', sha512: DIGEST },
    ],
    null,
  ],
  [[{ url: 'zelu_1.0.0_amd64.deb', sha512: 'court' }], null],
  [[{ url: '%', sha512: DIGEST }, null], null],
  [undefined, null],
])('the digest is that of the one file with the name of the download (%#)', (files, digest) => {
  expect(empreinte_paquet_linux(files, PACKAGE)).toBe(digest);
});

// Codes 102 and 7 have their own meaning only for zypper; from dnf they are plain failures. A null
// code is a failure too.
test.each([
  [0, 'dnf', null],
  [102, 'zypper', null],
  [102, 'dnf', 'echec'],
  [7, 'zypper', 'occupe'],
  [7, 'dnf', 'echec'],
  [126, 'zypper', 'annulee'],
  [127, 'dnf', 'refusee'],
  [null, 'zypper', 'echec'],
])('exit code %j of %s means %j', (code, manager, reason) => {
  expect(motif_echec_installation(code, `/usr/bin/${manager}`)).toBe(reason);
});
