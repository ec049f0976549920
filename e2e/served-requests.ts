/*
 * Prepares a firm's records and returns, for each operation's path, the bodies of requests that
 * fit them. Some records are written straight to the database, others are made by calling the
 * operations themselves, whose answers supply ids, codes and fingerprints for later requests. The
 * order matters: a record must exist before the step that trashes, lists or refers to it. Several
 * requests aim at the same record, such as restoring and purging one document, or approving and
 * refusing one assignment.
 */
import { randomUUID } from 'node:crypto';
import type { FirmTransaction } from '#backend/database/transaction.ts';
import { MANIFEST_TABLES } from '#renderer/manifest/module-lookups.ts';
import { add_document, add_file, insert } from './sample-library.ts';
import { served_seo_requests } from './served-seo-requests.ts';
import type { TestBackend } from './test-backend.ts';

/** Calls an address below the origin, and throws unless it is served. */
type Call = (address: string, body: object) => Promise<ReturnType<typeof JSON.parse>>;
type Firm = { company_id: string; user_id: string };

/**
 * The optional details of a name variant, sent as explicit nulls.
 */
const NO_DETAILS = { language: null, script: null, valid_from: null, valid_to: null };

/**
 * Adds the records that some operations need in a certain state (a proposal, a trashed document…), and returns
 * requests that these operations serve, by path. A request made from the contract alone is refused too early there.
 */
