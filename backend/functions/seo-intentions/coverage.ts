/*
 * Derives article themes from a document, judges each one and keeps the result as a coverage plan
 * for a site. The slow part, finding and judging the themes, is done in prepare; run then stores
 * the run and its lines in one transaction. Each line is an intention attached to a coverage run,
 * and read_plan rebuilds the answer from those rows, for a new plan as for an old one. A run
 * records the text hash and the number of themes allowed, which fitting_run needs to decide
 * whether it can serve again.
 */
import { randomUUID } from 'node:crypto';
import {
  FANOUT_THEME_LENGTH_MAX,
  FANOUT_THEMES_DEFAULT,
  FANOUT_THEMES_MAX,
  FanoutThemesOutput,
  SEO_COVERAGE_PLAN_CALL,
  SEO_FANOUT_CALL,
  type SeoCoverageLine,
  type SeoCoverageRun,
  type SeoFanoutRequest,
} from '#contract/seo/coverage-and-findings.ts';
import type { SeoVerdict } from '#contract/seo/gate-and-intentions.ts';
import { normalised_text } from '../../database/normalised-text.ts';
import type { FirmTransaction } from '../../database/transaction.ts';
import { type Call, define_operation, type WithTransactions } from '../../http/operation.ts';
import { refuse } from '../../http/refusals.ts';
import { judge_target, store_verdict } from '../../processing/seo/gate/gate.ts';
import type { Judgement } from '../../processing/seo/gate/judgement.ts';
import { require_site } from '../../processing/seo/sites.ts';
import { work_on_text } from '../../processing/work-on-text.ts';
import { chat_json } from '../../providers/chat.ts';
import { open_model } from '../../providers/model-access.ts';
import { ProviderError } from '../../providers/provider-error.ts';
import { add_intention } from './create.ts';
import { distinct_phrases, themes_of_headings } from './phrases.ts';

type Fanout = Call<SeoFanoutRequest> & WithTransactions;
type CoverageRun = Pick<SeoCoverageRun, 'coverage_run_id' | 'source_document_id' | 'site_id'>;
/**
 * Holds either judged or raison: the judgement, or the message of the provider that failed.
 */
type JudgedTheme = { theme: string; judged?: Judgement; raison?: string };
/**
 * Every field comes from one read of the document, so text_hash belongs to the very markdown that
 * is analysed.
 */
type Source = {
  markdown: string | null;
  text_hash: string | null;
  themes: string[];
  headings: string[];
  has_outline: boolean;
};

const RUN_COLUMNS = 'id as coverage_run_id, source_document_id, site_id';

const instructions = (
  count: number,
) => `Tu lis un document d’un cabinet d’avocats français. Propose au plus ${count} sujets
d’articles pour le site public du cabinet : des questions de droit générales que ce document soulève, chacune en quelques mots.
Le document est couvert par le secret professionnel : aucun sujet ne contient de nom, de lieu, de date, de montant ni de fait
propre à l’affaire. S’il ne s’y prête pas, réponds par une liste vide.`;

/**
 * A document that has a plan for the site answers with it, unless `rerun` asks for another, its text has changed since,
 * or more themes are asked for than then.
 */
export const fanout = define_operation({ ...SEO_FANOUT_CALL, rights: 'member', action: 'seo_document_fanout' })
  .prepare(async (call) => {
    // An earlier plan that fits ends the work here, before any model is called.
    const { request, look } = call;
    const earlier = await look((tx) => require_site(tx, request.site_id).then(() => fitting_run(tx, request)));
    if (earlier) return { earlier };
    // What remains beside the themes is themes_max and text_hash, which go as they are into the
    // columns of seo_coverage_runs.
    const { themes, ...basis } = await find_themes(call);
    const judged: JudgedTheme[] = [];
    // One theme at a time, in order; the position in this list later becomes the rang of the line.
    for (const theme of themes) judged.push(await judge_theme(call, theme));
    return { basis, judged };
  })
  .run(async ({ request, prepared: { earlier, basis, judged = [] }, tx }) => {
    // A colleague may have asked the same in the meantime.
    const fitting = earlier ?? (await fitting_run(tx, request));
    // Drops the themes just judged if another run was stored meanwhile. With rerun, fitting_run
    // finds nothing, so the new analysis is kept.
    if (fitting) return read_plan(tx, fitting);
    const { document_id: source_document_id, site_id } = request;
    const run = { coverage_run_id: randomUUID(), source_document_id, site_id };
    // Nothing is stored for an empty analysis, so that the next attempt analyses again.
    if (judged.length === 0) return plan_of(run, []);
    // The run must exist before add_lines attaches intentions to it.
    await tx.insert('seo_coverage_runs', { id: run.coverage_run_id, source_document_id, site_id, ...basis });
    await add_lines(tx, run, judged);
    return read_plan(tx, run);
  });

