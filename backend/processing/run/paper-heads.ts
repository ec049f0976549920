import { normalised_text } from '../../database/normalised-text.ts';
import { type DetectedDate, MONTHS, number_of, read_date } from './written-dates.ts';

const DAY = String.raw`(?<date>(?:1 ?er|premier|\d\d?) (?:\d\d?|[a-z]+) \d{4}|\d{4} \d\d \d\d)`;
const dated = (before: string) => new RegExp(`^(?:${before}) ${DAY}$`);
const MONTH_OF_PAY = String.raw`(?<date>(?:\d\d|[a-z]+) \d{4})`;

type Paper = {
  /** How its title begins. */
  title: RegExp;
  /** The wording that can only give its own date. */
  label?: RegExp;
  /** Those that do so in its title or just below. Further down, they tell of an event, a payment, a delivery. */
  beside: RegExp;
};

const PAPERS: Paper[] = [
  ...['facture', 'avoir', 'note d honoraires', 'devis'].map((name) => ({
    title: new RegExp(`^${name}\\b`),
    label: dated(`date (?:de |du |d )(?:la |l )?${name.replace(/^.* |e$/g, '')}\\w*`),
    beside: dated(
      `${name}(?: (?:[a-z]{1,3}|acompte|solde|[a-z]*\\d\\w*)){0,6} (?:en date )?du|date(?: d emission)?|le`,
    ),
  })),
  {
    title: /^releve (?:de compte|bancaire)\b/,
    beside: dated('(?:releve [a-z ]+(?:n \\d+ )?)?(?:arrete )?(?:(?:periode )?du .{1,20} )?au'),
  },
  // A payslip is that of its month, whenever it was paid.
  {
    title: /^bulletin de (?:paie|paye|salaire)\b/,
    label: new RegExp(
      `^(?:periode|mois)(?: de paie)?(?: (?:du )?(?:1 ?er|01)(?: (?<from>\\w+ \\d{4}))?(?: au)? \\d\\d)? ${MONTH_OF_PAY}$`,
    ),
    beside: new RegExp(`^(?:bulletin de [a-z]+ )?(?:de |d )?${MONTH_OF_PAY}$`),
  },
];

/** What papers of business tell of, and notes about them hardly do. */
const SUMS = /\b(?:tva|ttc|ht|hors taxes?|total|net|solde|debit|credit)\b/;
/** Whoever writes about an invoice greets, or claims its payment. Those in dollars may give the month first. */
const ABOUT_ONE =
  /(?<!\p{L})(?:relance|impayée|sauf erreur|due par)(?!\p{L})|\$|^(?:bonjour|(?:chère? |mon |ma )?(?:madame|messieurs|monsieur|maître|confrère|consœur))[\p{L}, ]*,$/imu;
const ADDRESS = /\b(?:\d{5} [a-z]+|siret|siren|rcs|0\d(?: \d\d){4})\b/;
const MEETING = /\b(?:assemblee|reunion|convocation|invitation|visite)\b/;

/** Whether this text ends with the address of whoever writes a letter. */
export function ends_with_address(text: string): boolean {
  const lines = text.split('\n').map(normalised_text).filter(Boolean);
  return ADDRESS.test(lines.at(-1) ?? '') && !lines.some((line) => MEETING.test(line));
}

/** Labels with their value, which may stand between a title and its date. */
const DETAIL = /^(?:compte|n°|numéro)(?: n°)?(?: ?:| ?\d)/i;

/** A table of two columns is read as labels with their values; others tell of several things. */
const without_tables = (text: string) =>
  text
    .replace(/^\| -.*\n/gm, '')
    .replace(/^\| ([^|\n]*?)(?: ?:)? \| ([^|\n]*) \|$/gm, '$1 : $2')
    .replace(/^\|.*$/gm, '');

