/*
 * Checks in a browser how sheet edits reach their writers: waiting edits, refusals, failures,
 * confirmations, and the identity checks between host and projection. `Host` keeps the refusal and
 * error that the sheet reports and passes them back for display, while `document_sheet` builds the
 * document case on top of it. Writers are mocks that each test holds back, rejects or resolves to
 * set the order of events; the first test alone passes its write on to a real backend.
 */
import { type ReactNode, useState } from 'react';
import { expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render_screen } from '#e2e/component/render-screen.tsx';
import { open_firm } from '#e2e/component/test-firm.ts';
import { backend_client } from '#renderer/app/backend/client.ts';
import type { FieldDescriptor, Row } from '#renderer/core/views/model/types.ts';
import { get_projection } from '#renderer/manifest/projection-lookups.ts';
import { checked_record_table } from './projection-checks.ts';
import { ProjectionPatchField, ProjectionProcessDialog } from './projection-controls.tsx';
import { MetaLigneHorsGraphe, type MetaLigneHorsGrapheProps, RecordSheetField } from './projection-sheet.tsx';

const text = (key: string, label: string): FieldDescriptor => ({ key, label, type: 'text' });

/**
 * The members that `Host` has no default for stay required.
 */
type HostProps = Pick<MetaLigneHorsGrapheProps, 'module_id' | 'projection_id' | 'record_key' | 'champs' | 'row'> &
  Partial<MetaLigneHorsGrapheProps>;

/** A host that shows refusals and errors, and whose row never follows the writes. */
function Host(props: HostProps) {
  const [refus, set_refus] = useState<string | null>(null);
  const [error, set_error] = useState<Error | null>(null);
  // Spread before the props, so that a test can put its own spy in place of a callback.
  const callbacks = { on_refus: set_refus, on_erreur: set_error, on_ecriture: () => {}, on_en_cours: () => {} };
  return (
    <MetaLigneHorsGraphe
      valider_saisie={(_, valeur) => ({ ok: true, valeur })}
      {...callbacks}
      refus={refus}
      erreur={error?.message}
      {...props}
    />
  );
}

/**
 * The record key and the context's `id` must be equal, or the sheet's identity check would refuse
 * the host. The validation refuses one fixed text, wraps a tag in an array and trims the rest.
 */
function document_sheet(id: string, write: (inputs: Row) => unknown, more?: Partial<HostProps>): ReactNode {
  const row = { description: 'Ancienne', tags: [], categories_primary: [] };
  return (
    <Host
      module_id="documentation"
      projection_id="document_record"
      record_key={id}
      champs={[text('title', 'Titre'), text('description', 'Description'), text('tags', 'Étiquettes')]}
      row={{ ...row, title: 'Bail' }}
      writer_context={{ ...row, id, document_id: id }}
      writer_adapters={{ update_document_taxonomy: write }}
      valider_saisie={(key, value) =>
        value === 'trop long'
          ? { ok: false, motif: 'Texte trop long.' }
          : { ok: true, valeur: key === 'tags' ? [value] : String(value).trim() }
      }
      panels_in_inspector
      {...more}
    />
  );
}

/**
 * The label may stand anywhere after "Modifier"; an empty label therefore matches every edit
 * button.
 */
const edit_button = (label: string) => page.getByRole('button', { name: new RegExp(`^Modifier.*${label}`) });
/**
 * Waits for the button first, since it may be missing while an earlier editor closes. The single
 * textbox lookup relies on only one editor being open.
 */
async function enter(label: string, value: string) {
  await expect.element(edit_button(label)).toBeInTheDocument();
  (edit_button(label).element() as HTMLElement).click();
  await page.getByRole('textbox').fill(value);
  await userEvent.keyboard('{Enter}');
}