export const coverage_plan = define_operation({
  ...SEO_COVERAGE_PLAN_CALL,
  rights: 'member',
  action: 'seo_document_coverage_plan',
}).run(async ({ request, tx }) => {
  // A request names either a run or a document with a site; in the second case the newest run
  // answers, even if the text has changed since.
  const run = await ('coverage_run_id' in request
    ? tx.row<CoverageRun>(`select ${RUN_COLUMNS} from seo_coverage_runs where id = $1`, [request.coverage_run_id])
    : latest_run(tx, request.document_id, request.site_id));
  if (!run) throw refuse('not_found', 'Aucun plan de couverture n’est enregistré pour cette analyse.');
  return read_plan(tx, run);
});

const latest_run = (tx: FirmTransaction, document_id: string, site_id: string) =>
  tx.row<CoverageRun>(
    `select ${RUN_COLUMNS} from seo_coverage_runs where source_document_id = $1 and site_id = $2
     order by created_at desc limit 1`,
    [document_id, site_id],
  );

/** The latest run, if it still answers the request. */
async function fitting_run(tx: FirmTransaction, { document_id, site_id, cap = 0, rerun }: SeoFanoutRequest) {
  // Only the newest run is tested; an older one that would fit isn't looked for.
  const latest = rerun ? undefined : await latest_run(tx, document_id, site_id);
  // Compares with the number allowed then, not the number found. A run made for 5 serves a request
  // for 5 or for no number, but not for 8. The request is held to the maximum, as it was when the
  // run was made; otherwise a larger cap would never fit. A text_hash that is null on either side
  // never fits.
  return (
    latest &&
    tx.row<CoverageRun>(
      `select ${RUN_COLUMNS} from seo_coverage_runs
       where id = $1 and themes_max >= $2 and text_hash = (select text_hash from documents where id = source_document_id)`,
      [latest.coverage_run_id, Math.min(cap, FANOUT_THEMES_MAX)],
    )
  );
}

/** By one call of a model. Without one: the document's own themes, then its headings. */
async function find_themes({ request, identity, backend, look, change }: Fanout) {
  const { document_id, site_id, cap = FANOUT_THEMES_DEFAULT } = request;
  const source = await look((tx) =>
    tx.row<Source>(
      `select content_markdown as markdown, text_hash, themes, semantic_extract ? 'outline_text_hash' as has_outline,
         array(select heading ->> 'title' from jsonb_array_elements(structure_hn) as heading) as headings
       from documents where id = $1 and deleted_at is null`,
      [document_id],
    ),
  );
  if (!source) throw refuse('not_found', 'Ce document n’existe plus.');
  // Refused before a model is opened. The outline counts as present when semantic_extract has the
  // key outline_text_hash.
  if (!source.markdown || !source.has_outline) {
    throw refuse('refus_metier', 'Ce document n’est pas encore traité : ses thèmes ne peuvent pas être dégagés.');
  }
  const themes_max = Math.min(cap, FANOUT_THEMES_MAX);
  const model = await look((tx) => open_model(tx, backend.secrets, 'seo_documents', 'llm'));
  // The rules serve only when no model is open; an error from chat_json goes up to the caller.
  const { themes } = model
    ? await chat_json(
        model,
        {
          instructions: instructions(themes_max),
          data: (await work_on_text({ firm: identity.company_id }, 'read_opening', source.markdown)).text,
          contract: FanoutThemesOutput,
        },
        { transact: change, source: 'seo_document_fanout', site_id, document_id },
      )
    : { themes: [...source.themes, ...themes_of_headings(source.headings)] };
  // The cut comes after duplicates are removed, so they don't take up places. Without a model,
  // themes precede headings: with 5 allowed, 3 distinct themes leave room for 2 headings.
  const distinct = distinct_phrases(themes, FANOUT_THEME_LENGTH_MAX).slice(0, themes_max);
  return { themes: distinct, themes_max, text_hash: source.text_hash };
}

