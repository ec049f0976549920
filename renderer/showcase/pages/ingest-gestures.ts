/*
 * Operates the import dialog through its DOM controls, found by slot, as a user would. Staging
 * files and pasting text are single attempts that report whether the control was there, so a
 * caller can try again. Adding a matter is a chain of waits and clicks in which each step depends
 * on the one before.
 */
import { MANIFEST_TABLES } from '#renderer/manifest/module-lookups.ts';
import { by_slot, click, type_into, wait_for_element } from '../dom-driver.ts';

export const INGEST_DIALOG_SLOT = 'showcase-ingest-dialog';

const DIALOG = by_slot(INGEST_DIALOG_SLOT);

/**
 * Compares trimmed text and yields the first match, or undefined, which lets a waiting caller
 * probe again.
 */
const with_text = (selector: string, matches: (text: string) => boolean) =>
  [...document.querySelectorAll(selector)].find(({ textContent }) => matches(textContent.trim()));

/** Chooses files as the user would. Returns false while the dialog has no file input. */
export function stage_files_in_dialog(files: readonly File[]): boolean {
  const input = document.querySelector<HTMLInputElement>(`${DIALOG} input[type="file"]`);
  if (!input) return false;
  // A file input accepts only a FileList, and a DataTransfer can build one. Assigning it fires no
  // event, so the change event is dispatched by hand, and it must bubble to reach React's listener
  // at the root.
  const transfer = new DataTransfer();
  for (const file of files) transfer.items.add(file);
  input.files = transfer.files;
  input.dispatchEvent(new Event('change', { bubbles: true }));
  return true;
}

/** Returns false while the dialog has no text area. */
export function paste_text_in_dialog(text: string): boolean {
  const area = document.querySelector<HTMLTextAreaElement>(`${DIALOG} textarea`);
  if (area) type_into(area, text);
  return area !== null;
}

/** Creates a matter through the dialog's relation panel. Resolves to whether the relations line shows it in the end. */
export async function add_new_matter(name: string, signal: AbortSignal): Promise<boolean> {
  // The option is found by its exact visible label, so the label comes from the manifest.
  const table_label = MANIFEST_TABLES.find(({ id }) => id === 'dossiers')?.label;
  if (!table_label) return false;
  // An abort during the wait gives undefined, so the chain stops as if the element had not
  // appeared.
  const find = async <Found extends Element>(probe: () => Found | null | undefined) => {
    const element = await wait_for_element(probe);
    return signal.aborted ? undefined : element;
  };

  const plus = () => document.querySelector(`${DIALOG} ${by_slot('family-cell-plus')}`);
  const table_option = () => with_text(by_slot('relation-ajout-option-table'), (text) => text === table_label);
  if (!click(await find(plus)) || !click(await find(table_option))) return false;

  const input = await find(() => document.querySelector<HTMLInputElement>(by_slot('entity-picker-input')));
  if (!input) return false;
  type_into(input, name);

  // Excludes a disabled button, so the wait lasts until creation is possible.
  const create = () =>
    document.querySelector(`${by_slot('entity-picker-creer')}:not(:disabled, [aria-disabled="true"])`);
  if (!click(await find(create))) return false;
  const line = () => with_text(`${DIALOG} ${by_slot('lignes-de-famille-relations')}`, (text) => text.includes(name));
  return (await find(line)) !== undefined;
}
