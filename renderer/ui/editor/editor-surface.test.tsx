import { afterEach, expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { set_locale } from '#renderer/i18n/locale.ts';
import { EditorSurface, type EditorSurfaceProps } from './editor-surface.tsx';

const CONTRACT = `# Bail

Le *Preneur* paie 500 €, selon [l'annexe](https://exemple.fr/annexe.pdf) et <b>les usages</b>.

![Plan](plan.png) ![](sceau.png)

*   un
*   deux

| Lot | Prix |
|:----|-----:|
| A   |   10 |
`;

const area = page.getByRole('textbox', { name: 'Éditeur du corps du document' });
const save_button = page.getByRole('button', { name: /^Enregistre/ });
const tool = (name: string) => page.getByRole('toolbar').getByRole('button', { name, exact: true });

async function open_editor(props: Partial<EditorSurfaceProps> = {}) {
  const calls = { onSave: vi.fn(async () => {}), onCancel: vi.fn(), onSaved: vi.fn() };
  await render(<EditorSurface value={CONTRACT} {...calls} {...props} />);
  await expect.element(area).toBeVisible();
  return calls;
}

function paste(type: string, text: string) {
  const clipboardData = new DataTransfer();
  clipboardData.setData(type, text);
  area.element().dispatchEvent(new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true }));
}

afterEach(() => set_locale('fr'));

test('only a real change can be saved, and it changes nothing else', async () => {
  const { onSave, onSaved } = await open_editor();
  await page.getByText('deux').click();
  await expect.element(save_button).toBeDisabled();

  await userEvent.keyboard('{End} bis');
  await expect.element(save_button).toBeEnabled();
  await userEvent.keyboard('{Control>}z{/Control}');
  await expect.element(save_button).toBeDisabled();

  await userEvent.keyboard(' ter');
  await save_button.click();
  expect(onSave).toHaveBeenCalledExactlyOnceWith(CONTRACT.replace('deux', 'deux ter'));
  expect(onSaved).toHaveBeenCalledOnce();
});

test('links, images and HTML are shown and inert, and a copied paragraph takes their addresses along', async () => {
  const { onSave } = await open_editor();
  await expect.element(area.getByText('[image : Plan]')).toBeVisible();
  await expect.element(area.getByText('[image]')).toBeVisible();
  await expect.element(area.getByText('<b>les usages</b>')).toBeVisible();
  expect(area.element().querySelector('a, img[src], b')).toBeNull();
  expect(area.element().innerHTML).not.toContain('exemple.fr');

  await page.getByText("l'annexe").click();
  await userEvent.keyboard('{Home}{Shift>}{End}{/Shift}{Control>}c{/Control}{End}{Enter}{Control>}v{/Control}');
  await save_button.click();
  const line = "Le *Preneur* paie 500 €, selon [l'annexe](https://exemple.fr/annexe.pdf) et";
  expect(String(onSave.mock.lastCall).split(line)).toHaveLength(3);
});

test('an address typed or pasted stays plain text', async () => {
  const { onSave } = await open_editor({ value: 'voir\n' });
  await page.getByText('voir').click();
  await userEvent.keyboard('{End} https://exemple.fr/a_b ');
  paste('text/plain', 'et https://exemple.fr/c');
  await save_button.click();
  expect(onSave).toHaveBeenCalledWith('voir https://exemple.fr/a_b et https://exemple.fr/c\n');
});

/** Word-processor HTML: list markers as text, wrapped lines, padding, local images and anchors. */
const item = (level: number, sign: string, text: string) =>
  `<p class=MsoListParagraph style='text-indent:-18pt;mso-list:l0 level${level} lfo1'><![if !supportLists]><span
  style='mso-list:Ignore'>${sign}<span>&nbsp;&nbsp;&nbsp; </span></span><![endif]>${text}<o:p></o:p></p>`;
