/*
 * Supplies the data on which the documents host page runs: invented documents, two matters, a user
 * identity and query clients seeded with them. Every client factory starts from
 * `make_fixture_query_client`, which lays down the shared entries and the two document lists, and
 * then replaces the few entries its state needs. The keys all derive from one company id, which
 * the page must also give to its scope. View states are kept apart from the clients, in a map
 * owned by the identity.
 */
import type { QueryClient } from '@tanstack/react-query';
import { make_query_keys } from '#renderer/app/backend/query-keys.ts';
import { relation_types_query } from '#renderer/core/records/relations/relation-reads.ts';
import type { ViewStateIdentity } from '#renderer/core/views/saved/view-state.ts';
import { classification_provenance_query } from '#renderer/modules/classification/assignments/classification-decisions.ts';
import type { DocumentRow } from '#renderer/modules/documentation/data/document-rows.ts';
import { DOCUMENT_NATURE, DOCUMENTS_TABLE_ID } from '#renderer/modules/documentation/data/document-tables.ts';
import { DOCUMENTS_SYSTEM_VIEWS } from '#renderer/modules/documentation/views/system-views.ts';
import { make_seeded_client } from '../fixture-cache.ts';

export const DOCUMENTS_HOTE_COMPANY_ID = 'showcase-documents-hote-local';
const FIXTURE_USER_ID = '00000000-0000-4000-8000-0000000005e1';

/**
 * `as const` keeps the literal names, from which the state type below is derived. A name added
 * here is at once a valid state and a choice on the page.
 */
export const DOCUMENTS_HOTE_ETATS = [
  'actif',
  'corbeille',
  'vide',
  'selection',
  'multiselection',
  'relations',
  'dossier-renomme',
  'favoris',
] as const;
export type DocumentsHostState = (typeof DOCUMENTS_HOTE_ETATS)[number];

export const MATTER_LABEL = 'Verdelin c/ Bâtiloire';
/**
 * Derived from the first label so that the two always differ; the page tells whether the rename
 * has happened by comparing labels.
 */
export const RENAMED_MATTER_LABEL = `${MATTER_LABEL} — appel`;

const SECOND_MATTER_LABEL = 'Succession Aubrac';
const FIRST_MATTER_ID = '88888888-8888-4888-a888-000000000001';
const SECOND_MATTER_ID = '88888888-8888-4888-a888-000000000002';
const KEYS = make_query_keys(DOCUMENTS_HOTE_COMPANY_ID);

/** A user whose view states stay in memory: what the real user has stored is intact however the window ends. */
export function make_fixture_identity(): ViewStateIdentity {
  // The map is created on each call, so two identities share nothing, and stored view states last
  // as long as the identity object is held.
  const states = new Map<string, string>();
  return {
    company_id: DOCUMENTS_HOTE_COMPANY_ID,
    user_id: FIXTURE_USER_ID,
    storage: {
      // A missing key gives null and not undefined, as the Web Storage interface does.
      getItem: (key) => states.get(key) ?? null,
      // `void` discards the map that `set` returns, so the function yields undefined as `setItem`
      // should.
      setItem: (key, text) => void states.set(key, text),
      removeItem: (key) => void states.delete(key),
    },
  };
}

/**
 * Pads the number to 12 digits for the last group: 9 gives `77777777-7777-4777-a777-000000000009`.
 * Numbers must stay distinct across the lists below, since they are the sole difference between
 * ids.
 */
const fixture_document_id = (number: number) => `77777777-7777-4777-a777-${String(number).padStart(12, '0')}`;

/**
 * Gives a complete row for a processed document. The overrides are spread last, so they win over
 * the defaults, including when they set a field to null.
 */
function fixture_document(number: number, title: string, overrides: Partial<DocumentRow> = {}): DocumentRow {
  return {
    id: fixture_document_id(number),
    title,
    tags: ['civil'],
    status: 'processed',
    categories_primary: ['Droit civil'],
    categories_source: [],
    dossiers: [],
    dossier_ids: [],
    created_at: '2026-11-12T08:30:00Z',
    updated_at: '2026-11-12T09:00:00Z',
    processed_at: '2026-11-12T09:00:00Z',
    metadata: {},
    document_date: '2026-10-07',
    date_source: 'llm',
    dossier_id: null,
    deleted_at: null,
    deleted_by: null,
    description: null,
    resume_llm: null,
    content_hash: null,
    ingestion_origin: null,
    ingestion_actor: null,
    locator: null,
    last_run_id: null,
    plan_confidence: null,
    modules: null,
    themes: null,
    format: null,
    modele_ia: null,
    provider_ia: null,
    version_pipeline: null,
    versions_etapes: null,
    lot_id: null,
    lot: null,
    ...overrides,
  };
}

