import { z } from 'zod';
import { chat_json } from '../../providers/chat.ts';
import { change_document } from './document-values.ts';
import { build_outline, type Candidate, find_candidates } from './outline.ts';
import { model_metrics, type Process, type Run, type Verdict } from './process.ts';
import { tidy } from './words.ts';

/** How far an outline can be trusted, by what it rests on. */
const CONFIDENCE = { marked: 1, checked: 0.85, guessed: 0.6, none: 0 };
const JUDGED_MAX = 200;
const CONTEXT_CHARACTERS = 100;

const INSTRUCTIONS = `Voici des lignes numérotées d’un document juridique, chacune suivie du début du texte qui vient après elle.
Elles ont été prises pour des titres. Donne les numéros de celles qui n’en sont pas : adresse, signature, nom d’une partie,
entrée de sommaire, renvoi à un article de loi. Dans le doute, garde la ligne.`;

const Veto = z.object({ faux_titres: z.array(z.int()) });

/** Records the outline. Headings that were guessed are shown to the model, which can only strike some out. */
export const structure: Process = async (run) => {
  const { document } = run;
  const candidates = find_candidates(document.markdown);
  const guessed = candidates.filter(({ is_guessed }) => is_guessed);
  const veto = run.has_model && guessed.length > 0 ? await ask_veto(run, guessed) : undefined;
  const vetoed = new Set(veto?.vetoed);
  const outline = build_outline(
    document.markdown,
    candidates.filter((candidate) => !vetoed.has(candidate)),
  );
  document.outline = outline;
  const basis = outline.length === 0 ? 'none' : guessed.length === 0 ? 'marked' : veto?.vetoed ? 'checked' : 'guessed';
  return {
    ...(outline.length === 0 && { reason_code: 'STRUCTURE_ABSENTE' }),
    ...veto?.verdict,
    metrics: {
      method: guessed.length === 0 ? 'markdown' : 'motifs',
      patterns: patterns_of(candidates),
      headings_matched: candidates.length,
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

async function ask_veto(run: Run, guessed: Candidate[]): Promise<{ vetoed?: Candidate[]; verdict: Verdict }> {
  const judged = guessed.slice(0, JUDGED_MAX);
  const following = ({ char_end }: Candidate) =>
    tidy(run.document.markdown.slice(char_end, char_end + CONTEXT_CHARACTERS), CONTEXT_CHARACTERS);
  const data = judged.map((line, index) => `${index + 1}. ${line.title}\n   ${following(line)}`).join('\n');
  const asked = await run.ask('ingest_veto', (model, use) =>
    chat_json(model, { instructions: INSTRUCTIONS, data, contract: Veto }, use),
  );
  const vetoed = asked.ok ? judged.filter((_, index) => asked.value.faux_titres.includes(index + 1)) : [];
  const veto = {
    kept: guessed.length - vetoed.length,
    vetoed: vetoed.length,
    vetoed_titles: vetoed.map(({ title, char_start }) => ({ title, char_start })),
    batches_skipped: Math.ceil(guessed.length / JUDGED_MAX) - 1,
    llm_error: !asked.ok,
  };
  if (!asked.ok) return { verdict: { status: 'degraded', reason_code: asked.error.reason_code, metrics: { veto } } };
  const metrics = { veto, sampled: judged.length < guessed.length, ...model_metrics(asked.model) };
  return { vetoed, verdict: { metrics } };
}

function patterns_of(candidates: readonly Candidate[]) {
  const patterns = new Map<string, { pattern: string; level: number; count: number; example: string }>();
  for (const { pattern, level, title } of candidates) {
    const known = patterns.get(pattern) ?? { pattern, level, count: 0, example: title };
    patterns.set(pattern, { ...known, count: known.count + 1 });
  }
  return [...patterns.values()];
}
