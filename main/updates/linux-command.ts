import { posix } from 'node:path';
import type { InstallFailureReason } from '#bridge/protocol/payloads.ts';
import { fields_of } from '../served-channels.ts';
import type { PathStatus, UpdateSystem } from './system.ts';

export const PKEXEC = '/usr/bin/pkexec';
const INSTALL_SCRIPT = 'installer-mise-a-jour';
// biome-ignore lint/suspicious/noControlCharactersInRegex: they are what it looks for
export const CONTROLE_CHEMIN_RE = /[\u0000-\u001f\u007f]/;
const SHA512_BASE64_RE = /^[A-Za-z0-9+/]{86}==$/;
const PACKAGE_PATH_MAX = 1024;
/** Bits of a file's mode. */
export const WRITABLE_BY_OTHERS = 0o022;
const EXECUTABLE = 0o111;

const ZYPPER = '/usr/bin/zypper';
/** Besides 0, the exit codes with which zypper reports success. */
export const ZYPPER_SUCCES: readonly (number | null)[] = [0, 102, 103, 106, 107];
const ZYPPER_LOCKED = 7;

/** By package type, in order of preference. */
const PACKAGE_MANAGERS: Record<string, { programme: string; nom: string }[]> = {
  rpm: [
    { programme: ZYPPER, nom: 'zypper' },
    { programme: '/usr/bin/dnf', nom: 'dnf' },
    { programme: '/usr/bin/yum', nom: 'yum' },
  ],
  deb: [
    { programme: '/usr/bin/apt-get', nom: 'apt' },
    { programme: '/usr/bin/dpkg', nom: 'dpkg' },
  ],
};

export type InstallArguments = [
  option: string,
  script: string,
  paquet: string,
  empreinte: string,
  gestionnaire: string,
];
export type InstallCommand =
  | { ok: true; programme: string; arguments: InstallArguments; gestionnaire: string }
  | { ok: false; motif: InstallFailureReason };

/** The command that installs a package as root. Refused if another user could tamper with it. */
export function commande_installation_linux(demande: {
  type_paquet: string | null;
  fichier: string | null;
  empreinte: string | null;
  repertoire_ressources: string;
  systeme: Pick<UpdateSystem, 'existe' | 'inspecter'>;
}): InstallCommand {
  const { type_paquet, fichier, empreinte, repertoire_ressources, systeme } = demande;
  const { existe, inspecter } = systeme;
  if (!chemin_paquet_valide(fichier, type_paquet, existe)) return { ok: false, motif: 'echec' };
  if (!empreinte || !SHA512_BASE64_RE.test(empreinte)) return { ok: false, motif: 'echec' };
  if (!existe(PKEXEC)) return { ok: false, motif: 'sans_pkexec' };
  const manager = PACKAGE_MANAGERS[type_paquet ?? '']?.find(({ programme }) => existe(programme));
  if (!manager) return { ok: false, motif: 'sans_gestionnaire' };
  const script = posix.join(repertoire_ressources, INSTALL_SCRIPT);
  if (!script.startsWith('/') || !existe(script) || !is_kept_by_root(script, inspecter)) {
    return { ok: false, motif: 'echec' };
  }
  return {
    ok: true,
    programme: PKEXEC,
    arguments: ['--disable-internal-agent', script, fichier, empreinte, manager.nom],
    gestionnaire: manager.programme,
  };
}

export function chemin_paquet_valide(
  chemin: string | null,
  type_paquet: string | null,
  existe: (chemin: string) => boolean,
): chemin is string {
  if (!chemin || chemin.length > PACKAGE_PATH_MAX) return false;
  if (type_paquet !== 'rpm' && type_paquet !== 'deb') return false;
  if (!chemin.startsWith('/') || CONTROLE_CHEMIN_RE.test(chemin)) return false;
  if (chemin.split('/').some((segment) => segment === '.' || segment === '..')) return false;
  return chemin.endsWith(`.${type_paquet}`) && existe(chemin);
}

/** The script runs as root: nobody else may change it or put another one in its place. */
function is_kept_by_root(script: string, inspecter: UpdateSystem['inspecter']): boolean {
  const belongs_to_root = ({ uid, mode }: PathStatus) => uid === 0 && (mode & WRITABLE_BY_OTHERS) === 0;
  try {
    const status = inspecter(script);
    if (!status.isFile() || (status.mode & EXECUTABLE) === 0 || !belongs_to_root(status)) return false;
    return folders_above(script)
      .map((folder) => inspecter(folder))
      .every((folder) => folder.isDirectory() && belongs_to_root(folder));
  } catch {
    return false;
  }
}

function folders_above(path: string): string[] {
  const folder = posix.dirname(path);
  return folder === path ? [] : [folder, ...folders_above(folder)];
}

/** The digest published for a downloaded file, found by its name in the update's own list. */
export function empreinte_paquet_linux(fichiers: unknown, chemin: string): string | null {
  if (!Array.isArray(fichiers)) return null;
  const matches = fichiers.map(fields_of).filter(({ url }) => name_in_address(url) === posix.basename(chemin));
  const sha512 = matches.length === 1 ? matches[0]?.sha512 : null;
  return typeof sha512 === 'string' && SHA512_BASE64_RE.test(sha512) ? sha512 : null;
}

function name_in_address(address: unknown): string | undefined {
  try {
    return decodeURIComponent(posix.basename(new URL(String(address), 'https://zelu.invalid/').pathname));
  } catch {
    return undefined;
  }
}

/** Why an installation failed, by the exit code of its command; null when it didn't. */
export function motif_echec_installation(code: number | null, gestionnaire: string): InstallFailureReason | null {
  if (code === 0 || (gestionnaire === ZYPPER && ZYPPER_SUCCES.includes(code))) return null;
  // Exit codes of the elevation tool: dismissed by the user, and not authorised.
  if (code === 126) return 'annulee';
  if (code === 127) return 'refusee';
  return gestionnaire === ZYPPER && code === ZYPPER_LOCKED ? 'occupe' : 'echec';
}