const ACTIVE_DOCUMENTS = [
  fixture_document(1, 'Bail commercial', { dossiers: [MATTER_LABEL] }),
  fixture_document(2, 'Assignation en référé', { status: 'processing', categories_primary: ['Procédure civile'] }),
  fixture_document(3, 'Statuts de la société', { status: 'pending', categories_primary: ['Droit des sociétés'] }),
  fixture_document(4, 'Protocole d’accord', { dossiers: [MATTER_LABEL, SECOND_MATTER_LABEL] }),
  fixture_document(5, 'Constat numérisé', { status: 'failed' }),
];

/**
 * Number 9 lies outside the 1 to 5 of the active list, so the trashed row never shares an id with
 * an active one.
 */
const TRASHED_DOCUMENTS = [
  fixture_document(9, 'Projet de conclusions', {
    deleted_at: '2026-11-18T10:00:00Z',
    deleted_by: '00000000-0000-4000-8000-000000000abc',
  }),
];

/**
 * The matter's id stays the same whatever the label, which makes a new label a rename and not
 * another matter. Two documents belong to it and the third to another matter, so a table filtered
 * on the first matter holds two rows out of three.
 */
function matter_fixture_documents(label: string): DocumentRow[] {
  const in_matter = { dossiers: [label], dossier_ids: [FIRST_MATTER_ID] };
  return [
    fixture_document(21, 'Mise en demeure', in_matter),
    fixture_document(22, 'Commandement de payer', in_matter),
    fixture_document(23, 'Acte de notoriété', { dossiers: [SECOND_MATTER_LABEL], dossier_ids: [SECOND_MATTER_ID] }),
  ];
}

export function seed_common_fixtures(client: QueryClient): void {
  client.setQueryData(KEYS.moduleFlags, {});
  client.setQueryData(KEYS.role, 'admin');
  client.setQueryData(KEYS.authIdentity, { userId: FIXTURE_USER_ID, role: 'admin' });
  const empty_lists = [
    KEYS.dossiers,
    KEYS.taxonomie,
    KEYS.taxonomieRelations,
    KEYS.uiViews(DOCUMENTS_TABLE_ID),
    KEYS.uiViewPins,
  ];
  // Written before the factories add their own data: a later `setQueryData` on the same key
  // replaces the empty list, as happens for the matters and the pins. Seeding in the opposite
  // order would erase them.
  for (const key of empty_lists) client.setQueryData(key, []);

  // Without these, three failure banners would take half of the table's height. Two keys end with the ids on screen.
  client.setQueryData(relation_types_query(KEYS, [DOCUMENT_NATURE]).queryKey, []);
  // Defaults apply to every key that begins with the given one. Dropping the last element, the
  // list of ids, lets this single entry serve whatever documents are on screen.
  client.setQueryDefaults(classification_provenance_query(KEYS, []).queryKey.slice(0, -1), { initialData: [] });
  client.setQueryDefaults(KEYS.processStates.root, { initialData: { row_ids: [], records: [], failed_batches: 0 } });
}

/** A query that is not seeded runs, and fails while the back end is blocked. */
function make_fixture_query_client(active: DocumentRow[] = [], trash: DocumentRow[] = []): QueryClient {
  const client = make_seeded_client({ enabled: true });
  seed_common_fixtures(client);
  client.setQueryData(KEYS.documents.home('active'), active);
  client.setQueryData(KEYS.documents.home('trash'), trash);
  return client;
}

/**
 * `vide` leaves both the active list and the trash empty; the other states passed here get five
 * active documents and one in the trash.
 */
export function state_fixture_client(state: DocumentsHostState): QueryClient {
  return state === 'vide'
    ? make_fixture_query_client()
    : make_fixture_query_client(ACTIVE_DOCUMENTS, TRASHED_DOCUMENTS);
}

/**
 * Called once with the old label and once with the new one, it gives two separate clients that
 * describe the same matter id. The documents and the matter list must carry the same label, hence
 * the single parameter.
 */
export function matter_rename_fixture_client(label: string): QueryClient {
  const client = make_fixture_query_client(matter_fixture_documents(label));
  client.setQueryData(KEYS.dossiers, [{ id: FIRST_MATTER_ID, label }]);
  return client;
}

/**
 * Pins every system view by its `system_view_id`, with a null `view_id` as none is a saved view.
 * Both document lists stay empty.
 */
export function favourites_fixture_client(): QueryClient {
  const client = make_fixture_query_client();
  const pins = DOCUMENTS_SYSTEM_VIEWS.map(({ id }) => ({ view_id: null, system_view_id: id, pinned: true }));
  client.setQueryData(KEYS.uiViewPins, pins);
  return client;
}