export async function served_requests(backend: TestBackend, firm: Firm, post: Call): Promise<Record<string, object[]>> {
  // Most calls go to functions, so this adds their prefix; `post` itself is used for the one
  // database procedure, whose path differs.
  const call: Call = (path, body) => post(`functions/v1/${path}`, body);
  // Each use is a separate piece of work under the firm's identity, so what it adds is there for
  // the calls that follow.
  const in_firm = <T>(work: (tx: FirmTransaction) => Promise<T>) => backend.database.as_system(firm, work);
  // `from` is whatever follows "from" in the query, a table alone or with its condition. Without a
  // condition, nothing settles which row is taken if there are several.
  const id_of = (from: string) => in_firm(async (tx) => (await tx.one<{ id: string }>(`select id from ${from}`)).id);
  // The firm's id is filled in here because `insert` doesn't add it.
  const add = (table: string, values: object) =>
    in_firm((tx) => insert(tx, table, { company_id: firm.company_id, ...values }));

  const lot_id = await add('documents_lots', { ouvert_le: new Date().toISOString(), canal: 'app' });
  // The single passage reads "Acte", by which the request for `documents-read/passage` finds it
  // again below. The lot's id ties the document to the requests that cancel and restore a lot.
  const document_id = await in_firm((tx) => add_document(tx, { title: 'Acte', passages: ['Acte'], lot_id }));
  const trashed_id = await in_firm((tx) => add_document(tx, { title: 'Brouillon' }));
  // Trashed by the operation itself, so that the document is in the state that restoring and
  // purging expect.
  await call('document-lifecycle', { action: 'delete', document_id: trashed_id });
  const file_id = await add_file(backend, firm.company_id, document_id, 'Acte');
  // The procedure answers with a list of rows, of which the first is taken.
  const [{ dossier_id }] = await post('rest/v1/rpc/creer_dossier', { p_label: 'Succession' });

  const add_person = async (payload: object) =>
    (await call('entites/creer', { nature: 'personne_physique', chemin: 'creation', payload })).noeud_id;
  // The IBAN gives `entites/reveler-sensible` a value to reveal.
  const noeud_id = await add_person({ nom: 'Morel', iban: 'FR7630006000011234567890189' });
  // A second person is trashed for the purge, which leaves the first one for the requests that
  // need a live record.
  const trashed_node_id = await add_person({ nom: 'Zaoui' });
  await call('entites/corbeille', { noeud_id: trashed_node_id });
  // What adding and updating have in common. Each request sets its own `action` and `variant_id`:
  // null to add, the id obtained here to update.
  const name = { node_id: noeud_id, variant: 'Maurel', kind: 'alias', ...NO_DETAILS };
  const variant_id = (await call('entites/name-variant-manage', { ...name, action: 'add', variant_id: null })).id;
  const { code } = await call('entites/vocabulaire-ajouter-valeur', { table_id: 'professions', label: 'Crieur' });

  // This creates the three tags that are looked up next by label. "actes" is to be merged into
  // "acte", while "titre" stays apart to carry the aliases and the assignment.
  await call('classement/remplacer', { document_id, categories: ['Bail'], etiquettes: ['acte', 'actes', 'titre'] });
  // The label is written into the query between quotes, so it can't contain an apostrophe.
  const tag = (label: string) => id_of(`etiquettes where label = '${label}'`);
  const [source_id, cible_id, tag_id] = [await tag('actes'), await tag('acte'), await tag('titre')];
  const merge = { source_tag_id: source_id, target_tag_id: cible_id, justification: 'Pluriel' };
  // Only the effect of this call is used: the proposal's id is then read from its table.
  await call('classement/tag-merge-propose', merge);
  const proposal_id = await id_of('tag_merge_proposals');
  // The preview returns a fingerprint, `apercu.empreinte`, which the request for the actual merge
  // sends back.
  const { apercu } = await call('classement/etiquettes-fusionner', { mode: 'apercu', source_id, cible_id });
  // The status decides which operation an alias suits: "proposee" for a decision, "approuvee" for
  // a revocation.
  const add_alias = (alias: string, statut: string) =>
    add('etiquettes_equivalences', {
      ...{ etiquette_id: tag_id, alias, alias_norm: alias, justification: 'Synonyme', origine: 'ia', statut },
    });
  // Inserted directly, as inferred, to give approval and refusal a tag assignment to decide on.
  const assignation_id = await add('classement_etiquettes', {
    ...{ noeud_id, etiquette_id: tag_id, libelle: 'titre', provenance: 'inferee' },
  });
  const table_id = await id_of('declared_tables');
  // These fields identify the label both in the row added here and in the decisions, but the kind
  // is called `concept_kind` in the row and `kind` in the requests.
  const label = { legal_system: null, language: 'en', source_id: table_id };
  await add('concept_labels', {
    ...{ ...label, concept_kind: 'declared_table', label: 'Deed', review_status: 'proposed', origin: 'agent' },
  });
  const label_decision = { ...label, kind: 'declared_table', expected_revision: '1' };
  const alias_id = await add_alias('intitulé', 'proposee');
  // Listed after the merge, the label and the alias have been proposed, so that these can be among
  // the items. Each item becomes one approval request below, and an empty list would give none.
  // The approved alias is added later, while the result is built.
  const { items } = await call('approvals/list', {});

  const alert = { id: await add('alerts', { member_id: firm.user_id, alert_type: 'dashboard.agent_action' }) };
  const thread = { kind: 'thread', object_id: await add('conversations', { user_id: firm.user_id }) };
  const { invitation } = await call('invite-user', { email: 'paul@cabinet.fr', role: 'membre' });
  const upload = { cle: randomUUID(), title: 'Pièce', size_bytes: 4, file_mime: 'text/plain' };
  // A single upload is reserved, so the first id returned is its document.
  const reserved = await call('ingest-document', { reserve_uploads: true, items: [upload], lot: { id: lot_id } });
  const reservation = { document_id: reserved.document_ids[0] };
  // The reserved document gets a title and a date that differ from those `ingest-document` sends
  // later for the same reservation: "Acte" of 2024 here, "Pièce" of 2026 there.
  await call('documentation/modifier-metadata', { ...reservation, title: 'Acte', document_date: '2024-05-06' });
  // The first table of the manifest with at least one menu action; an empty list counts as none.
  // Its first action is the one requested.
  const menu_table = MANIFEST_TABLES.find(({ menu_actions }) => menu_actions?.length);
  const module_table = { module_id: 'documentation', table_id: 'documents' };
  const layout = { column_layout: [{ column: 'title' }], columnVisibility: {}, relation_mode: 'entity_type' };

  // The SEO requests come first, so a path listed below would replace theirs. The lookups awaited
  // inside the object run in the order written, after all the preparation above.
  return {
    ...(await served_seo_requests(backend, firm, call)),
    'alerts/mark-read': [alert],
    'alerts/dismiss': [alert],
    'approvals/decide': items.map((item: Record<string, unknown>) => ({
      ...{ approvable_code: item['approvable_code'], object_id: item['object_id'], decision: 'approve' },
      ...{ confirmed: true, expected_proposed_label: item['proposed_label'] },
      expected_target_label: item['target_label'],
    })),
    'classement/remplacer': [{ document_id, categories: ['Vente'], etiquettes: ['Bail'] }],
    'classement/assigner': [{ ressource: { noeud_id: document_id }, classement: 'etiquettes', etiquettes: ['Bail'] }],
    'classement/approuver': [{ classement: 'etiquettes', assignation_id }],
    'classement/refuser': [{ classement: 'etiquettes', assignation_ids: [assignation_id] }],
    'classement/classification-limits': [{ projection: 'limit', table: 'documents', vocabulary: 'categories' }],
    'classement/etiquettes-fusionner': [
      { mode: 'fusionner', source_id, cible_id, motif: 'Pluriel', empreinte: apercu.empreinte },
    ],
    'classement/equivalences-decider': [{ id: alias_id, approbation: true }],
    'classement/equivalences-revoquer': [{ id: await add_alias('libellé', 'approuvee') }],
    'classement/tag-merge-propose': [{ ...merge, source_tag_id: tag_id }],
    'classement/tag-merge-detail': [{ id: proposal_id }],
    'classement/tag-merge-approve': [{ proposal_id, retain_equivalence: true }],
    'classement/tag-merge-reject': [{ proposal_id }],
    'documents-read/native-file-url': [{ document_id, expected_file_id: file_id, ttl: 60 }],
    'documents-read/menu-action': [{ table_id: menu_table?.id, action_id: menu_table?.menu_actions?.[0]?.id }],
    'documents-read/passage': [{ pivot_chunk_id: await id_of(`documents_chunks where content = 'Acte'`) }],
    'document-lifecycle': [
      ...['restore', 'purge'].map((action) => ({ action, document_id: trashed_id })),
      ...['annuler-lot', 'restaurer-lot'].map((action) => ({ action, lot_id })),
    ],
    'document-modules-set': [{ document_id, modules: ['documentation', 'seo'] }],
    'entites/concept-label-approve': [label_decision],
    'entites/concept-label-reject': [label_decision],
    'entites/open-record': [{ noeud_id, table_id: 'natural_persons' }],
    'entites/reveler-sensible': [{ noeud_id, attribut_code: 'iban' }],
    'entites/name-variant-manage': [
      { ...name, action: 'update', variant_id },
      { ...name, action: 'add', variant: 'Moreau', variant_id: null },
    ],
    'entites/purger': [{ noeud_id: trashed_node_id, motif: 'Fiche créée par erreur', confirmation: trashed_node_id }],
    'entites/vocabulaire-modifier-valeur': [{ table_id: 'professions', code, label: 'Héraut' }],
    'ingest-document': [{ title: 'Pièce', document_date: '2026-02-01', content_markdown: 'Texte', reservation }],
    'invite-user': [{ resend_invitation_id: invitation.id }, { revoke_invitation_id: invitation.id }],
    'notebook/trash-table': [{ table_id, confirmed: true }],
    'notebook/deprecate-column': [{ column_id: await id_of('table_columns'), confirmed: true }],
    'object-menu/thread-open': [{ ...thread, action_id: 'thread-open' }],
    'object-menu/thread-rename': [{ ...thread, action_id: 'thread-rename', name: 'Bail' }],
    'object-menu/thread-archive': [{ ...thread, action_id: 'thread-archive' }],
    'relations/applicabilite': [{ nature_source: 'personne_physique' }],
    'settings-columns/set': [{ ...module_table, config: layout }],
    'settings-columns/reset': [module_table],
    set_document_dossiers: [{ p_document_id: document_id, p_dossier_ids: [dossier_id] }],
    set_module_active: [{ p_module: 'seo', p_active: true }],
    set_plafond_vocabulaire: [{ p_table: 'documents', p_vocabulaire: 'etiquettes', p_valeur: 4 }],
    update_document_taxonomy: [
      { p_document_id: document_id, p_categories_primary: ['Vente'], p_tags: ['Bail'], p_description: 'Bail' },
    ],
  };
}
