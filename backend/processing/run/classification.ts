import { z } from 'zod';
import { choice_form } from '#contract/kit/letter-forms.ts';
import type { ClassificationKind } from '#contract/kit/text-patterns.ts';
import { normalised_text } from '../../database/normalised-text.ts';
import { chat_json } from '../../providers/chat.ts';
import { distinct_labels } from '../classification/find-values.ts';
import { propose_alias, propose_values, use_present_labels } from '../classification/propose-values.ts';
import { find_process } from '../run-plan.ts';
import { analysed_text } from './analysed-text.ts';
import { survey_of } from './chunking.ts';
import type { Label } from './firm-labels.ts';
import type { LabelScore } from './label-scores.ts';
import { model_failure, model_metrics, type Outcome, type Process, type Run } from './process.ts';
import { plain_words, tidy } from './words.ts';

const TAG_CANDIDATES = 40;
const PROPOSALS_MAX = 10;
const ALIASES_MAX = 3;
const TAG_MAX = 50;
const JUSTIFICATION_MAX = 300;
const DESCRIPTION_MAX = 300;
/** Of all categories together: a firm may describe hundreds. */
const DESCRIPTIONS_MAX = 12_000;
/** An occurrence counts once for each word of the label: a single word must appear twice, or in the title. */
const SCORE_MIN = 2;

const INSTRUCTIONS = `Classe un document d’un cabinet d’avocats, en donnant le plus pertinent d’abord.
« categories » : celles de la liste CATÉGORIES dont il relève (deux au plus), recopiées telles quelles, sans la consigne du cabinet qui peut suivre sous « → ».
« etiquettes » : ses notions juridiques (cinq au plus), en français, de un à quatre mots, sans nom de personne ; reprends celles de la liste ÉTIQUETTES quand elles conviennent.
« equivalences » : seulement si le texte emploie un sigle ou un synonyme exact (« alias ») d’une étiquette de la liste.
Des listes vides valent mieux qu’un classement douteux.`;

const Answer = z.object({
  categories: z.array(z.string()),
  etiquettes: z.array(z.string()),
  equivalences: z.array(z.object({ alias: z.string(), etiquette: z.string(), justification: z.string() })).default([]),
});

/**
 * Proposes categories and tags: those that the model chooses or, without one, those whose label appears in the text.
 */
export const classement_categories_etiquettes: Process = async (run) => {
  const { scores } = await survey_of(run);
  const scored = run.labels.map((label, index) => ({ ...label, score: 0, fit: 0, ...scores[index] }));
  const outcome = run.has_model ? await by_model(run, scored) : by_rules(run, scored);
  return {
    ...outcome,
    async save(tx) {
      await use_present_labels(tx, run.document.id);
      return outcome.save?.(tx);
    },
  };
};

const by_rules = ({ document }: Run, scored: readonly ScoredLabel[]): Outcome => ({
  async save(tx) {
    const propose = (kind: ClassificationKind) =>
      propose_values(tx, document.id, kind, ranked(scored, kind, 'score', SCORE_MIN), 'extraite');
    const [categories, tags] = [await propose('categories'), await propose('etiquettes')];
    return { metrics: { method: 'libelles', categories: categories.retained, etiquettes: tags.retained } };
  },
});

type ScoredLabel = Label & LabelScore;

/** The labels that reach `score_min`, the best first, then those that the firm uses most. Of labels that differ only in form, one is kept. */
function ranked(
  scored: readonly ScoredLabel[],
  kind: ClassificationKind,
  by: 'score' | 'fit',
  score_min: number,
): string[] {
  const best = scored
    .filter((label) => label.kind === kind && label[by] >= score_min)
    .sort((one, other) => other[by] - one[by] || other.uses - one.uses || (one.label < other.label ? -1 : 1));
  const by_form = new Map<string, string>();
  for (const { label } of best) {
    const form = plain_words(label).join(' ');
    if (!by_form.has(form)) by_form.set(form, label);
  }
  return [...by_form.values()];
}

