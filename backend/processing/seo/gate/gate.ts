import type { GatePage, SeoGateVerdict } from '#contract/seo/gate-and-intentions.ts';
import type { FirmTransaction } from '../../../database/transaction.ts';
import type { Backend } from '../../../http/backend.ts';
import type { WithTransactions } from '../../../http/operation.ts';
import { embed_texts } from '../../../providers/embeddings.ts';
import { open_model } from '../../../providers/model-access.ts';
import { LEXICAL_SPACE, vector_space } from '../../../providers/vector-space.ts';
import { type DecidingStage, type GateQuestion, type Judgement, type StageResult, verdict_of } from './judgement.ts';
import { map_stage } from './map-stage.ts';
import { passages_stage } from './passages-stage.ts';
import { search_results_stage } from './search-results-stage.ts';

export type GateContext = Pick<WithTransactions, 'look' | 'change'> & { backend: Backend };

/**
 * Runs the stages in their order, and stops at the first that names a page. Only the last may call a provider; if that
 * fails there is no verdict. An article that isn't on the site yet counts when no page of the site does.
 */
export async function judge_target({ look, change, backend }: GateContext, question: GateQuestion): Promise<Judgement> {
  const start = performance.now();
  const { earlier, model } = await look(async (tx) => {
    const earlier = await earlier_stages(tx, question);
    return { earlier, model: earlier.result.pages.length > 0 ? null : await open_embedder(tx, backend, question) };
  });
  if (earlier.result.pages.length > 0) return judgement(question, earlier, start);

  const use = { transact: change, source: 'search_embedding', site_id: question.site_id } as const;
  const [vector] = model ? await embed_texts(model, [question.cible], use) : [];
  const target = model && vector ? { vector, space: vector_space(model.model) } : undefined;
  const result = await look((tx) => passages_stage(tx, question, target));
  return judgement(question, last_stage(earlier, result), start);
}

/** Judges without any provider, for callers that must be free of charge and deterministic. */
export async function judge_by_rules(tx: FirmTransaction, question: GateQuestion): Promise<Judgement> {
  const start = performance.now();
  const earlier = await earlier_stages(tx, question);
  if (earlier.result.pages.length > 0) return judgement(question, earlier, start);
  return judgement(question, last_stage(earlier, await passages_stage(tx, question)), start);
}

/** Stores a verdict, as the latest of its intention if it has one. */
export async function store_verdict(
  tx: FirmTransaction,
  judged: Judgement,
  intention_id?: string,
): Promise<SeoGateVerdict> {
  const { etage, ...columns } = judged;
  const { id } = await tx.insert('seo_verdicts', { ...columns, etage_decisionnaire: etage }, { returning: 'id' });
  if (intention_id) {
    await tx.run('update seo_intentions set verdict_id = $2, raison = null where id = $1', [intention_id, id]);
  }
  return { verdict_id: id, ...judged };
}

type EarlierStages = DecidingStage & { drafts: GatePage[] };

async function earlier_stages(tx: FirmTransaction, question: GateQuestion): Promise<EarlierStages> {
  const { drafts, ...map } = await map_stage(tx, question);
  if (map.pages.length > 0) return { etage: 'ontologie', result: map, drafts };
  return { etage: 'serp_similaire', result: with_signals(map, await search_results_stage(tx, question)), drafts };
}

function last_stage(earlier: EarlierStages, passages: StageResult): DecidingStage {
  const result = with_signals(earlier.result, passages);
  if (result.pages.length > 0 || earlier.drafts.length === 0) return { etage: 'embeddings', result };
  return { etage: 'ontologie', result: { ...result, pages: earlier.drafts } };
}

const with_signals = (earlier: StageResult, result: StageResult) => ({
  ...result,
  signaux: { ...earlier.signaux, ...result.signaux },
});

/** The target is sent to a provider only when the site has vectors of that provider's model. */
async function open_embedder(tx: FirmTransaction, { secrets }: Backend, { site_id }: GateQuestion) {
  const spaces = await tx.rows<{ space: string }>(
    'select distinct embedding_version as space from seo_page_vectors where site_id = $1 and embedding_version <> $2',
    [site_id, LEXICAL_SPACE],
  );
  const model = spaces.length > 0 ? await open_model(tx, secrets, 'seo_gate', 'embeddings') : null;
  return model && spaces.some(({ space }) => space === vector_space(model.model)) ? model : null;
}

function judgement({ site_id, cible }: GateQuestion, { etage, result }: DecidingStage, start: number): Judgement {
  const { pages, signaux, preuves = [], cross_site = [] } = result;
  const latence_ms = Math.round(performance.now() - start);
  return { site_id, cible, verdict: verdict_of(pages), etage, pages, preuves, signaux, cross_site, latence_ms };
}