test('an edit made during a write waits for it, and does not set the first field back', async () => {
  const firm = await open_firm();
  const id = await firm.add_document({ title: 'Bail' });
  const slow = Promise.withResolvers<void>();
  // Held until `slow` resolves, then passed to the backend. A later call finds the promise already
  // resolved and goes straight through.
  const write = vi.fn(async (inputs: Row) => {
    await slow.promise;
    await backend_client.rpc('update_document_taxonomy', inputs).throwOnError();
  });
  const on_ecriture = vi.fn();
  await render_screen(document_sheet(id, write, { on_ecriture }), { firm });

  await enter('Description', 'Nouvelle');
  await enter('Étiquettes', 'bail');
  // The tags edit is already entered at this point, so a single call shows that it is waiting.
  expect(write).toHaveBeenCalledOnce();
  slow.resolve();
  await expect
    .poll(() => on_ecriture.mock.calls.map(([, context]) => context.field_key))
    .toEqual(['description', 'tags']);
  // The host's row still says "Ancienne", so the second write can only have the new description
  // from the first one. Sending the row's value would undo it.
  expect(write.mock.lastCall?.[0]).toMatchObject({ p_description: 'Nouvelle', p_tags: ['bail'] });
  expect(await firm.sql('select description from documents')).toEqual([{ description: 'Nouvelle' }]);
});

test('a failure stays on screen while the next edit is written, and a waiting edit keeps its own record', async () => {
  const [first, other] = [crypto.randomUUID(), crypto.randomUUID()];
  // Reassigned further down; the mock reads the variable at each call, so later writes wait on the
  // new promise.
  let slow = Promise.withResolvers<void>();
  // A write that carries the unchanged description returns at once; one with a new description
  // waits on `slow`.
  const write = vi.fn((inputs: Row) => (inputs.p_description === 'Ancienne' ? undefined : slow.promise));
  const screen = await render_screen(document_sheet(first, write));
  await enter('Description', 'Nouvelle');
  await enter('Étiquettes', 'bail');
  // While the focus is nowhere, a refusal would open the first editor again.
  await expect.element(edit_button('Étiquettes')).toHaveFocus();
  slow.reject(new Error('Serveur injoignable.'));
  // The second call is the waiting tags edit, which goes out although the first write failed. The
  // message must still be there after it.
  await expect.poll(() => write.mock.calls.length).toBe(2);
  await expect.element(page.getByText('Serveur injoignable.')).toBeVisible();

  slow = Promise.withResolvers<void>();
  await enter('Description', 'Encore');
  await enter('Étiquettes', 'cession');
  // The sheet now shows the other record while one write is running and one is waiting.
  await screen.rerender(document_sheet(other, write));
  slow.resolve();
  // Two calls from the first half and two from the second, all with the first record's id: the
  // waiting edit did not move to the record now shown.
  await expect.poll(() => write.mock.calls.map(([inputs]) => inputs.p_document_id)).toEqual(Array(4).fill(first));
});

test('a refusal says why and keeps the text; an unchanged value, or a field without writer, is not written', async () => {
  const [id, write] = [crypto.randomUUID(), vi.fn()];
  const screen = await render_screen(document_sheet(id, write));
  await enter('Description', 'trop long');
  await expect.element(page.getByText('Texte trop long.')).toBeVisible();
  await expect.element(page.getByRole('textbox')).toHaveValue('trop long');
  // Trimmed to "Ancienne", which equals the row's value, so it counts as unchanged and the refusal
  // goes away without a write.
  await page.getByRole('textbox').fill('Ancienne ');
  await userEvent.keyboard('{Enter}');
  await expect.element(page.getByText('Texte trop long.')).not.toBeInTheDocument();
  await expect.element(edit_button('Titre')).not.toBeInTheDocument();

  // A field placed in a group's foot, outside `champs`. It has the key of a writable field, and
  // can be edited through the sheet around it.
  const pied = <RecordSheetField descriptor={text('description', 'Résumé')} value="À part" />;
  const groups = { presentation: 'groups', group_props: { extras: { general: { pied } } } } as const;
  await screen.rerender(document_sheet(id, write, groups));
  await expect.element(edit_button('Résumé')).toBeInTheDocument();
  await screen.rerender(document_sheet(id, write, { ...groups, writer_adapters: undefined }));
  // The empty label looks for any edit button: without adapters none is left. The empty call list
  // covers the whole test, including the refused and the unchanged entries.
  expect([edit_button('').elements(), write.mock.calls]).toEqual([[], []]);
});

const MERGE = { module_id: 'settings', projection_id: 'manual_tag_merge' };
const MERGE_CONTEXT = { cible_id: 'b', motif: 'doublon', empreinte: 'e', retenir_equivalence: false };
const CONFIRMATION = {
  title: 'Fusionner ?',
  description: 'Sans retour.',
  confirm_label: 'Fusionner',
  confirm_phrase: 'OUI',
};

