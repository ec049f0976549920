/*
 * Drives the generated table of companies in a real browser page against a test firm. The tests
 * seed records through the client calls or SQL, mount the table with show, and act on it mostly by
 * keyboard. They then check the screen, the stored rows or both. Much of the suite concerns bad
 * timing: late answers, lost answers, and records that a colleague changes or deletes while they
 * are on screen. Data that the first display needs has to be added before show is called.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { lose_next_answer } from '#e2e/component/lost-answer.ts';
import { render_screen } from '#e2e/component/render-screen.tsx';
import { open_firm, type TestFirm } from '#e2e/component/test-firm.ts';
import { entites_creer } from '#renderer/app/clients/directory.ts';
import { LocalInspectorHost } from '#renderer/core/records/inspector/local-inspector.tsx';
import { set_fullscreen_handoff } from '#renderer/core/views/host/fullscreen-handoff.ts';
import { ViewStateIdentityContext, write_view_state } from '#renderer/core/views/saved/view-state.ts';
import { module_table } from '#renderer/manifest/table-lookups.ts';
import type { GeneratedTableProps } from '../sql/sql-table-props.ts';
import { GeneratedTable } from './generated-table.tsx';
import { name_variant_list, write_variant_list } from './name-variant-calls.ts';
import { default_generated_view, generated_system_views } from './use-generated-table.ts';

/**
 * Looked up from the manifest, so the tests run on the real declaration of the table and not on a
 * made-up one.
 */
const COMPANIES = module_table('annuaire', 'legal_persons');

/**
 * Members of `more` are spread last, so they extend the payload and would replace the name if they
 * held one too.
 */
async function add_company(denomination: string, more: object = {}): Promise<string> {
  return (await entites_creer({ nature: 'personne_morale', chemin: 'creation', payload: { denomination, ...more } }))
    .noeud_id;
}

/**
 * The viewport and the height of the container are fixed, so that the layout doesn't depend on the
 * machine. The inspector host surrounds the table because the record sheets open from it.
 */
async function show(firm: TestFirm, props: Partial<GeneratedTableProps> = {}) {
  await page.viewport(1400, 900);
  return render_screen(
    <div style={{ height: 800, display: 'flex' }}>
      <LocalInspectorHost>
        <GeneratedTable table={COMPANIES} {...props} />
      </LocalInspectorHost>
    </div>,
    { firm },
  );
}

/**
 * Lays the given settings over the default view, so a test states only what it changes. The id and
 * name are fixed: one such view per test is expected.
 */
function view_with(config: object) {
  const base = default_generated_view(COMPANIES);
  return { id: 'v', name: 'Vue', source: 'perso', canDelete: false, config: { ...base, ...config } } as const;
}

/**
 * Focuses the button and presses Enter instead of clicking, which lets the focus tests use it too.
 * The wait comes first because element() looks at the page once and doesn't wait for the button to
 * appear.
 */
async function press(button: ReturnType<typeof page.getByRole>) {
  await expect.element(button).toBeInTheDocument();
  button.element().focus();
  await userEvent.keyboard('{Enter}');
}

/**
 * Relies on the preview button being the last one in its row; an action placed after it would be
 * pressed instead.
 */
const preview = (name: string) => page.getByRole('row').filter({ hasText: name }).getByRole('button').last();

test('a refused cell keeps what was typed and says why; the correction is stored', async () => {
  const firm = await open_firm();
  await add_company('Voltarille');
  await show(firm, {
    initial_view: view_with({ columnVisibility: { siren: true }, columnOrder: ['designation', 'siren'] }),
  });
  await press(page.getByRole('button', { name: 'Modifier SIREN' }));
  const input = page.getByRole('textbox');
  // Nothing is clicked beforehand: opening the cell has to put the focus in its input, or these
  // keys would go elsewhere.
  await userEvent.keyboard('12{Enter}');
  await expect.element(page.getByText('Le format du champ « SIREN » est invalide.').first()).toBeVisible();
  await expect.element(input).toHaveValue('12');
  await input.fill('000100008');
  await userEvent.keyboard('{Enter}');
  // The pattern accepts the number with or without a space between its groups of three digits,
  // since the cell may format it.
  await expect.element(page.getByRole('grid')).toHaveTextContent(/000 ?100 ?008/);
});

