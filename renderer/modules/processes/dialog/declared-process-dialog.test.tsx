/*
 * Browser tests that mount the declared process dialog by process id and drive it as a user would,
 * through fields, options, rows and buttons. `show` renders it with mocked callbacks and hands
 * these back, so a test can assert on what the caller of the dialog receives. Where a test firm is
 * opened, the effects are also checked behind the screen, through client calls or SQL. Local
 * source and writer adapters replace parts of a process where a test needs known rows or its own
 * write.
 */
import { StrictMode } from 'react';
import { expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { slot } from '#e2e/component/find-elements.ts';
import { render_screen } from '#e2e/component/render-screen.tsx';
import { open_firm, type TestFirm } from '#e2e/component/test-firm.ts';
import { get_cle_plateforme_ia } from '#renderer/app/clients/ai-providers.ts';
import { category_create, list_category_relations } from '#renderer/app/clients/classification.ts';
import { source_entry_name } from '#renderer/core/processes/process-files.ts';
import { value_or_throw } from '#renderer/core/processes/writer-adapters.ts';
import type { Row } from '#renderer/core/views/model/types.ts';
import { ProcessusConfirmeDeclare } from './declared-process-dialog.tsx';
import type { ProcessusConfirmeDeclareProps as Props, SourceAdapter } from './dialog-props.ts';

/**
 * Later spreads win: `given` overrides the defaults and the mocks, and `more` overrides `given`.
 * `update` starts again from `given` each time, so a prop passed to one update is forgotten by the
 * next: after `open: false`, an update that does not mention `open` shows the dialog again.
 */
async function show(process_id: string, given: Partial<Props> = {}, firm?: TestFirm) {
  const callbacks = { onOpenChange: vi.fn(), onSuccess: vi.fn(), onError: vi.fn(), onDraftChange: vi.fn() };
  const dialog = (more?: Partial<Props>) => (
    <StrictMode>
      <ProcessusConfirmeDeclare
        {...{
          process_id,
          open: true,
          slot: 'form',
          context: { role: 'admin', entry: {} },
          ...callbacks,
          ...given,
          ...more,
        }}
      />
    </StrictMode>
  );
  const screen = await render_screen(dialog(), { firm });
  const update = (more: Partial<Props>) => screen.rerender(dialog(more));
  // Reads the rows of the latest draft report, and gives undefined while none has been made. Tests
  // poll it where the report may still be on its way.
  return { ...callbacks, update, draft_rows: (): Row[] => callbacks.onDraftChange.mock.lastCall?.[0].rows };
}

/**
 * The query runs at each call, so a helper built on it must be called again to find an element
 * that appeared later. When nothing matches, the head element stands in, because elementLocator
 * needs an element.
 */
const by_css = (selector: string) => page.elementLocator(document.querySelector(selector) ?? document.head);
const submit = () => by_css('[type="submit"]');
const button = (name: string | RegExp) => page.getByRole('button', { name });
const upload = (...names: string[]) => by_css('#form-file').upload(names.map((name) => new File(['Texte'], name)));

/**
 * Gives one row for each source, in order. The name 'copie.txt' is the one that comes back as a
 * duplicate with two choices; any other file is ready at once. Tests steer the outcome through the
 * file names they upload.
 */
const prepare_import: SourceAdapter = async (sources) => ({
  rows: sources.map((source) => {
    const label = source_entry_name(source);
    const duplicate = { state: 'duplicate', reason_code: 'duplicate', choices: ['skip', 'import_anyway'] } as const;
    return {
      source,
      label,
      values: { title: label },
      decision: label === 'copie.txt' ? duplicate : { state: 'ready' },
    };
  }),
});

test('a category is created under its parent, unless its name is taken', async () => {
  const firm = await open_firm();
  const parent = value_or_throw(await category_create('Maritime', ''));
  const options = { categories: [{ value: parent.id, label: 'Maritime' }] };
  const given = { options, existing_values: ['Pêche'] };
  const { onSuccess, onOpenChange } = await show('category_create_with_parent', given, firm);
  // The empty label alone must hold the submit button back, before any name has been compared.
  await expect.element(submit()).toBeDisabled();
  // 'Pêche' is the taken name, so the alert appears only if the comparison ignores case, accents
  // and surrounding spaces.
  await by_css('#form-label').fill(' peche ');
  await expect.element(page.getByRole('alert')).toBeVisible();
  await expect.element(submit()).toBeDisabled();

  // The back end knows a name that the screen does not: its refusal is shown and the form stays.
  await by_css('#form-label').fill('Maritime');
  await submit().click();
  await expect.poll(() => slot('form-erreur')?.textContent).toMatch(/existe/);
  await by_css('#form-label').fill(' Fret ');
  await page.getByRole('combobox').click();
  await page.getByRole('option', { name: 'Maritime' }).click();
  await submit().click();
  await expect.poll(() => onOpenChange.mock.calls).toEqual([[false]]);
  expect(onSuccess.mock.calls).toMatchObject([[{ ok: true }]]);
  // The new category's id is known only from the outcome, and the relation check below needs it as
  // `child_id`.
  const [{ value }] = onSuccess.mock.calls[0] ?? [];
  // ' Fret ' was typed with spaces around it, so this also proves that the stored label is
  // trimmed.
  expect(value.label).toBe('Fret');
  expect(value_or_throw(await list_category_relations())).toContainEqual(
    expect.objectContaining({ parent_id: parent.id, child_id: value.id }),
  );
});

test('a later step that fails reaches the caller as a failure, and the first step is not offered again', async () => {
  const firm = await open_firm();
  // A random id belongs to no category, so the creation of 'Fret' succeeds and the link to its
  // parent then fails.
  const options = { categories: [{ value: crypto.randomUUID(), label: 'Supprimée entre-temps' }] };
  const { onSuccess, onOpenChange } = await show('category_create_with_parent', { options }, firm);
  await by_css('#form-label').fill('Fret');
  await page.getByRole('combobox').click();
  await page.getByRole('option', { name: 'Supprimée entre-temps' }).click();
  await submit().click();
  // The close request is what keeps the first step from being offered again: a form left open
  // would invite a second 'Fret'.
  await expect.poll(() => onOpenChange.mock.calls).toEqual([[false]]);
  // A partial failure arrives through onSuccess, not onError. The outcome has `ok: false` but
  // still carries the category that was created, next to the error of the step that failed.
  expect(onSuccess.mock.calls).toMatchObject([
    [{ ok: false, value: { label: 'Fret' }, step_error: expect.any(Error) }],
  ]);
});

test('a typed text is published as the new version of a document', async () => {
  const firm = await open_firm();
  const document_id = await firm.add_document({ title: 'Bail' });
  // Stands in for the declared writer. The typed text reaches it as a File in the row, so it has
  // to be read before the call, and the existing `document_id` is what makes the call a new
  // version.
  const republish_document = async ({ file, title }: Row) =>
    firm.call('ingest-document', {
      title,
      content_markdown: file instanceof File && (await file.text()),
      document_id,
    });
  await show(
    'document_republish',
    {
      context: { document_id, entry: {} },
      creation: { submit_text: true, initial_metadata: true, required_fields: ['title'] },
      initial_row_values: { title: 'Bail révisé' },
      process_adapters: { republish_document },
    },
    firm,
  );
  // No file is uploaded and the text is not added as a source first: `submit_text` lets the submit
  // button send it directly.
  await by_css('#form-text').fill('Le loyer est révisé chaque année.');
  await submit().click();
  await expect.poll(() => slot('form-result-0')?.textContent).toBe('Ajouté');
  expect(slot('process-file-badge')?.textContent).toContain('source.txt');
  // The comparison covers the whole table, so it would fail if 'Bail' had stayed beside a second
  // document instead of being replaced.
  expect(await firm.sql('select title, content_markdown from documents')).toEqual([
    { title: 'Bail révisé', content_markdown: 'Le loyer est révisé chaque année.' },
  ]);
});

test('a failed run forgets the secret, keeps the other values and tells nothing of the cause', async () => {
  const { onError } = await show('seo_site_connect', {
    initial_values: { url: 'pas une adresse', name: 'Site', wp_application_password: 'ancien' },
    field_states: { wordpress_secret: { secret_defined: false } },
  });
  const secret = () => document.querySelector<HTMLInputElement>('[type="password"]')?.value;
  // An initial value was given for this field, yet it must not be put into the input.
  expect(secret()).toBe('');
  await by_css('[type="password"]').fill('s3cret');
  await submit().click();
  await expect.element(page.getByRole('alert')).toHaveTextContent('Le traitement a échoué côté serveur. Réessayez.');
  // The caller gets the internal error code while the screen shows the general sentence above. The
  // input must be empty again by then, so a retry needs the secret to be typed anew.
  expect([secret(), onError.mock.calls]).toEqual(['', [[new Error('secret_write_failed')]]]);
  await expect.element(by_css('#form-name')).toHaveValue('Site');
});

test('a confirmation shows the parts that its context calls for, runs and closes', async () => {
  const { onOpenChange } = await show('platform_key_disable', {
    context: { role: 'admin', actif: false, choice_usages: 'la recherche' },
  });
  await expect.element(page.getByRole('dialog')).toHaveTextContent('la recherche');
  await button('Désactiver').click();
  await expect.poll(() => onOpenChange.mock.calls).toEqual([[false]]);
  // The state is read back through the client, so the test does not rest on the dialog's closing
  // alone.
  expect(await get_cle_plateforme_ia()).toEqual({ ok: true, value: false });
});

test('a batch is a table whose duplicates are settled below it; a close request acts once; reopening starts clean', async () => {
  const labels = { name_label: 'Fichier', state_label: 'État', ready_label: 'Prêt', refused_label: 'Refusé' };
  const { onOpenChange, update, draft_rows } = await show('document_ingest_batch', {
    creation: { table: { ...labels, width: '70rem', remove_label: 'Retirer {name}' } },
    source_adapters: { prepare_import },
  });
  await upload('bail.txt', 'copie.txt', 'note.txt');
  // The two radios are the 'skip' and 'import_anyway' choices of copie.txt; the two ready files
  // add none.
  await expect.element(page.getByRole('radio')).toHaveLength(2);
  // One undecided duplicate blocks the whole batch, even though the other two rows are ready.
  await expect.element(submit()).toBeDisabled();
  await page.getByRole('radio').first().click();
  await expect.element(submit()).toBeEnabled();
  await page.getByRole('row', { name: /note.txt/ }).hover();
  await button('Retirer note.txt').click();
  // Three uploads less the removed note.txt leave two rows: a duplicate that has been settled
  // still counts in the draft.
  expect(draft_rows()).toHaveLength(2);

  // Returning exactly false refuses the close, so the draft must still hold its two rows after the
  // request.
  onOpenChange.mockReturnValue(false);
  await update({ close_request: 1 });
  await expect.poll(() => onOpenChange.mock.calls).toEqual([[false]]);
  expect(draft_rows()).toHaveLength(2);
  // `close_request` keeps the value 1 while the dialog closes and opens again. An unchanged value
  // is no new request, so the callback count stays at 1, while the draft comes back empty.
  await update({ close_request: 1, open: false });
  await update({ close_request: 1 });
  expect([draft_rows(), onOpenChange.mock.calls.length]).toEqual([[], 1]);
});

test('a row is linked to a company of the directory, from its sheet and from its table cell', async () => {
  const firm = await open_firm();
  // The company has to exist in the directory before the dialog opens its search, or 'acme' would
  // find nothing.
  await firm.call('entites/creer', {
    nature: 'personne_morale',
    chemin: 'creation',
    payload: { denomination: 'Acme Fret' },
  });
  const given = { source_adapters: { prepare_import }, creation: { relations: { table_search: true } } };
  const { draft_rows } = await show('document_ingest_batch', given, firm);
  await upload('bail.txt');
  await button('Ajouter à Relations').click();
  await page.getByRole('option', { name: /morales|Sociétés/ }).click();
  // The keys go to whatever has focus, so this step also relies on the search field being focused
  // once the kind of target is chosen.
  await userEvent.keyboard('acme');
  await page.getByRole('option', { name: /Acme Fret/ }).click();
  await page.getByRole('option', { name: /mentionne/i }).click();
  const link = { type_code: 'mentions', cible: { designation: 'Acme Fret' } };
  await expect.poll(draft_rows).toMatchObject([{ relations: [link] }]);

  await upload('note.txt');
  const row = page.getByRole('row', { name: /note.txt/ });
  await row.hover();
  await row.getByRole('button', { name: /Relations/ }).click();
  await userEvent.keyboard('acme');
  // The table cell offers relation and company together as one option, whereas the sheet above
  // asks for the company first and the relation after it.
  await page.getByRole('option', { name: /mentionne.*Acme Fret/i }).click();
  // A click on the title leaves the cell's editor, after which the draft is expected to hold the
  // link.
  await page.getByRole('heading', { name: 'Ajouter un document' }).click();
  await expect.poll(draft_rows).toMatchObject([{ relations: [link] }, { relations: [link] }]);

  // A cell that holds a link keeps it when another is added, and does not offer it again.
  const linked = page.getByRole('row', { name: /bail.txt/ });
  await expect.element(linked).toHaveTextContent(/mentionne.*Acme Fret/);
  await linked.hover();
  await linked
    .getByRole('button', { name: /Relations/ })
    .last()
    .click();
  await userEvent.keyboard('acme');
  await expect.element(page.getByRole('option', { name: /auteur/ })).toBeVisible();
  // The visible 'auteur' option shows that the results have arrived, so the absence of 'mentionne'
  // is not just a list still loading.
  expect(page.getByRole('option', { name: /mentionne/ }).query()).toBeNull();
  await page
    .getByRole('option', { name: /Acme Fret/ })
    .first()
    .click();
  await page.getByRole('heading', { name: 'Ajouter un document' }).click();
  // The order matters: the earlier link stays first and the new one follows. Only the target of
  // the second is compared, as the first option offered may have any remaining type.
  await expect.poll(() => draft_rows()[0]?.relations).toMatchObject([link, { cible: link.cible }]);
});

test('a proposal is accepted into its field, or rejected for good', async () => {
  // Both proposals aim at the same list field, so accepting one must not bring in the other.
  const proposals = ['bail', 'loyer'].map((tag) => ({
    key: tag,
    field: 'tags',
    label: tag,
    reason: 'Vu ailleurs',
    value: tag,
  }));
  const { draft_rows } = await show('document_ingest_single', {
    creation: { initial_metadata: true, proposals },
    field_states: { tags: {} },
    source_adapters: { prepare_import },
  });
  // The rejection happens before any file is uploaded, which is possible because
  // `initial_metadata` shows a draft row from the start.
  await page.getByRole('group', { name: /loyer/ }).hover();
  await button(/Refuser.*loyer/).click();
  await upload('bail.txt');
  await page.getByRole('group', { name: /bail/ }).hover();
  await button(/Approuver.*bail/).click();
  await expect.poll(draft_rows).toMatchObject([{ tags: ['bail'] }]);
  // 'loyer' was never accepted, so an empty result also proves that its rejection survived the
  // upload.
  expect(slot('form-proposal')).toBeNull();
});
