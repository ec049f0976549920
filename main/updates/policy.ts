import type { InstallFailureReason, UpdateInstallState } from '#bridge/protocol/payloads.ts';

/** A version that doesn't match is announced without its number. */
export const VERSION_RE = /^\d{1,4}\.\d{1,4}\.\d{1,6}(?:-[A-Za-z0-9.-]{1,40})?$/;
export const NOTES_MAX = 10;
export const NOTE_LONGUEUR_MAX = 280;
export const NOTES_BRUTES_MAX = 20_000;
/** A line that looks like markup. */
export const BALISE_RE = /<[/!?a-z]/i;
// biome-ignore lint/suspicious/noControlCharactersInRegex: they are what it looks for
export const CONTROLE_RE = /[\u0000-\u001f\u007f]+/g;

export const MOTIFS_ECHEC_INSTALLATION: readonly InstallFailureReason[] = [
  'annulee',
  'refusee',
  'occupe',
  'sans_pkexec',
  'sans_gestionnaire',
  'echec',
];

/** Whether this installation looks for updates. */
export function politique_mises_a_jour(installation: {
  est_packagee: boolean;
  plateforme: string;
  type_paquet: string | null;
}): { actif: true } | { actif: false; motif: string } {
  const { est_packagee, plateforme, type_paquet } = installation;
  if (!est_packagee) return { actif: false, motif: 'application non packagée (développement)' };
  if (plateforme === 'linux') {
    if (type_paquet === 'deb' || type_paquet === 'rpm') return { actif: true };
    return { actif: false, motif: 'paquet Linux absent ou inconnu (attendu deb ou rpm)' };
  }
  if (plateforme === 'win32') return { actif: true };
  return { actif: false, motif: `aucun canal de mise à jour pour la plateforme ${plateforme}` };
}

/** On Linux, installing asks for an administrator's password, so it is never done automatically on exit. */
export function installation_a_la_fermeture(plateforme: string): boolean {
  return plateforme !== 'linux';
}

/** Whether a page's request to install is carried out. */
export function decider_installation(etat: {
  mise_a_jour_telechargee: boolean;
  installation_lancee: boolean;
}): { installer: true } | { installer: false; motif: string } {
  if (!etat.mise_a_jour_telechargee) {
    return { installer: false, motif: 'installation demandée sans mise à jour téléchargée : ignorée' };
  }
  if (etat.installation_lancee) return { installer: false, motif: 'installation déjà lancée : demande ignorée' };
  return { installer: true };
}

export function version_annoncable(version: unknown): string | null {
  return typeof version === 'string' && VERSION_RE.test(version) ? version : null;
}

/** The release notes as short plain lines. */
export function notes_annoncables(valeur: unknown): string[] {
  const notes: string[] = [];
  for (const ligne of note_lines(valeur)) {
    const note = note_annoncable(ligne);
    if (note !== null) notes.push(note);
    if (notes.length === NOTES_MAX) break;
  }
  return notes;
}

function note_lines(valeur: unknown): unknown[] {
  if (typeof valeur === 'string') return valeur.slice(0, NOTES_BRUTES_MAX).split(/\r?\n/);
  return Array.isArray(valeur) ? valeur.slice(0, 4 * NOTES_MAX) : [];
}

export function note_annoncable(ligne: unknown): string | null {
  if (typeof ligne !== 'string') return null;
  const note = ligne
    .replace(CONTROLE_RE, ' ')
    .replace(/^\s*[-*•]\s+/, '')
    .replace(/\s+/g, ' ')
    .trim();
  return note === '' || BALISE_RE.test(note) ? null : note.slice(0, NOTE_LONGUEUR_MAX);
}

/** Validates an installation state before it is sent to pages, and drops unknown fields. */
export function etat_annoncable(valeur: unknown): UpdateInstallState | null {
  if (typeof valeur !== 'object' || valeur === null || Array.isArray(valeur)) return null;
  const { etat, motif }: { etat?: unknown; motif?: unknown } = valeur;
  const fields = Object.keys(valeur).length;
  if (etat === 'installation' && fields === 1) return { etat };
  const known_reason = MOTIFS_ECHEC_INSTALLATION.find((reason) => reason === motif);
  return etat === 'echec' && known_reason && fields === 2 ? { etat, motif: known_reason } : null;
}
