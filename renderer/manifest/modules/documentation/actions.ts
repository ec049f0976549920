/*
 * Declares the actions and reads of the documentation module. The actions come from four places:
 * rows with labels, calls without labels, audit entries generated for five tables, and one audit
 * entry written by hand. The reads each say what the read log may keep: the ids found in the
 * response, an id from the input, or the request alone where a list of ids would be too long or a
 * reason is given instead. Everything is plain data computed once on load.
 */
import type { ManifestAction, ReadAction } from '../../types/module-entry.ts';
import {
  capability_action,
  ids_at,
  journal_action,
  journal_actions,
  read_action,
  request_only,
} from '../declare-actions.ts';

/** The capability defaults to the action's code. */
type LabelledRow = [code: string, label: string, en: string, fr: string, description: string, capability?: string];

/** The actions that the module's settings page lists. */
// biome-ignore format: one action a line
const LABELLED_ACTIONS: LabelledRow[] = [
  ['documentation.thread.invalid_action', 'reject_invalid_thread_action', 'Log a rejected thread action', 'Journaliser un geste refusé sur un fil', 'Écrit au journal un geste refusé sur un fil de conversation.'],
  ['documentation.thread.open', 'open_thread', 'Open a thread', 'Ouvrir un fil', 'Ouvre un fil de conversation.'],
  ['documentation.thread.rename', 'rename_thread', 'Rename a thread', 'Renommer un fil', 'Donne un autre titre à un fil de conversation.'],
  ['documentation.thread.archive', 'archive_thread', 'Archive a thread', 'Archiver un fil', 'Range un fil de conversation parmi les archives.'],
  ['documentation.set_document_date_worker', 'date_processed_document', 'Date a processed document', 'Dater un document traité', 'Écrit la date trouvée pendant le traitement d’un document.', 'set_document_date_worker'],
  ['annuler_lot_import', 'cancel_import_batch', 'Cancel an import batch', 'Annuler un lot d’import', 'Annule un lot d’import et retire ses documents du fonds.'],
  ['delete_document', 'trash_document', 'Move a document to Trash', 'Mettre un document à la corbeille', 'Met un document à la corbeille, d’où il peut revenir.'],
  ['ingest_document', 'ingest_document', 'Import a document', 'Importer un document', 'Dépose un document et lance son traitement.'],
  ['purge_document', 'purge_document', 'Purge a document', 'Purger un document', 'Supprime un document définitivement.'],
  ['redetect_document_date', 'redetect_document_date', 'Redetect a document date', 'Redétecter la date d’un document', 'Cherche de nouveau la date d’un document.'],
  ['reprocess_document_from_stage', 'reprocess_document', 'Reprocess a document', 'Retraiter un document', 'Reprend le traitement d’un document à partir d’une étape.'],
  ['restaurer_lot_import', 'restore_import_batch', 'Restore an import batch', 'Restaurer un lot d’import', 'Rétablit les documents d’un lot d’import annulé.'],
  ['restore_document', 'restore_document', 'Restore a document', 'Restaurer un document', 'Sort un document de la corbeille.'],
  ['create_dossier', 'create_matter', 'Create a matter', 'Créer un dossier', 'Crée un dossier du cabinet.'],
  ['set_document_dossiers', 'set_document_matters', 'Link a document to matters', 'Rattacher un document à des dossiers', 'Remplace les dossiers auxquels un document est rattaché.'],
  ['set_seuil_quasi_doublon', 'set_duplicate_threshold', 'Set the near-duplicate threshold', 'Régler le seuil de quasi-doublon', 'Règle la ressemblance à partir de laquelle deux documents sont signalés.'],
  ['set_document_date', 'set_document_date', 'Set a document date', 'Définir la date d’un document', 'Pose ou efface la date d’un document.'],
  ['update_document_taxonomy', 'update_document_taxonomy', 'Edit document metadata', 'Modifier les métadonnées du document', 'Écrit ensemble les catégories, les étiquettes et la description d’un document.'],
  ['republish_document', 'republish_document', 'Publish a new version', 'Publier une nouvelle version', 'Publie une nouvelle version d’un document existant.'],
];

/**
 * Opens the descriptions of the three actions below that write classification proposals; each then
 * adds, after a colon, which proposals are meant. The bracketed mark is part of the text, and
 * stays at its very start only because this constant comes first in the template.
 */
const PROPOSES =
  '[classification_write=proposals] Écrit des propositions de classement, pour les seuls candidats non protégés';

/**
 * These get neither labels nor a label key, only a French description, and their capability is
 * their code. An action that needs a label belongs in the rows above instead.
 */
