/*
 * Builds the two lists that say what the settings module can do and read, for the module
 * declaration to carry. Writes start as compact rows or bare table names and are expanded by the
 * declaration helpers into one flat list; the rows name a capability, while the table names stand
 * for journaled changes. Reads are built one call at a time, pairing a name with the kind of
 * object read and a rule for what the journal can keep as references: ids found in the answer, or
 * a stated reason why the request alone is recorded. Nothing runs an action here; the lists are
 * only data.
 */
import type { ManifestAction, ReadAction } from '../../types/module-entry.ts';
import { capability_action, ids_at, journal_actions, read_action, request_only } from '../declare-actions.ts';
import { VIEW_READ_ACTIONS } from './view-menu.ts';

/** The capability defaults to the action's code. */
type ActionRow = [code: string, description: string, capability?: string];

/**
 * `delete_category`, `tag_merge.stale`, `tag_merge.expire`, `set_trash_duration_month` and `set_profil_emetteur` are only
 * declared: no code carries them out. Nothing empties the trash by itself.
 */
// biome-ignore format: one action a line
const CAPABILITY_ACTIONS: ActionRow[] = [
  ['invitation_create', 'Invite une personne à rejoindre le cabinet.'],
  ['invitation_replace', 'Remplace une invitation par une nouvelle, avec un autre lien.'],
  ['invitation_revoke', 'Révoque une invitation.'],
  ['settings.view.rename', 'Renomme une vue enregistrée.'],
  ['settings.view.delete', 'Supprime une vue enregistrée.'],
  ['settings.view.pin', 'Épingle une vue, ou la détache.'],
  ['settings.view.save', 'Enregistre la configuration d’une vue.'],
  ['classement.assigner', 'Classe un contenu sous une valeur.'],
  ['delete_category', 'Supprime une catégorie.'],
  ['detach_category_relation', 'Détache une catégorie de sa catégorie parente.'],
  ['classement.retirer', 'Retire une valeur du classement d’un contenu.'],
  ['classement.approuver', 'Approuve des valeurs de classement proposées.'],
  ['classement.remplacer', 'Remplace le classement d’un contenu.'],
  ['etiquettes.purger', 'Supprime les étiquettes du cabinet sans affectation créées il y a plus de 24 heures. Réservé à un administrateur, dans l’application.'],
  ['etiquettes.equivalences.decider', 'Accepte ou refuse une équivalence d’étiquettes proposée.'],
  ['etiquettes.equivalences.revoquer', 'Révoque une équivalence d’étiquettes.'],
  ['etiquettes.fusionner', 'Fusionne une étiquette dans une autre, après l’aperçu et la confirmation d’un administrateur.'],
  ['tag_merge.propose', 'Propose une fusion d’étiquettes. Une proposition soumise par un agent MCP ne fusionne rien.'],
  ['tag_merge.approve', 'Approuve une fusion d’étiquettes proposée. Réservé à un administrateur.'],
  ['tag_merge.reject', 'Refuse une fusion d’étiquettes proposée. Réservé à un administrateur.'],
  ['tag_merge.stale', 'Marque comme périmée une proposition de fusion dont les étiquettes ont changé.'],
  ['tag_merge.expire', 'Marque comme expirée une proposition de fusion restée sans décision.'],
  ['tag_merge.preview', 'Calcule l’aperçu d’une fusion d’étiquettes.'],
  ['set_chat_modele_modifiable', 'Autorise ou interdit aux membres de changer le modèle de l’assistant.'],
  ['set_process_model', 'Choisit le modèle d’un processus.'],
  ['reset_process_model', 'Rend à un processus son modèle par défaut.'],
  ['set_tenant_provider_credential', 'Enregistre la clé du cabinet chez un fournisseur d’IA.'],
  ['set_cle_plateforme_ia', 'Autorise ou interdit l’usage de la clé de la plateforme.'],
  ['test_storage_backend', 'Essaie un stockage sans l’enregistrer.'],
  ['set_storage_backend', 'Enregistre le stockage du cabinet.'],
  ['set_storage_backend_active', 'Envoie les nouveaux fichiers vers le stockage du cabinet, ou cesse de le faire.'],
  ['set_module_active', 'Active ou désactive un module optionnel.'],
  ['set_plafond_vocabulaire', 'Règle le nombre de valeurs de classement d’une table.'],
  ['set_trash_duration_month', 'Règle la durée de conservation dans la corbeille.'],
  ['create_category', 'Crée une catégorie.'],
  ['update_category', 'Modifie le nom ou la description d’une catégorie.'],
  ['delete_category_by_id', 'Supprime la catégorie de cet identifiant.'],
  ['attach_category_relation', 'Attache une catégorie à une catégorie parente.'],
  ['set_profil_cabinet', 'Modifie le profil du cabinet.'],
  ['set_profil_emetteur', 'Modifie le rôle sous lequel le cabinet écrit.'],
  ['set_mcp_tool_actif', 'Active ou désactive un outil MCP.'],
  ['issue_mcp_user_credential', 'Émet un identifiant MCP pour un membre.'],
  ['rotate_mcp_user_credential', 'Change le secret d’un identifiant MCP.'],
  ['revoke_mcp_user_credential', 'Révoque un identifiant MCP.'],
  ['settings.member_notice.confirm', 'Déclare que les membres sont informés du journal des lectures.', 'confirm_read_journal_information'],
  ['settings.module_columns.set', 'Choisit les colonnes par défaut d’une table pour tout le cabinet.', 'set_module_columns_default'],
  ['settings.module_columns.reset', 'Rend à une table ses colonnes par défaut.', 'reset_module_columns_default'],
  ['settings.view.invalid_action', 'Écrit au journal un geste refusé sur une vue.', 'settings.view.menu_action'],
  ['classification.reject', 'Refuse des valeurs de classement proposées. Réservé à une personne dans l’application ; le reçu rendu permet d’annuler pendant 12 secondes.', 'classement.refuser'],
  ['refusal.undo', 'Annule un refus sur présentation de son reçu, dans les 12 secondes et pour son seul auteur.', 'refus.annuler'],
  ['settings.embeddings.revectorize', 'Vectorise de nouveau le fonds avec le modèle choisi.', 'revectoriser_fonds'],
  ['shell_view_open', 'Écrit au journal l’ouverture d’une vue.', 'shell_activity_record'],
  ['shell_view_close', 'Écrit au journal la fermeture d’une vue.', 'shell_activity_record'],
  ['installation_declare', 'Enregistre la version courante du client pour le membre et le cabinet du jeton d’accès. Sans canal MCP.', 'installation.declare'],
  ['companies.update', 'Renomme le cabinet et son identifiant d’adresse. Réservé à un administrateur, et tracé dans la même transaction.', 'company.rename'],
];

