/*
 * Creates an intention from a target phrase, with candidate keywords when it is a noted idea. The
 * keywords are found in prepare, since a model may be asked; run then writes the row through
 * add_intention and reads it back. The coverage plan uses add_intention too, which makes it the
 * place where a target is tied to a subject of the map. An intention that isn't abandoned holds
 * its subject, and add_intention gives that subject to no other.
 */
import { randomUUID } from 'node:crypto';
import { INTENTION_KEYWORD_LENGTH_MAX, IntentionKeywordsOutput } from '#contract/seo/briefs-and-publication.ts';
import { SEO_INTENTION_CREATE_CALL, type SeoIntentionCreateRequest } from '#contract/seo/gate-and-intentions.ts';
import type { FirmTransaction } from '../../database/transaction.ts';
import { type Call, define_operation, type WithTransactions } from '../../http/operation.ts';
import { corrected_row, creation_id } from '../../http/repeated-creation.ts';
import { unless_provider_fails } from '../../processing/search/search.ts';
import { read_intention } from '../../processing/seo/intentions.ts';
import { find_node } from '../../processing/seo/map-nodes.ts';
import { require_site } from '../../processing/seo/sites.ts';
import { chat_json } from '../../providers/chat.ts';
import { open_model } from '../../providers/model-access.ts';
import { distinct_phrases, keywords_by_rules } from './phrases.ts';

const INSTRUCTIONS = `Un cabinet d’avocats français note une idée d’article pour son site. Donne les requêtes, de deux à cinq
mots, qu’un justiciable taperait dans un moteur de recherche pour trouver cet article : huit au plus, en français, la plus
probable d’abord, sans nom de personne.`;

export const create_intention = define_operation({
  ...SEO_INTENTION_CREATE_CALL,
  rights: 'member',
  action: 'seo_intention_create',
})
  .prepare(async (call) => {
    // The site is checked before any call to a model.
    await call.look((tx) => require_site(tx, call.request.site_id));
    // For other sources the metadata starts as an empty object.
    return call.request.source_entree === 'idee' ? candidate_keywords(call) : {};
  })
  .run(async ({ request, prepared, identity, headers, tx }) => {
    // The id comes from the caller's identity and headers, so that a repeated request can be
    // recognised by add_intention.
    const id = creation_id({ identity, headers });
    return read_intention(tx, await add_intention(tx, request, { metadata: prepared }, id));
  });

/** A target that is a subject of the site's map covers that subject, unless another intention does. */
export async function add_intention(
  tx: FirmTransaction,
  target: SeoIntentionCreateRequest,
  values: object,
  id: string = randomUUID(),
): Promise<string> {
  const subject = await find_node(tx, target.site_id, 'seo_sujet', target.cible);
  // The intention's own id is left out of the search, or a repeated creation would find itself and
  // lose its subject.
  const is_free = subject && !(await is_covered(tx, subject.id, id));
  // The order of the spreads matters: values override the target, and noeud_id comes last so that
  // neither can set it. A taken subject doesn't prevent the creation; the intention just has no
  // node.
  const intention = { ...target, ...values, noeud_id: is_free ? subject.id : null };
  // A row is inserted only if corrected_row returns nothing for this id.
  if (!(await corrected_row(tx, 'seo_intentions', id, intention))) {
    await tx.insert('seo_intentions', { id, ...intention });
  }
  return id;
}

/** By an intention other than the given one. */
export const is_covered = (tx: FirmTransaction, noeud_id: string | null, id?: string) =>
  tx.row(`select from seo_intentions where noeud_id = $1 and statut <> 'abandonne' and id is distinct from $2`, [
    noeud_id,
    id,
  ]);

/** By a model where one answers, else by rules: an idea is never lost because a provider is down. */
async function candidate_keywords(call: Call<SeoIntentionCreateRequest> & WithTransactions) {
  const { site_id, cible } = call.request;
  async function ask() {
    const model = await call.look((tx) => open_model(tx, call.backend.secrets, 'seo_intentions', 'llm'));
    const request = { instructions: INSTRUCTIONS, data: cible, contract: IntentionKeywordsOutput };
    // Without an open model this returns that empty value, and no call is made.
    return model && chat_json(model, request, { transact: call.change, source: 'seo_intention_extract', site_id });
  }
  const answer = await unless_provider_fails(ask());
  const keywords = distinct_phrases(answer?.mots_cles ?? [], INTENTION_KEYWORD_LENGTH_MAX);
  // Decided by the phrases left, not by whether a model answered: an answer with no usable phrase
  // also leads to the rules. The extraction field records which way was taken.
  return keywords.length > 0
    ? { mots_cles_candidats: keywords, extraction: 'llm' }
    : { mots_cles_candidats: keywords_by_rules(cible), extraction: 'regle' };
}