/** "Le Havre, le 3 mars 2026" */
const PLACE = /^\p{Lu}(?:(?! à )[\p{L}’' -]){1,30}, (?=le \d)/u;

/** "Brest, le 14 mars 2026 – Affaire : Le Gall" is two lines. */
const lines_of = (text: string) =>
  without_tables(text)
    .split(/\n+| [–—] (?!\d)/)
    .map((written) => ({ written, plain: normalised_text(written.replace(PLACE, '')) }))
    .filter(({ plain }) => plain);

const TOP_CHARACTERS = 1500;

/**
 * The date that an invoice, a payslip or another paper of business gives beside its title. That title begins the text or
 * follows an address: below anything else, it names a paper that this one is about.
 */
function date_of_business(text: string): DetectedDate | undefined {
  const top = lines_of(text.slice(0, TOP_CHARACTERS));
  const at = top.findIndex(({ plain }) => PAPERS.some(({ title }) => title.test(plain)));
  const paper = PAPERS.find(({ title }) => title.test(top[at]?.plain ?? ''));
  const is_title = at === 0 || ADDRESS.test(top[at - 1]?.plain ?? '');
  if (!paper || !is_title || !SUMS.test(normalised_text(text)) || ABOUT_ONE.test(text)) return undefined;

  const lines = lines_of(text).slice(at);
  const days = lines.flatMap(({ written, plain }, index) => {
    const before = lines[index - 1] ?? { written, plain };
    const is_beside = paper.title.test(before.plain) || DETAIL.test(before.written);
    const label = paper.label?.exec(plain);
    const match = label ?? (is_beside || paper.title.test(plain) ? paper.beside.exec(plain) : undefined);
    const { date = '', from = date } = match?.groups ?? {};
    const day = from === date && read_date(date);
    return day ? [{ ...day, written, is_own: !!label || is_beside }] : [];
  });
  const own = days.find(({ is_own }) => is_own);
  // Several papers in one file have no date of their own.
  if (!own || days.some(({ date }) => date !== own.date)) return undefined;
  const { date, precision, written } = own;
  return { date, precision, excerpt: text.includes(written) ? written : (written.split(' : ').at(-1) ?? '') };
}

const MAIL_LINE = /^(?:de|à|cci?|objet|sujet|envoyé(?: le)?|date|pièces? jointes?|importance) ?:/iu;
const ANY_DAY = new RegExp(DAY, 'g');
/** "3/12/2024, 9:41 AM" is a day of March, and "Date : 3/12/2024 à 14 h" that of a meeting. */
const SENT = new RegExp(`^(?:envoye|date)(?: le)? (?:[a-z]+ )?${DAY}(?!.* (?:[ap]m|h)$)`);

/** The date of an e-mail that begins the text. Printed ones may have the name of whoever printed them above. */
function date_of_mail(text: string): DetectedDate | undefined {
  const lines = without_tables(text.slice(0, TOP_CHARACTERS)).split('\n').filter(Boolean);
  const [first = ''] = lines;
  const start = MAIL_LINE.test(first) ? 0 : 1;
  const end = [...lines, ''].findIndex((line, at) => at >= start && !MAIL_LINE.test(line));
  const head = lines.slice(start, end);
  const has = (pattern: RegExp) => head.some((line) => pattern.test(line));
  const is_mail = has(/^de ?:/i) && has(/^envoyé|@/i);
  const has_owner = head.some((line) => /^(?:de|à|cc) ?:/i.test(line) && line.includes(first));
  if (!is_mail || (start === 1 && !has_owner)) return undefined;
  const sent = (written: string) => {
    const day = read_date(SENT.exec(normalised_text(written))?.groups?.['date'] ?? '');
    return day ? [{ ...day, excerpt: written }] : [];
  };
  const [date] = head.flatMap(sent);
  const is_latest = text
    .split(/\n+/)
    .filter((line) => /^(?:envoyé|date)|@| écrit/i.test(line))
    .flatMap((line) => Array.from(normalised_text(line).matchAll(ANY_DAY), ([day]) => read_date(day)?.date ?? ''))
    .every((day) => !date || day <= date.date);
  return is_latest && !/^sent ?:/im.test(text) ? date : undefined;
}

const DEED_OPENING = 150;
const OPENING = new RegExp(
  `^l an (?<year>(?:deux )?mil(?:le)?(?: (?!et|le)[a-z]+| et (?:un|onze))*)(?: et)? le (?:[a-z]+di |dimanche )?(?<day>\\d+|[a-z]+(?: [a-z]+){0,2}?) (?<month>${MONTHS.join('|')})\\b`,
);

/** Other papers quote or sum up a deed. */
const NOT_A_DEED = /\p{Ll}{2}[.!?]$|:|^(?:annexe|projet|résumé)(?!\p{L})/imu;

/** "L’an deux mil vingt-cinq, le vingt et un janvier" opens the deeds of notaries and bailiffs. */
function date_of_deed(text: string): DetectedDate | undefined {
  const at = text.slice(0, TOP_CHARACTERS).search(/^l.an (?:deux )?mil/im);
  if (at < 0 || NOT_A_DEED.test(text.slice(0, at))) return undefined;
  const opening = text.slice(at, at + DEED_OPENING);
  const { year = '', day = '', month } = OPENING.exec(normalised_text(opening))?.groups ?? {};
  const found = read_date(`${number_of(day)} ${month} ${number_of(year)}`);
  return found && { ...found, excerpt: opening.split('\n\n', 1)[0] ?? '' };
}

/** The date that a paper gives where those of its kind do: beside its title, in its opening formula or in its head. */
export const date_at_head = (text: string): DetectedDate | undefined =>
  date_of_deed(text) ?? date_of_mail(text) ?? date_of_business(text);
