/*
 * Drives updates for one desktop host, from the periodic checks to the installation. Startup
 * applies the policy, then builds one mutable service object that the timers, window followers and
 * message and update callbacks share. A download fills in the announcement, which stops further
 * checks and allows install requests. A request passes the sender check and the policy before it
 * goes to the Linux installer or to the host's quit and install. The flag installation_lancee
 * keeps two installations from overlapping and is lowered again after an error.
 */
import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { DesktopHost, DownloadedUpdate, MessageSender } from '../host/types.ts';
import { window_of_own_page } from '../served-channels.ts';
import { annoncer, suivre_fenetre, type UpdateService } from './announcements.ts';
import { open_journal } from './journal.ts';
import { empreinte_paquet_linux } from './linux-command.ts';
import { installer_sous_linux } from './linux-install.ts';
import {
  decider_installation,
  installation_a_la_fermeture,
  notes_annoncables,
  politique_mises_a_jour,
  version_annoncable,
} from './policy.ts';
import { THIS_SYSTEM } from './system.ts';

export const DELAI_PREMIERE_VERIFICATION_MS = 15_000;
export const INTERVALLE_VERIFICATION_MS = 60 * 60_000;

const started = new WeakSet<DesktopHost>();

/** Starts checking for updates, if this installation supports them. Never fails: errors are logged. */
export async function demarrer_mises_a_jour(host: DesktopHost, systeme = THIS_SYSTEM): Promise<void> {
  if (started.has(host)) return;
  // Recorded before the first await, so a second call made while the first still reads the package
  // type returns at once.
  started.add(host);

  const { plateforme } = systeme;
  const { is_packaged, folders } = host.app;
  const journaliser = open_journal(folders.logs);
  const type_paquet = plateforme === 'linux' && is_packaged ? await read_package_type(folders.resources) : null;
  const politique = politique_mises_a_jour({ est_packagee: is_packaged, plateforme, type_paquet });
  if (!politique.actif) return journaliser('info', `mises à jour inactives : ${politique.motif}`);

  const service: UpdateService = {
    host,
    systeme,
    journaliser,
    type_paquet_installe: type_paquet,
    annonce: null,
    installation_lancee: false,
    fichier_telecharge: null,
    empreinte_attendue: null,
    etat_installation: null,
  };
  // Follows the windows already open, then those to come. Nothing is awaited between the two
  // lines, so no window can open unnoticed in between.
  for (const fenetre of host.windows.all()) suivre_fenetre(service, fenetre);
  host.windows.on_created((fenetre) => suivre_fenetre(service, fenetre));
  host.messages.on_message('updates:install', (sender) => handle_install_request(service, sender));
  setTimeout(() => verifier(service), DELAI_PREMIERE_VERIFICATION_MS);
  // Counts from the start as well, so the second check falls at 1 h, not at 1 h 15 s.
  setInterval(() => verifier(service), INTERVALLE_VERIFICATION_MS);

  // Comes last, so that listeners and state are in place before the updater can report a download
  // or an error.
  await host.updates
    .start({
      installs_on_quit: installation_a_la_fermeture(plateforme),
      log: journaliser,
      on_error: (error) => handle_error(service, error),
      on_downloaded: (update) => handle_download(service, update),
    })
    .catch((error) => journaliser('error', error));
}

/** The package type, from a file written at packaging time; absent in other copies. */
async function read_package_type(resources: string): Promise<string | null> {
  const type = await readFile(join(resources, 'package-type'), 'utf8').catch(() => '');
  // An unreadable file or a text longer than 16 characters gives no known type, and the policy
  // then turns updates off.
  return type.trim().length <= 16 ? type.trim() : null;
}

/** Once an update is announced there is nothing more to look for. */
async function verifier({ annonce, host, journaliser }: UpdateService): Promise<void> {
  // The fields are taken from the service at the time of the call, so an update announced since
  // the timer was set is seen here.
  if (annonce) return;
  await host.updates.check().catch((error) => journaliser('error', error));
}

function handle_error(service: UpdateService, error: unknown): void {
  // Unless the system's package manager is at work, the user may ask for the installation again.
  if (!service.etat_installation) service.installation_lancee = false;
  void service.journaliser('error', error);
}

function handle_download(service: UpdateService, update: DownloadedUpdate): void {
  const { downloaded_file: file, files, release_notes } = update;
  const { host, journaliser, systeme } = service;
  const version = version_annoncable(update.version);
  // Returns before the fields below change, so the file and digest kept are those of the first
  // download of that version. Two versions that can't be shown are both null and count as equal.
  if (service.annonce && service.annonce.version === version) return;

  service.fichier_telecharge = typeof file === 'string' ? file : null;
  // Replaced together with the file, because the digest describes that file alone.
  service.empreinte_attendue = typeof file === 'string' ? empreinte_paquet_linux(files, file) : null;
  service.annonce = { version, notes: notes_annoncables(release_notes) };
  const moment = installation_a_la_fermeture(systeme.plateforme) ? 'au clic ou à la fermeture' : 'au clic';
  void journaliser('info', `version ${update.version} prête, annoncée dans l'application (installation ${moment})`);
  for (const fenetre of host.windows.all()) annoncer(service, fenetre);
}

async function handle_install_request(service: UpdateService, sender: MessageSender): Promise<void> {
  const { host, journaliser, systeme } = service;
  // Checked before the state, so a foreign page's request can't mark an installation as started.
  if (!window_of_own_page(host, sender)) {
    return journaliser('warn', "demande d'installation hors fenêtre de zelu : ignorée");
  }
  const decision = decider_installation({
    mise_a_jour_telechargee: service.annonce !== null,
    installation_lancee: service.installation_lancee,
  });
  if (!decision.installer) return journaliser('warn', decision.motif);

  // Set before anything is awaited; a second click during the journal write below is then refused.
  service.installation_lancee = true;
  if (systeme.plateforme === 'linux') return installer_sous_linux(service);
  // Awaited because the next step closes the application.
  await journaliser('info', "installation demandée depuis l'application : zelu se ferme, s'installe et se relance");
  try {
    host.updates.quit_and_install();
  } catch (error) {
    // Covers a failure thrown at once; later ones arrive through on_error. Both allow another
    // attempt.
    handle_error(service, error);
  }
}
