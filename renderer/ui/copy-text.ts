/** Resolves to true when the text has reached the clipboard. */
export async function copy_text(text: string): Promise<boolean> {
  if (text === '') return false;
  try {
    await navigator.clipboard.writeText(text);
    return true;
  } catch {
    // The clipboard is missing or refuses.
    return copy_text_fallback(text);
  }
}

function copy_text_fallback(text: string): boolean {
  if (typeof document === 'undefined') return false;
  const focused = document.activeElement;
  const area = Object.assign(document.createElement('textarea'), { value: text, readOnly: true, tabIndex: -1 });
  area.setAttribute('aria-hidden', 'true');
  Object.assign(area.style, { position: 'fixed', top: '-1000px', opacity: '0' });
  try {
    // A dialog takes the focus back from anything outside it, and the command would then copy nothing.
    (focused?.closest('[role="dialog"]') ?? document.body).append(area);
    area.focus({ preventScroll: true });
    area.setSelectionRange(0, text.length);
    return document.execCommand('copy');
  } catch {
    return false;
  } finally {
    if (focused instanceof HTMLElement) focused.focus({ preventScroll: true });
    area.remove();
  }
}
