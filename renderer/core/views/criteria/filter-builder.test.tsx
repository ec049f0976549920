import { expect, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { choose, drag, render_controlled } from '#e2e/component/controlled.tsx';
import { button } from '#e2e/component/find-elements.ts';
import { filter_value_options } from '../model/filter-operators.ts';
import type { FieldDescriptor, FilterCondition, FilterGroup, FilterNode } from '../model/types.ts';
import { FilterBuilder, type FilterBuilderProps } from './filter-builder.tsx';

const CLIENT = { id: 'e1', nature: null, designation: 'SCI des Lilas' };
const FIELDS: FieldDescriptor[] = [
  { key: 'title', label: 'Titre', type: 'text' },
  { key: 'fee', label: 'Honoraires', type: 'number' },
  { key: 'due', label: 'Échéance', type: 'date' },
  { key: 'state', label: 'État', type: 'enum', enumValues: ['a', 'b'].map((value) => ({ value, label: value })) },
  {
    key: 'client',
    label: 'Client',
    type: 'text_array',
    lectureGlobale: {
      operateurs: ['is_linked_to'],
      cleDeTri: () => null,
      correspond: () => true,
      etat: () => ({ statut: 'pret' }),
      entites: {
        source: { rechercherInternes: async () => ({ items: [CLIENT], tronque: false, degradations: [] }) },
        libelle: (id) => (id === CLIENT.id ? CLIENT.designation : null),
      },
    },
  },
];

const condition = (id: string): FilterCondition => ({ id, field: 'title', operator: 'contains', value: id });
const group = (id: string, ...children: FilterNode[]): FilterGroup => ({ id, conjunction: 'and', children });

function render_builder(tree: FilterGroup, props?: Partial<FilterBuilderProps>) {
  return render_controlled(tree, (value, change) => (
    <FilterBuilder
      candidates={FIELDS}
      filterTree={value}
      onFilterTreeChange={change}
      valueOptionsFor={(field) => filter_value_options(field, [])}
      {...props}
    />
  ));
}

test('a condition keeps its value only while its input stays the same', async () => {
  const state = await render_builder(group('root'));
  const first = () => state.value.children[0];
  await button('Ajouter un filtre').click();
  await page.getByLabelText('Valeur du filtre').fill(' bail');
  await choose(button(/^Opérateur/), 'commence par');
  await choose(button(/^Champ/), 'Titre');
  expect(first()).toMatchObject({ field: 'title', operator: 'starts_with', value: ' bail' });
  await choose(button(/^Opérateur/), 'est vide');
  expect(first()).toMatchObject({ value: null });

  await choose(button(/^Champ/), 'Honoraires');
  await page.getByLabelText('Valeur du filtre').click();
  await userEvent.keyboard('1000,5');
  expect(first()).toMatchObject({ field: 'fee', value: '1000.5' });
  const fee = page.getByRole('textbox', { name: 'Valeur du filtre' });
  await fee.fill('10.000 €');
  await userEvent.keyboard('{Enter}');
  await expect.element(fee).toHaveValue('10\u202F000');
  expect(first()).toMatchObject({ field: 'fee', value: '10000' });
  await fee.clear();
  await userEvent.keyboard('12h');
  expect(first()).toMatchObject({ field: 'fee', value: '' });

  await choose(button(/^Champ/), 'État');
  await choose(button(/^Opérateur/), /un de$/);
  await button('Valeur du filtre, Aucune valeur').click();
  for (const name of ['b', 'a']) await page.getByRole('menuitemcheckbox', { name }).click();
  expect(first()).toMatchObject({ field: 'state', operator: 'is_any_of', value: ['b', 'a'] });
});

test('a relative date stays within its bounds and remembers its direction at zero', async () => {
  const state = await render_builder(group('root', condition('a')));
  const expect_offset = (unit: string, offset: number) =>
    expect(state.value.children[0]).toMatchObject({ value: { relative: { anchor: 'today', unit, offset } } });
  await button(/^Champ/).click();
  await page.getByRole('textbox', { name: 'Rechercher une propriété' }).fill('echeance');
  await userEvent.keyboard('{Enter}');
  await choose(button(/^Type de date/), 'Date relative');
  expect_offset('day', -7);

  const amount = page.getByRole('spinbutton');
  await amount.fill('99999');
  expect_offset('day', -36500);
  await choose(button(/^Unité/), 'semaines après');
  expect_offset('week', 5200);
  await amount.fill('-3');
  expect_offset('week', 0);
  await amount.fill('2.9');
  expect_offset('week', 2);
  await choose(button(/^Type de date/), 'Date fixe');
  expect(state.value.children[0]).toMatchObject({ value: '' });
});

test('erasing the amount of a stored date to type another keeps its direction', async () => {
  const after = (offset: number) => ({ relative: { anchor: 'today', unit: 'day', offset } }) as const;
  const state = await render_builder(group('root', { id: 'a', field: 'due', operator: 'before', value: after(3) }));
  await page.getByRole('spinbutton').clear();
  await userEvent.keyboard('5');
  expect(state.value.children[0]).toMatchObject({ value: after(5) });
});

test('of a pasted text that is no date the person is told until they are back in the field', async () => {
  await render_builder(group('root', { id: 'a', field: 'due', operator: 'before', value: '' }));
  const input = page.getByLabelText('Valeur du filtre');
  await input.click();
  const clipboardData = new DataTransfer();
  clipboardData.setData('text/plain', 'dès demain');
  input.element().dispatchEvent(new ClipboardEvent('paste', { clipboardData, bubbles: true }));
  await button('Ajouter un filtre').click();
  await expect.element(page.getByRole('tooltip')).toHaveTextContent(/^Date attendue/);
  await input.first().click();
  await expect.element(page.getByRole('tooltip')).not.toBeInTheDocument();
});

test('an entity is chosen by keyboard, and the focus comes back to its button', async () => {
  const linked: FilterCondition = { id: 'a', field: 'client', operator: 'is_linked_to', value: 'gone' };
  const state = await render_builder(group('root', linked));
  const chooser = button(/^Choisir une entité pour Client/);
  await expect.element(chooser).toHaveTextContent('entité introuvable');
  await chooser.click();
  await page.getByRole('combobox').fill('lilas');
  await expect.element(page.getByRole('option', { name: /SCI des Lilas/ })).toBeVisible();
  await userEvent.keyboard('{Enter}');
  await expect.element(chooser).toHaveAccessibleName('Choisir une entité pour Client, SCI des Lilas');
  await expect.element(chooser).toHaveFocus();
  expect(state.value.children[0]).toMatchObject({ value: 'e1' });
});

test('lines move among their siblings only, and each real move is announced once', async () => {
  const state = await render_builder(group('root', condition('a'), condition('b'), group('g', condition('c'))));
  const order = () => state.value.children.map(({ id }) => id).join('');
  const grip = (position: number) => button(new RegExp(`ligne ${position} sur 3`));
  const value_input = (index: number) => page.getByLabelText('Valeur du filtre').nth(index).element();

  grip(1).element().focus();
  await userEvent.keyboard('{ArrowUp}{ArrowDown}');
  expect(order()).toBe('bag');
  await expect.element(grip(2)).toHaveFocus();
  await drag(grip(1).element(), value_input(2), 0.8);
  expect(order()).toBe('bag');
  await drag(grip(1).element(), value_input(1), 0.8);
  expect(order()).toBe('abg');
  expect(state.announced).toEqual(Array(2).fill('Condition déplacée dans son groupe.'));

  await button('Retirer ce groupe de filtres').click();
  expect(order()).toBe('ab');
  await expect.element(button('Ajouter un filtre')).toHaveFocus();
});

test('groups stop at depth 7 and the tree at 100 nodes', async () => {
  let deep = group('g7', ...Array.from({ length: 91 }, (_, index) => ({ ...condition(`c${index}`), field: 'gone' })));
  for (let depth = 6; depth >= 0; depth--) deep = group(`g${depth}`, deep);
  await render_builder(deep);
  const adders = (text: string) => page.getByText(text, { exact: true }).elements();
  expect(adders('Ajouter un groupe de filtres')).toHaveLength(7);
  expect(adders('(champ inconnu)')).toHaveLength(91);
  await page.getByText('Ajouter un filtre').first().click();
  for (const adder of [...adders('Ajouter un filtre'), ...adders('Ajouter un groupe de filtres')]) {
    expect(adder).toBeDisabled();
    expect(adder).toHaveAttribute('title', expect.stringContaining('taille maximale'));
  }
});

test('a single allowed conjunction shows the stored one as text', async () => {
  await render_builder({ ...group('root'), conjunction: 'or' }, { allowGroups: false, allowedConjunctions: ['and'] });
  await expect.element(page.getByText(/^Au moins/)).toBeVisible();
  expect(
    page
      .getByRole('button')
      .elements()
      .map((found) => found.textContent),
  ).toEqual(['Ajouter un filtre']);
});