test('of two quick openings the later one is shown, whichever is answered last', async () => {
  const firm = await open_firm();
  const slow_id = await add_company('Voltarille');
  await add_company('Galvarin');
  // The gate holds back the request for the first company until the test opens it, and `answered`
  // tells when that request has settled.
  const gate = Promise.withResolvers<void>();
  const answered = Promise.withResolvers<void>();
  // Kept before the spy is installed: calling window.fetch inside the mock would call the mock
  // again without end.
  const send = window.fetch;
  const network = vi.spyOn(window, 'fetch').mockImplementation(async (url, options) => {
    // Only the opening of the slow record is held; every other request goes straight through,
    // including the opening of the second company.
    if (!String(url).endsWith('open-record') || !String(options?.body).includes(slow_id)) return send(url, options);
    await gate.promise;
    return send(url, options).finally(answered.resolve);
  });
  onTestFinished(() => network.mockRestore());
  await show(firm);
  await press(preview('Voltarille'));
  await press(preview('Galvarin'));
  const sheet_name = () => document.querySelector('[data-slot="meta-generee"] [data-slot="entity-chip"]')?.textContent;
  await expect.poll(sheet_name).toContain('Galvarin');
  gate.resolve();
  await answered.promise;
  // One more round trip after the late answer gives the screen time to react to it. Checked at
  // once, the name could still be right merely because the answer hadn't been handled yet.
  await name_variant_list({ node_id: slow_id });
  // Read once without polling, since the later record must have stayed in place and not come back
  // after a while.
  expect(sheet_name()).toContain('Galvarin');
});

test('a record that is opened by keyboard takes the focus, and gives it back when it is closed', async () => {
  const firm = await open_firm();
  await add_company('Voltarille');
  await show(firm);
  const open = page.getByRole('button', { name: 'Ouvrir Voltarille' });
  await press(open);
  // The focus lands on an element around the sheet's content, so the check looks downwards from
  // the focused element.
  const is_in_sheet = () => document.activeElement?.querySelector('[data-slot="meta-generee"]') !== null;
  await expect.poll(is_in_sheet).toBe(true);
  await press(page.getByRole('button', { name: 'Fermer le panneau' }));
  await expect.element(open).toHaveFocus();

  // A preview, unlike an opening, leaves the focus on the button that was pressed, even once the
  // sheet has loaded.
  await press(preview('Voltarille'));
  await expect.element(page.getByRole('button', { name: 'Modifier Désignation' })).toBeInTheDocument();
  await expect.element(preview('Voltarille')).toHaveFocus();
});

test('a record that a colleague has deleted leaves the table when it is opened', async () => {
  const firm = await open_firm();
  const noeud_id = await add_company('Voltarille');
  await add_company('Galvarin');
  await show(firm);
  await expect.element(preview('Voltarille')).toBeInTheDocument();
  // The record is deleted behind the screen's back, so its row is still there to be pressed and
  // only the opening can reveal the loss.
  await firm.call('entites/corbeille', { noeud_id });
  await press(preview('Voltarille'));
  await expect.element(page.getByText('Cette fiche n’existe plus dans cette table.').first()).toBeVisible();
  // Two companies were listed, and one row has to remain: the deleted record goes, and its
  // neighbour stays.
  await expect.poll(() => document.querySelectorAll('[data-row-id]').length).toBe(1);
});

