/*
 * Lists what the directory offers: the actions on records, labels, value lists and relationships,
 * and the reads together with what the read log keeps of them. Short rows are expanded by the
 * shared helpers into full declarations when the module loads, and the directory's module
 * declaration takes both lists as they are. A code doubles as the name of the capability behind
 * it, so renaming one here also points it at another capability.
 */
import type { ManifestAction, ReadAction, ReadAuditResource } from '../../types/module-entry.ts';
import { labelled_actions, read_action, request_only } from '../declare-actions.ts';

/**
 * The French label, third in the row, also becomes the description: 'relations.poser' is described
 * as 'Poser une relation'. The entity tables name 'entites.creer' as their creation action, so
 * that code must stay the same in both places.
 */
export const DIRECTORY_ACTIONS: readonly ManifestAction[] = labelled_actions([
  ['entites.creer', 'Create a record', 'Créer une fiche'],
  ['directory.update_entity_attribute', 'Edit an attribute', 'Modifier un attribut'],
  ['directory.trash_node', 'Move a record to Trash', 'Mettre une fiche à la corbeille'],
  ['directory.restore_node', 'Restore a record', 'Restaurer une fiche'],
  ['directory.purge_node', 'Purge a record', 'Purger une fiche'],
  ['directory.name_variant_propose', 'Propose a name variant', 'Proposer une variante de nom'],
  ['entites.legal_system_change', "Change a record's legal system", 'Changer le système juridique d’une fiche'],
  ['concept_labels.set_firm_label', 'Set a label variant', 'Définir une variante de libellé'],
  ['concept_labels.approve', 'Approve a label variant', 'Approuver une variante de libellé'],
  ['concept_labels.reject', 'Reject a label variant', 'Refuser une variante de libellé'],
  ['vocabulaires.ajouter_valeur', 'Add a list value', 'Ajouter une valeur de liste'],
  ['vocabulaires.modifier_valeur', 'Edit a list value', 'Modifier une valeur de liste'],
  ['entites_opendata.preparer', 'Prepare a record from open data', 'Préparer une fiche depuis l’open data'],
  ['entites_opendata.enrichir_adresse', 'Enrich an address', 'Enrichir une adresse'],
  ['entites_opendata.rapprocher_parcelle', 'Match a parcel', 'Rapprocher une parcelle'],
  ['relations.poser', 'Link records', 'Poser une relation'],
  ['relations.approuver', 'Approve relationships', 'Approuver des relations'],
  ['relations.refuser', 'Reject relationships', 'Refuser des relations'],
]);

/**
 * The default for `read`. Entries that use it share this one object, so a change to its text
 * reaches them all.
 */
const MANY_RECORDS = request_only('La réponse peut porter sur un grand nombre de fiches, ou sur aucune.');
/**
 * The id comes from the read's input and not from its response, so it suits a read that is asked
 * about one record by `noeud_id`.
 */
const ONE_RECORD: ReadAuditResource = { mode: 'input', path: 'noeud_id' };

/**
 * Passes no options on, so the capability is the code itself, and the target kind is
 * 'firm_setting' for the whole list below.
 */
const read = (code: string, resource = MANY_RECORDS) => read_action(code, 'firm_setting', resource);

/**
 * A read added without a second argument is logged with no record id.
 */
export const DIRECTORY_READ_ACTIONS: readonly ReadAction[] = [
  read('annuaire.open_record', ONE_RECORD),
  read('entites.rechercher'),
  read('entites.natures'),
  read('entites.detecter_doublons'),
  read('entites.civilites'),
  read('entites.resoudre_formule_appel'),
  read('entites.reveler_sensible', ONE_RECORD),
  read('entites.legal_system_proposal'),
  read('entites.historique_attributs'),
  read('entites.evaluer_cycle_de_vie'),
  read('v_profil_attributs'),
  read('directory.name_variant_list'),
  read('concept_labels.read'),
  read('concept_labels.variants_read'),
  read('directory_identifiers_read'),
  read('directory_graph_read'),
  read('generated_entities_read'),
  read('entites_opendata.rechercher'),
  read('entites_opendata.annonces_publiques'),
  read('relations.applicabilite'),
  read('relations.lire'),
  read('relations.colonne'),
  read('relations.cibles'),
];
