import { z } from 'zod';
import { normalised_text } from '../../database/normalised-text.ts';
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
  const missing = async ({ date, extrait }: z.infer<typeof Answer>) => {
    if (date === null) return undefined;
    if (!(await appears_in_text(extrait ?? ''))) return 'l’extrait qui donne la date n’est pas dans le texte';
    return precision_of(date, extrait ?? '') ? undefined : 'l’extrait ne dit pas l’année de cette date';
  };
  const answer = await chat_json(model, { instructions: INSTRUCTIONS, data, contract: Answer, missing }, use);
  if (answer.date === null) return { motif: 'aucune_date_detectee' };
  const excerpt = tidy(answer.extrait ?? '', EXCERPT_MAX);
  const precision = precision_of(answer.date, excerpt);
  const date = `${answer.date.slice(0, precision && LENGTHS[precision])}-01-01`.slice(0, 10);
  if (!is_plausible(date)) return { motif: 'date_implausible', is_rejected: true };
  if (!precision || !(await appears_in_text(excerpt))) return { motif: 'aucune_date_detectee', is_rejected: true };
  return { motif: 'applique', found: { date, precision, excerpt } };
}

const LENGTHS = { annee: 4, mois: 7, jour: 10 };
/** Of the languages in which a firm gets letters. */
const LOCALES = ['fr', 'en', 'de', 'es', 'it', 'nl', 'pt'];

/**
 * How much of a date its excerpt says. Models add a year that they guess, and complete "mars 2024" to its first or last day.
 * Undefined when the excerpt doesn't say the year. One that is written in words is taken as a whole.
 */
function precision_of(date: string, excerpt: string): DetectedDate['precision'] | undefined {
  const text = normalised_text(excerpt);
  const [year = '', month, day] = date.split('-');
  if (/\b(?:deux mil|mil neuf|mil huit)/.test(text)) return day ? 'jour' : month ? 'mois' : 'annee';
  const words: string[] = text.match(/\d+|\p{L}+/gu) ?? [];
  const has_number = (number: string) => words.some((word) => Number(word) === Number(number));
  // "12/03/24", "12 sept. 24"
  const has_short_year = () =>
    words.some((word, index) => word === year.slice(2) && words.slice(Math.max(0, index - 2), index).some(Number));
  if (!has_number(year) && !has_short_year()) return undefined;
  if (!month) return 'annee';
  const names = LOCALES.map((locale) =>
    normalised_text(new Date(date.slice(0, 7)).toLocaleDateString(locale, { month: 'long', timeZone: 'UTC' })),
  );
  const has_month = words.some((word) => word.length >= 3 && names.some((name) => name.startsWith(word)));
  if (!has_month && !has_number(month)) return 'annee';
  return day && (has_number(day) || (day === '01' && words.includes('premier'))) ? 'jour' : 'mois';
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
