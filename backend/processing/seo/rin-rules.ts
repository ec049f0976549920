import {
  RIN_EXTRACT_MAX,
  RIN_FINDINGS_KEPT_MAX,
  type RinFindingInput,
  type RinForbiddenType,
} from '#contract/seo/coverage-and-findings.ts';

/**
 * The article of the lawyers' national regulation (RIN) under which each finding falls. Without its subdivisions, which
 * have been renumbered between editions.
 */
export const RIN_REFERENCES: Record<RinForbiddenType, string> = {
  superlatif: 'RIN, art. 10 (mention comparative)',
  promesse_resultat: 'RIN, art. 10 (publicité trompeuse)',
  temoignage_nominatif: 'RIN, art. 2 (secret professionnel) et art. 10',
  specialiste_sans_certificat: 'RIN, art. 10 (mention d’une spécialisation)',
  manipulation_classement: 'RIN, art. 10 (communication)',
};

/** Whether a finding keeps an article from being published. "Spécialiste" doesn't: the lawyer may have the certificate. */
export const is_blocking = ({ interdit_type }: Pick<RinFindingInput, 'interdit_type'>) =>
  interdit_type !== 'specialiste_sans_certificat';

const LAWYER = '(?:avocate?s?|cabinets?|équipes?|défenseurs?|pénalistes?|fiscalistes?)';
const SUCCESS = '(?:succès|réussite|victoires?|résultats?|gain de cause|relaxe|acquittement)';
const NAME = String.raw`(?:(?:M\.|Mme|Monsieur|Madame) \p{Lu}[\p{L}-]{1,40}|\p{Lu}\p{Ll}[\p{L}-]{1,40} \p{Lu}[\p{L}.-]{1,40})`;
const PRAISE = '(?:[Mm]erci|[Jj]e (?:le |la |les |vous )?recommande|[Gg]râce (?:à Maître|à Me|au cabinet))';

const rule = (type: RinForbiddenType, source: string, flags = 'i') => ({
  type,
  pattern: new RegExp(String.raw`(?<![\p{L}\d])(?:${source})(?![\p{L}\d])`, `gu${flags}`),
});

/**
 * Only the clear cases. Legal prose is full of "meilleur" and "garantie" ("dans les meilleurs délais", "garantie
 * décennale"), so each rule asks for the lawyer or the outcome beside the word.
 */
const RULES = [
  rule('superlatif', `meilleure?s? ${LAWYER}`),
  rule('superlatif', `${LAWYER} (?:le|la|les) plus (?:compétent|réputé|efficace|performant|reconnu|expérimenté)e?s?`),
  rule('superlatif', `${LAWYER} (?:est |reste )?(?:le |la )?(?:leader|numéro (?:1|un)|n° ?1|incontournables?)`),
  rule('superlatif', `(?:leader|numéro (?:1|un)|n° ?1) des ${LAWYER}|nous sommes les meilleurs`),
  rule('superlatif', '(?:expertise|expérience|compétence|savoir-faire) (?:inégalée?|incomparable|sans égale?)'),
  rule('promesse_resultat', `${SUCCESS} (?:est |sont )?(?:garantie?s?|assurée?s?)`),
  rule('promesse_resultat', String.raw`(?:garantissons|promettons)(?: \S+){0,3} ?(?:${SUCCESS}|gagner|obtenir)`),
  rule('promesse_resultat', String.raw`\d{2,3} ?% (?:de |d')(?:succès|réussite|(?:affaires|procès|dossiers) gagnée?s)`),
  rule('promesse_resultat', 'vous (?:gagnerez|êtes (?:sûre?s?|certaine?s?) de gagner)|gagn(?:ez|er) à coup sûr'),
  rule('promesse_resultat', 'satisfaite?s? ou remboursée?s?'),
  rule('temoignage_nominatif', String.raw`${PRAISE}[^»"”\n]{0,250}[»"”][ *_]{0,3}[—–(,-] ?${NAME}`, ''),
  rule('temoignage_nominatif', `${NAME}, (?:notre |ancienne? )?cliente? (?:du cabinet|depuis|satisfaite?)`, ''),
  rule('temoignage_nominatif', 'témoignages? de (?:nos|notre) cliente?s?|nos clients témoignent'),
  rule('specialiste_sans_certificat', `${LAWYER},? (?:est |sont )?(?:spécialistes?|spécialisée?s?)`),
  rule(
    'specialiste_sans_certificat',
    'spécialistes? (?:en|du|de la|des) (?:droit|divorces?|licenciements?|successions?)',
  ),
  rule(
    'manipulation_classement',
    String.raw`(?:classée?s?|élue?s?) (?:premi(?:er|ère)|1er|1re|n° ?1) (?:\S+ ){0,2}(?:${LAWYER}|Google)`,
  ),
  rule('manipulation_classement', `top ?\\d{1,3} des (?:meilleurs )?${LAWYER}|(?:premier|n° ?1) sur Google`),
  rule(
    'manipulation_classement',
    String.raw`avis[^.\n]{0,60}(?:5|cinq) étoiles[^.\n]{0,60}(?:remise|réduction|offerte?)`,
  ),
  // A list of keywords for search engines: "avocat Lyon, avocat Bron, avocat Vienne, avocat Givors".
  rule('manipulation_classement', String.raw`(?:avocats? [^,;|.\n]{2,40}[,;|] ?){3}avocats?`),
];

