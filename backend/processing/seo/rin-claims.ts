import { RIN_FORBIDDEN_TYPES, type RinForbiddenType } from '#contract/seo/coverage-and-findings.ts';

// Every repetition below has a limit, so that no text can hold the back end up.

const LAWYER = '(?:avocate?s?|cabinets?|équipes?|défenseurs?|pénalistes?|fiscalistes?)';
const FIRM = String.raw`(?:nous|(?:notre|nos|maître|me) [\p{L}-]{1,40}|${LAWYER})`;
const WORD = String.raw`(?: [^\s.!?]{1,40})`;
/** What stands between the firm and its verb. A denial or another clause ends it. */
const THEN = String.raw`(?: (?!(?:que|qui|dont|où|si|ne|pas|jamais|sans|aucune?|ni) |qu'|n')[^\s.!?,;:]{1,40}){0,8}`;

/** "Le meilleur de Lyon", but not "le meilleur moyen". */
const BEST = String.raw`(?:meilleure?s?(?= (?:des|dans|pour|sur) |(?! \p{L}{3}))|plus (?:compétent|réputé|efficace|performant|reconnu|expérimenté|qualifié|brillant)e?s?|leaders?|numéro (?:1|un)|n° ?1|(?:la|une) référence|incontournables?)`;
const COLLEAGUES = '(?:confrères|concurrents|autres avocats|autres cabinets)';

const CASES = '(?:affaires?|procès|dossiers?|litiges?|recours)';
const VICTORY = '(?:succès|réussite|victoires?|gain de cause|relaxe|acquittement|non-lieu)';
const OUTCOME = `(?:${VICTORY}|résultats?|indemnisation|annulation|gagner|d'obtenir|obtenir)`;
const GUARANTEES = '(?:garanti(?:t|r|ssons|ssent)|promet(?:tre|tons|tent)?)';

const NAME = String.raw`(?:(?:M\.|Mme|Monsieur|Madame) \p{Lu}[\p{L}-]{1,40}|\p{Lu}\p{Ll}[\p{L}-]{1,40} \p{Lu}[\p{L}.-]{1,40})`;
const PRAISED =
  "(?:formidable|excellent|exceptionnel|extraordinaire|professionnel|réacti[fv]|compétent|efficace|humain|parfait|super|génial|à l'écoute)";
