import { capitalized } from '#contract/kit/letter-forms.ts';
import { normalised_text } from '../../database/normalised-text.ts';
import { phrase_counter } from './words.ts';

/** Beyond this a text is a list or a code, whose names would flood the approvals. */
const READ_CHARACTERS = 400_000;
const QUOTED_MAX = 200;
const IDENTIFIER_MIN = 9;

/** Clues in a text by which records are looked for. */
export type Clues = {
  /** Each once, with a space between them. */
  words: string;
  identifiers: string[];
  quoted: string[];
};

const all_matches = (text: string, pattern: RegExp) => [
  ...new Set(Array.from(text.matchAll(pattern), (match) => match[1] ?? match[0])),
];

export function read_clues(markdown: string): Clues {
  const text = markdown.slice(0, READ_CHARACTERS);
  const all = (pattern: RegExp) => all_matches(text, pattern);
  const quoted = all(/[«“"]\s?([^«»“”"\n]{8,500}?)\s?[»”"]/gu).slice(0, QUOTED_MAX);
  return {
    words: [...new Set(normalised_text(text).split(' '))].join(' '),
    identifiers: all(/\b[A-Z]{0,2}\d{2,14}(?:[ \u00a0\u202f.]\d{2,14}){0,5}\b/g)
      .map((identifier) => identifier.replace(/\W/g, ''))
      .filter(({ length }) => length >= IDENTIFIER_MIN),
    quoted: quoted.flatMap((title) => [title, capitalized(title)]),
  };
}

const STREETS = 'rue av avenue bd boulevard quai impasse allée square'.split(' ');
const PLACES = 'place chemin cours pont'.split(' ');
const NAMED_PLACES = [
  ...STREETS,
  ...PLACES,
  ...'parc lycée collège école hôpital clinique stade gymnase salle résidence'.split(' '),
];
/** These words and what may stand between them and the name: "rue du Général ". */
const after_any = (words: string[]) =>
  String.raw`(?<!\p{L})(?:${words.flatMap((word) => [word, capitalized(word), word.toUpperCase()]).join('|')})\.?` +
  String.raw`(?: (?:de|du|la|des|(?:[Gg]énéral|[Mm]aréchal|[Dd]octeur|[Pp]résident)(?=\s)))* `;
/** Streets and schools bear the names of people, and "Anne-Marie Martin" isn't Marie Martin. */
const NAMESAKES = new RegExp(
  String.raw`(?:${after_any(NAMED_PLACES)}|(?:\p{Ll}|JEAN|MARIE|ANNE|PIERRE)[-‑])(\p{Lu}[\p{L}’'-]*(?: \p{Lu}[\p{L}’'-]*){0,2})`,
  'gu',
);
/** A company may be called like a street: "12, rue de Siam". Without a number, "le cours de Siam" is rather its share price. */
const STREET_NAME = new RegExp(
  String.raw`(?:${after_any(STREETS)}|(?<=\d,? )${after_any(PLACES)})\p{Lu}[\p{L}\d]+`,
  'gu',
);
/** Between two capitals, these words tell a company from a person: "Facture Norvelia", "Garage Norvelia", "Sophie Norvelia". */
const BEFORE_A_COMPANY =
  `Société Cabinet Agence Banque Groupe Entreprise Garage Maison Crédit Assurances? Transports Établissements Ets
  Boulangerie Menuiserie Pharmacie Librairie Restaurant Hôtel Clinique Imprimerie Éditions Laboratoires? Résidence
  Facture Avoir Devis Contrat Bail Convention Protocole Dossier Affaire Litige Compte Courrier Lettre Client Fournisseur
  Entre Contre Pour Par Chez Les? La Et À De Avec Selon`.split(/\s+/);
/** A company's name inside a sentence; in "Sophie Garnier" and "M. Garnier" the last word names a person. */
const PROPER_NOUN = new RegExp(
  String.raw`(?<=[\p{L},:»)] |[’'(])(?<!(?<!\p{L})(?!(?:${BEFORE_A_COMPANY.join('|')}) )(?:\p{Lu}\p{Ll}{1,30}|M\.) )\p{Lu}[\p{L}\d]+`,
  'gu',
);

/** Where a name may go on: "García López", "Martin d’Arc", "Maupas & Associés", "SCI Alba 2". */
const WITHIN_A_NAME = /(?<=[\p{L}\d])(?: (?:& )?|[’'‑-])(?=[\p{L}\d])/gu;
/** Marks a word that may go on with the one before. As a letter it stays with it. */
const GOES_ON = 'ǁ';
const LONGER_MAX = 8;

/** Returns a function that counts how often a name stands in a text, but not inside a longer one of the directory. */
function name_counter(text: string, names: ReadonlySet<string>): (name: readonly string[]) => number {
  const words = normalised_text(text.replace(WITHIN_A_NAME, ` ${GOES_ON}`)).split(' ');
  const plain = words.map((word) => word.replace(GOES_ON, ''));
  return phrase_counter(plain, (start, end) => {
    for (let next = end; next < end + LONGER_MAX && words[next] !== plain[next]; next += 1) {
      if (names.has(plain.slice(start, next + 1).join(' '))) return false;
    }
    return true;
  });
}

/** Which of these names appear in a text: a single word only if it is written with a capital inside a sentence. */
export function find_names(markdown: string, names: readonly string[]): string[] {
  const text = markdown.slice(0, READ_CHARACTERS);
  const known = new Set(names);
  const count = name_counter(text, known);
  const namesakes = Array.from(text.matchAll(NAMESAKES), ([, name]) => name).join(' 0 ');
  const count_namesakes = name_counter(namesakes, known);
  const proper_nouns = new Set(all_matches(text.replace(STREET_NAME, 'Rue'), PROPER_NOUN).map(normalised_text));
  return names.filter((name) => {
    const phrase = name.split(' ');
    if (phrase.length > 1) return count(phrase) > count_namesakes(phrase);
    return name.length > 3 && proper_nouns.has(name) && count(phrase) > 0;
  });
}