/** Warnings against such claims, as in "aucun résultat garanti", are no claims. */
const DENIAL = /(?:^| )(?:aucune?|sans|jamais|pas|ne|ni)(?: \S+){0,2} $/i;
const CONTEXT_MAX = 120;

/** Markdown that a reader doesn't see: emphasis, the brackets and the address of a link, soft hyphens. */
const UNSEEN = /\]\([^()\n]{0,2000}\)|[*_`~[\]\\\p{Cf}]/u;
/** What a reader sees as one space. A line that starts in lower case goes on with the sentence of the line before. */
const SPACE = /(?:[^\S\n]|&nbsp;|(?<!\n)\n(?=[*_[]{0,3}\p{Ll}))+/u;
const MARKUP = new RegExp(`(${SPACE.source})|${UNSEEN.source}|([’‘])`, 'gu');

/** A text as it reads once published, and for each of its characters the place that it has in the Markdown. */
function as_read(markdown: string): { plain: string; places: number[] } {
  const parts: string[] = [];
  const places: number[] = [];
  let from = 0;
  function keep(to: number) {
    if (from < to) parts.push(markdown.slice(from, to));
    while (from < to) places.push(from++);
  }
  for (const { index, 0: markup, 1: space, 2: apostrophe } of markdown.matchAll(MARKUP)) {
    keep(index);
    if (apostrophe || (space && parts.at(-1) !== ' ')) {
      parts.push(apostrophe ? "'" : ' ');
      places.push(index);
    }
    from = index + markup.length;
  }
  keep(markdown.length);
  return { plain: parts.join(''), places };
}

/** What the rules find in a text. Each extract is the sentence around a match, and `localisation` its place. */
export function find_by_rules(text: string): RinFindingInput[] {
  const { plain, places } = as_read(text);
  const findings = new Map<string, RinFindingInput>();
  for (const { type, pattern } of RULES) {
    for (const { index, 0: words } of plain.matchAll(pattern)) {
      const before = sentence_start(plain.slice(Math.max(0, index - CONTEXT_MAX), index));
      if (type === 'promesse_resultat' && DENIAL.test(before)) continue;
      const rest = /^[^.!?\n]*[.!?]?/.exec(plain.slice(index + words.length, index + words.length + CONTEXT_MAX));
      const start = places[index - before.length] ?? 0;
      const end = places[index + words.length + (rest?.[0].length ?? 0)] ?? text.length;
      // A cut may fall inside an emoji, half of which the database refuses.
      const extrait = text
        .slice(start, Math.min(end, start + RIN_EXTRACT_MAX))
        .replace(/\p{Cs}/gu, '\ufffd')
        .trimEnd();
      findings.set(`${type} ${start}`, {
        ...{ interdit_type: type, detecteur: 'regle', extrait, regle_ref: RIN_REFERENCES[type] },
        localisation: { start, end: start + extrait.length },
      });
    }
  }
  return [...findings.values()]
    .sort((one, other) => Number(is_blocking(other)) - Number(is_blocking(one)))
    .slice(0, RIN_FINDINGS_KEPT_MAX)
    .sort((one, other) => one.localisation.start - other.localisation.start);
}

/** What belongs to the current sentence at the end of a text, without Markdown's marks of a heading or a list. */
const sentence_start = (before: string) => before.replace(/^.*(?:[.!?] |\n)/s, '').replace(/^[\s#>*-]+/, '');
