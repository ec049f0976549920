import { z } from 'zod';
import type { ClassificationKind } from '#contract/kit/text-patterns.ts';
import { normalised_text } from '../../database/normalised-text.ts';
import type { FirmTransaction } from '../../database/transaction.ts';
import { chat_json } from '../../providers/chat.ts';
import { distinct_labels } from '../classification/find-values.ts';
import { propose_alias, propose_values, use_present_labels } from '../classification/propose-values.ts';
import { find_process } from '../run-plan.ts';
import { analysed_text } from './analysed-text.ts';
import {
  model_failure,
  model_metrics,
  type Outcome,
  type Process,
  type Run,
  type RunDocument,
  WINDOW_CHARACTERS,
} from './process.ts';
import { phrase_counter, plain_words, tidy } from './words.ts';

const TAG_CANDIDATES = 40;
const PROPOSALS_MAX = 10;
const ALIASES_MAX = 3;
const TAG_MAX = 50;
const JUSTIFICATION_MAX = 300;
/** An occurrence counts once for each word of the label: a single word must appear twice, or in the title. */
const SCORE_MIN = 2;
const TITLE_WEIGHT = 3;

const INSTRUCTIONS = `Classe un document d’un cabinet d’avocats, en donnant le plus pertinent d’abord.
« categories » : celles de la liste CATÉGORIES dont il relève (deux au plus), recopiées telles quelles.
« etiquettes » : ses notions juridiques (cinq au plus), de un à quatre mots, sans nom de personne ; reprends celles de la liste ÉTIQUETTES quand elles conviennent.
« equivalences » : seulement si le texte emploie un sigle ou un synonyme exact (« alias ») d’une étiquette de la liste.
Des listes vides valent mieux qu’un classement douteux.`;

const Answer = z.object({
  categories: z.array(z.string()),
  etiquettes: z.array(z.string()),
  equivalences: z.array(z.object({ alias: z.string(), etiquette: z.string(), justification: z.string() })).default([]),
});

/** `wording` is the label itself, or an approved alias of it; `uses` counts the documents that bear it. */
type Term = { kind: ClassificationKind; label: string; wording: string; uses: number };

const read_terms = (tx: FirmTransaction) =>
  tx.rows<Term>(
    `with tag as (
       select id, label, coalesce(documents, 0) as uses
       from etiquettes left join facettes on dimension = 'tag' and valeur = label
     )
     select 'categories' as kind, label, label as wording, 0 as uses from taxonomie_categories
     union all select 'etiquettes', label, label, uses from tag
     union all select 'etiquettes', label, alias, uses from etiquettes_equivalences
       join tag on tag.id = etiquette_id where statut = 'approuvee'`,
  );

/**
 * Proposes categories and tags: those that the model chooses or, without one, those whose label appears in the text.
 */
export const classement_categories_etiquettes: Process = async (run) => {
  const score = scorer(run.document);
  const outcome = run.has_model ? await by_model(run, score) : by_rules(run, score);
  return {
    ...outcome,
    async save(tx) {
      await use_present_labels(tx, run.document.id);
      return outcome.save?.(tx);
    },
  };
};

const by_rules = ({ document }: Run, score: Score): Outcome => ({
  async save(tx) {
    const terms = await read_terms(tx);
    const propose = (kind: ClassificationKind) =>
      propose_values(tx, document.id, kind, ranked(terms, kind, score, SCORE_MIN), 'extraite');
    const [categories, tags] = [await propose('categories'), await propose('etiquettes')];
    return { metrics: { method: 'libelles', categories: categories.retained, etiquettes: tags.retained } };
  },
});

type Score = (wording: string) => number;

function scorer({ title, markdown }: RunDocument): Score {
  const in_title = phrase_counter(plain_words(title));
  const in_text = phrase_counter(plain_words(markdown.slice(0, WINDOW_CHARACTERS)));
  return (wording) => {
    const words = plain_words(wording);
    return words.length * (in_text(words) + TITLE_WEIGHT * in_title(words));
  };
}

/** Words that begin alike count as the same: "exécuter" and "exécution". */
const STEM_LENGTH = 5;
const stem = (word: string) => word.slice(0, STEM_LENGTH);

/** How well a tag fits the text: by its whole label, else by the share of its words that occur there. */
function tag_scorer({ title, markdown }: RunDocument, score: Score): Score {
  const stems = new Set(plain_words(`${title}\n${markdown.slice(0, WINDOW_CHARACTERS)}`).map(stem));
  return (wording) => {
    const words = plain_words(wording);
    const telling = words.filter((word) => word.length > 3);
    const wanted = telling.length > 0 ? telling : words;
    return score(wording) + wanted.filter((word) => stems.has(stem(word))).length / Math.max(wanted.length, 1);
  };
}

/** The labels that reach `score_min`, the best first, then those that the firm uses most. Of labels that differ only in form, one is kept. */
function ranked(terms: readonly Term[], kind: ClassificationKind, score: Score, score_min: number): string[] {
  const scored = terms
    .filter((term) => term.kind === kind)
    .map(({ label, wording, uses }) => ({ label, uses, score: score(wording) }))
    .filter((term) => term.score >= score_min)
    .sort((one, other) => other.score - one.score || other.uses - one.uses || (one.label < other.label ? -1 : 1));
  const by_form = new Map<string, string>();
  for (const { label } of scored) {
    const form = plain_words(label).join(' ');
    if (!by_form.has(form)) by_form.set(form, label);
  }
  return [...by_form.values()];
}

async function by_model({ document, transact, ask }: Run, score: Score): Promise<Outcome> {
  const terms = await transact(read_terms);
  const plan = terms.filter(({ kind }) => kind === 'categories').map(({ label }) => label);
  const candidates = ranked(terms, 'etiquettes', tag_scorer(document, score), 0).slice(0, TAG_CANDIDATES);
  const data = [
    `CATÉGORIES\n${plan.join('\n')}`,
    `ÉTIQUETTES\n${candidates.join('\n')}`,
    `TITRE\n${analysed_text(document.title).text}`,
    `TEXTE\n${analysed_text(document.markdown).text}`,
  ].join('\n\n');
  const asked = await ask('ingest_classement', (model, use) =>
    chat_json(model, { instructions: INSTRUCTIONS, data, contract: Answer }, use),
  );
  if (!asked.ok) return model_failure(asked.error, 'CLASSEMENT_SORTIE_INVALIDE');

  const answer = asked.value;
  const is_tag = (label: string) => label.length <= TAG_MAX && /\p{L}/u.test(label);
  const as_tag = (label: string) => tidy(label, TAG_MAX + 1);
  const in_plan = (label: string) => plan.filter((known) => normalised_text(known) === normalised_text(label));
  const categories = distinct_labels(answer.categories.slice(0, PROPOSALS_MAX).flatMap(in_plan));
  const tags = distinct_labels(answer.etiquettes.slice(0, PROPOSALS_MAX).map(as_tag).filter(is_tag));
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
  return {
    metrics,
    async save(tx) {
      await propose_values(tx, document.id, 'categories', categories, 'inferee');
      const { is_capped } = await propose_values(tx, document.id, 'etiquettes', tags, 'inferee');
      for (const proposal of aliases) {
        const { alias, justification } = proposal;
        if (justification && is_tag(alias) && score(alias) > 0) await propose_alias(tx, proposal);
      }
      return is_capped ? { status: 'degraded', reason_code: 'CLASSEMENT_QUOTA_ATTEINT_ETIQUETTES' } : {};
    },
  };
}