async function by_model({ document, labels, ask, read }: Run, scored: ScoredLabel[]): Promise<Outcome> {
  const categories_of_firm = labels.filter(({ kind }) => kind === 'categories');
  const described = categories_of_firm.filter(({ description }) => description);
  const length = Math.min(DESCRIPTION_MAX, Math.floor(DESCRIPTIONS_MAX / described.length));
  // A label may hold a colon: its description has a line of its own.
  const plan = categories_of_firm.map(({ label, description }) => ({
    label,
    entry: description ? `${label}\n→ ${tidy(description, length)}` : label,
  }));
  const candidates = ranked(scored, 'etiquettes', 'fit', 0).slice(0, TAG_CANDIDATES);
  const data = [
    `CATÉGORIES\n${plan.map(({ entry }) => entry).join('\n')}`,
    `ÉTIQUETTES\n${candidates.join('\n')}`,
    `TITRE\n${analysed_text(document.title).text}`,
    `TEXTE\n${(await read('read_opening')).text}`,
  ].join('\n\n');
  const asked = await ask('ingest_classement', (model, use) =>
    chat_json(model, { instructions: INSTRUCTIONS, data, contract: Answer }, use),
  );
  if (!asked.ok) return model_failure(asked.error, 'CLASSEMENT_SORTIE_INVALIDE');

  const answer = asked.value;
  const is_tag = (label: string) => label.length <= TAG_MAX && /\p{L}/u.test(label);
  const as_tag = (label: string) => tidy(label, TAG_MAX + 1);
  const in_plan = (copied: string) => {
    const find = (by: 'label' | 'entry', form: (text: string) => string) =>
      plan.filter((known) => form(known[by]) === form(copied));
    // "< 9 ans" isn't "> 9 ans", but models may leave out a sign, or copy the description with the label.
    const loose = [find('label', normalised_text), find('entry', normalised_text)];
    // Of several that differ by a sign only, nobody knows which one is meant.
    const ways = [find('label', choice_form), ...loose.filter(({ length }) => length === 1)];
    return (ways.find(({ length }) => length > 0) ?? []).map(({ label }) => label);
  };
  const categories = distinct_labels(answer.categories.slice(0, PROPOSALS_MAX).flatMap(in_plan));
  const known_tags = new Set(labels.map(({ label }) => label));
  // Models may give their list as one text.
  const single_tags = answer.etiquettes.flatMap((label) => (known_tags.has(label) ? label : label.split(/[,;]/)));
  const tags = distinct_labels(single_tags.slice(0, PROPOSALS_MAX).map(as_tag).filter(is_tag));
  const metrics = model_metrics(asked.model);
  if (categories.length + tags.length === 0) {
    const has_proposed = answer.categories.length + answer.etiquettes.length > 0;
    const reason_code = has_proposed ? 'CLASSEMENT_SORTIE_REJETEE' : 'CLASSEMENT_ABSTENTION';
    return { status: 'degraded', reason_code, metrics };
  }
  const aliases = answer.equivalences.slice(0, ALIASES_MAX).map(({ alias, etiquette, justification }) => ({
    alias: as_tag(alias),
    tag: as_tag(etiquette),
    justification: tidy(justification, JUSTIFICATION_MAX),
    document_id: document.id,
    version: find_process('classement_categories_etiquettes')?.current_version,
  }));
  const wordings = aliases.map(({ alias }) => alias);
  const scores = await read('score_labels', document.title, wordings);
  const in_text = aliases.filter((_, index) => (scores[index]?.score ?? 0) > 0);
  return {
    metrics,
    async save(tx) {
      await propose_values(tx, document.id, 'categories', categories, 'inferee');
      const { is_capped } = await propose_values(tx, document.id, 'etiquettes', tags, 'inferee');
      for (const proposal of in_text) {
        const { alias, justification } = proposal;
        if (justification && is_tag(alias)) await propose_alias(tx, proposal);
      }
      return is_capped ? { status: 'degraded', reason_code: 'CLASSEMENT_QUOTA_ATTEINT_ETIQUETTES' } : {};
    },
  };
}
