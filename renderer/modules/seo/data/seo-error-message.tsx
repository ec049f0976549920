/*
 * Draws the readable message of an error, either as bare text or inside an alert.
 */
import { error_user_message } from '#renderer/app/errors/capability-error.ts';
import { Message } from '#renderer/i18n/message.tsx';
import type { MessageDescriptor } from '#renderer/i18n/translate.ts';
import { InlineAlert } from '#renderer/ui/inline-alert.tsx';

type SeoErrorMessageProps = { error: Error | null | undefined; fallback?: string | MessageDescriptor };

export function SeoErrorMessage({ error, fallback }: SeoErrorMessageProps) {
  // `||` lets an empty message give way to the fallback as well, which `??` would not.
  const message = error_user_message(error) || fallback;
  return message ? <Message value={message} /> : null;
}

/** Draws nothing without an error. */
export function SeoErrorAlert({ slot, error, fallback }: SeoErrorMessageProps & { slot: string }) {
  // A fallback alone doesn't open the alert; it only fills in for an error without a message.
  if (!error) return null;
  return (
    <InlineAlert tone="error" slot={slot}>
      <SeoErrorMessage error={error} fallback={fallback} />
    </InlineAlert>
  );
}
