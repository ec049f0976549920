/*
 * Takes a downloaded package through its installation: build the command, make a checked private
 * copy, run the command on that copy, then relaunch or report. The progress lives in the shared
 * `service`, which pages loading later read, so each failure goes through `fail` to reset it. The
 * steps depend on their order, since the copy must exist before the launch and be removed after
 * it.
 */
import type { InstallFailureReason } from '#bridge/protocol/payloads.ts';
import { thrown_message } from '../thrown-message.ts';
import { diffuser_etat, type UpdateService } from './announcements.ts';
import { commande_installation_linux, motif_echec_installation } from './linux-command.ts';
import { preparer_paquet_linux } from './private-package.ts';
import { STDERR_MAX_OCTETS } from './system.ts';

/** Room for the end of stderr plus the surrounding message. */
const JOURNAL_MAX = STDERR_MAX_OCTETS + 200;

/** Installs the downloaded package as root. Every failure is reported to the pages as a state. */
export async function installer_sous_linux(service: UpdateService): Promise<void> {
  const { host, journaliser, systeme } = service;
  const fail = (motif: InstallFailureReason, detail: string) => {
    // Both fields are reset before the broadcast, so another attempt can start and later pages
    // aren't told that an installation is running.
    service.installation_lancee = false;
    service.etat_installation = null;
    void journaliser('error', `installation Linux échouée (${motif}) : ${detail}`, JOURNAL_MAX);
    diffuser_etat(service, { etat: 'echec', motif });
  };

  const commande = commande_installation_linux({
    type_paquet: service.type_paquet_installe,
    fichier: service.fichier_telecharge,
    empreinte: service.empreinte_attendue,
    repertoire_ressources: host.app.folders.resources,
    systeme,
  });
  if (!commande.ok) return fail(commande.motif, "commande d'installation non construite");

  service.etat_installation = { etat: 'installation' };
  diffuser_etat(service, service.etat_installation);
  void journaliser('info', 'installation Linux préparée ; premier contrôle du paquet');
  const [option, script, telecharge, empreinte, nom_gestionnaire] = commande.arguments;
  const paquet = await preparer_paquet_linux(telecharge, empreinte, host.app.folders.temporary).catch((error) => {
    fail('echec', thrown_message(error));
    return null;
  });
  if (!paquet) return;

  // The command gets the private copy's path in place of the download's, so later changes to the
  // download don't reach it.
  const args = [option, script, paquet.chemin, empreinte, nom_gestionnaire];
  const { code, fin_stderr, erreur_lancement } = await systeme.lancer(commande.programme, args);
  // Runs before the result is examined, so success and failure both remove the copy; a failed
  // removal is only logged.
  await paquet.nettoyer().catch((error) => journaliser('warn', `nettoyage du paquet privé impossible : ${error}`));
  if (erreur_lancement) return fail('echec', `lancement impossible : ${thrown_message(erreur_lancement)}`);
  const motif = motif_echec_installation(code, commande.gestionnaire);
  if (motif) return fail(motif, `code ${code} ; fin de stderr : ${fin_stderr}`);

  // Other codes get here too: zypper's 102 gives no failure reason, so it is logged as a warning
  // and still relaunches.
  if (code === 0) {
    await journaliser('info', 'installation Linux réussie : zelu se relance');
  } else {
    const detail = `code informatif ${code} ; fin de stderr : ${fin_stderr}`;
    await journaliser('warn', `installation Linux réussie avec le ${detail} — zelu se relance`, JOURNAL_MAX);
  }
  host.app.relaunch_after_quit();
  host.app.quit();
}
