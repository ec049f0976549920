import type { ImportEntry, ImportFolderChoice } from '#bridge/protocol/payloads.ts';
import type { DesktopHost, HostWindow } from '../host/types.ts';
import { serve_request } from '../served-channels.ts';
import { decider_nom_long, SYSTEM_NAMES } from './long-name.ts';
import { read_import_file, resoudre } from './read-file.ts';
import { collecter_entrees, ENTREES_MAX, SYSTEM_WALK } from './walk.ts';

const MODES = ['dossier'];
const CHOOSER_TITLES = { fr: 'Choisir un dossier à importer', en: 'Choose a folder to import' };

/** Real paths of the folders chosen in each page. Never removed, so that files stay readable after a reload. */
const RACINES_PAR_FENETRE = new Map<number, Set<string>>();

export function racines_de(id: number): Set<string> {
  const racines = RACINES_PAR_FENETRE.get(id) ?? new Set();
  RACINES_PAR_FENETRE.set(id, racines);
  return racines;
}

/** Lets a page import from folders that its user chose, and from nowhere else. */
export function register_import_fichiers(host: DesktopHost): void {
  serve_request(host, 'import:choose', (window, mode) => choose_folders(host, window, mode));
  serve_request(host, 'import:read', (window, chemin) => read_import_file(chemin, racines_de(window.page_id)));
  serve_request(host, 'import:long-name', (_window, chemin) => decider_nom_long(chemin, SYSTEM_NAMES));
}

async function choose_folders(host: DesktopHost, window: HostWindow, mode: unknown): Promise<ImportFolderChoice> {
  if (typeof mode !== 'string' || !MODES.includes(mode)) {
    throw new Error('import:choisir — mode invalide (attendu « dossier »)');
  }
  const language = await window.page_language().catch(() => 'fr');
  const title = language === 'en' ? CHOOSER_TITLES.en : CHOOSER_TITLES.fr;
  const chosen = await host.dialogs.choose_folders(title, window);
  if (chosen.length === 0) return { annule: true, entrees: [], plafond_atteint: false };
  return { annule: false, ...(await walk_folders(chosen, racines_de(window.page_id))) };
}

/** Every chosen folder becomes a root, even if the limit is reached before any of its files is listed. */
async function walk_folders(
  folders: string[],
  racines: Set<string>,
): Promise<{ entrees: ImportEntry[]; plafond_atteint: boolean }> {
  const entrees: ImportEntry[] = [];
  let plafond_atteint = false;
  for (const folder of folders) {
    const racine = await resoudre(folder);
    if (racine === null) continue;
    racines.add(racine);
    const entrees_max = ENTREES_MAX - entrees.length;
    if (entrees_max <= 0) {
      plafond_atteint = true;
      continue;
    }
    const walked = await collecter_entrees(racine, SYSTEM_WALK, { entrees_max });
    entrees.push(...walked.entrees);
    plafond_atteint ||= walked.plafond_atteint;
  }
  return { entrees, plafond_atteint };
}
