/*
 * Exercises the dropdown menu and the context menu in a browser: locking of the page, search by
 * typing, scrolling, roles and names of the items, and opening at the pointer. Two small
 * components with a filtered list stand for the long menus. They own the query and do the
 * filtering themselves, while the menu is expected to route the keys and the focus. Several tests
 * are one continuous session, where each key press depends on the focus and the query left by the
 * step before.
 */
import { useState } from 'react';
import { expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { ContextMenu } from './context-menu.tsx';
import { DropdownMenu } from './dropdown-menu.tsx';
import { OverlayFrame } from './overlay-frame.tsx';

// An undefined modal leaves the choice to the menu: modal on a page, non-modal inside an overlay.
// The last row shows that an explicit value wins over the surroundings.
test.each([
  { place: 'on a page', inside: false, modal: undefined, locks: true },
  { place: 'inside an overlay', inside: true, modal: undefined, locks: false },
  { place: 'inside an overlay that asks for it', inside: true, modal: true, locks: true },
])('a menu $place locks the rest: $locks', async ({ inside, modal, locks }) => {
  const menu = (
    <DropdownMenu.Root modal={modal}>
      <DropdownMenu.Trigger>Menu</DropdownMenu.Trigger>
      <DropdownMenu.Content>
        <DropdownMenu.Item>Copier</DropdownMenu.Item>
      </DropdownMenu.Content>
    </DropdownMenu.Root>
  );
  const screen = await render(inside ? <OverlayFrame>{menu}</OverlayFrame> : menu);
  await screen.getByText('Menu').click();
  await expect.element(screen.getByRole('menuitem')).toBeVisible();
  // A modal Radix menu turns off pointer events on the body; "auto" is the untouched default.
  expect(getComputedStyle(document.body).pointerEvents).toBe(locks ? 'none' : 'auto');
  await userEvent.keyboard('{Escape}');
  // Closing by Escape must hand the focus back to the trigger, in all three cases.
  await expect.element(screen.getByText('Menu')).toHaveFocus();
});

/**
 * Abricot is disabled and comes first, so that tests can see it being skipped. The hundred plums,
 * 0 to 99, make the list taller than the window.
 */
function Fruits({ on_choice }: { on_choice: (fruit: string) => void }) {
  // Fruit names are lowered before the comparison but the query is not, so the tests type in lower
  // case.
  const [query, set_query] = useState('');
  const fruits = ['Abricot', 'Banane', 'Ananas', ...Array.from({ length: 100 }, (_, rank) => `Prune ${rank}`)];
  return (
    <DropdownMenu.Root>
      <DropdownMenu.Trigger>Fruits</DropdownMenu.Trigger>
      <DropdownMenu.Content>
        <DropdownMenu.Search value={query} onValueChange={set_query} label="Chercher un fruit" />
        {fruits
          .filter((fruit) => fruit.toLowerCase().includes(query))
          .map((fruit) => (
            <DropdownMenu.Item key={fruit} disabled={fruit === 'Abricot'} onSelect={() => on_choice(fruit)}>
              {fruit}
            </DropdownMenu.Item>
          ))}
      </DropdownMenu.Content>
    </DropdownMenu.Root>
  );
}

test('typing always filters, the arrow leads to the items, a choice gives the focus back', async () => {
  const on_choice = vi.fn();
  const screen = await render(<Fruits on_choice={on_choice} />);
  await screen.getByText('Fruits').click();
  const field = screen.getByRole('textbox', { name: 'Chercher un fruit' });
  await expect.element(field).toHaveFocus();

  // "a" leaves Abricot, Banane and Ananas; no plum contains it.
  await userEvent.keyboard('a');
  await expect.element(field).toHaveFocus();
  await expect.element(field).toHaveValue('a');
  await userEvent.keyboard('{ArrowDown}');
  // Abricot is the first match, but it is disabled, so the arrow lands on Banane.
  await expect.element(screen.getByRole('menuitem', { name: 'Banane' })).toHaveFocus();

  // Typing goes to the search field even while an item is highlighted by keyboard or pointer.
  await userEvent.keyboard('n');
  // The letter is added to the "a" already there rather than replacing it, although the focus was
  // on an item.
  await expect.element(field).toHaveValue('an');
  await screen.getByRole('menuitem', { name: 'Ananas' }).hover();
  // From "an", Backspace leaves "a", and "na" makes "ana", which both Banane and Ananas contain.
  await userEvent.keyboard('{Backspace}na');
  await expect.element(field).toHaveValue('ana');

  // The arrow starts again from the first match, Banane, and not from Ananas, which the pointer
  // had highlighted.
  await userEvent.keyboard('{ArrowDown}{Enter}');
  expect(on_choice).toHaveBeenCalledExactlyOnceWith('Banane');
  await expect.element(screen.getByRole('menu')).not.toBeInTheDocument();
  await expect.element(screen.getByText('Fruits')).toHaveFocus();
});

test('a long menu ends inside the window and keeps its search field in sight', async () => {
  const screen = await render(<Fruits on_choice={() => {}} />);
  await screen.getByText('Fruits').click();
  // The scrolling panel of a menu with a search field has the role group and is named after its
  // trigger.
  const menu = screen.getByRole('group', { name: 'Fruits' }).element();
  const field = screen.getByRole('textbox').element();
  await expect.element(field).toHaveFocus();
  // Taken before any scrolling, to compare with the position at the end.
  const field_top = field.getBoundingClientRect().top;
  expect(menu.getBoundingClientRect().bottom).toBeLessThanOrEqual(window.innerHeight);

  // The arrow first leaves the field, where End would only move the caret; from an item, End jumps
  // to the last one.
  await userEvent.keyboard('{ArrowDown}{End}');
  await expect.element(screen.getByRole('menuitem', { name: 'Prune 99' })).toHaveFocus();
  // Proves that the panel did scroll; otherwise the unmoved field below would show nothing.
  expect(menu.scrollTop).toBeGreaterThan(0);
  expect(field.getBoundingClientRect().top).toBe(field_top);
});

test('items say what they are: described choices, switches, submenus', async () => {
  const on_switch = vi.fn();
  const screen = await render(
    <DropdownMenu.Root defaultOpen>
      <DropdownMenu.Trigger>Vue</DropdownMenu.Trigger>
      <DropdownMenu.Content>
        <DropdownMenu.RadioGroup value="table">
          <DropdownMenu.RadioItem value="table" description="Une ligne par document">
            Tableau
            <DropdownMenu.ItemIndicator />
          </DropdownMenu.RadioItem>
          <DropdownMenu.RadioItem value="board" description="Une colonne par statut" aria-label="Vue en colonnes">
            Kanban
            <DropdownMenu.ItemIndicator />
          </DropdownMenu.RadioItem>
        </DropdownMenu.RadioGroup>
        <DropdownMenu.SwitchItem
          checked={false}
          onCheckedChange={on_switch}
          onSelect={(event) => event.preventDefault()}
        >
          Rayures
        </DropdownMenu.SwitchItem>
        <DropdownMenu.Sub>
          <DropdownMenu.SubTrigger>Format</DropdownMenu.SubTrigger>
          <DropdownMenu.SubContent>
            <DropdownMenu.Item>Compact</DropdownMenu.Item>
          </DropdownMenu.SubContent>
        </DropdownMenu.Sub>
      </DropdownMenu.Content>
    </DropdownMenu.Root>,
  );
  // The exact name shows that the description is kept out of it and only read as a description.
  const table = screen.getByRole('menuitemradio', { name: 'Tableau', exact: true });
  await expect.element(table).toBeChecked();
  await expect.element(table).toHaveAccessibleDescription('Une ligne par document');
  // The caller's aria-label replaces the visible "Kanban" as the name, and the description still
  // applies.
  await expect
    .element(screen.getByRole('menuitemradio', { name: 'Vue en colonnes' }))
    .toHaveAccessibleDescription('Une colonne par statut');

  // The item stays at checked={false}, so the click reports true. Its onSelect cancels the
  // default, which keeps the menu open for the keys that follow.
  await screen.getByRole('menuitemcheckbox', { name: 'Rayures' }).click();
  expect(on_switch).toHaveBeenCalledExactlyOnceWith(true);

  // The focus is still on the switch item after the click, so one step down reaches the submenu
  // trigger; the right arrow opens it and enters its first item.
  await userEvent.keyboard('{ArrowDown}');
  await expect.element(screen.getByRole('menuitem', { name: 'Format' })).toHaveFocus();
  await userEvent.keyboard('{ArrowRight}');
  await expect.element(screen.getByRole('menuitem', { name: 'Compact' })).toHaveFocus();
});

test('a right click opens the menu of an area at the pointer', async () => {
  const on_copy = vi.fn();
  const screen = await render(
    <ContextMenu.Root>
      <ContextMenu.Trigger>
        <p style={{ width: 400, height: 300 }}>Document</p>
      </ContextMenu.Trigger>
      <ContextMenu.Content>
        <ContextMenu.Item onSelect={on_copy}>Copier</ContextMenu.Item>
        <ContextMenu.Separator />
        <ContextMenu.Item disabled>Coller</ContextMenu.Item>
      </ContextMenu.Content>
    </ContextMenu.Root>,
  );
  const area = screen.getByText('Document').element().getBoundingClientRect();
  await screen.getByText('Document').click({ button: 'right', position: { x: 100, y: 50 } });
  const menu = screen.getByRole('menu');
  await expect.element(menu).toBeVisible();
  const box = menu.element().getBoundingClientRect();
  // The click was 100 pixels right of and 50 below the corner of the area. The menu's own corner
  // must be there, give or take the few pixels of offset from the pointer.
  expect(Math.abs(box.left - area.left - 100)).toBeLessThan(5);
  expect(Math.abs(box.top - area.top - 50)).toBeLessThan(5);
  await screen.getByRole('menuitem', { name: 'Copier' }).click();
  expect(on_copy).toHaveBeenCalledTimes(1);
});

function MatterMenu({ onSelect }: { onSelect: (name: string) => void }) {
  const [query, set_query] = useState('');
  // Sixty names, 0 to 59, enough to scroll; the filter runs again at each render.
  const names = Array.from({ length: 60 }, (_, index) => `Dossier ${index}`).filter((name) => name.includes(query));
  return (
    <DropdownMenu.Root defaultOpen>
      <DropdownMenu.Trigger>Menu</DropdownMenu.Trigger>
      <DropdownMenu.Content>
        <DropdownMenu.Header>Dossiers du cabinet</DropdownMenu.Header>
        <DropdownMenu.Search value={query} onValueChange={set_query} label="Chercher" />
        {names.map((name) => (
          <DropdownMenu.Item key={name} disabled={name === 'Dossier 4'} onSelect={() => onSelect(name)}>
            {name}
          </DropdownMenu.Item>
        ))}
      </DropdownMenu.Content>
    </DropdownMenu.Root>
  );
}

test('the header stays above the search field while the menu scrolls', async () => {
  await render(<MatterMenu onSelect={() => {}} />);
  await expect.element(page.getByRole('textbox')).toHaveFocus();
  // A missing element gives undefined here, and the NaN fallbacks below then make the comparison
  // fail instead of passing by accident.
  const edges = (slot: string) => document.querySelector(`[data-slot="${slot}"]`)?.getBoundingClientRect();
  // Showing the first and then the last entry covers both ends of the scroll.
  for (const name of ['Dossier 0', 'Dossier 59']) {
    page.getByText(name).element().scrollIntoView({ block: 'nearest' });
    expect(edges('menu-header')?.top).toBeGreaterThanOrEqual(edges('content')?.top ?? Number.NaN);
    // The field must start at or below the bottom of the header: touching is fine, overlapping is
    // not.
    expect(edges('menu-search')?.top).toBeGreaterThanOrEqual(edges('menu-header')?.bottom ?? Number.NaN);
  }
});

test('Enter in the search field activates the first enabled match, once something is typed', async () => {
  const on_select = vi.fn();
  await render(<MatterMenu onSelect={on_select} />);
  await expect.element(page.getByRole('textbox')).toHaveFocus();
  // The first Enter comes with an empty query and must do nothing. "4" then matches Dossier 4,
  // which is disabled, so the second Enter picks the next match, Dossier 14.
  await userEvent.keyboard('{Enter}4{Enter}');
  expect(on_select.mock.calls).toEqual([['Dossier 14']]);
});
