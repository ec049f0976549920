/** Replaces what was typed as typing would: the browser's undo brings it back. */
export function put_back_text(control: HTMLInputElement | HTMLTextAreaElement, text: string): void {
  control.select();
  document.execCommand(text === '' ? 'delete' : 'insertText', false, text);
}