/**
 * Tables whose journal actions are declared with the helper's default operations, since only the
 * table name is passed. `tag_merge_proposals` is kept out of this list because it is declared with
 * an explicit pair of operations; adding it here as well would declare it twice.
 */
const JOURNALED_TABLES = [
  'classement_categories',
  'classement_etiquettes',
  'companies_invitations',
  'companies_roles',
  'company_process_models',
  'etiquettes',
  'etiquettes_equivalences',
  'etiquettes_fusions',
  'lists_referentiels',
  'lists_valeurs',
  'taxonomie_categories_relations',
  'taxonomie_categories',
  'ui_views',
];

/**
 * A row with two items leaves `capacite` undefined, and the code then stands for the capability:
 * `invitation_create` needs no third item. With three items the code and the capability differ:
 * `classification.reject` is declared with `capacite` set to `classement.refuser`. A capability is
 * not a unique key, as `shell_view_open` and `shell_view_close` both name `shell_activity_record`.
 * The tables go through `flatMap` because `journal_actions` returns a list for one table, and a
 * plain `map` would nest those lists. Merge proposals declare insert and update only, so no
 * deletion is announced for them.
 */
export const SETTINGS_ACTIONS: readonly ManifestAction[] = [
  ...CAPABILITY_ACTIONS.map(([code, description, capacite]) => capability_action(code, description, { capacite })),
  ...JOURNALED_TABLES.flatMap((table) => journal_actions(table)),
  ...journal_actions('tag_merge_proposals', ['insert', 'update']),
];

