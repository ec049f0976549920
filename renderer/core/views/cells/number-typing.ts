import type { ClipboardEvent, KeyboardEvent, SyntheticEvent } from 'react';
import { get_locale } from '#renderer/i18n/locale.ts';

/** A browser that runs in English drops the decimal comma of a French keyboard: "12,5" would become 125. */
function accept_decimal_comma(event: KeyboardEvent) {
  if (event.key !== ',' || event.ctrlKey || event.metaKey || get_locale().startsWith('en')) return;
  event.preventDefault();
  document.execCommand('insertText', false, '.');
}

/** The same for a pasted amount, such as "1 234,50" or "1.234,50". */
function paste_decimal_comma(event: ClipboardEvent) {
  const text = event.clipboardData.getData('text');
  if (!/^[^,]*,[^,.]*$/.test(text) || get_locale().startsWith('en')) return;
  event.preventDefault();
  document.execCommand('insertText', false, text.replace(/[\s.]/g, '').replace(',', '.'));
}

/** The browser steps a focused number under the wheel, unless it is read-only: scrolling must not change an amount. */
function ignore_wheel({ currentTarget: input }: SyntheticEvent<HTMLInputElement>) {
  input.readOnly = true;
  setTimeout(() => {
    input.readOnly = false;
  });
}

/** For every number field: amounts are typed and pasted as French writes them. */
export const NUMBER_TYPING = {
  onKeyDownCapture: accept_decimal_comma,
  onPaste: paste_decimal_comma,
  onWheel: ignore_wheel,
};
