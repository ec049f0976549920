/*
 * Turns a refusal by the relations functions into an error that the page can show. The map picks a
 * reader by the back end's code, and the reader gets the back end's message. Most readers ignore
 * it and give a fixed text; two take a sentence or a date out of it.
 */
import { get_locale } from '#renderer/i18n/locale.ts';
import { describe_message, type TextKey, translate } from '#renderer/i18n/translate.ts';
import { type CapabilityErrorInfo, make_capability_error } from '../errors/capability-error.ts';

type RefusalReader = (message: string) => CapabilityErrorInfo;

/** The message for each refusal of the relations functions, by the back end's code. */
export const RELATIONS_ERROR_MAP: Readonly<Record<string, RefusalReader>> = {
  hors_contrat: out_of_contract,
  cible_introuvable: says('app.relations.target_not_found'),
  mode_invalide: says('app.relations.invalid_mode'),
  sans_type: says('app.relations.missing_type'),
  relation_arretee: stopped_relation,
  entite_en_corbeille: says('app.relations.entity_in_trash'),
  dossier_sans_arete: says('app.relations.matter_without_edge'),
};

export function relation_input_error(key: TextKey, parameters?: Record<string, unknown>): CapabilityErrorInfo {
  return make_capability_error('invalid_input', describe_message(key, parameters));
}

/**
 * Needs at least four characters before the colon, so a short word such as "ABC:" stays.
 */
const CODE_PREFIX = /^[A-Z][A-Z0-9_]{3,}:\s*/;
const CODE_PREFIXES_MAX = 4;

/** Takes codes such as "RELATION_REFUSED:" off the beginning of a sentence. */
export function strip_code_prefixes(text: string, fallback: string): string {
  let rest = text.trim();
  for (let count = 0; count < CODE_PREFIXES_MAX && CODE_PREFIX.test(rest); count += 1) {
    rest = rest.replace(CODE_PREFIX, '');
  }
  // Text made of codes alone ends up empty, and the fallback takes its place.
  return rest || fallback;
}

/**
 * Must stay a hoisted function declaration: the map above calls it while the module loads.
 */
function says(key: TextKey): RefusalReader {
  return () => relation_input_error(key);
}

/** The back end's message names the two records, so it is more useful than ours. */
function out_of_contract(message: string): CapabilityErrorInfo {
  const sentence = strip_code_prefixes(message, '');
  return sentence
    ? { code: 'invalid_input', message: sentence }
    : relation_input_error('app.relations.out_of_contract_refusal');
}

function stopped_relation(message: string): CapabilityErrorInfo {
  const day = /\b\d{4}-\d{2}-\d{2}\b/.exec(message)?.[0];
  if (day === undefined) return relation_input_error('app.relations.relation_stopped');
  return {
    code: 'invalid_input',
    // A getter, so the sentence and its date follow the locale at the time of reading.
    get message() {
      return translate('app.relations.relation_stopped_on', { date: short_date(day) });
    },
  };
}

function short_date(day: string): string {
  // A date without a time is parsed as midnight UTC; formatting in UTC too keeps the day from
  // slipping back in western time zones.
  const date = new Date(day);
  if (Number.isNaN(date.getTime())) return day;
  return new Intl.DateTimeFormat(get_locale(), { dateStyle: 'short', timeZone: 'UTC' }).format(date);
}