/** A provider that fails for one theme leaves a line in error, and the others are still judged. */
async function judge_theme(call: Fanout, theme: string): Promise<JudgedTheme> {
  try {
    return { theme, judged: await judge_target(call, { site_id: call.request.site_id, cible: theme }) };
  } catch (error) {
    // Other errors, such as a refusal, still stop the whole analysis.
    if (!(error instanceof ProviderError)) throw error;
    return { theme, raison: error.message };
  }
}

/** A theme that an earlier analysis of the document gave keeps its intention, and what was decided for it. */
async function add_lines(tx: FirmTransaction, run: CoverageRun, themes: JudgedTheme[]): Promise<void> {
  const { coverage_run_id, source_document_id, site_id } = run;
  // Looks through all the runs of this document for this site, not just the latest, so a theme
  // that was absent from one analysis is still recognised in the next.
  const known = await tx.rows<{ id: string; theme: string; statut: string }>(
    `select id, theme, statut from seo_intentions where theme is not null and coverage_run_id in (
       select id from seo_coverage_runs where source_document_id = $1 and site_id = $2
     )`,
    [source_document_id, site_id],
  );
  for (const [rang, { theme, judged, raison }] of themes.entries()) {
    // Compared as normalised text, so that a difference the normalisation removes doesn't create a
    // second intention.
    const same = known.find((intention) => normalised_text(intention.theme) === normalised_text(theme));
    const id = same?.id ?? (await add_intention(tx, { site_id, source_entree: 'document', cible: theme }, { theme }));
    // Moves a known intention to the new run, so a plan read by an older run's id no longer has
    // that line. The merge adds rang and keeps the other metadata; raison becomes null once the
    // theme could be judged.
    await tx.run(
      'update seo_intentions set coverage_run_id = $2, raison = $3, metadata = metadata || $4 where id = $1',
      [...[id, coverage_run_id, raison ?? null], { rang }],
    );
    // A known intention gets the new verdict only while it is still at idee; past that stage the
    // earlier verdict stands.
    if (judged && (!same || same.statut === 'idee')) await store_verdict(tx, judged, id);
  }
}

async function read_plan(tx: FirmTransaction, run: CoverageRun): Promise<SeoCoverageRun> {
  // A line without a verdict is reported as erreur. The subquery for wp_status relies on one
  // publication at most per intention that isn't a dry run: PostgreSQL raises an error if it
  // returns two rows.
  const lines = await tx.rows<SeoCoverageLine>(
    `select intention.id as intention_id, theme, intention.cible, statut as statut_intention,
       case when verdict is null then 'erreur' else 'juge' end as statut, verdict, etage_decisionnaire,
       coalesce(pages, '[]') as pages_en_cause, metadata -> 'volumetrie' as volumetrie, raison,
       (select wp_status from seo_publications where intention_id = intention.id and not dry_run) as wp_status
     from seo_intentions as intention left join seo_verdicts on seo_verdicts.id = verdict_id
     where coverage_run_id = $1 order by metadata -> 'rang'`,
    [run.coverage_run_id],
  );
  return plan_of(run, lines);
}

function plan_of(run: CoverageRun, lignes: SeoCoverageLine[]): SeoCoverageRun {
  // Null counts the lines in error. Lines with creer, conflit and null give a_creer 1, a_enrichir
  // 0, en_conflit 1, en_erreur 1 and total 3.
  const count = (verdict: SeoVerdict | null) => lignes.filter((line) => line.verdict === verdict).length;
  const synthese = {
    a_creer: count('creer'),
    a_enrichir: count('enrichir'),
    en_conflit: count('conflit'),
    en_erreur: count(null),
    total: lignes.length,
  };
  return { ...run, synthese, lignes };
}
