/*
 * Seeds a site and a document, builds ontology nodes, intentions and a brief through `call`, and
 * returns sample request bodies keyed by the path they belong to. The identifiers that each step
 * returns go into later bodies, so the steps have to run in this order. Whoever sends the returned
 * bodies needs the same back end, since they name rows created here.
 */
import { add_document } from './sample-library.ts';
import { add_site } from './sample-site.ts';
import type { TestBackend } from './test-backend.ts';

/**
 * `JSON.parse` returns `any`, so the compiler doesn't check the `id` and `noeud_id` read from the
 * answers.
 */
type Call = (path: string, body: object) => Promise<ReturnType<typeof JSON.parse>>;

/** The part of `served_requests` that needs a site, with a map and intentions. */
export async function served_seo_requests(backend: TestBackend, firm: { company_id: string }, call: Call) {
  const { site_id, document_id } = await backend.database.as_system(firm, async (tx) => ({
    site_id: await add_site(tx, 'https://plan.example'),
    document_id: await add_document(tx, {
      title: 'Plan',
      themes: ['bail'],
      semantic_extract: { outline_text_hash: '' },
    }),
  }));
  // `fields` is spread last, so an `action` or `site_id` in it would win over the first two.
  const on_site = (action: string, fields: object = {}) => ({ action, site_id, ...fields });
  const add_node = async (action: string, fields: object) =>
    (await call('seo-ontology', on_site(action, fields))).noeud_id;
  const domaine_noeud_id = await add_node('domaine_upsert', { label: 'Baux' });
  // The cluster names its domain, which therefore has to be created first.
  const cluster_noeud_id = await add_node('cluster_upsert', { label: 'Fin', domaine_noeud_id });
  const source_noeud_id = await add_node('entite_upsert', { label: 'Congé' });
  const target_noeud_id = await add_node('entite_upsert', { label: 'Préavis' });
  // Sent once below and returned again, so sending the returned bodies repeats the same
  // membership.
  const membership = on_site('membership_set', { cluster_noeud_id, entite_noeud_id: source_noeud_id, role: 'primary' });
  await call('seo-ontology', membership);
  // Each call of `add_judged_intention` sends this same body, and it is returned as well, so
  // `create` meets the same `cible` several times.
  const keyword = on_site('create', { source_entree: 'idee', cible: 'Loyer impayé' });
  async function add_judged_intention() {
    const { id } = await call('seo-intentions', keyword);
    // The gate check is awaited before the identifier is handed out, so callers get an intention
    // that has already been through it.
    await call('seo-intentions', { action: 'check_gate', intention_id: id });
    return id;
  }
  const intention_id = await add_judged_intention();
  // The brief gets an intention of its own, which leaves `intention_id` without one for the
  // `create` body returned below.
  const brief = await call('seo-briefs', { action: 'create', intention_id: await add_judged_intention() });
  const link = { source_noeud_id, target_noeud_id, relation_type: 'precise', verbalisation: 'Il le précise.' };
  // Building this object still sends requests: the `transition` entry makes a third intention, so
  // that abandoning it doesn't touch the one that the other bodies use.
  return {
    'seo-site-connect': [{ url: 'https://plan.example', name: 'Plan' }],
    'seo-gate-check': [{ site_id, cible: 'bail', intention_id, options: { top_k: 5, threshold: 0.5 } }],
    'seo-ontology': [
      ...[membership, on_site('relation_add', link), on_site('entite_upsert', { label: 'Bail' })],
      on_site('domaine_upsert', { label: 'Loyers', noeud_id: domaine_noeud_id }),
      on_site('cluster_upsert', { label: 'Vie', domaine_noeud_id, noeud_id: cluster_noeud_id }),
      ...[
        on_site('cluster_upsert', { label: 'Effets', domaine_noeud_id }),
        on_site('domaine_upsert', { label: 'Ventes' }),
      ],
      on_site('entite_upsert', { label: 'Congés', noeud_id: source_noeud_id }),
    ],
    'seo-ideas': [on_site('generate_one', { entite_noeud_id: source_noeud_id }), on_site('generate_campaign')],
    'seo-intentions': [
      ...[keyword, on_site('fanout', { document_id })],
      { action: 'resolve', intention_id, mot_cle: 'loyer' },
      { action: 'route', intention_id, route: 'suivre' },
      { action: 'transition', intention_id: await add_judged_intention(), to_statut: 'abandonne' },
    ],
    'seo-briefs': [
      { action: 'create', intention_id, overrides: { notes: 'Court' } },
      { action: 'update', brief_id: brief.id, patch: { notes: 'Court', secondary: ['bail'] } },
    ],
    'seo-h1': [
      ...['h1_confrontation', 'h1_phantom', 'h1_counters', 'article_roi'].map((action) => on_site(action)),
      on_site('h1_pair_review_set', { pair_kind: 'gsc_conflit', pair_key: 'bail', disposition: 'ecarte' }),
    ],
  };
}
