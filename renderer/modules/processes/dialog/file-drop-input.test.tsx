import { expect, onTestFinished, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { refuse_stray_files } from '#renderer/ui/file-drops.ts';
import { FileDropInput, type FileDropInputProps } from './file-drop-input.tsx';

const FILE = new File(['Texte'], 'bail.txt');
const FILE_ENTRY = { isFile: true, fullPath: '/Dossier/pièce.txt', file: (give: (file: File) => void) => give(FILE) };

/** Like a browser's, it gives its entries a hundred at a time. */
function folder(entries: object[]) {
  const left = [...entries];
  return {
    isDirectory: true,
    createReader: () => ({ readEntries: (give: (batch: object[]) => void) => give(left.splice(0, 100)) }),
  };
}

test.each<[string, Partial<FileDropInputProps>, number[], boolean]>([
  ['is walked to one file past the limit', { folder: { label: 'Dossier' }, file_limit: 200 }, [201], false],
  ['is walked whole without a limit', { folder: { label: 'Dossier' } }, [300], false],
  ['is refused where folders are not offered', {}, [], true],
  ['is ignored while disabled', { disabled: true }, [], false],
])('a dropped folder %s', async (_, props, counts, shows_error) => {
  const onFiles = vi.fn((_files: File[]) => undefined);
  const texts = { browse_label: 'Parcourir', file_aria_label: 'Fichiers', directory_error: 'Pas de dossier' };
  await render(<FileDropInput slot="zone" accept={['.txt']} onFiles={onFiles} {...texts} {...props} />);
  // A page cannot build the entry of a real folder.
  const entry = folder([folder(Array(150).fill(FILE_ENTRY)), ...Array(150).fill(FILE_ENTRY)]);
  const spy = vi.spyOn(DataTransferItem.prototype, 'webkitGetAsEntry').mockReturnValue(Object(entry));
  onTestFinished(() => spy.mockRestore());
  const dataTransfer = new DataTransfer();
  dataTransfer.items.add(FILE);
  page
    .getByText('Parcourir')
    .element()
    .dispatchEvent(new DragEvent('drop', { bubbles: true, dataTransfer }));
  await new Promise(requestAnimationFrame);
  await expect.poll(() => onFiles.mock.calls.map(([files]) => files.length)).toEqual(counts);
  await expect.element(page.getByRole('alert')).toHaveLength(Number(shows_error));
});

test('files are taken anywhere in the dialog, and opened nowhere else', async () => {
  refuse_stray_files();
  const onFiles = vi.fn();
  await render(
    <>
      <p>Ailleurs</p>
      <div role="dialog" aria-label="Ajouter">
        <FileDropInput slot="zone" accept={[]} onFiles={onFiles} browse_label="Parcourir" file_aria_label="Fichiers" />
        <p>Tableau</p>
      </div>
    </>,
  );
  const drop_on = (text: string, dataTransfer: DataTransfer) =>
    ['dragover', 'drop'].map((type) => {
      const event = new DragEvent(type, { bubbles: true, cancelable: true, dataTransfer });
      page.getByText(text).element().dispatchEvent(event);
      return event.defaultPrevented;
    });
  const [file, text] = [new DataTransfer(), new DataTransfer()];
  file.items.add(FILE);
  text.setData('text/plain', 'bail');
  expect([drop_on('Ailleurs', file), onFiles.mock.calls.length]).toEqual([[true, true], 0]);
  expect([drop_on('Tableau', file), onFiles.mock.calls.length]).toEqual([[true, true], 1]);
  expect([drop_on('Tableau', text), onFiles.mock.calls.length]).toEqual([[false, false], 1]);
});
