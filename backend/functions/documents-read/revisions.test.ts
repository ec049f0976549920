import type { SupabaseClient } from '@supabase/supabase-js';
import { beforeAll, expect, test } from 'vitest';
import { parse_revisions, REVISIONS_HEADER } from '#contract/kit/list-revisions.ts';
import { mark_headers } from '#contract/kit/request-marks.ts';
import { add_document, identity_of, insert } from '#e2e/sample-library.ts';
import { open_firm, open_test_backend, type TestBackend } from '#e2e/test-backend.ts';

let backend: TestBackend;
let anne: SupabaseClient;
let zoe: SupabaseClient;
let firm: { company_id: string };
let document_id: string;

beforeAll(async () => {
  backend = await open_test_backend();
  anne = await open_firm(backend, 'Cabinet du centre', 'anne@centre.fr');
  zoe = await open_firm(backend, 'Cabinet voisin', 'zoe@voisins.fr');
  firm = await identity_of(anne);
  document_id = await backend.database.as_system(firm, async (tx) => {
    const { company_id } = firm;
    const lot_id = await insert(tx, 'documents_lots', { company_id, ouvert_le: '2026-01-01', canal: 'app' });
    return add_document(tx, { lot_id });
  });
  await anne.functions.invoke('classement/create-category', { body: { label: 'Baux', description: '' } });
  const body = { document_id, categories: ['Baux'], etiquettes: ['loyer'] };
  expect((await anne.functions.invoke('classement/remplacer', { body })).error).toBeNull();
  const matter = await anne.rpc('creer_dossier', { p_label: 'Morvan' });
  const link = { p_document_id: document_id, p_dossier_ids: [matter.data[0].dossier_id] };
  expect((await anne.rpc('set_document_dossiers', link)).error).toBeNull();
});

/** What the list shows of all documents, and the revision that each answer names. */
async function read_list(client = anne) {
  const answers = await Promise.all(
    [
      ['documents-read/documents-page', { view_mode: 'active', offset: 0, limit: 1000 }] as const,
      [
        'classement/classification-data',
        { projection: 'classifications', node_ids: [document_id], offset: 0 },
      ] as const,
    ].map(([path, body]) => client.functions.invoke(path, { body })),
  );
  expect(answers.map(({ error }) => error)).toEqual([null, null]);
  return {
    shown: answers.map(({ data }) => data),
    revisions: answers.map(({ response }) => response?.headers.get('ETag')),
  };
}

test.each([
  ['a title', `update documents set title = 'Bail signé'`],
  ['the name of an import', `update documents_lots set libelle = 'Reprise'`],
  ['the name of a matter', `update noeuds set label = 'Morvan 2' where label = 'Morvan'`],
  ['the end of a link', 'update relations set date_fin = now()'],
  ['the approval of a tag', `update classement_etiquettes set approbation = 'refusee'`],
  ['a category that goes', 'delete from classement_categories'],
  ['a document in the trash', 'update documents set deleted_at = now()'],
  ['a document that comes back', 'update documents set deleted_at = null'],
])('after a change of %s, the next read shows it', async (_what, change) => {
  const before = await read_list();
  expect(await read_list()).toEqual(before);
  const neighbours = await read_list(zoe);
  await backend.database.as_system(firm, (tx) => tx.run(change));
  const after = await read_list();
  expect(after.shown).not.toEqual(before.shown);
  for (const revision of after.revisions) expect(before.revisions).not.toContain(revision);
  expect(await read_list(zoe)).toEqual(neighbours);
  expect(neighbours.shown).toEqual([[], []]);
});

/** What the page asks for regularly: when another window changed each part of the firm's data. */
async function changes_for(client: SupabaseClient, page: string) {
  const { response, error } = await client.functions.invoke('documents-read/activity', {
    body: { projection: 'operations', limit: 1 },
    headers: mark_headers({ page }),
  });
  expect(error).toBeNull();
  return parse_revisions(response?.headers.get(REVISIONS_HEADER) ?? null)?.changed;
}

const NEW_VIEW = {
  kind: 'view',
  object_id: 'system:view:create',
  action_id: 'view-save',
  scope: 'tenant',
  resource_kind: 'documents',
  config: {},
};

test.each([
  ['fonds', 'documentation/modifier-metadata', () => ({ document_id, title: `Bail ${Math.random()}` })],
  ['classement', 'classement/create-category', () => ({ label: `Baux ${Math.random()}`, description: '' })],
  ['vues', 'object-menu/view-menu-action', () => ({ ...NEW_VIEW, name: `Vue ${Math.random()}` })],
  ['equipe', 'invite-user', () => ({ email: `n${Math.random()}@centre.fr`, role: 'membre' })],
] as const)(
  'a change of "%s" is told to the other windows of the firm, and to nobody else',
  async (part, path, body) => {
    const look = async () => ({
      author: (await changes_for(anne, 'author'))?.[part],
      colleague: (await changes_for(anne, 'colleague'))?.[part],
      neighbours: await changes_for(zoe, 'colleague'),
    });
    const change = async (page: string) => {
      const { error } = await anne.functions.invoke(path, { body: body(), headers: mark_headers({ page }) });
      expect(error).toBeNull();
    };
    await change('colleague');
    const before = await look();
    await change('author');
    await change('author');
    const after = await look();
    expect(after).toEqual({ ...before, colleague: expect.any(Number) });
    expect(after.colleague).toBeGreaterThan(before.colleague ?? 0);

    // The author learns of what the colleague changes next, also after a change of their own.
    await change('colleague');
    await change('author');
    expect((await look()).author).toBeGreaterThan(after.author ?? 0);
  },
);

/** Tables whose changes no open list follows, by reason. */
const UNWATCHED: Record<string, string> = {
  'they belong to a record, whose own row changes with them': `documents_chunks documents_empreintes documents_versions
    fichiers noeuds_coordonnees noeuds_identifiants noeuds_sensibles pages_scannees facettes frequences`,
  'they are one member’s own': 'alerts consultations conversations conversation_messages recus_refus ui_view_pins',
  'they come from runs, which the page polls, or are read on request': `action_audit_log ai_usage_ledger
    cell_value_provenance process_runs seo_coverage_runs seo_keyword_metrics seo_observations seo_page_pairs
    seo_pair_reviews seo_requetes seo_rin_audits seo_rin_findings seo_site_articles seo_verdicts`,
  'they are settings, whose forms compare before they replace': `classement_plafonds company_process_models
    company_settings mcp_tools_desactives mcp_user_credentials storage_backends tenant_provider_credentials`,
  'they are the vocabulary of forms and columns, which show nothing while it is read again': `applicabilite_relations
    categories_relations concept_labels lists_referentiels profils_attributs types_attributs types_entites types_relations`,
  'the page never reads them': `app_installations demonstration documents_modifies envois_reserves invitation_emails
    revisions seo_page_vectors seo_sendings taches`,
};

test('every table of a firm is watched, or named with the reason why no open list shows it', async () => {
  const tables = await backend.database.as_owner((tx) =>
    tx.rows<{ name: string; is_watched: boolean }>(
      `select relname as name, exists (select from pg_trigger where tgrelid = c.oid and tgname = 'revision_ajout') as is_watched
       from pg_class c join pg_attribute a on a.attrelid = c.oid and attname = 'company_id' and not attisdropped
       where relnamespace = 'public'::regnamespace and relkind = 'r' order by 1`,
    ),
  );
  const unwatched = tables.filter(({ is_watched }) => !is_watched).map(({ name }) => name);
  expect(unwatched).toEqual(Object.values(UNWATCHED).join(' ').split(/\s+/).toSorted());
});
