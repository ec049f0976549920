import { ClassementError } from '#renderer/app/clients/classification.ts';
import { refusal_sentence } from '#renderer/app/errors/capability-error.ts';
import type { TextKey } from '#renderer/i18n/translate.ts';
import type { Translate } from '#renderer/i18n/use-translate.ts';

const REFUSAL_TEXTS = new Map<string, TextKey>([
  ['RETRAIT_RESERVE_AUX_PERSONNES', 'notebook.assistant.classification_forbidden'],
  ['forbidden', 'notebook.assistant.classification_forbidden'],
  ['auth_missing', 'notebook.assistant.classification_forbidden'],
  ['no_tenant', 'notebook.assistant.classification_forbidden'],
  ['PLAFOND_CLASSEMENT_DEPASSE', 'notebook.assistant.classification_limit'],
  ['CLASSEMENT_QUOTA_DEPASSE', 'notebook.assistant.classification_limit'],
  ['CLASSEMENT_ASSIGNATION_INTROUVABLE', 'notebook.assistant.classification_unavailable'],
  ['not_found', 'notebook.assistant.classification_unavailable'],
  ['RESSOURCE_EN_CORBEILLE', 'notebook.assistant.classification_unavailable'],
  ['CLASSEMENT_CONFLIT_REESSAYER', 'notebook.assistant.classification_conflict'],
]);

/** What to tell the user when the categories or tags of a row could not be saved. */
export function classification_error_text(error: unknown, t: Translate): string {
  const refusal = error instanceof ClassementError ? error : undefined;
  const known = refusal && REFUSAL_TEXTS.get(refusal.code);
  if (known) return t(known);
  return (refusal && refusal_sentence(refusal)) ?? t('notebook.assistant.classification_failed');
}
