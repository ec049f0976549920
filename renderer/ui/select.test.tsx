/*
 * Browser tests of two kinds of select: one opens a listbox of options, the other a menu of radio
 * items under a text field that searches them. Each test renders a component, works it by clicks
 * and keys, and reads the outcome by role, accessible name and text, so the expected strings are
 * the French ones on screen. The steps of a test build on one another: the focus, query or choice
 * that one step leaves is where the next begins. `CountrySelect` keeps the chosen value for most
 * of the search tests, so that a choice shows in the trigger.
 */
import { useState } from 'react';
import { expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import type { SearchSelectOption } from './option-search.ts';
import { SearchSelect, type SearchSelectProps } from './search-select.tsx';
import { Select } from './select.tsx';

test('the figures of an option are read with their headers and never shown in the trigger', async () => {
  const on_choice = vi.fn();
  const columns = { headers: [{ label: 'Prix' }, { label: '' }] };
  const screen = await render(
    <Select.Root defaultValue="large" onValueChange={on_choice}>
      <Select.Trigger aria-label="Modèle">
        <Select.Value />
      </Select.Trigger>
      <Select.Content columns={columns}>
        <Select.Item value="large" columns={[{ text: '2 €' }, { text: '—', spoken: 'sans note' }]}>
          Grand
        </Select.Item>
        <Select.Item value="small" columns={[{ text: '1 €' }]}>
          Petit
        </Select.Item>
      </Select.Content>
    </Select.Root>,
  );
  const trigger = screen.getByRole('combobox', { name: 'Modèle' });
  // The anchors matter: the trigger repeats the item text of the option, and would show "2 €" too
  // if the cells stood inside that text.
  await expect.element(trigger).toHaveTextContent(/^Grand$/);
  await trigger.click();
  // The name joins the item text and the hidden spoken cells. The first cell follows its header,
  // and the second gives its `spoken` words in place of the dash.
  const large = screen.getByRole('option', { name: /^Grand ?, Prix : 2 € · sans note$/ });
  await expect.element(large).toHaveFocus();
  // "Petit" has one cell for two headers, so `SelectItem` drops its cells: the price is neither
  // drawn nor read.
  await expect.element(screen.getByRole('option', { name: 'Petit', exact: true })).toHaveTextContent(/^Petit$/);

  await userEvent.keyboard('{ArrowDown}');
  await expect.element(screen.getByRole('option', { name: 'Petit' })).toHaveFocus();
  await userEvent.keyboard('{Enter}');
  // Opening the list and moving through it report nothing; only the Enter that chooses does.
  expect(on_choice).toHaveBeenCalledExactlyOnceWith('small');
  await expect.element(trigger).toHaveTextContent(/^Petit$/);
  await expect.element(trigger).toHaveFocus();
});

test('an option is found by its first letters, with or without accents', async () => {
  // The options are wrapped in `<b>`, so their children are no plain string and `textValue` has to
  // carry the letters. The content also stops keydown from bubbling: accents are replaced in the
  // capture phase, before such a handler runs.
  const screen = await render(
    <Select.Root>
      <Select.Trigger aria-label="Profession">
        <Select.Value />
      </Select.Trigger>
      <Select.Content onKeyDown={(event) => event.stopPropagation()}>
        {['Employé', 'Étudiant', 'Mandataire', 'Médecin', 'Œnologue'].map((job) => (
          <Select.Item key={job} value={job} textValue={job}>
            <b>{job}</b>
          </Select.Item>
        ))}
      </Select.Content>
    </Select.Root>,
  );
  const trigger = screen.getByRole('combobox');
  // Typed letters add up: "e" alone also fits "Employé" and "m" fits "Mandataire", so the later
  // letters have to narrow the match. The pairs also cover capitals, a typed accent and a ligature
  // found by its two letters.
  for (const [typed, job] of [
    ['etu', 'Étudiant'],
    ['MED', 'Médecin'],
    ['étu', 'Étudiant'],
    ['oe', 'Œnologue'],
  ] as const) {
    await trigger.click();
    await expect.element(screen.getByRole('listbox')).toBeVisible();
    // Its own keyboard has no accents.
    if (typed.startsWith('é'))
      document.activeElement?.dispatchEvent(new KeyboardEvent('keydown', { key: 'é', bubbles: true }));
    // For "étu" the first letter was dispatched above, so only "tu" is left to type. The other
    // entries hold no "é" and are typed whole.
    await userEvent.keyboard(typed.replace('é', ''));
    await expect.element(screen.getByRole('option', { name: job })).toHaveFocus();
    await userEvent.keyboard('{Enter}');
    await expect.element(trigger).toHaveTextContent(job);
  }
});

test('a hundred long options stay inside the window', async () => {
  // The trigger stands in the right corner, near the bottom of the window, and each label is
  // repeated forty times, so the list would overflow if its place and size were not limited.
  const screen = await render(
    <div style={{ position: 'fixed', right: 0, bottom: 100 }}>
      <Select.Root>
        <Select.Trigger aria-label="Dossier">
          <Select.Value placeholder="Choisir…" />
        </Select.Trigger>
        <Select.Content>
          {Array.from({ length: 100 }, (_, rank) => `Dossier ${rank}`).map((matter) => (
            <Select.Item key={matter} value={matter}>
              {`${matter} `.repeat(40)}
            </Select.Item>
          ))}
        </Select.Content>
      </Select.Root>
    </div>,
  );
  await screen.getByRole('combobox').click();
  // Focus on the first option shows that the list is open, so it is measured only after that.
  await expect.element(screen.getByRole('option').first()).toHaveFocus();
  const box = screen.getByRole('listbox').element().getBoundingClientRect();
  // The limit is in pixels while `size_classes` caps a list without columns at 18rem, so it
  // depends on the root font size.
  expect(box.height).toBeLessThanOrEqual(252);
  expect(box.top).toBeGreaterThanOrEqual(0);
  expect(box.right).toBeLessThanOrEqual(window.innerWidth);
});

const COUNTRIES = [
  { value: 'fr', label: 'France' },
  { value: 'gr', label: 'Grèce' },
];

function CountrySelect(props: Partial<SearchSelectProps>) {
  const [value, set_value] = useState<string | null>(props.value ?? null);
  // `value` and `onValueChange` come after the spread, so the local state wins: a `value` prop
  // only sets the first choice, and a later render with another one changes nothing. `options`
  // comes before it, so a test can replace the countries.
  return <SearchSelect label="Pays" options={COUNTRIES} {...props} value={value} onValueChange={set_value} />;
}

test('a search select finds by letters, clears by its first choice and forgets the query', async () => {
  const screen = await render(<CountrySelect clearLabel="Sans pays" />);
  const trigger = screen.getByRole('button', { name: 'Pays' });
  // A locator is looked up at each use, so it can be made before the menu is opened.
  const field = screen.getByRole('textbox', { name: 'Rechercher — Pays' });
  await expect.element(trigger).toHaveTextContent('Choisir…');

  await trigger.click();
  await expect.element(screen.getByRole('menuitemradio', { name: 'Sans pays' })).toBeChecked();
  await expect.element(field).toHaveFocus();
  await userEvent.keyboard('zz');
  await expect.element(screen.getByText('Aucun résultat pour « zz ».')).toBeVisible();
  // `fill` replaces "zz" instead of adding to it. The query has no accent, yet must find "Grèce".
  await field.fill('grece');
  // To assistive technologies the field stands beside the menu, never inside.
  await expect.element(screen.getByRole('group', { name: 'Pays' })).toContainElement(field.element());
  expect(screen.getByRole('menu').element().contains(field.element())).toBe(false);
  await userEvent.keyboard('{ArrowDown}{ArrowDown}');
  await expect.element(screen.getByRole('menuitemradio', { name: 'Grèce' })).toHaveFocus();
  await userEvent.keyboard('{Enter}');
  await expect.element(trigger).toHaveTextContent('Grèce');
  await expect.element(trigger).toHaveAccessibleName('Pays Grèce');
  await expect.element(trigger).toHaveFocus();

  // Enter opens the menu again because the choice gave the focus back to the trigger. The earlier
  // "grece" must be gone from the field.
  await userEvent.keyboard('{Enter}');
  await expect.element(field).toHaveValue('');
  await screen.getByText('Sans pays').click();
  await expect.element(trigger).toHaveTextContent('Choisir…');
});

test('a search select names no value by its code while its options are being read', async () => {
  // No option carries "fr" yet and no `valueLabel` is given. While the search runs, the trigger
  // shows an ellipsis, so the bare code doesn't flash before the label arrives.
  const screen = await render(<CountrySelect value="fr" options={[]} searching />);
  const trigger = screen.getByRole('button', { name: 'Pays' });
  await expect.element(trigger).toHaveTextContent('…');
  // Read in vain, or empty.
  await screen.rerender(<CountrySelect value="fr" options={[]} />);
  // Once nothing is being read, the code is the only name left for the value, so it is shown.
  await expect.element(trigger).toHaveTextContent('fr');
  await screen.rerender(<CountrySelect value="fr" />);
  await expect.element(trigger).toHaveTextContent('France');
});

test('the caller of a server search receives every query, and the list shows the state of the search', async () => {
  const on_search = vi.fn();
  // The test plays the server: `on_search` only records, and each state of the search is a new
  // render of the same component, which keeps the menu open and the query typed.
  const server = (options: SearchSelectOption[], searching = false) => (
    <CountrySelect value="es" valueLabel="Espagne" options={options} searching={searching} onSearchChange={on_search} />
  );
  const screen = await render(server([]));
  // "es" is in none of the options, so its name can only come from `valueLabel`.
  await expect.element(screen.getByRole('button')).toHaveTextContent('Espagne');
  await screen.getByRole('button').click();
  await expect.element(screen.getByText('Saisissez un texte pour rechercher.')).toBeVisible();

  await expect.element(screen.getByRole('textbox')).toHaveFocus();
  await userEvent.keyboard('x');
  await screen.rerender(server([], true));
  await expect.element(screen.getByText('Recherche en cours…')).toBeVisible();
  await screen.rerender(server([]));
  await expect.element(screen.getByText('Aucun résultat pour « x ».')).toBeVisible();
  await screen.rerender(server(COUNTRIES));
  // Neither country contains an "x", yet both are listed: results of a server search are shown as
  // given, without being filtered again by the query.
  expect(screen.getByRole('menuitemradio').elements()).toHaveLength(2);

  await userEvent.keyboard('{Escape}');
  await expect.element(screen.getByRole('menu')).not.toBeInTheDocument();
  // Opening the menu reports no query. Typing reports "x", and closing reports the reset, so the
  // caller can drop its results.
  expect(on_search.mock.calls).toEqual([['x'], ['']]);
});

test('an empty list has nothing to find', async () => {
  const screen = await render(<CountrySelect options={[]} />);
  await screen.getByRole('button').click();
  await screen.getByRole('textbox').fill('x');
  // With no options at all, the message says that there are no values, even with a query typed,
  // instead of blaming the query.
  await expect.element(screen.getByText('Aucune valeur disponible.')).toBeVisible();
  await expect.element(screen.getByRole('menu')).not.toBeInTheDocument();
});

test('a long list is drawn as it scrolls, searched whole, and Enter takes the match, not the clearing choice', async () => {
  const options = Array.from({ length: 3000 }, (_, index) => ({ value: `v${index}`, label: `Commune ${index}` }));
  const on_change = vi.fn();
  const screen = await render(
    <SearchSelect value="v1" options={options} clearLabel="Aucune" onValueChange={on_change} />,
  );
  await screen.getByRole('button').click();
  await expect.element(page.getByRole('textbox')).toHaveFocus();
  // Counts the rows that are in the page, which are fewer than the options.
  const drawn = () => [...document.querySelectorAll('[role="menuitemradio"]')];
  const at_first = drawn().length;
  expect(at_first).toBeLessThan(200);
  // Bringing the last drawn row into view has to make the list draw more of them.
  drawn().at(-1)?.scrollIntoView();
  await expect.poll(() => drawn().length).toBeGreaterThan(at_first);

  // Only "Commune 2999", the last option, contains these digits, so the search must cover the
  // options and not just the drawn rows. Enter is pressed from the field, without an arrow key
  // first.
  await userEvent.keyboard('2999{Enter}');
  expect(on_change.mock.calls).toEqual([['v2999']]);
});