/**
 * Shared by the reads that return settings as a whole. The sentence is the recorded reason for
 * having no reference, so it should be used only where no identifier narrows the read.
 */
const SETTING = request_only('Un réglage du cabinet est lu en entier : aucun identifiant ne le précise.');
/**
 * For lists returned whole. Because a journal entry keeps at most 256 references, a list of 300
 * rows could not be referenced in full, so the request is recorded instead of a partial set of
 * ids.
 */
const WHOLE_LIST = request_only('La liste est lue en entier, et une entrée du journal ne garde que 256 références.');
/**
 * Kept apart from the other reasons because here references do exist: the documents served are
 * recorded as row references, under a budget of 50 shared between them.
 */
const PROVENANCE = request_only(
  'Les documents servis par les lectures de passages sont inscrits comme références de lignes, dans un budget commun de 50.',
);
/**
 * `as const` keeps the type of the flag at the literal `true` instead of widening it to `boolean`.
 * It is passed to the cell provenance read and to the two saved view reads; the other calls in the
 * list below omit it.
 */
const IN_TRANSACTION = { journaled_in_transaction: true } as const;

/**
 * The first argument is the name of the read, and several are spelled again as a capacity source
 * in the projections: `metrics_read`, `team_read`, `classification_data_read`, `tag_merge.list`. A
 * rename has to be carried to both places. `ids_at` takes a path into the answer:
 * `valeurs[].valeur_id` points at the `valeur_id` of the entries of `valeurs`, so changing the
 * shape of that answer means changing the path too. The count of purgeable labels has its own
 * reason, since a number holds no row to reference. The reads of the view menu are spread in from
 * the file that declares the menu.
 */
export const SETTINGS_READ_ACTIONS: readonly ReadAction[] = [
  read_action('provenance.cell.read', 'firm_setting', PROVENANCE, IN_TRANSACTION),
  read_action('graph_contract.describe', 'firm_setting', SETTING),
  read_action('settings.member_notice.read', 'firm_setting', SETTING),
  read_action('team_read', 'document', WHOLE_LIST),
  read_action('metrics_read', 'document', WHOLE_LIST),
  read_action('classification_data_read', 'classification', WHOLE_LIST),
  read_action('taxonomy_catalog_read', 'classification', WHOLE_LIST),
  read_action('classification_limits_read', 'classification', SETTING),
  read_action('list_mcp_user_credentials', 'mcp_credential', WHOLE_LIST),
  read_action('mcp_consumption_read', 'mcp_credential', WHOLE_LIST),
  read_action('saved_views_read', 'saved_view', WHOLE_LIST, IN_TRANSACTION),
  read_action('saved_view_pins_read', 'saved_view', WHOLE_LIST, IN_TRANSACTION),
  ...VIEW_READ_ACTIONS,
  read_action('classement.lister', 'classification', ids_at('valeurs[].valeur_id')),
  read_action('etiquettes.compter_purgeables', 'label', request_only('La réponse est un nombre.')),
  read_action('etiquettes.equivalences.lister', 'label', ids_at('propositions[].etiquette_id')),
  read_action('tag_merge.list', 'classification', WHOLE_LIST),
  read_action('tag_merge.detail', 'classification', WHOLE_LIST),
  read_action('data_locations_read', 'firm_setting', SETTING),
];
