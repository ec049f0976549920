import type { UpdateAnnouncement, UpdateInstallState } from '#bridge/protocol/payloads.ts';
import type { DesktopHost, HostWindow } from '../host/types.ts';
import type { Journaliser } from './journal.ts';
import { etat_annoncable } from './policy.ts';
import type { UpdateSystem } from './system.ts';

/** The in-memory state of the update. */
export type UpdateService = {
  readonly host: DesktopHost;
  readonly systeme: UpdateSystem;
  readonly journaliser: Journaliser;
  readonly type_paquet_installe: string | null;
  annonce: UpdateAnnouncement | null;
  installation_lancee: boolean;
  fichier_telecharge: string | null;
  /** SHA-512 digest of that file in base64, as published with the update. */
  empreinte_attendue: string | null;
  /** Sent again to pages that load during the installation. */
  etat_installation: UpdateInstallState | null;
};

export function annoncer({ annonce }: UpdateService, page: HostWindow): void {
  if (annonce) page.send('updates:ready', annonce);
}

export function annoncer_etat(page: HostWindow, etat: UpdateInstallState | null): void {
  const known = etat_annoncable(etat);
  if (known) page.send('updates:state', known);
}

export function diffuser_etat({ host }: UpdateService, etat: UpdateInstallState): void {
  for (const page of host.windows.all()) annoncer_etat(page, etat);
}

/** Sends the update state to a page each time it loads. */
export function suivre_fenetre(service: UpdateService, fenetre: HostWindow): void {
  fenetre.on_loaded(() => {
    annoncer(service, fenetre);
    annoncer_etat(fenetre, service.etat_installation);
  });
}