const PASTED = `<h1><a name="_Toc1">Objet</a></h1>
<p class=MsoNormal><span style='font-size:12pt'>Un loyer de <b>1&nbsp;200&nbsp;€</b>
par mois<a href="#_ftn1"><span>[1]</span></a><img src="file:///C:/Temp/image001.png"></span><o:p></o:p></p>
<p class=MsoNormal><o:p>&nbsp;</o:p></p>
<p><img src="https://exemple.fr/plan.png" alt="Plan"></p>
${item(1, '·', 'un')}${item(2, 'o', 'deux')}${item(1, '·', 'trois')}${item(1, '3.', 'quatre')}${item(1, '1.1', 'cinq')}
<table><tr><td><p>Lot</p><p>et prix</p></td><td><ul><li>a</li><li>b</li></ul></td></tr></table>
<p>Délai<span style="display:none;mso-hide:all"> (voir Paul)</span> de <span class="msoDel"><del>deux</del></span><span
 class="msoIns"><ins>trois</ins></span> mois.<span class="MsoCommentReference"><a href="#_msocom_1">[CA1]</a></span></p>
<div style="mso-element:comment-list"><hr><p class="MsoCommentText">[CA1]Client mécontent</p></div>`;

test('text pasted from a word processor keeps its words, lists and tables, without their leftovers', async () => {
  const { onSave } = await open_editor({ value: '' });
  await area.click();
  paste('text/html', PASTED);
  await save_button.click();
  expect(onSave).toHaveBeenCalledWith(
    [
      '# Objet',
      'Un loyer de **1\u00a0200\u00a0€** par mois[1]',
      '![Plan](https://exemple.fr/plan.png)',
      '- un\n  - deux\n- trois',
      '3. quatre',
      '1.1 cinq',
      '| Lot et prix | a b |\n| --- | --- |',
      'Délai de trois mois.',
    ].join('\n\n'),
  );
});

test('figures and signs are pasted as they stand', async () => {
  const { onSave } = await open_editor({ value: '' });
  await area.click();
  paste(
    'text/html',
    `<p>20 000<sup>1</sup> euros (art. L. 1235-3<span style="vertical-align: super"><a href="#n">2</a></span>), 45 m<sup>2</sup>, le
     1<sup>er</sup> mars, 950<sup>[3]</sup></p><table><tr><td>Quantité<td><p>2<p>150<tr><td>Prix<td>1<br>200,00</table><p>fin</p>`,
  );
  paste('text/plain', ' : 3 * 1 200 € * 2 = 7 200 €, n° _ 12 _, ~~ 5 ~~, 200 € * et 90 € *. * Hors taxes.');
  await save_button.click();
  expect(onSave).toHaveBeenCalledWith(
    [
      '20 000¹ euros (art. L. 1235-3²), 45 m², le 1er mars, 950[3]',
      '| Quantité | 2 ; 150 |\n| --- | --- |\n| Prix | 1 ; 200,00 |',
      'fin : 3 * 1 200 € * 2 = 7 200 €, n° _ 12 \\_, ~~ 5 \\~\\~, 200 € * et 90 € \\*. * Hors taxes.',
    ].join('\n\n'),
  );
});

test('a table stays in one piece, whatever is typed, pasted or inserted there', async () => {
  const { onSave } = await open_editor({ value: '| a | b |\n|---|---|\n| c | d |\n\nsuite\n' });
  await page.getByText('a', { exact: true }).click();
  await userEvent.keyboard('{End}1{Enter}2{Shift>}{Enter}{/Shift}');
  paste('text/html', '<p>3</p><ul><li>4</li></ul>');
  await page.getByText('b', { exact: true }).click();
  await userEvent.keyboard('{Home}--- ');
  await tool('Titre niveau 1').click();
  await tool('Liste à puces').click();
  await tool('Insérer un tableau').click();
  await userEvent.keyboard('après');
  await save_button.click();
  expect(onSave).toHaveBeenCalledWith(
    '| a1 | --- b |\n|---|---|\n| c23 ; 4 | d |\n\n| après |  |  |\n| --- | --- | --- |\n|  |  |  |\n|  |  |  |\n\nsuite\n',
  );
});

