import {
  RIN_EXTRACT_MAX,
  RIN_FINDINGS_KEPT_MAX,
  type RinFindingInput,
  type RinForbiddenType,
} from '#contract/seo/coverage-and-findings.ts';
import { CLAIM_PATTERNS, DENIAL } from './rin-claims.ts';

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
  for (const { type, pattern } of CLAIM_PATTERNS) {
    for (const { index, 0: words } of plain.matchAll(pattern)) {
      const before = sentence_start(plain.slice(Math.max(0, index - CONTEXT_MAX), index));
      if (type !== 'temoignage_nominatif' && DENIAL.test(before)) continue;
      const rest = /^[^.!?\n]*[.!?]?/.exec(plain.slice(index + words.length, index + words.length + CONTEXT_MAX));
      const start = places[index - before.length] ?? 0;
      const end = places[index + words.length + (rest?.[0].length ?? 0)] ?? text.length;
      // A cut may fall inside an emoji, half of which the database refuses.
      const extrait = text
        .slice(start, Math.min(end, start + RIN_EXTRACT_MAX))
        .replace(/\p{Cs}/gu, '\ufffd')
        .trimEnd();
      findings.set(`${type} ${start}`, {
        interdit_type: type,
        detecteur: 'regle',
        extrait,
        regle_ref: RIN_REFERENCES[type],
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