test('a confirmed write runs only once its phrase is typed, and shows its failure in the dialog', async () => {
  // Only the first call fails; the next one returns undefined and counts as a success.
  const merge = vi.fn().mockRejectedValueOnce(new Error('Étiquette disparue.'));
  await render_screen(
    <Host
      {...MERGE}
      record_key="a"
      champs={[text('source_id', 'Source')]}
      row={{}}
      writer_adapters={{ 'etiquettes.fusionner': merge }}
      valider_saisie={(_, valeur) => ({ ok: true, valeur, contexte: MERGE_CONTEXT, confirmation: CONFIRMATION })}
    />,
  );
  const dialog = page.getByRole('dialog', { name: 'Fusionner ?' });
  await enter('Source', 'x');
  // Cancelling drops "x"; the calls checked at the end must not contain it.
  await dialog.getByRole('button', { name: 'Annuler' }).click();
  await enter('Source', 'a');
  await expect.element(dialog.getByRole('button', { name: 'Fusionner' })).toBeDisabled();
  await dialog.getByRole('textbox').fill('OUI');
  await dialog.getByRole('button', { name: 'Fusionner' }).click();
  await expect.element(dialog.getByText('Étiquette disparue.')).toBeVisible();
  // The phrase is not typed again: the dialog stayed open with it after the failure.
  await dialog.getByRole('button', { name: 'Fusionner' }).click();
  await expect.element(dialog).not.toBeInTheDocument();
  // `p_source` is the entered value and `p_cible` comes from the validation's `contexte`.
  // `revectoriser` is in neither, so the projection's writer supplies it.
  const inputs = { p_source: 'a', p_cible: 'b', revectoriser: true };
  expect(merge.mock.calls.map(([given]) => given)).toMatchObject([inputs, inputs]);
});

test('a patch field hands over its patch when left; a process dialog cannot be dismissed during its run', async () => {
  const on_patch = vi.fn();
  const field = { module_id: 'settings', projection_id: 'firm_profile', field_key: 'denomination', value: 'Cabinet' };
  const screen = await render_screen(
    <ProjectionPatchField
      {...field}
      descriptor={text('denomination', 'Nom')}
      transformer={(value) => String(value).trim()}
      on_patch={on_patch}
    />,
  );
  await page.getByRole('textbox').fill('  ');
  await userEvent.tab();
  // The two spaces are trimmed to nothing and reach the patch as null. The second argument is the
  // value that the editor was opened with.
  expect(on_patch.mock.calls).toEqual([[{ p_champs: { denomination: null } }, 'Cabinet']]);

  const run = Promise.withResolvers<string>();
  const host = { on_open_change: vi.fn(), on_success: vi.fn(), on_error: vi.fn() };
  const writer = {
    field_key: 'source_id',
    value: 'a',
    context: MERGE_CONTEXT,
    writer_adapters: { 'etiquettes.fusionner': () => run.promise },
  };
  // The phrase is removed after the spread, so the confirm button can be used at once.
  await screen.rerender(
    <ProjectionProcessDialog open {...MERGE} {...CONFIRMATION} {...writer} {...host} confirm_phrase={undefined} />,
  );
  await page.getByRole('button', { name: 'Fusionner' }).click();
  await userEvent.keyboard('{Escape}');
  run.resolve('fait');
  await expect.poll(() => host.on_success.mock.calls).toEqual([['fait']]);
  // The single false comes from the success. Had Escape passed during the run, there would be two
  // calls.
  expect(host.on_open_change.mock.calls).toEqual([[false]]);
});

test('a host cannot show one record and write another', () => {
  const projection = get_projection('documentation', 'document_record');
  const host = { record_key: 'a', writer_context: { id: 'a' } };
  // Key "b" against a context id of "a" fails the identity check, which runs before the table
  // check.
  expect(() => checked_record_table(projection, { ...host, record_key: 'b' })).toThrow('Identité de fiche');
  // Here the identities agree, so the check goes on to the table, which differs from the declared
  // one.
  expect(() => checked_record_table(projection, { ...host, table: 'dossiers' })).toThrow('Table de fiche');
});
