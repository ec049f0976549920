import { z } from 'zod';
import { chat_json } from '../../providers/chat.ts';
import { survey_again } from './chunking.ts';
import { change_document } from './document-values.ts';
import { model_metrics, type Process, type Run, type Verdict } from './process.ts';
import type { Survey } from './survey.ts';

/** How far an outline can be trusted, by what it rests on. */
const CONFIDENCE = { marked: 1, checked: 0.85, guessed: 0.6, none: 0 };

const INSTRUCTIONS = `Voici des lignes numérotées d’un document juridique, chacune suivie du début du texte qui vient après elle.
Elles ont été prises pour des titres. Donne les numéros de celles qui n’en sont pas : adresse, signature, nom d’une partie,
entrée de sommaire, renvoi à un article de loi. Dans le doute, garde la ligne.`;

const Veto = z.object({ faux_titres: z.array(z.int()) });

/** Records the outline. Headings that were guessed are shown to the model, which can only strike some out. */
export const structure: Process = async (run) => {
  const { document } = run;
  const { headings, outline: first_outline } = await survey_again(run, { outline: null });
  const veto = run.has_model && headings.guessed > 0 ? await ask_veto(run, headings) : undefined;
  const struck_out = veto?.struck_out ?? [];
  const outline =
    struck_out.length > 0 ? (await survey_again(run, { outline: null, struck_out })).outline : first_outline;
  document.outline = outline;
  const basis =
    outline.length === 0 ? 'none' : headings.guessed === 0 ? 'marked' : veto?.struck_out ? 'checked' : 'guessed';
  return {
    ...(outline.length === 0 && { reason_code: 'STRUCTURE_ABSENTE' }),
    ...veto?.verdict,
    metrics: {
      method: headings.guessed === 0 ? 'markdown' : 'motifs',
      patterns: headings.patterns,
      headings_matched: headings.found,
      sections_count: outline.length,
      ...veto?.verdict.metrics,
    },
    save: (tx) =>
      change_document(tx, document.id, () => ({
        structure_hn: outline,
        plan_confidence: CONFIDENCE[basis],
        metadata: { structure_indeterminee: outline.length === 0 },
        semantic_extract: { outline_text_hash: document.text_hash },
      })),
  };
};

/** `struck_out` is where the lines begin that are no headings. */
async function ask_veto(
  run: Run,
  { guessed, to_judge }: Survey['headings'],
): Promise<{ struck_out?: number[]; verdict: Verdict }> {
  const data = to_judge.map((line, index) => `${index + 1}. ${line.title}\n   ${line.following}`).join('\n');
  const asked = await run.ask('ingest_veto', (model, use) =>
    chat_json(model, { instructions: INSTRUCTIONS, data, contract: Veto }, use),
  );
  const vetoed = asked.ok ? to_judge.filter((_, index) => asked.value.faux_titres.includes(index + 1)) : [];
  const veto = {
    kept: guessed - vetoed.length,
    vetoed: vetoed.length,
    vetoed_titles: vetoed.map(({ title, char_start }) => ({ title, char_start })),
    batches_skipped: Math.ceil(guessed / to_judge.length) - 1,
    llm_error: !asked.ok,
  };
  if (!asked.ok) return { verdict: { status: 'degraded', reason_code: asked.error.reason_code, metrics: { veto } } };
  const metrics = { veto, sampled: to_judge.length < guessed, ...model_metrics(asked.model) };
  return { struck_out: vetoed.map(({ char_start }) => char_start), verdict: { metrics } };
}
