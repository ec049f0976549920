/*
 * Runs the columns panel in a real browser, inside a popover and with a host that keeps the view
 * configuration. Each test renders the panel, acts through the mouse, the keyboard or the menus,
 * and then checks the rows on screen, the focus, the announcements or the stored configuration.
 * The helpers find rows by their data attribute, so the tests can name a column, a folder or a
 * group by its id. Every change passes through the host's state and returns to the panel as new
 * inputs.
 */
import { expect, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { choose, drag, render_controlled } from '#e2e/component/controlled.tsx';
import { button } from '#e2e/component/find-elements.ts';
import { Popover } from '#renderer/ui/popover.tsx';
import type { FieldDescriptor, ViewConfig } from '../model/types.ts';
import { DEFAULT_VIEW_CONFIG, parse_view_config } from '../model/view-config.ts';
import { type ColumnsPanelInputs, useColumnsPanelController } from './columns-controller.tsx';

const text = (key: string): FieldDescriptor => ({ key, label: key, type: 'text' });
const tags = (key: string): FieldDescriptor => ({ key, label: key, type: 'text_array', group: 'classification' });
/**
 * nom is the identity column. domaines and tags share a family, so they appear as one folder
 * unless a layout is given.
 */
const COLUMNS = [text('nom'), text('ville'), tags('domaines'), tags('tags'), text('pays')];
const PARTIES = { group: 'g', label: 'Parties', columns: ['domaines', 'tags'] };
/**
 * The same columns in layout mode, with a group of the user's own in place of the family folder.
 */
const LAYOUT = [{ column: 'nom' }, { column: 'ville' }, PARTIES, { column: 'pays' }];

const toggle = (name: string | RegExp) => page.getByRole('switch', { name, exact: true });
const rows = () => [...document.querySelectorAll<HTMLElement>('[data-column-key]')];
/**
 * Lists the row ids in document order. The id of a folder or group stands before its members, and
 * members of a collapsed one are missing.
 */
const shown = () =>
  rows()
    .map((found) => found.dataset.columnKey)
    .join(' ');
/**
 * A locator needs an element, so an id without a row falls back to the head of the document, which
 * has no grip to find.
 */
const row = (id: string) =>
  page.elementLocator(rows().find((found) => found.dataset.columnKey === id) ?? document.head);
/**
 * The grip is expected to be the first button of its row.
 */
const grip = (id: string) => row(id).getByRole('button').first();

/**
 * The popover is a real one, because Escape and the return of the focus have to be tested together
 * with it.
 */
function Host(inputs: ColumnsPanelInputs) {
  const { panel } = useColumnsPanelController(inputs);
  return (
    <Popover.Root defaultOpen>
      <Popover.Trigger>Colonnes</Popover.Trigger>
      <Popover.Content className="w-[24rem] p-1">{panel}</Popover.Content>
    </Popover.Root>
  );
}

/**
 * Renders the panel over the default configuration with the given changes. The extra inputs are
 * spread last, so a test can replace any callback or column list.
 */
async function render_panel(config: Partial<ViewConfig>, inputs?: Partial<ColumnsPanelInputs>) {
  const state = await render_controlled({ ...DEFAULT_VIEW_CONFIG, ...config }, (view, change, announce) => {
    // One operation may write several keys.
    const patch = (changes: Partial<ViewConfig>) => change({ ...state.value, ...changes });
    return (
      <Host
        {...view}
        descriptors={COLUMNS}
        typeDeTable="entites"
        announce={announce}
        onColumnVisibilityChange={(columnVisibility) => patch({ columnVisibility })}
        onColumnOrderChange={(columnOrder) => patch({ columnOrder })}
        onColumnGroupingChange={patch}
        onStickyColumnCountChange={(stickyColumnCount) => patch({ stickyColumnCount })}
        on_column_layout_change={(column_layout) => patch({ column_layout })}
        on_relation_mode_change={(relation_mode) => patch({ relation_mode })}
        {...inputs}
      />
    );
  });
  // Waits until the popover shows its content, since the row helpers read the document at once and
  // do not retry.
  await expect.element(page.getByRole('switch').first()).toBeVisible();
  return state;
}

/**
 * The menu of a row is opened by the button that carries the row's label, so a folder is named by
 * its label here, not by its id.
 */
async function run_action(name: string, item: string) {
  await button(`Actions pour ${name}`).click();
  await page.getByRole('menuitem', { name: item }).click();
}

test('a grabbed column moves past a folder, and Escape lets go of it without closing the popover', async () => {
  const state = await render_panel({});
  grip('ville').element().focus();
  // The blank in the key string is a press of Space, which grabs the column. A folder counts as
  // one entry, so a single step takes ville behind both of its members.
  await userEvent.keyboard('{ArrowDown} {ArrowUp}{ArrowDown}{Escape}');
  expect(shown()).toBe('nom folder:classification domaines tags ville pays');
  await expect.element(grip('ville')).toHaveAttribute('aria-pressed', 'false');
  await expect.element(grip('ville')).toHaveFocus();
  expect(state.announced.slice(-2)).toEqual(['Colonne déplacée : ville', 'Déplacement annulé']);

  // A drop near the top of the first member lands before the whole folder, so pays comes between
  // nom and domaines.
  await drag(grip('pays').element(), row('domaines').element(), 0.2);
  expect(state.value.columnOrder).toEqual(['nom', 'pays', 'domaines', 'tags', 'ville']);
});

test('the focus follows a column out of its folder and back', async () => {
  const state = await render_panel({});
  await run_action('domaines', 'Sortir du groupe Classification');
  // The folder remains with tags as its only member, and domaines stands right behind it.
  expect(shown()).toBe('nom ville folder:classification tags domaines pays');
  await expect.element(button('Actions pour domaines')).toHaveFocus();
  await run_action('Classification', 'Séparer toutes les colonnes');
  await expect.element(button('Actions pour tags')).toHaveFocus();
  await run_action('tags', 'Regrouper les colonnes Classification');
  await expect.element(button('Actions pour Classification')).toHaveFocus();
  await run_action('Classification', 'Épingler');
  // The folder is third, behind nom and ville, so pinning it with its two members makes 4 sticky
  // columns. The empty list shows that regrouping took back both separations.
  expect(state.value).toMatchObject({ stickyColumnCount: 4, unmergedFieldKeys: [] });
  expect(state.announced).toHaveLength(3);
});

test('a search opens collapsed blocks and forbids moves, and a block switch still covers every member', async () => {
  // Eleven columns are enough for the search field to appear; the five usual ones are not relied
  // on for it.
  const descriptors = [...COLUMNS, ...['1', '2', '3', '4', '5', '6'].map(text)];
  const state = await render_panel({ columnVisibility: { tags: false } }, { descriptors });
  const search = page.getByRole('textbox', { name: 'Rechercher une colonne' });
  // The folder is collapsed before the search, so that a match inside it has to open it.
  await button('Groupe Classification').click();
  // The text differs from the column name in case and accent and must still match it.
  await search.fill('DÔM');
  expect(shown()).toBe('folder:classification domaines');
  await expect.element(button('Glisser pour réordonner')).not.toBeInTheDocument();
  // Only domaines matches, but the count covers both members: one is shown and tags is hidden. The
  // switch then turns on both.
  await expect.element(toggle('Classification')).toHaveAccessibleDescription('1 sur 2 colonnes affichées');
  await toggle('Classification').click();
  expect(state.value.columnVisibility).toEqual({ tags: true, domaines: true });
  expect(state.announced).toEqual(['Groupe affiché : Classification']);

  await search.fill('zzz');
  await button('Effacer la recherche').click();
  // Once the search is cleared the folder is collapsed again, so its members are missing from the
  // list.
  expect(shown()).toBe('nom ville folder:classification pays 1 2 3 4 5 6');
});

test('dropping a column onto another makes a group and opens its name', async () => {
  const state = await render_panel({ column_layout: LAYOUT });
  await drag(grip('ville').element(), grip('ville').element(), 0.5);
  await drag(grip('group:g').element(), row('nom').element(), 0.2);
  // Comparing by identity proves that neither drop wrote anything: a column dropped on itself
  // changes nothing, and a group may not come before nom.
  expect(state.value.column_layout).toBe(LAYOUT);

  // The drop zone is checked while the pointer is still down, as the middle of a column is what
  // makes a group.
  await drag(grip('pays').element(), row('ville').element(), 0.5, () =>
    expect.element(row('ville')).toHaveAttribute('data-drop-zone', 'center'),
  );
  const name = page.getByRole('textbox', { name: 'Renommer le groupe' });
  await expect.element(name).toHaveFocus();
  // Parties is the first group, so the proposed name carries the number 2.
  await expect.element(name).toHaveValue('Groupe 2');
  // While a name is being edited, the other groups cannot be dragged.
  await expect.element(grip('group:g')).toBeDisabled();
  await userEvent.keyboard('Lieu{Enter}');
  expect(state.value.column_layout?.[1]).toEqual({ group: 'group_ville', label: 'Lieu', columns: ['ville', 'pays'] });

  // A drop low on nom puts the group right behind it. Then tags is let go over the popover's
  // trigger, outside the list, and ends up last.
  await drag(grip('group:g').element(), row('nom').element(), 0.8);
  await drag(grip('tags').element(), button('Colonnes').element(), 0.5);
  expect(shown()).toBe('nom group:g domaines group:group_ville ville pays tags');
});

test('a layout is edited by keyboard and through the menus', async () => {
  const state = await render_panel({ column_layout: LAYOUT });
  // Collapses the group, so that the step up also has to open it: pays enters above the last
  // member and must be visible there.
  await button('Groupe Parties').click();
  grip('pays').element().focus();
  await userEvent.keyboard(' {ArrowUp}');
  // The new order is polled for, because the key press does not wait for the panel to render
  // again.
  await expect.poll(shown).toBe('nom ville group:g domaines pays tags');
  await expect.element(grip('pays')).toHaveFocus();
  await userEvent.keyboard(' ');

  await run_action('domaines', 'Sortir à la racine');
  await expect.element(button('Actions pour domaines')).toHaveFocus();
  await run_action('tags', 'Format d’affichage');
  await page.getByRole('menuitemradio', { name: 'Texte' }).click();
  await expect.element(button('Actions pour tags')).toHaveFocus();
  await run_action('Parties', 'Renommer le groupe');
  await expect.element(page.getByRole('textbox')).toHaveFocus();
  await userEvent.keyboard('Adversaires{Enter}');
  // The format chosen on tags is stored on the group as a whole. domaines, taken out to the root,
  // stands right behind the group it left.
  expect(state.value.column_layout?.slice(2)).toEqual([
    { group: 'g', label: 'Adversaires', columns: ['pays', 'tags'], format: 'text' },
    { column: 'domaines' },
  ]);
});

test('a group keeps its name whole on screen, and is still read back after a very long one', async () => {
  const state = await render_panel({ column_layout: LAYOUT });
  const name = button(/^Renommer le groupe/);
  const text = name.getByText('Parties').element();
  // Equal widths mean that the name is not cut off on screen.
  expect(text.scrollWidth).toBe(text.clientWidth);

  await name.click();
  await page.getByRole('textbox').fill('x'.repeat(250));
  await userEvent.keyboard('{Enter}');
  // Reading the configuration back cuts the name of 250 characters to 200 and keeps the group with
  // its columns.
  expect(parse_view_config(state.value).column_layout?.[2]).toEqual({ ...PARTIES, label: 'x'.repeat(200) });
});

test('when the relation mode leaves the footer, the focus stays in the footer', async () => {
  // None of the columns is a relation column, so the menu is there only because of this mode and
  // goes away when the other is chosen.
  await render_panel({ relation_mode: 'relationship_type' });
  await choose(button('Relations : par relation'), 'Par type d’entité');
  await expect.element(button('Tout masquer')).toHaveFocus();
});

test('a read-only panel can only collapse its blocks', async () => {
  await render_panel({ column_layout: LAYOUT, relation_mode: 'relationship_type' }, { read_only: true });
  await expect.element(page.getByRole('note')).toHaveTextContent('Colonnes en lecture seule.');
  // Collects every control that is still enabled, so a new one that ignores the read-only state
  // makes the test fail.
  const enabled = [...document.querySelectorAll('[data-slot="columns-panel"] :enabled')];
  expect(enabled.map((found) => found.ariaLabel)).toEqual(['Groupe Parties']);
});
