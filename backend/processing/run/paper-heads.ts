import { normalised_text } from '../../database/normalised-text.ts';
import { type DetectedDate, MONTHS, number_of, read_date } from './written-dates.ts';

type Line = { written: string; plain: string };

const DAY = String.raw`(?<date>(?:1 ?er|premier|\d\d?) (?:\d\d?|[a-z]+) \d{4}|\d{4} \d\d \d\d)`;
/** By whom it was made, or the hour. */
const AFTERWARDS = String.raw`(?: par .*)?(?: (?:a )?[012]?\d(?: h)? [0-5]\d(?: [0-5]\d)?)?`;
const own = (before: string, after = '') => new RegExp(`^(?:${before}) ${DAY}${after}$`);

const NUMBER = String.raw`(?: (?:n|no|numero|d acompte|de solde|pro ?forma|[a-z]{1,3}|[a-z]*\d\w*)){0,6}`;
const ISSUED = `(?:emis|edite|etabli)e?(?: a [a-z ]{2,40})? le|(?:date d )?(?:emission|edition|etablissement)(?: du)?`;

const WITH_PLACE = own('le');

type Paper = {
  /** How its title begins. */
  title: RegExp;
  /** The wordings of the date that is its own, the most telling first. */
  dates: RegExp[];
  /** Those that count only just below the title. */
  near?: RegExp;
};

/** A paper that bears its number: its name may stand before its date. */
const numbered = (name: string): Paper => ({
  title: new RegExp(`^(?:(?:n|numero) (?:de |d )?)?${name}\\b`),
  dates: [
    own(`${name}${NUMBER} (?:en date )?(?:du|le)`),
    own(
      `(?:${name} )?(?:${ISSUED})|date(?: (?:de |du |d )(?:la |l )?(?:${name.replace(/^.* /, '')}|facturation))?`,
      AFTERWARDS,
    ),
  ],
  near: WITH_PLACE,
});

const INVOICES = ['facture', 'avoir', 'note d honoraires'].map(numbered);
const OTHER_PAPERS: Paper[] = [
  ...['devis', 'quittance', 'bon de commande', 'bon de livraison', 'note de frais', 'appel de fonds'].map(numbered),
  {
    title:
      /^(?:recu\b(?! (?:le|de|par|ce)\b)|note (?:interne|de service)|avis d (?:echeance|impot|arret)|compte rendu)\b/,
    dates: [own(`${ISSUED}|date`, AFTERWARDS)],
  },
  {
    title: /^(?:releve (?:au|bancaire)|(?:releve|extrait) d[eu] (?:sous )?compte|decompte)\b/,
    dates: [
      own(`(?:releve|decompte)?(?: de compte)?${NUMBER}(?: ?arrete)?(?: ?du .{1,20})? ?au`),
      own(ISSUED, AFTERWARDS),
    ],
    near: own('date'),
  },
  {
    title: /^extrait (?:k ?bis|d acte|d immatriculation|du registre)\b/,
    dates: [own(`${ISSUED}|delivre a [a-z ]{2,40} le|a jour au`)],
  },
  {
    title: /^(?:calcul|conditions|demandes|diagnostic|etat|evaluation|releve|tableau)\b/,
    dates: [],
    near: own(`(?:tableau [\\w ]{0,30})?(?:${ISSUED})|version (?:applicable|en vigueur) au`, AFTERWARDS),
  },
  // A payslip is that of its month, whenever it was paid.
  {
    title: new RegExp(`^bulletin d(?:e (?:paie|paye|salaire)|e? ?(?:${MONTHS.join('|')}))\\b`),
    dates: [
      /^(?:(?:bulletin(?: de (?:paie|paye|salaire))?|periode|mois|paie)(?: de paie)? (?:de |d )?)?(?:du \d[\w ]{0,20} )?(?<date>(?:\d\d|[a-z]+) \d{4})$/,
    ],
  },
];

/** Whoever writes about an invoice does so in sentences, and hardly names its sums. */
const SUMS = /\b(?:tva|ttc|ht|hors taxes?|total|net a payer|reste a payer)\b/;
const UNPAID = /\b(?:relance|sauf erreur|impayee?s?|(?:reste|demeure) due|due par|contestee?|annulee?)\b/;
const GREETING =
  /^(?:bonjour|(?:chère? |mon |ma )?(?:madame|messieurs|monsieur|maître|confrère|consœur))[\p{L}, ]*,$/iu;
const IS_PROSE = /\p{Ll}{2}[.!?]$/mu;