test('Backspace removes a row or a column that is selected whole, and otherwise only empties cells', async () => {
  const { onSave } = await open_editor({ value: '| a | b | c |\n|---|---|---|\n| d | e | f |\n| g | h | i |\n' });
  const select_from = async (text: string, arrow: string, count: number) => {
    await page.getByText(text, { exact: true }).click();
    await userEvent.keyboard(`{End}{Shift>}${`{${arrow}}`.repeat(count)}{/Shift}`);
  };
  for (const [text, arrow, count] of [
    ['g', 'ArrowRight', 1],
    ['d', 'ArrowRight', 2],
    ['b', 'ArrowDown', 1],
  ] as const) {
    await select_from(text, arrow, count);
    await userEvent.keyboard('{Backspace}');
  }
  await save_button.click();
  expect(onSave).toHaveBeenCalledWith('| a | c |\n|---|---|\n|  | i |\n');
});

test('the toolbar formats the selection and shows what applies there', async () => {
  const { onSave } = await open_editor({ value: 'un\n\ndeux\n' });
  await page.getByText('deux').click();
  await tool('Titre niveau 2').click();
  await expect.element(tool('Titre niveau 2')).toHaveAttribute('aria-pressed', 'true');
  await expect.element(tool('Titre niveau 1')).toHaveAttribute('aria-pressed', 'false');

  // The focus is back in the text: typing goes on there.
  await userEvent.keyboard('{End}{Enter}');
  await tool('Gras').click();
  await userEvent.keyboard('trois');
  await tool('Liste à puces').click();
  await userEvent.keyboard('{Enter}{Enter}');
  await tool('Insérer un tableau').click();
  await userEvent.keyboard('Lot');
  await expect.element(tool('Insérer un tableau')).not.toHaveAttribute('aria-pressed');

  await save_button.click();
  expect(onSave).toHaveBeenCalledWith(
    'un\n\n## deux\n\n- **trois**\n\n| Lot |  |  |\n| --- | --- | --- |\n|  |  |  |\n|  |  |  |\n',
  );
});

test('a failed save says why and keeps the text; meanwhile nothing can be typed or pressed', async () => {
  const answers = [Promise.withResolvers<void>(), Promise.withResolvers<void>()];
  const onSave = vi.fn(() => answers[onSave.mock.calls.length - 1]?.promise ?? Promise.resolve());
  const { onSaved, onCancel } = await open_editor({ value: 'texte', onSave });
  await area.click();
  await userEvent.keyboard('{End} ajouté');

  await save_button.click();
  await expect.element(save_button).toHaveTextContent('Enregistrement…');
  await expect.element(save_button).toBeDisabled();
  await expect.element(tool('Gras')).toBeDisabled();
  await expect.element(page.getByRole('button', { name: 'Annuler' })).toBeDisabled();
  await expect.element(area).toHaveAttribute('contenteditable', 'false');

  answers[0]?.reject(new Error(''));
  const alert = page.getByRole('alert');
  await expect.element(alert).toHaveTextContent("Échec de l'enregistrement. Réessayez.");
  set_locale('en');
  await expect.element(alert).not.toHaveTextContent('Échec');
  set_locale('fr');
  await expect.element(area).toHaveTextContent('texte ajouté');

  await save_button.click();
  await expect.element(alert).not.toBeInTheDocument();
  answers[1]?.reject(new Error('Le dossier est archivé.'));
  await expect.element(alert).toHaveTextContent('Le dossier est archivé.');
  expect(onSaved).not.toHaveBeenCalled();

  await page.getByRole('button', { name: 'Annuler' }).click();
  expect(onCancel).toHaveBeenCalledOnce();
});
