import { get_locale } from '#renderer/i18n/locale.ts';
import { format_message, type MessageDescriptor } from '#renderer/i18n/translate.ts';

/** An error whose message is a catalog text, read in the current language. */
export class MessageRefError extends Error {
  override readonly name = 'MessageRefError';
  readonly message_ref: MessageDescriptor;

  constructor(message_ref: MessageDescriptor) {
    super();
    this.message_ref = message_ref;
    Object.defineProperty(this, 'message', { get: () => format_message(message_ref, get_locale()) });
  }
}
