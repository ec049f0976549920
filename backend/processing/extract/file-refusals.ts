import { type Refusal, type RefusalCode, refuse } from '../../http/refusals.ts';
import { type Fault, FILE_MAX_BYTES, type Format, TEXT_MAX_LENGTH, type Unreadable } from './outcomes.ts';

const FORMATS: Record<Format, { subject: string; invalid: RefusalCode; too_large: RefusalCode }> = {
  text: { subject: 'Ce fichier texte', invalid: 'invalid_input', too_large: 'payload_too_large' },
  pdf: { subject: 'Ce PDF', invalid: 'pdf_invalid', too_large: 'pdf_too_large' },
  docx: { subject: 'Ce document Word', invalid: 'docx_invalid', too_large: 'docx_too_large' },
  doc: { subject: 'Ce document Word', invalid: 'doc_invalid', too_large: 'doc_too_large' },
  html: { subject: 'Ce fichier HTML', invalid: 'html_invalid', too_large: 'html_too_large' },
};

const MILLION = 1_000_000;

/** For each fault, its code and the sentence that follows the subject. */
const FAULTS: Record<Fault, ['invalid' | 'too_large' | RefusalCode, string]> = {
  empty: ['invalid', 'ne contient aucun texte.'],
  scanned: ['pdf_no_text_layer', 'ne contient que des images : aucun texte ne peut en être lu.'],
  locked: ['invalid', 'est protégé par un mot de passe. Déposez-en une copie sans protection.'],
  damaged: ['invalid', 'est endommagé : son contenu ne peut pas être lu.'],
  too_old: ['invalid', 'est dans un format trop ancien (Word 95 ou antérieur). Enregistrez-le en .docx.'],
  embedded: [
    'invalid',
    'contient un autre fichier, dont le texte ne peut pas être lu. Enregistrez-le de nouveau avec Word, puis redéposez-le.',
  ],
  mislabelled: ['source_mismatch', 'n’en est pas un : son contenu ne correspond pas à son type.'],
  too_heavy: ['too_large', `dépasse la taille admise de ${FILE_MAX_BYTES / MILLION} Mo.`],
  too_long: ['too_large', `contient plus de ${TEXT_MAX_LENGTH / MILLION} millions de caractères. Scindez-le.`],
  inflating: ['too_large', 'est trop volumineux une fois ouvert pour être lu. Scindez-le.'],
  too_slow: ['too_large', 'demande trop de temps pour être lu. Scindez-le.'],
};

export function refusal_for(format: Format, { fault, characters }: Unreadable): Refusal {
  const [kind, sentence] = FAULTS[fault];
  const code = kind === 'invalid' || kind === 'too_large' ? FORMATS[format][kind] : kind;
  const lengths = characters && { markdown_chars: characters, limit_chars: TEXT_MAX_LENGTH };
  return refuse(code, `${FORMATS[format].subject} ${sentence}`, { retryable: false, fault, ...lengths });
}