const HELPED = '(?:sauvé|obtenu|aidé|défendu|accompagné|soutenu)';
const PRAISE = `(?:${[
  '[Mm]erci|[Rr]emercie|[Rr]ecommande|[Gg]râce (?:à Maître|à Me|au cabinet)',
  String.raw`(?:[Aa]vocat|[Cc]abinet|[ÉEé]quipe|Maître|Me )[^»"”\n]{0,80}(?:${PRAISED}|${HELPED})`,
  String.raw`${PRAISED}[^»"”\n]{0,40}(?:avocat|cabinet|équipe|Maître)`,
].join('|')})`;

/**
 * Only the clear cases. Legal prose is full of "meilleur" and "garantie" ("dans les meilleurs délais", "garantie
 * décennale"), so each pattern asks for the lawyer or the outcome beside the word.
 */
const CLAIMS: Record<RinForbiddenType, string[]> = {
  superlatif: [
    `meilleure?s? ${LAWYER}`,
    `${LAWYER} (?:le |la |les )?${BEST}`,
    String.raw`${LAWYER}(?: [\p{L}-]{1,40}){0,3}, (?:le |la )?${BEST}`,
    `${FIRM}${THEN} (?:est|sont|sommes|reste|restons|être|parmi|comme)(?: parmi| toujours)? (?:le |la |les |l'une? des )?${BEST}`,
    `(?:leader|numéro (?:1|un)|n° ?1) des ${LAWYER}`,
    '(?:leader(?: incontestée?)?|(?:le|la) (?:numéro (?:1|un)|n° ?1)) (?:du|en) (?:droit|divorce|contentieux)',
    `premi(?:er|ère) (?:cabinet|équipe)(?= (?:de |du |d'|en ))`,
    `(?:expertise|expérience|compétence|savoir-faire|${LAWYER}) (?:est |sont )?(?:inégalée?s?|incomparables?|sans égale?|hors pair|d'exception)`,
    `(?:plus|moins|mieux)${WORD}{0,3} (?:que |qu')(?:[\\p{L}']{1,20} ){0,3}${COLLEAGUES}`,
    `(?:contrairement|à la différence)${WORD}{0,2} (?:d')?${COLLEAGUES}`,
    `aucune? autre ${LAWYER} ne (?:vous|saura|fera)`,
  ],
  promesse_resultat: [
    `(?:${VICTORY}|résultats?) (?:(?:est |sont |vous est )?(?:garantie?s?|assurée?s?)|est certaine?)`,
    `${GUARANTEES} (?:votre|vos) ${VICTORY}`,
    `${FIRM}${THEN} (?:${GUARANTEES}|vous assur(?:e|ons|ent))${WORD}{0,3}? ${OUTCOME}`,
    "nous vous (?:le |la |les |l')(?:garantissons|promettons|assurons)|c'est (?:garanti|promis) ?!",
    `nous (?:ferons (?:annuler|condamner)|(?:obtiendrons|gagnerons)${WORD}{0,2}? (?:${VICTORY}|${CASES}))`,
    `vous (?:gagnerez(?: (?:votre|le|ce) ${CASES}|(?= ?[.!]))|êtes (?:sûre?s?|certaine?s?|assurée?s?) de gagner)`,
    `(?:gagn|récupér|obten|obtien|évit)(?:ez|er|ir|erez|drez)${WORD}{0,4} à coup sûr`,
    `${FIRM}${THEN} obtiendra (?:votre |la |un )?${VICTORY}`,
    `${FIRM}${THEN} (?:gagn|obt(?:en|ien))(?:e|t|ons|ent|nent) (?:toujours|systématiquement)`,
    `${FIRM} (?:n'avons|n'a|n'ont) (?:encore )?jamais perdu (?:une?|de|le moindre|la moindre|aucune?) ${CASES}`,
    'nous ne perdons jamais',
    'satisfaite?s? ou remboursée?s?',
    // Rates. That of a mediation or of an exam is no promise.
    String.raw`\d{2,3} ?% (?:de |d')(?:succès|réussite|victoires?|${CASES} gagnée?s)`,
    `${VICTORY}${WORD}{0,3} 100 ?%`,
    String.raw`(?:${FIRM}${THEN} |(?<![\p{L}\d,:;] )(?:avec )?(?:un |notre )?)taux de (?:réussite|succès|victoire)(?:(?: [^\s\d.!?]{1,12}){0,4} \d{2,3}| (?:exceptionnel|record|inégalé|imbattable))`,
    `${CASES} sur (?:dix|10|cent|100) gagnée?s`,
    String.raw`${FIRM}${THEN} (?:gagn|remport)(?:e|ons|ent|é)${WORD}{0,3} (?:\d{2,3} ?%|sur (?:dix|10|cent|100))`,
    String.raw`(?:% de nos|nos \p{L}{1,20} sur (?:dix|10|cent|100))${THEN} (?:gagnée?s?|gagnent|gain de cause|succès|victoire|favorable|relaxée?s?|acquittée?s?)`,
  ],
  temoignage_nominatif: [
    '[Tt]émoignages? de (?:nos|notre) cliente?s?|[Nn]os clients témoignent|[Aa]vis clients? ?: ?[«"“]',
    String.raw`(?<!★)★{3,5}[^\n]{0,250} ${NAME}`,
    `${NAME}, (?:notre |ancienne? )?cliente? (?:du cabinet|depuis|satisfaite?)`,
    `${NAME} témoigne ?: ?[«"“]|(?:[Aa]vis|[Tt]émoignage) de ${NAME} ?:`,
    // The client is named after the words, or before them.
    String.raw`${PRAISE}[^»"”\n]{0,250}(?:[»"”][ *_]{0,3}[—–(,-]?|\n[\n> ]{0,5}[—–]) ?${NAME}`,
    String.raw`${NAME}[^.\n:«"“]{0,40}: ?[«"“][^»"”\n]{0,100}${PRAISE}`,
  ],
  specialiste_sans_certificat: [
    String.raw`(?:${LAWYER}|(?:maître|me)(?: [\p{L}-]{1,40}){1,2}|nous),? (?:est |sont |sommes )?(?:spécialistes?|spécialisée?s?)`,
    'spécialistes? (?:en|du|de la|des) (?:droit|divorces?|licenciements?|successions?)',
  ],
  manipulation_classement: [
    String.raw`(?:classée?s?|élue?s?) (?:premi(?:er|ère)|1er|1re|n° ?1) (?:\S+ ){0,2}(?:${LAWYER}|Google)`,
    String.raw`top ?\d{1,3} des (?:meilleurs )?${LAWYER}`,
    '(?:premi(?:er|ère)s?(?: (?:position|place|page|résultat))?|n° ?1) (?:sur|de) Google',
    String.raw`(?:avis|laissez|donnez|mettez|notez)[^.\n]{0,60}(?:5|cinq) étoiles[^.\n]{0,60}(?:remise|réduction|offerte?)`,
    // A list of keywords for search engines: "avocat Lyon, avocat Bron, avocat Vienne, avocat Givors".
    String.raw`(?:avocats? [^,;|.\n]{2,40}[,;|] ?){3}avocats?`,
  ],
};

export const CLAIM_PATTERNS = RIN_FORBIDDEN_TYPES.flatMap((type) =>
  CLAIMS[type].map((source) => ({
    type,
    // A name is known by its capitals.
    pattern: new RegExp(
      String.raw`(?<![\p{L}\d])(?:${source})(?![\p{L}\d])`,
      type === 'temoignage_nominatif' ? 'gu' : 'giu',
    ),
  })),
);

/** At the end of what precedes a claim: a warning against it, as in "aucun résultat garanti". */
export const DENIAL = /(?:^| )(?:aucune?|sans|jamais|pas|ne|ni|interdite?|impossible)(?: [^\s,;:]+){0,2} $/i;