const UNLABELLED_ACTIONS = [
  capability_action(
    'classement_reconcilier_proposition',
    `${PROPOSES} : celles rapprochées du vocabulaire du cabinet.`,
  ),
  capability_action('classification_process_apply', `${PROPOSES} : celles du processus de classement.`),
  capability_action('proposer_etiquette_equivalence', `${PROPOSES} : celles d’étiquettes équivalentes.`),
  capability_action('remplacer_classement_document', 'Remplace le classement d’un document.'),
  capability_action('replace_document_classification_ids', 'Remplace les valeurs de classement d’un document.'),
  capability_action('documentation.update_document_date', 'Modifie la date d’un document depuis sa fiche.'),
  capability_action('reprocess_documents_bulk', 'Reprend le traitement de plusieurs documents.'),
  capability_action('documentation.update_document_metadata', 'Modifie les métadonnées d’un document depuis sa fiche.'),
  capability_action('interrupt_document_runs', 'Interrompt les traitements en cours sur des documents.'),
];

/**
 * A row without a sixth item passes `capacite` as undefined, and `capability_action` then falls
 * back to the code. Only 'documentation.set_document_date_worker' names another capability. The
 * second item shapes the key and may differ from the code: 'delete_document' gets
 * 'documentation.action.trash_document.label'. The arrow around `journal_actions` is needed,
 * because `flatMap` would otherwise pass the index as the list of changes. Five tables with three
 * changes each give 15 entries, from 'conversation_messages.insert' to 'fichiers.delete'; the
 * repair entry stands apart because its code is not one of those three changes.
 */
export const DOCUMENTATION_ACTIONS: readonly ManifestAction[] = [
  ...LABELLED_ACTIONS.map(([code, label, en, fr, description, capacite]) =>
    capability_action(code, description, {
      capacite,
      label_key: `documentation.action.${label}.label`,
      labels: { en, fr },
    }),
  ),
  ...UNLABELLED_ACTIONS,
  ...['conversation_messages', 'conversations', 'documents_chunks', 'documents_lots', 'fichiers'].flatMap((table) =>
    journal_actions(table),
  ),
  journal_action(
    'documents.update_structure_absent',
    'documents',
    'Réparation par un opérateur : remet à l’état traité un document dégradé pour seule absence de titre.',
  ),
];

/**
 * The reason attached to reads that may return long lists. With a thousand rows and room for 256
 * references, 744 would be missing from the entry, so no ids are logged rather than a part of
 * them. The text is data that goes into the declaration, hence the French.
 */
const LONG_LIST = 'Une liste peut compter mille lignes, et une entrée du journal ne garde que 256 références.';
/**
 * Used by 'pipeline_logs_read' alone, whose entry likewise names no document.
 */
const PROCESSING_LOG = 'Le journal de traitement servi est borné à soixante événements.';
/**
 * The same limit of 256 as for long lists, but the thousand here counts the documents that an
 * estimate covers, not the rows that it returns.
 */
const ESTIMATE =
  'Une estimation porte sur mille documents au plus, et une entrée du journal ne garde que 256 références.';

/**
 * The path has to match the shape of the response, and the target kind the sort of id found there.
 * '[].chunk_id' expects the response itself to be a list, 'passages[].chunk_id' a list under
 * `passages`, and 'id' a single object. A response with two passages, 'a' and 'b', thus gives
 * those two chunk ids under 'document_chunk'. 'rag_document_passages_read' differs: its id comes
 * from the input, and it is the only one here with a `served_path`. 'documentation.thread.open' is
 * declared both here and among the actions, so a rename must cover both.
 */
export const DOCUMENTATION_READ_ACTIONS: readonly ReadAction[] = [
  read_action('document_duplicates_precheck', 'document', request_only(LONG_LIST)),
  read_action('document_comparison_read', 'document', ids_at('records[].record_id')),
  read_action('activity_read', 'document', request_only(LONG_LIST)),
  read_action('documentation_lists_read', 'document', request_only(LONG_LIST)),
  read_action('search_hybrid', 'document', ids_at('[].document_id')),
  read_action('fts_search', 'document', ids_at('[].document_id')),
  read_action('rag_chunks', 'document_chunk', ids_at('[].chunk_id')),
  read_action('doc_get', 'document', ids_at('document.document_id')),
  read_action('document_record_read', 'document', ids_at('id')),
  read_action('document_chunks_read', 'document_chunk', request_only(LONG_LIST)),
  read_action('documents_page_read', 'document', request_only(LONG_LIST)),
  read_action('rag_collection_read', 'document_chunk', request_only(LONG_LIST)),
  read_action('rag_document_passages_read', 'document', { mode: 'input', path: 'document_id', served_path: 'served' }),
  read_action('pipeline_logs_read', 'document', request_only(PROCESSING_LOG)),
  read_action('document_view_read', 'document', ids_at('id')),
  read_action('document_metadata_read', 'document', ids_at('id')),
  read_action('native_file_metadata', 'file', ids_at('id')),
  read_action('native_file_issue_url', 'file', ids_at('fichier.id')),
  read_action('date_search', 'document', ids_at('[].document_id')),
  read_action('assemble_passage', 'document_chunk', ids_at('[].chunk_id')),
  read_action('passages_du_fonds', 'document_chunk', ids_at('passages[].chunk_id')),
  read_action('lots_import_list', 'import_batch', ids_at('lots[].id')),
  read_action('documentation.thread.open', 'thread', ids_at('thread.id')),
  read_action('reprocess_estimate', 'document', request_only(ESTIMATE)),
];
