import { SIGN_IN_AGAIN } from '#contract/kit/edge-error.ts';
import type { Identity } from '../database/transaction.ts';
import { refuse } from './refusals.ts';

/**
 * Anybody may have seen the link that opened such a session. Revoking it wouldn't undo what they had set up, nor take
 * back what they had read.
 */
export function require_password({ is_invited }: Identity): void {
  if (!is_invited) return;
  throw refuse('refus_metier', 'Choisissez d’abord votre mot de passe, en ouvrant le lien de votre invitation.');
}

/** Whoever finds a browser open may not make what would still be there after its owner has changed the password. */
export function require_recent_sign_in({ is_recent_sign_in }: Identity): void {
  if (is_recent_sign_in) return;
  const sentence =
    'Reconnectez-vous, puis recommencez : par sécurité, cette action n’est possible que peu après une connexion.';
  throw refuse('refus_metier', sentence, SIGN_IN_AGAIN);
}