/** Above a title or within it, these words tell of another paper, or of a claim that names one. */
const ABOUT_ANOTHER =
  /\b(?:relance|rappel|demeure|impayee?s?|retard|litige|sinistre|objet|motif|annexes?|jointe?s?|pieces?|copie|exemple|modele|specimen|projet|liste|recapitulatif|chronologie|requete|assignation|conclusions|memoire|dire|notes|observations|analyse|commentaires?|consultation|signification|commandement|ordre|resiliation|plainte|opposition|dossier|affaire|bordereau|lettre|creances?|annulee?|contrat|avenant|convention|protocole|remboursement|paiement|reglement|virement|ecritures?|bonjour|(?:contest|reclam|transmi|transfer)\w*)\b/;
const ADDRESS = /\b(?:\d{5} [a-z]+|tel|telephone|siret|siren|rcs|0\d(?: \d\d){4})\b/;
const NAMES =
  /^(?:[\p{Lu}\d][^\s:]*|de|du|des|la|les?|et|&)(?: (?:[\p{Lu}\d][^\s:]*|d[’']\p{Lu}\S*|de|du|des|la|les?|et|&))*$/u;

const may_be_letterhead = (above: readonly Line[]) =>
  above.every(({ written, plain }) => !ABOUT_ANOTHER.test(plain) && !IS_PROSE.test(written));
const has_address = (above: readonly Line[]) => above.some(({ plain }) => ADDRESS.test(plain));

/** Whether whoever writes gives an address in this text, and nothing else. */
export function is_letterhead(text: string): boolean {
  const lines = lines_of(text);
  return may_be_letterhead(lines) && has_address(lines);
}

/** "Selon devis signé", then "Date : …" */
const HAS_A_DATE_TOO = /\b(?:devis|commande|livraison|contrat|intervention|prestation|sinistre|facture)\b/;
const NEAR_LINES = 5;
const OF_A_SERVICE = /montant|total|prix|d[ée]signation|libell[ée]|prestation|d[ée]bit|motif|opération/i;

/** A table of two columns, or of one row, is read as labels with their values; others tell of several things. */
const without_tables = (text: string) =>
  text
    .replace(/^\|(.*)\|\n\| -.*\n\|(.*)\|$(?!\n\|)/gm, (table, names: string, values: string) => {
      const [labels, cells] = [names.split('|'), values.split('|')];
      if (labels.length < 3 || OF_A_SERVICE.test(names)) return table;
      return labels.map((label, column) => `${label} : ${cells[column]}`).join('\n');
    })
    .replace(/^\| -.*\n/gm, '')
    .replace(/^\| ([^|\n]*) \| ([^|\n]*) \|$/gm, (_, label: string, value: string) =>
      /\d{4}$/.test(label) ? `${label}\n${value}` : `${label.replace(/ ?:$/, '')} : ${value}`,
    )
    .replace(/^\|.*$/gm, '');

const TOP_CHARACTERS = 1500;
const top_of = (text: string) => without_tables(text.slice(0, TOP_CHARACTERS));

/** "Le Havre, le 3 mars 2026" */
const PLACE = /^\p{Lu}(?:(?! à )[\p{L}’' -]){1,30}, (?=le \d)/u;

/** "Facture n° 118 Date : 03/03/2026 Échéance : 02/04/2026" is three lines. */
const lines_of = (text: string): Line[] =>
  text
    .split(
      /\n+| [–—] | (?=Date(?: [\p{L}’']{1,12}){0,3} ?:)|(?<=\d{4}) (?=\p{Lu}\p{L}{2,12}(?: [\p{L}’']{1,12}){0,3} ?:)/u,
    )
    .map((line) => line.trim())
    .map((written) => ({ written, plain: normalised_text(written.replace(PLACE, '')) }))
    .filter(({ plain }) => plain);

/** The date that an invoice, a payslip or another paper of business gives beside its title. */
function date_of_business(text: string): DetectedDate | undefined {
  const top = lines_of(top_of(text));
  const find_title = (papers: Paper[]) => top.findIndex(({ plain }) => papers.some(({ title }) => title.test(plain)));
  const papers = find_title(INVOICES) < 0 ? OTHER_PAPERS : INVOICES;
  const at = find_title(papers);
  const paper = papers.find(({ title }) => title.test(top[at]?.plain ?? ''));
  const above = top.slice(0, at);
  if (!paper || !may_be_letterhead(top.slice(0, at + 1)) || above.some(({ plain }) => WITH_PLACE.test(plain)))
    return undefined;
  if (!has_address(above) && !above.every(({ written }) => NAMES.test(written))) return undefined;
  if (papers === INVOICES && IS_PROSE.test(text) && !SUMS.test(normalised_text(text))) return undefined;
  const below = lines_of(without_tables(text))
    .slice(at)
    .filter((line, index, lines) => {
      const before = lines[index - 1]?.plain ?? '';
      return !line.plain.startsWith('date ') || paper.title.test(before) || !HAS_A_DATE_TOO.test(before);
    });
  if (below.some(({ written, plain }) => UNPAID.test(plain) || GREETING.test(written))) return undefined;

  const find_dates = (lines: readonly Line[], pattern: RegExp) =>
    lines.flatMap(({ written, plain }) => {
      const dated = read_date(pattern.exec(plain)?.groups?.['date'] ?? '');
      const excerpt = text.includes(written) ? written : (written.split(' : ').at(-1) ?? '');
      return dated ? [{ ...dated, excerpt }] : [];
    });
  const found = [
    ...paper.dates.map((pattern) => find_dates(below, pattern)),
    paper.near ? find_dates(below.slice(0, NEAR_LINES), paper.near) : [],
  ].find(({ length }) => length > 0);
  // Several papers in one file have no date of their own.
  return found?.every(({ date }) => date === found[0]?.date) ? found[0] : undefined;
}

const MAIL_LINE =
  /^(?:de|from|à|to|cci?|objet|sujet|subject|envoyé(?: le)?|sent|date|pièces? jointes?|importance) ?:/iu;
const SENT = new RegExp(`^(?:envoye|date)(?: le)? (?:[a-z]+ )?${DAY}`);

/** The date of an e-mail that begins the text. Printed ones may have the name of whoever printed them above. */
function date_of_mail(text: string): DetectedDate | undefined {
  const lines = top_of(text).split('\n').filter(Boolean);
  const [first = ''] = lines;
  const start = MAIL_LINE.test(first) ? 0 : 1;
  const end = [...lines, ''].findIndex((line, at) => at >= start && !MAIL_LINE.test(line));
  const head = lines.slice(start, end);
  const has = (pattern: RegExp) => head.some((line) => pattern.test(line));
  const is_mail = has(/^(?:de|from) ?:/i) && has(/^(?:objet|subject|envoyé|sent)|@/i);
  const has_owner = head.some((line) => /^(?:de|from|à|to|cc) ?:/i.test(line) && line.includes(first));
  if (!is_mail || (start === 1 && !has_owner)) return undefined;
  const sent = (written: string) => {
    const dated = read_date(SENT.exec(normalised_text(written))?.groups?.['date'] ?? '');
    return dated ? [{ ...dated, excerpt: written }] : [];
  };
  const [date] = head.flatMap(sent);
  return date &&
    text
      .split(/\n+/)
      .flatMap(sent)
      .every((other) => other.date <= date.date)
    ? date
    : undefined;
}

const DEED_OPENING = 150;
const YEAR = '(?<year>(?:deux )?mil(?:le)?(?: (?!et|le)[a-z]+| et un)*)';
const MONTH = `(?<month>${MONTHS.join('|')})`;
const DAY_IN_WORDS = String.raw`le (?<day>\d+|[a-z]+(?: [a-z]+){0,3}?)`;
const OPENINGS = [
  new RegExp(`^l an ${YEAR}(?: et)? ${DAY_IN_WORDS} ${MONTH}\\b`),
  new RegExp(`^${DAY_IN_WORDS} ${MONTH} ${YEAR}$`),
];

/** "L’an deux mil vingt-cinq, le vingt et un janvier" opens the deeds of notaries and bailiffs. */
function date_of_deed(text: string): DetectedDate | undefined {
  const at = text.slice(0, TOP_CHARACTERS).search(/^(?:l.an (?:deux )?mil|le [^\n]{3,40} deux mil[^\n]*$)/im);
  if (at < 0 || IS_PROSE.test(text.slice(0, at))) return undefined;
  const opening = text.slice(at, at + DEED_OPENING);
  const [line = ''] = opening.split('\n', 1);
  const {
    year = '',
    day = '',
    month,
  } = OPENINGS[0]?.exec(normalised_text(opening))?.groups ?? OPENINGS[1]?.exec(normalised_text(line))?.groups ?? {};
  const dated = read_date(`${number_of(day)} ${month} ${number_of(year)}`);
  return dated && { ...dated, excerpt: opening.split('\n\n', 1)[0] ?? '' };
}

/** The date that a paper gives where those of its kind do: beside its title, in its opening formula or in its head. */
export const date_at_head = (text: string): DetectedDate | undefined =>
  date_of_deed(text) ?? date_of_mail(text) ?? date_of_business(text);
