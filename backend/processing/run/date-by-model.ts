import { z } from 'zod';
import { chat_json } from '../../providers/chat.ts';
import type { Model } from '../../providers/model-access.ts';
import type { ModelUse } from '../../providers/model-use.ts';
import type { TextReader } from '../work-on-text.ts';
import { date_changes, date_finder, is_date_protected } from './dating.ts';
import { change_document, read_stored, type StoredDocument } from './document-values.ts';
import { type DetectedDate, is_plausible } from './find-notice.ts';
import { model_failure, model_metrics, type Process } from './process.ts';
import { tidy } from './words.ts';

const EXCERPT_MAX = 300;

const INSTRUCTIONS = `Trouve la date du document lui-même (signature, envoi, prononcé, publication), non celle d’un fait ou d’un
texte qu’il cite. Écris-la AAAA-MM-JJ, ou AAAA-MM ou AAAA si le document n’en dit pas plus, et recopie mot pour mot l’extrait
qui la donne. Si le document ne permet pas de trancher, la date est null.`;

const Answer = z.object({
  date: z
    .string()
    .regex(/^\d{4}(-\d\d){0,2}$/)
    .nullable(),
  extrait: z.string().nullish(),
});

/** `is_rejected`: the model gave a date, but no good one. */
export type DateProposal =
  | { motif: 'applique'; found: DetectedDate; is_rejected?: undefined }
  | { motif: 'aucune_date_detectee' | 'date_implausible'; found?: undefined; is_rejected?: boolean };

/** A date counts only if it is plausible and its excerpt appears in the text. */
export async function ask_date(model: Model, use: ModelUse, read: TextReader): Promise<DateProposal> {
  const { text: data } = await read('read_opening');
  const appears_in_text = async (excerpt: string) => (await read('check_excerpts', [excerpt])).every(Boolean);
  const missing = async ({ date, extrait }: z.infer<typeof Answer>) =>
    date !== null && !(await appears_in_text(extrait ?? ''))
      ? 'l’extrait qui donne la date n’est pas dans le texte'
      : undefined;
  const answer = await chat_json(model, { instructions: INSTRUCTIONS, data, contract: Answer, missing }, use);
  if (answer.date === null) return { motif: 'aucune_date_detectee' };
  const date = `${answer.date}-01-01`.slice(0, 10);
  if (!is_plausible(date)) return { motif: 'date_implausible', is_rejected: true };
  const excerpt = tidy(answer.extrait ?? '', EXCERPT_MAX);
  if (!(await appears_in_text(excerpt))) return { motif: 'aucune_date_detectee', is_rejected: true };
  return { motif: 'applique', found: { date, precision: precision_of(answer.date, excerpt), excerpt } };
}

/** Models complete "mars 2024" to its first day, and "2024" to the first of January. */
function precision_of(date: string, excerpt: string): DetectedDate['precision'] {
  const [, month, day] = date.split('-');
  const has_first = /(?<!\d)0?1(?!\d)|premier/i.test(excerpt);
  if (day && (day !== '01' || has_first)) return 'jour';
  return month && (month !== '01' || has_first || /jan/i.test(excerpt)) ? 'mois' : 'annee';
}

const is_left_to_the_model = (stored: StoredDocument) =>
  !is_date_protected(stored) && date_finder(stored) !== 'datation_auteurs';

/** Proposes a date when there is none, or renews the one that came from the model. */
export const date_par_modele: Process = async ({ has_model, document, transact, ask, read }) => {
  if (!has_model || !is_left_to_the_model(await transact((tx) => read_stored(tx, document.id)))) return undefined;
  const asked = await ask('ingest_date_par_modele', (model, use) => ask_date(model, use, read));
  if (!asked.ok) return model_failure(asked.error, 'DATE_SORTIE_INVALIDE');
  const { motif, found, is_rejected } = asked.value;
  return {
    ...(is_rejected && { status: 'degraded', reason_code: 'DATE_SANS_APPUI' }),
    metrics: { motif, ...model_metrics(asked.model) },
    save: (tx) =>
      change_document(tx, document.id, (stored) =>
        found && is_left_to_the_model(stored) ? date_changes(found, 'date_par_modele') : {},
      ),
  };
};
