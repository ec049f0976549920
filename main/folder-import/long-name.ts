import { realpath as native_realpath, stat } from 'node:fs/promises';
import { win32 } from 'node:path';
import { LECTEUR_RE } from './confinement.ts';

const CHEMIN_MAX = 32_767;
const CAR_83 = "[A-Z0-9_\\-!#$%&'()@^{}`]";
const NOM_COURT_83_RE = new RegExp(`^${CAR_83}{1,7}~[0-9]{1,6}(?:\\.${CAR_83}{1,3})?$`);

export type LongNameOperations = {
  plateforme: string;
  /** The real path with every short name expanded, or null. */
  resoudre_natif: (chemin: string) => Promise<string | null>;
  est_fichier: (chemin: string) => Promise<boolean>;
};

export const SYSTEM_NAMES: LongNameOperations = {
  plateforme: process.platform,
  resoudre_natif: (chemin) => native_realpath(chemin).catch(() => null),
  est_fichier: (chemin) =>
    stat(chemin).then(
      (status) => status.isFile(),
      () => false,
    ),
};

/** Whether a name is a Windows 8.3 short name ("RAPPOR~1.DOC"). */
export function est_nom_court_83(nom: string): boolean {
  return NOM_COURT_83_RE.test(nom);
}

/** The long name of a file known by its short one; null when there is any doubt. */
export async function decider_nom_long(chemin: unknown, operations: LongNameOperations): Promise<string | null> {
  if (typeof chemin !== 'string' || !chemin || chemin.length > CHEMIN_MAX || chemin.includes('\0')) return null;
  if (operations.plateforme !== 'win32' || !LECTEUR_RE.test(chemin)) return null;
  if (chemin.split(/[\\/]+/).includes('..')) return null;
  const court = win32.basename(chemin);
  if (!est_nom_court_83(court)) return null;

  const reel = await operations.resoudre_natif(chemin);
  if (reel === null || !(await operations.est_fichier(reel))) return null;
  const dossier = await operations.resoudre_natif(win32.dirname(chemin));
  if (dossier === null || win32.dirname(reel) !== dossier) return null;

  const long = win32.basename(reel);
  const est_nom = long.length >= 1 && long.length <= 255 && !/[\\/\0]/.test(long);
  return est_nom && extends_extension(win32.extname(court), win32.extname(long)) ? long : null;
}

/** A short extension is the beginning of the long one (".JPE" of ".jpeg"). */
function extends_extension(court: string, long: string): boolean {
  return court ? long.toUpperCase().startsWith(court) : !long;
}
