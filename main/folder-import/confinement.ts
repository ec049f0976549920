/** An absolute Windows path with a drive. */
export const LECTEUR_RE = /^[A-Za-z]:[\\/]/;

const HORS_DES_DOSSIERS = 'chemin HORS des dossiers choisis dans cette session (refus de confinement)';

/** Whether a real path is one of the chosen folders or lies inside one. */
export function chemin_autorise(chemin_resolu: string, racines: Iterable<string>, separateur: string): boolean {
  if (!chemin_resolu || chemin_resolu.split(/[\\/]/).includes('..')) return false;
  for (const racine of racines) {
    if (!racine) continue;
    const dossier = racine.endsWith(separateur) ? racine : `${racine}${separateur}`;
    if (chemin_resolu === racine || chemin_resolu.startsWith(dossier)) return true;
  }
  return false;
}

export type ReadOperations = {
  /** The real path, or null. */
  resoudre: (chemin: string) => Promise<string | null>;
  /** Inspects a path; null unless it is a folder or a regular file. */
  sonder: (chemin: string) => Promise<{ repertoire: boolean; taille: number } | null>;
};
export type ReadDecision = { ok: true; chemin: string; taille: number } | { ok: false; motif: string };

/** Whether a page may read a path that it names. */
export async function decider_lecture(
  chemin: unknown,
  racines: Iterable<string>,
  separateur: string,
  operations: ReadOperations,
  borne_octets: number,
): Promise<ReadDecision> {
  if (typeof chemin !== 'string' || !chemin) return refused('chemin invalide (texte attendu)');
  // Merely resolving a network path makes Windows send the user's credentials to that machine.
  const may_name_a_machine = separateur === '\\' && !LECTEUR_RE.test(chemin);
  if (may_name_a_machine && !chemin_autorise(chemin, racines, separateur)) return refused(HORS_DES_DOSSIERS);
  const resolu = await operations.resoudre(chemin);
  if (resolu === null) return refused('fichier introuvable');
  if (!chemin_autorise(resolu, racines, separateur)) return refused(HORS_DES_DOSSIERS);
  const found = await operations.sonder(resolu);
  if (!found) return refused('fichier illisible');
  if (found.repertoire) return refused('un dossier ne se lit pas');
  if (found.taille > borne_octets) {
    return refused(`fichier hors borne (${found.taille} octets, maximum ${borne_octets})`);
  }
  return { ok: true, chemin: resolu, taille: found.taille };
}

function refused(motif: string): ReadDecision {
  return { ok: false, motif };
}
