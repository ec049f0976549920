/*
 * Mounts the whole shell in a real browser and drives it with clicks, keys and window sizes, then
 * checks tabs, focus and measured panels. `open_frame` renders sample modules at the documentation
 * path, `with_screens` replaces their menu with the contents a test needs, and `strips` summarises
 * the open tabs pane by pane. Steps within a test depend on each other, because the focus and the
 * last used pane carry over from one to the next. Changes that take time are polled; plain
 * `expect` calls check what must already hold.
 */
import { Profiler, type ReactNode, StrictMode, useEffect } from 'react';
import { afterEach, expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import type { MisesAJour } from '#bridge/protocol/objects.ts';
import { button, slot } from '#e2e/component/find-elements.ts';
import { render_screen } from '#e2e/component/render-screen.tsx';
import { SAMPLE_EXPLORERS, SampleModules, sample_entry } from '#e2e/component/sample-modules.tsx';
import { useSetInspectorPanels } from '#renderer/shell/state/inspector-panels.ts';
import { useSearchQuery, useShellActions, useWorkspaceSplit } from '#renderer/shell/state/shell-accessors.ts';
import { useRecordPanelActive } from '#renderer/shell/state/tab-context.ts';
import { Popover } from '#renderer/ui/popover.tsx';
import { AppShell } from './app-shell.tsx';

/**
 * `exact` keeps a short name such as "Dossiers" from also matching longer names that contain it.
 */
const tab = (name: string) => page.getByRole('tab', { name, exact: true });
const entry = (name: string) => page.getByRole('treeitem', { name, exact: true });
const note = (name: string) => page.getByRole('textbox', { name: `Note de ${name}` });
/**
 * Rounded so that fractions of a pixel do not break an equality. A missing element measures 0,
 * which lets a poll go on instead of throwing.
 */
const width_of = (name: string) => Math.round(slot(name)?.getBoundingClientRect().width ?? 0);
/**
 * One string for each pane: two panes may give ['Dossiers, Pièces', 'Pièces']. A pane without tabs
 * gives [''], while no pane at all gives [].
 */
const strips = () =>
  [...document.querySelectorAll('[data-slot="chrome-tab-strip"]')].map((strip) =>
    [...strip.querySelectorAll('[role="tab"]')].map(({ textContent }) => textContent).join(', '),
  );

// The stubs and the window size belong to the page, not to the rendered tree, so they would leak
// into the next test.
afterEach(async () => {
  vi.restoreAllMocks();
  vi.unstubAllGlobals();
  await page.viewport(1280, 800);
});

/**
 * StrictMode runs effects twice on mount in development, so an effect that opens a tab twice would
 * show up in `strips`.
 */
function frame(explorers = SAMPLE_EXPLORERS, overlay?: ReactNode) {
  return (
    <StrictMode>
      <SampleModules explorers={explorers}>
        <AppShell globalGraph="le graphe" settingsOverlay={overlay} />
      </SampleModules>
    </StrictMode>
  );
}

async function open_frame(ui = frame()) {
  const screen = await render_screen(ui, { path: '/documentation' });
  await expect.poll(() => slot('app-bar')).not.toBeNull();
  return screen;
}

/**
 * Each key serves as both of the first two arguments of `sample_entry`, and its value is the
 * content of the screen.
 */
const with_screens = (screens: Record<string, ReactNode>) =>
  frame({
    documentation: { menu: Object.entries(screens).map(([name, content]) => sample_entry(name, name, { content })) },
  });

/**
 * The new tab becomes the active one, which the redraw test uses to put its watched tab in the
 * background.
 */
async function open_in_new_tab(name: string) {
  await entry(name).hover();
  await button(`Ouvrir ${name} dans un nouvel onglet`).click();
}

/**
 * Waits for the focus before typing, or the text would go to whatever had it before. Waiting for
 * the dialog to go keeps the next keys from landing in the palette.
 */
async function run_command(text: string) {
  await userEvent.keyboard('{Control>}{Shift>}p{/Shift}{/Control}');
  await expect.element(page.getByPlaceholder('Rechercher une action…')).toHaveFocus();
  await userEvent.keyboard(`${text}{Enter}`);
  await expect.element(page.getByRole('dialog')).not.toBeInTheDocument();
}

test('the first tab waits for the explorer of the module, and opens only once', async () => {
  const { rerender } = await open_frame(frame({}));
  await expect.element(page.getByText('La navigation de ce module apparaîtra ici.')).toBeVisible();
  await rerender(frame());
  await expect.poll(strips).toEqual(['Dossiers']);
  await button('Fermer Dossiers').click();
  // A new object with the same content: a change of identity alone must not bring back the tab
  // that was closed.
  await rerender(frame({ ...SAMPLE_EXPLORERS }));
  expect(strips()).toEqual(['']);
});

function Rename() {
  const { renameTab } = useShellActions();
  // Taken on each render, so the button renames whichever tab is active in the primary pane when
  // it is pressed.
  const id = useWorkspaceSplit().primary.activeTabId ?? '';
  return (
    <button type="button" onClick={() => renameTab(id, 'Assignation en divorce')}>
      Renommer
    </button>
  );
}

test('the active tab stays in view when its title grows', async () => {
  const names = Array.from({ length: 7 }, (_, index) => `Conclusions en défense ${index}`);
  await open_frame(with_screens({ ...Object.fromEntries(names.map((name) => [name, name])), Z: <Rename /> }));
  // The first name is skipped because its tab is already open as the landing tab. "Z" comes last,
  // so the tab being renamed is the active one at the end of a strip of eight.
  for (const name of [...names.slice(1), 'Z']) await open_in_new_tab(name);
  await button('Renommer').click();
  await expect.element(button('Fermer Assignation en divorce')).toBeInViewport({ ratio: 0.9 });
});

test('a tab keeps what was typed through tab switches, splits and every window layout', async () => {
  await open_frame();
  await note('Dossiers').fill('à relire');
  await open_in_new_tab('Pièces');
  await expect.element(page.getByText('Fiche de Pièces')).toBeVisible();
  await expect.element(entry('Pièces')).not.toHaveAttribute('aria-current');

  // Splitting shows the active tab in the second pane as well, while the first keeps both of its
  // tabs.
  await button('Split vertical').click();
  await expect.poll(strips).toEqual(['Dossiers, Pièces', 'Pièces']);
  page.getByRole('separator', { name: 'Redimensionner les volets' }).element().focus();
  await userEvent.keyboard('{End}');
  // One digit of precision accepts a difference below 0.05, so a share between 0.15 and 0.25
  // passes.
  await expect.poll(() => width_of('workspace-pane') / width_of('workspace')).toBeCloseTo(0.2, 1);
  // Changing the direction starts again from equal halves: the share of 0.2 set by the separator
  // is not carried over.
  await button('Split horizontal').click();
  await expect
    .poll(() => (slot('workspace-pane')?.clientHeight ?? 0) / (slot('workspace')?.clientHeight ?? 0))
    .toBeCloseTo(0.5, 1);
  await button('Split horizontal').click();

  // Width, height, and how many of the two side panels are docked at that size. The height varies
  // along with the width, so both kinds of layout change are crossed.
  for (const [width, height, docked] of [
    [900, 700, 0],
    [1050, 1300, 1],
    [1200, 1400, 2],
    [1280, 800, 2],
  ] as const) {
    await page.viewport(width, height);
    await expect.poll(() => document.querySelectorAll('#explorer, #inspector').length).toBe(docked);
  }
  // Read back only after all the layouts, so a single remount that loses the field's content is
  // enough to fail.
  await tab('Dossiers').click();
  await expect.element(note('Dossiers')).toHaveValue('à relire');
  await expect.element(page.getByText('Fiche de Dossiers')).toBeVisible();
});

test('the explorer, the inspector and new tabs follow the pane that was last used', async () => {
  await open_frame();
  // Both panes show Dossiers at this point, and the next click in the explorer replaces it in the
  // new pane only.
  await button('Split vertical').click();
  await entry('Pièces').click();
  await expect.poll(strips).toEqual(['Dossiers', 'Pièces']);
  // Only the first pane still shows Dossiers, so the field has one match. Clicking inside it makes
  // that pane the last used one.
  await note('Dossiers').click();
  await expect.element(entry('Dossiers')).toHaveAttribute('aria-current', 'page');
  await expect.element(page.getByText('Fiche de Dossiers')).toBeVisible();

  // Searched within the region because the name alone does not say which pane's button is meant.
  await page
    .getByRole('region', { name: 'Volet secondaire' })
    .getByRole('button', { name: 'Nouvel onglet', exact: true })
    .click();
  await expect.poll(strips).toEqual(['Dossiers', 'Pièces, Nouvel onglet']);
  await expect.element(page.getByText('Fiche de Dossiers')).not.toBeInTheDocument();
  // This tab does not appear in the strips listed above, so it belongs to another tab list of the
  // shell.
  await expect.element(page.getByRole('tab', { name: 'IA', exact: true })).toHaveAttribute('aria-selected', 'true');
});

test('modules, tabs and their histories are reached by keyboard', async () => {
  const { router } = await open_frame();
  await run_command('annuaire');
  await expect.element(tab('Contacts')).toHaveFocus();
  expect(router.state.location.pathname).toBe('/annuaire');
  // Contacts is the last tab, so ArrowRight has to stay there. If it wrapped round to Dossiers,
  // ArrowLeft would end on Contacts.
  await userEvent.keyboard('{ArrowRight}{ArrowLeft}');
  await expect.element(tab('Dossiers')).toHaveFocus();
  await expect.element(button("Revenir au menu de l'onglet en cours (Documentation)")).toBeVisible();

  await note('Dossiers').fill('brouillon');
  await userEvent.keyboard('{Tab}{Enter}');
  // The detail opens in the same tab, with a field of its own: the draft typed in Dossiers must
  // not appear in it.
  await expect.element(note('Détail')).toHaveValue('');
  note('Détail').element().focus();
  // Inside a text field neither shortcut may act: the tab stays on its detail and the palette
  // stays closed.
  await userEvent.keyboard('{Alt>}{ArrowLeft}{/Alt}{Control>}{Shift>}p{/Shift}{/Control}');
  expect([strips(), slot('palette')]).toEqual([['Détail, Contacts'], null]);
  // Tab leaves the field first, and from there the same Alt+ArrowLeft does go back.
  await userEvent.keyboard('{Tab}{Alt>}{ArrowLeft}{/Alt}');
  await expect.poll(strips).toEqual(['Dossiers, Contacts']);
  await userEvent.keyboard('{Alt>}{ArrowRight}{/Alt}');
  await expect.poll(strips).toEqual(['Détail, Contacts']);

  // The module's landing tab shows something else by now, so it is reset rather than opened twice.
  await run_command('aller a documentation');
  await expect.element(tab('Dossiers')).toHaveFocus();
  // From a focused tab, Tab and Enter close it, and the focus passes to the remaining tab instead
  // of being lost.
  await userEvent.keyboard('{Tab}{Enter}');
  await expect.element(tab('Contacts')).toHaveFocus();
  // Run twice on purpose: the second run must reuse the graph tab.
  await run_command('ouvrir le graphe');
  await run_command('ouvrir le graphe');
  expect(strips()).toEqual(['Contacts, Graphe']);
});

test('arrow keys move through the explorer, which Tab enters and leaves in a few steps', async () => {
  await open_frame();
  const toggle = button('Navigation');
  const press = (keys: string) => userEvent.keyboard(keys);
  entry('Dossiers').element().focus();
  await press('{ArrowDown}{ArrowDown}{Enter}');
  await expect.poll(strips).toEqual(['Pièces']);
  // Opening an entry by keyboard leaves the focus in the explorer, unlike a palette command, which
  // moves it to the tab.
  await expect.element(entry('Pièces')).toHaveFocus();
  await press('{Home}');
  await expect.element(entry('Dossiers')).toHaveFocus();
  await press('{Tab}');
  await expect.element(button('Ouvrir Dossiers dans un nouvel onglet')).toHaveFocus();
  // One stop for the entry and one for its button: the next Tab is already outside the tree,
  // however many entries it has.
  await press('{Tab}');
  expect(document.activeElement?.closest('[role="tree"]')).toBeNull();

  entry('Dossiers').element().focus();
  await press('{ArrowLeft}{ArrowLeft}');
  await expect.element(toggle).toHaveAttribute('aria-expanded', 'false');
  // The first ArrowRight only unfolds the group. The second one enters it.
  await press('{ArrowRight}');
  await expect.element(entry('Pièces')).toBeVisible();
  await press('{ArrowRight}');
  // The entry of the active tab.
  await expect.element(entry('Pièces')).toHaveFocus();
});

/**
 * Prints the search state as text, so that the test can compare the query and the number of
 * submissions exactly.
 */
const Query = () => <output>{JSON.stringify(useSearchQuery())}</output>;

test('Ctrl+K opens the search from a text field and from the palette; only a real text is submitted', async () => {
  await open_frame(frame(SAMPLE_EXPLORERS, <Query />));
  const field = page.getByRole('textbox', { name: 'Rechercher' });
  await note('Dossiers').click();
  await userEvent.keyboard('{Control>}k{/Control}');
  await expect.element(field).toHaveFocus();
  // The first Enter submits a lone space and must be ignored, which is why `submitId` is 1 after
  // the second. The field then holds " bail ", and the submitted query is "bail".
  await userEvent.keyboard(' {Enter}bail {Enter}');
  await expect.element(page.getByText('{"query":"bail","submitId":1}')).toBeVisible();
  await expect.element(tab('Recherche')).toHaveFocus();

  await userEvent.keyboard('{Tab}{Control>}p{/Control}');
  await expect.element(page.getByText('Aucun objet ouvrable')).toBeVisible();
  await userEvent.keyboard('{Control>}k{/Control}');
  await expect.poll(() => slot('palette')).toBeNull();
  await expect.element(field).toHaveFocus();
  // Only the submitted query is trimmed: the field keeps the spaces that were typed.
  await expect.element(field).toHaveValue(' bail ');
});

/**
 * Calls both hooks so that a change in either would redraw it. "false function" means that its
 * panel is not the active one and that the setter is present.
 */
const Watcher = () => `${useRecordPanelActive()} ${typeof useSetInspectorPanels()}`;

const Broken = (): ReactNode => {
  throw new Error('panne');
};

test('the palette, the panels and other tabs do not redraw a tab, and a tab that throws fails alone', async () => {
  // React reports the deliberate error of `Broken` on the console, which would clutter the test
  // output.
  vi.spyOn(console, 'error').mockImplementation(() => {});
  const drawn = vi.fn();
  const watched = (
    <Profiler id="tab" onRender={drawn}>
      <Watcher />
    </Profiler>
  );
  await open_frame(with_screens({ Suivi: watched, Panne: <Broken />, Sain: 'tout va bien' }));
  await open_in_new_tab('Sain');
  // Checks presence, not visibility: the watched tab stays mounted behind the active one, and
  // without that the final check would prove nothing.
  await expect.element(page.getByText('false function')).toBeInTheDocument();

  // Forgets the draws of the setup, so that the last line counts only those caused by the palette,
  // the panel and the other tabs.
  drawn.mockClear();
  await run_command('arbre');
  await button('Déplier le panneau de gauche').click();
  await open_in_new_tab('Panne');
  await expect.poll(() => slot('error-boundary-panel')).not.toBeNull();
  await tab('Sain').click();
  await expect.element(page.getByText('tout va bien')).toBeVisible();
  expect(drawn).not.toHaveBeenCalled();
});

test('a panel that is dragged shut comes back at its size, and stays shut in another layout', async () => {
  await open_frame();
  const before = width_of('explorer');
  const handle = page.getByRole('separator', { name: 'Redimensionner les panneaux' }).first();
  // The link lies in the activity bar, beyond the explorer's left edge, so the drag goes past any
  // width the panel could keep.
  await userEvent.dragAndDrop(handle, page.getByRole('link', { name: 'Annuaire' }), { force: true });
  await button('Déplier le panneau de gauche').click();
  await expect.poll(() => width_of('explorer')).toBe(before);

  await button('Replier le panneau de gauche').click();
  await page.viewport(1200, 1400);
  // The panel is looked up once after this, so the new layout must be in place first, or the
  // element could belong to the old one.
  await expect
    .poll(() => document.querySelector('#explorer')?.parentElement?.dataset.panelGroupDirection)
    .toBe('vertical');
  const panel = document.getElementById('explorer');
  // Height is measured because the panels are stacked here. A closed panel stays in the page at
  // zero height, and `inert` keeps the focus out of it.
  await expect.poll(() => [panel?.clientHeight, panel?.inert]).toEqual([0, true]);
  await expect.element(button('Déplier le panneau de gauche')).toBeVisible();
});

const FILTERS = (
  <Popover.Root>
    <Popover.Trigger>Filtres</Popover.Trigger>
    <Popover.Content>
      <input type="button" value="Récents" />
    </Popover.Content>
  </Popover.Root>
);

function ScreenWithFilters() {
  const set_panels = useSetInspectorPanels();
  // Puts the filters into the inspector from an effect, since setting shell state while rendering
  // is not allowed. Whatever `set_panels` returns becomes the effect's cleanup.
  useEffect(() => set_panels({ mode: 'view', subjectTitle: '', meta: FILTERS }), [set_panels]);
  return null;
}

test('in a narrow window the side panels are drawers that close one at a time', async () => {
  const drawers = () =>
    [...document.querySelectorAll<HTMLElement>('[data-slot="shell-drawer"]')].map(({ dataset }) => dataset.side);
  // Set before rendering, so that the shell starts in the narrow layout and does not switch to it
  // midway.
  await page.viewport(900, 700);
  await open_frame(with_screens({ Liste: <ScreenWithFilters /> }));

  await button('Déplier le panneau de gauche').click();
  await button('Déplier le panneau de droite').click();
  await button('Filtres').click();
  await button('Récents').click();
  // The popover lies inside a drawer, and this first Escape may close only the popover: the focus
  // returns to its trigger and both drawers remain.
  await userEvent.keyboard('{Escape}');
  await expect.element(button('Filtres')).toHaveFocus();
  expect(drawers()).toEqual(['left', 'right']);
  // The next Escape closes the right drawer, which was opened last, and gives the focus back to
  // its toggle. The left one stays.
  await userEvent.keyboard('{Escape}');
  await expect.element(button('Déplier le panneau de droite')).toHaveFocus();
  expect(drawers()).toEqual(['left']);

  // Choosing an entry also closes the drawer it was chosen from, which uncovers the screen just
  // opened.
  await entry('Liste').click();
  await expect.poll(drawers).toEqual([]);
  await run_command('arbre');
  expect(drawers()).toEqual(['left']);
  // The position is given so that the click lands on the main area clear of the left drawer, which
  // covers part of it.
  await page.getByRole('main').click({ position: { x: 500, y: 300 } });
  await expect.poll(drawers).toEqual([]);
});

test('the account menu offers a downloaded update, once', async () => {
  // Does nothing until the shell subscribes through `surEtat`. The stub then keeps the callback
  // here, so that the install call can report through it.
  let report_state: Parameters<MisesAJour['surEtat']>[0] = () => {};
  vi.stubGlobal('misesAJour', {
    // Announces the version during the subscription itself, so the update is ready as soon as the
    // shell listens.
    surPrete: (announce) => {
      announce('1.4.0', []);
      return () => {};
    },
    surEtat: (report) => {
      report_state = report;
      return () => {};
    },
    redemarrerEtInstaller: () => report_state({ etat: 'installation' }),
  } satisfies MisesAJour);
  // Opened only after the stub is in place, so that the shell finds it when it first subscribes.
  await open_frame();
  await button('Compte — mise à jour prête').click();
  await page.getByRole('menuitem', { name: 'Installer la mise à jour (version 1.4.0)' }).click();
  // The menu closed when its item was chosen. Opened again, it shows the installation in progress
  // as a disabled item, so it cannot be started twice.
  await button('Compte — mise à jour prête').click();
  await expect
    .element(page.getByRole('menuitem', { name: /Installation en cours…/ }))
    .toHaveAttribute('aria-disabled', 'true');
});
