import { lstat, readdir, stat } from 'node:fs/promises';
import { join } from 'node:path';
import type { ImportEntry } from '#bridge/protocol/payloads.ts';

/** The chosen folder is level 1. */
export const PROFONDEUR_MAX = 8;
/** Most files that one choice returns, over all its folders. */
export const ENTREES_MAX = 5000;

export type ListedEntry = { nom: string; repertoire: boolean; taille: number };
export type WalkOperations = {
  lister: (chemin: string) => Promise<ListedEntry[]>;
  joindre: (chemin: string, nom: string) => string;
};
export type WalkResult = { entrees: ImportEntry[]; plafond_atteint: boolean };

export const SYSTEM_WALK: WalkOperations = { lister, joindre: join };

/** Lists the files under a folder, in the system's order, up to the limits. */
export async function collecter_entrees(
  racine: string,
  operations: WalkOperations,
  { profondeur_max = PROFONDEUR_MAX, entrees_max = ENTREES_MAX } = {},
): Promise<WalkResult> {
  const entrees: ImportEntry[] = [];
  let plafond_atteint = false;

  /** Returns false once the limit is reached, which stops the walk. */
  async function walk(dossier: string, niveau: number): Promise<boolean> {
    if (niveau > profondeur_max) {
      plafond_atteint = true;
      return true;
    }
    for (const { nom, repertoire, taille } of await operations.lister(dossier)) {
      if (entrees.length >= entrees_max) {
        plafond_atteint = true;
        return false;
      }
      const chemin = operations.joindre(dossier, nom);
      if (!repertoire) entrees.push({ chemin, nom, taille });
      else if (!(await walk(chemin, niveau + 1))) return false;
    }
    return true;
  }

  await walk(racine, 1);
  return { entrees, plafond_atteint };
}

/** The entries of one folder, without links to folders and unreadable entries. */
export async function lister(chemin: string): Promise<ListedEntry[]> {
  const names = await readdir(chemin).catch(() => []);
  const entries = await Promise.all(names.map((nom) => describe_entry(chemin, nom).catch(() => undefined)));
  return entries.filter((entry) => entry !== undefined);
}

async function describe_entry(dossier: string, nom: string): Promise<ListedEntry | undefined> {
  const chemin = join(dossier, nom);
  const own = await lstat(chemin);
  const status = own.isSymbolicLink() ? await stat(chemin) : own;
  if (!status.isDirectory()) return { nom, repertoire: false, taille: status.size };
  return own.isSymbolicLink() ? undefined : { nom, repertoire: true, taille: 0 };
}