test('names are added to the stored variants from the sheet; a removal is refused', async () => {
  const firm = await open_firm();
  const node_id = await add_company('Groupe Orsinvel', { acronym: ['GO'] });
  // Read from the store and not from the screen, so the checks below prove what was saved.
  const acronyms = async () => (await name_variant_list({ node_id })).variants.filter(({ kind }) => kind === 'acronym');
  await show(firm);
  await press(preview('Groupe Orsinvel'));
  await press(page.getByRole('button', { name: 'Ajouter une variante' }));
  // The name is still empty, so the editor itself has to refuse to save and stay open for the next
  // steps.
  await page.getByRole('button', { name: 'Enregistrer' }).click();
  await expect.element(page.getByText('Vérifiez les champs de la variante.')).toBeVisible();
  const name = page.getByRole('textbox', { name: 'Variante' });
  const propose = page.getByRole('button', { name: 'Proposer une variante' });
  await name.fill('Orsinvel Hold');
  // The answer to the first proposal is lost, and the person then corrects the name before sending
  // again. The editor keeps one creation key while it is open, and the check on the aliases
  // expects a single one, bearing the corrected name.
  lose_next_answer('name-variant-manage');
  await propose.click();
  await expect.poll(() => document.querySelector('[data-slot="table-generee-erreur"]')).not.toBeNull();
  await name.fill('Orsinvel Holding');
  await propose.click();
  const variants = page.getByRole('region', { name: 'Variantes de nom' });
  await expect.element(variants).toHaveTextContent('Orsinvel Holding');
  await press(variants.getByRole('button', { name: 'Approuver' }));
  const aliases = async () => (await name_variant_list({ node_id })).variants.filter(({ kind }) => kind === 'alias');
  await expect.poll(aliases).toMatchObject([{ variant: 'Orsinvel Holding', status: 'approved' }]);

  await press(page.getByRole('button', { name: 'Ajouter à Sigles' }));
  // Enter completes one name and leaves the input ready for the next; Tab leaves the cell.
  await userEvent.keyboard('GRORS{Enter}Gr. O.{Enter}{Tab}');
  // The sort compares character codes, in which capitals come before small letters, so GRORS
  // precedes Gr. O.
  await expect
    .poll(async () => (await acronyms()).map(({ variant }) => variant).sort())
    .toEqual(['GO', 'GRORS', 'Gr. O.']);
  const write = async (names: string[]) => write_variant_list(node_id, await acronyms(), 'acronym', names);
  // The same three names in another order add nothing and remove nothing, so the call passes
  // without writing.
  await write(['Gr. O.', 'GRORS', 'GO']);
  // The overlong name is refused, yet GOR after it is still tried. The refusal is thrown only once
  // the whole list has been gone through.
  await expect(write(['GO', 'GRORS', 'Gr. O.', 'G'.repeat(5000), 'GOR'])).rejects.toThrow();
  expect((await acronyms()).map(({ variant }) => variant)).toContain('GOR');
  // This list lacks names that are stored, which counts as a removal and is refused before
  // anything is written.
  await expect(write(['GO', 'G2'])).rejects.toThrow('indisponibles');
});

test('a variant that a colleague has changed meanwhile is replaced by choice, and keeps what only they have changed', async () => {
  const firm = await open_firm();
  const node_id = await add_company('Groupe Orsinvel', { acronym: ['GO'] });
  await show(firm);
  await press(preview('Groupe Orsinvel'));
  await press(page.getByRole('button', { name: 'Modifier la variante' }));
  const name = page.getByRole('textbox', { name: 'Variante' });
  await name.fill('GRO');
  // Stands for the colleague: it changes both name and language after the editor has taken its
  // copy, so the editor still believes that GO is stored.
  await firm.sql(`update noeuds_noms set variant = 'GORS', language = 'en' where variant = 'GO'`);
  await page.getByRole('button', { name: 'Enregistrer' }).click();
  const choice = page.getByRole('region', { name: 'Cette valeur a changé' });
  // Only the name is put to the person, with GORS stored against GRO typed. The language was
  // changed by the colleague alone, so it is taken over without a question.
  await expect.element(choice).toHaveTextContent(/^Cette valeur a changé.*Variante.*GORS.*GRO/);
  await expect.element(choice).not.toHaveTextContent('Langue');
  await expect.element(name).toHaveValue('GRO');
  await page.getByRole('button', { name: 'Garder ma saisie' }).click();
  await expect.element(name).not.toBeInTheDocument();
  // The chosen name and the colleague's language end up together in one variant.
  expect((await name_variant_list({ node_id })).variants).toContainEqual(
    expect.objectContaining({ variant: 'GRO', language: 'en' }),
  );
});

test('in a large table a filter on a tag finds a row beyond the first page', async () => {
  const firm = await open_firm();
  const noeud_id = await add_company('Voltarille');
  await firm.call('classement/remplacer', { noeud_id, etiquettes: ['urgent'] });
  // Adds 210 untagged records of the same type, which makes 211 with the tagged one. A filter
  // applied only to the first page of rows could then miss it.
  await firm.sql(
    `insert into noeuds (company_id, type_id, label, label_norm)
     select company_id, type_id, n::text, n::text from noeuds, generate_series(1, 210) as n where id = $1`,
    [noeud_id],
  );
  // Has the shape of a leaf in a filter tree; view_with places it under an "and" root.
  const tagged = { id: 't', field: 'classification_etiquettes', operator: 'has_any_of', value: ['urgent'] };
  await show(firm, {
    mode: 'bloc',
    initial_view: view_with({ filterTree: { id: 'root', conjunction: 'and', children: [tagged] } }),
  });
  await expect.element(page.getByText('Voltarille')).toBeVisible();
  expect(document.querySelectorAll('[data-row-id]')).toHaveLength(1);
  // In block mode the table offers no button to add, to edit or to switch views.
  expect(page.getByRole('button', { name: /^(Ajouter|Modifier|Vues)/ }).elements()).toEqual([]);
});

test('a company is renamed from its sheet', async () => {
  const firm = await open_firm();
  const node_id = await add_company('Voltarile');
  await show(firm);
  await press(preview('Voltarile'));
  await press(page.getByRole('button', { name: 'Modifier Désignation' }));
  await page.getByRole('textbox', { name: 'Désignation' }).fill('Voltarille');
  await userEvent.keyboard('{Enter}');
  await expect.element(page.getByRole('grid').first()).toHaveTextContent('Voltarille');
  // The name is held twice, as the record's label and inside its payload, and a rename has to
  // reach both.
  const stored = "select label, payload ->> 'denomination' as denomination from noeuds where id = $1";
  expect(await firm.sql(stored, [node_id])).toEqual([{ label: 'Voltarille', denomination: 'Voltarille' }]);
});

test('a creation whose answer was lost is sent again without making a second record', async () => {
  const firm = await open_firm();
  await show(firm, { initial_creation_open: true });
  const form = page.getByRole('dialog');
  await form.getByRole('textbox', { name: /^Dénomination/ }).fill('Voltarille');
  // The record may be stored although the form sees a failure, so the dialog has to stay open and
  // the second press has to be recognised as the same creation.
  lose_next_answer('entites/creer');
  await form.getByRole('button', { name: 'Créer' }).click();
  await expect.poll(() => document.querySelector('[data-slot="creation-generee-erreur"]')).not.toBeNull();
  await form.getByRole('button', { name: 'Créer' }).click();
  await expect.element(form).not.toBeInTheDocument();
  // A select without columns still returns one empty row for each match, which is enough to count
  // them.
  expect(await firm.sql("select from noeuds where label = 'Voltarille'")).toHaveLength(1);

  // Not its own duplicate either, while another form's key gets a record of its own.
  const request = { nature: 'personne_morale', chemin: 'creation', payload: { denomination: 'Galvarin' } } as const;
  // With a SIREN in the payload, a repeat could also be taken for a duplicate of the record that
  // the first request has just made.
  const with_siren = { ...request, payload: { ...request.payload, siren: '000100008' } };
  const twice = await Promise.all([entites_creer(with_siren, 'a'), entites_creer(with_siren, 'a')]);
  const others = [await entites_creer(request, 'b'), await entites_creer(request, 'c')];
  // The two requests with key a share one id, while b and c have one each although their payloads
  // are equal: four answers, three ids.
  expect(new Set([...twice, ...others].map(({ noeud_id }) => noeud_id)).size).toBe(3);
});

test('a view opened in full screen keeps the search made in its block; the table opened by itself does not', async () => {
  const firm = await open_firm();
  await add_company('Voltarille');
  await add_company('Galvarin');
  // Fresh ids keep this view state apart from any that another test has left in the same browser.
  const identity = { company_id: crypto.randomUUID(), user_id: crypto.randomUUID() };
  const viewId = String(generated_system_views(COMPANIES)[0]?.id);
  // The search is stored before the table is mounted, since the first display has to pick it up.
  write_view_state(COMPANIES.id, viewId, { ...default_generated_view(COMPANIES), globalFilter: 'Galv' }, identity);
  const table = (key: string) => (
    <ViewStateIdentityContext key={key} value={identity}>
      <div style={{ height: 800, display: 'flex' }}>
        <GeneratedTable table={COMPANIES} />
      </div>
    </ViewStateIdentityContext>
  );

  // Names the table and the view that the next mounting should take over, so it has to be set
  // before the render.
  set_fullscreen_handoff({ resourceKind: COMPANIES.id, viewId });
  const screen = await render_screen(table('full screen'), { firm });
  await expect.element(page.getByRole('grid')).toHaveTextContent('Galvarin');
  await expect.element(page.getByRole('grid')).not.toHaveTextContent('Voltarille');

  // The new key forces a fresh mounting under the same identity, this time without a handoff. The
  // stored search must then be left aside, so the company that it hid is visible again.
  await screen.rerender(table('explorer'));
  await expect.element(page.getByRole('grid')).toHaveTextContent('Voltarille');
});
