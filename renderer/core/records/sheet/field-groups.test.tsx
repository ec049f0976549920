/*
 * Checks how a sheet sorts its fields into sections and how the family blocks behave in
 * consultation and creation, with made-up descriptors and rows and mock callbacks for saving and
 * removing. The first test renders one set of props three ways, the second types into a form whose
 * row is held by the test harness, and the third folds a block, picks a field and switches the
 * record. Much of it follows the keyboard focus, so the steps within a test build on each other.
 */
import { expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { render_controlled } from '#e2e/component/controlled.tsx';
import { AppProviders } from '#renderer/app/root/providers.tsx';
import type { FieldDescriptor, Row } from '#renderer/core/views/model/types.ts';
import { merge_relation_rows } from '../relations/relation-cells.ts';
import { relation_table_descriptors } from '../relations/relation-descriptors.ts';
import { LignesDeFamille } from './family-rows.tsx';
import { MetaFieldGroups } from './field-groups.tsx';
import { MetaRow } from './field-list.tsx';

const wrapper = AppProviders;
/**
 * Lists the slots in document order. The prefix 'meta-s' catches both the sections and their
 * sub-sections.
 */
const slots = (prefix: string) =>
  [...document.querySelectorAll<HTMLElement>(`[data-slot^="${prefix}"]`)].map(({ dataset }) => dataset.slot);

const TITLE: FieldDescriptor = { key: 'title', label: 'Titre', type: 'text', creation: 'requis' };
const SECRET: FieldDescriptor = { key: 'nir', label: 'Numéro social', type: 'text', sensible: true };
const TAGS: FieldDescriptor = { key: 'tags', label: 'Étiquettes', type: 'text_array', group: 'classification' };
const STAGE: FieldDescriptor = {
  key: 'stage',
  label: 'Stade',
  type: 'enum',
  group: 'classification',
  enumValues: [{ value: 'a', label: 'Appel' }],
};
const MODEL: FieldDescriptor = { key: 'model', label: 'Modèle', type: 'text', group: 'Technique › IA' };

test('fields and extras find their groups; families need a regime; an improvised group replaces the sheet', async () => {
  const props = {
    descriptors: [MODEL, TAGS, TITLE, SECRET],
    row: { title: 'Bail', nir: '185057800608436' },
    typeDeTable: 'entites',
    extras: {
      general: { rangees: <MetaRow label="Pages">3</MetaRow>, sousSections: [{ titre: 'Général', contenu: 'Suite' }] },
      Technique: { sousSections: [{ titre: 'IA', contenu: 'Autre' }] },
    },
  };
  const screen = await render(<MetaFieldGroups {...props} />, { wrapper });
  // The extra part named 'IA' under 'Technique' has the same title as the group of the model
  // field, so its slot gets the suffix -2. The one titled 'Général' adds no slot of its own inside
  // the general section.
  expect(slots('meta-s')).toEqual([
    'meta-section-general',
    'meta-section-classification',
    'meta-section-technique',
    'meta-sub-ia',
    'meta-sub-ia-2',
  ]);
  await expect.element(page.getByText('Suite')).toBeVisible();
  // The field is on the page but hidden, unlike the text of the general section.
  await expect.element(page.getByText('Modèle', { exact: true })).not.toBeVisible();
  expect(page.getByText('Pages').element().closest('dl')).not.toBeNull();
  // Searches the whole markup and not just the visible text, so the sensitive value may not sit in
  // an attribute or a hidden element either.
  expect(document.body.innerHTML).not.toContain('185057800608436');
  expect(slots('lignes-de-famille')).toEqual([]);

  await screen.rerender(<MetaFieldGroups {...props} regime="consultation" />);
  expect(slots('lignes-de-famille')).toEqual(['lignes-de-famille-classification']);

  // Moves the title to a group the sheet does not know. An alert naming that group must then
  // replace all sections, not just the one field.
  await screen.rerender(<MetaFieldGroups {...props} descriptorOverrides={{ title: { group: 'Divers' } }} />);
  await expect.element(page.getByRole('alert')).toHaveTextContent(/^Métadonnées non affichables — .*Divers/);
  expect(slots('meta-s')).toEqual([]);
});

test('a creation form labels its inputs, starts a sensitive one empty, and removes one relation type at a time', async () => {
  // Both relations point to the same target and differ only in their type, so removing one has to
  // tell them apart by type.
  const relations = ['cite', 'signe'].map((type_code) => ({
    ...{
      relation_id: null,
      status: 'approved' as const,
      ligne_id: 'new',
      table_id: 'people',
      sens: 'sortant' as const,
    },
    ...{ type_code, type_libelle: null, cible_id: 'z', cible_libelle: 'Zoé', cible_nature: '' },
  }));
  // The callback gives the row the id 'new', which is the `ligne_id` of both relations; that is
  // how they end up in this row. The row also starts with a sensitive value already filled in.
  const [start = {}] = merge_relation_rows([{ nir: 'ancien' }], () => 'new', relations);
  const remove = vi.fn();
  const form = await render_controlled<Row>(start, (row, change) => (
    <MetaFieldGroups
      regime="creation"
      typeDeTable="entites"
      descriptors={[TITLE, SECRET, ...relation_table_descriptors([{ id: 'people', label: 'Personnes', natures: [] }])]}
      row={row}
      onCommit={(key, value) => change({ ...row, [key]: value })}
      onRetirerRelation={remove}
      relationAjout={{
        libelleLigne: 'Bail',
        tables: [{ id: 'people', label: 'Personnes' }],
        rechercher: vi.fn(),
        ecrire: vi.fn(),
      }}
      suffixes={row.title ? { title: 'libre' } : undefined}
      childrenAfterField="title"
    >
      Doublon possible
    </MetaFieldGroups>
  ));
  await page.getByRole('textbox', { name: /Titre/ }).click();
  // Tab must lead from the title straight to the sensitive input. The result is '185' without the
  // former 'ancien', so that input started empty.
  await userEvent.keyboard('Bail{Tab}185');
  expect(form.value).toMatchObject({ title: 'Bail', nir: '185' });
  await expect.element(page.getByRole('textbox', { name: 'Numéro social' })).toHaveValue('185');
  // The suffix appears once the title has a value, and the children come right after that field,
  // before the next one.
  expect(document.body.textContent).toMatch(/Titre.*libre.*Doublon possible.*Numéro social/);

  await page.getByRole('button', { name: 'Retirer la relation signe — Zoé' }).click();
  // One call, for the type that was clicked; the other relation to the same person is not passed
  // along.
  expect(remove.mock.calls).toMatchObject([[{ type: 'signe', cible_id: 'z', table_id: 'people' }]]);

  const plus = page.getByRole('button', { name: 'Ajouter à Relations' });
  await plus.click();
  await expect.element(page.getByRole('combobox')).toHaveFocus();
  await userEvent.keyboard('{Escape}');
  // Closing the panel with Escape leaves the focus nowhere, so the button has to take it back.
  await expect.element(plus).toHaveFocus();
});

test('a folded family offers the fields that can take a value, keeps a refused one, and resets for another record', async () => {
  // The first save is refused, later ones succeed.
  const commit = vi.fn().mockResolvedValueOnce(false).mockResolvedValue(true);
  const block = (ficheId: string) => (
    <LignesDeFamille
      famille="classification"
      regime="consultation"
      descriptors={[TITLE, STAGE, TAGS]}
      row={{ stage: 'a' }}
      onCommit={commit}
      ficheId={ficheId}
    />
  );
  const screen = await render(block('a'), { wrapper });
  const toggle = page.getByRole('button', { name: 'Classification', exact: true });
  const plus = page.getByRole('button', { name: 'Ajouter à Classification' });
  // The classification starts unfolded, so this click folds it.
  await toggle.click();
  await plus.click();
  // No name is given, so this works only if the menu has a single item: the stage already holds a
  // value and is not offered.
  await page.getByRole('menuitem').click();
  await expect.poll(() => document.activeElement?.tagName).toBe('INPUT');
  await userEvent.keyboard('bail{Enter}');
  await userEvent.click(document.body, { position: { x: 1, y: 1 } });
  // Still a single call after the click outside: leaving the field does not send the refused value
  // a second time.
  await expect.poll(() => commit.mock.calls).toEqual([['tags', ['bail'], undefined]]);
  // The summary has not come back, so the editor is still open with what was typed.
  expect(slots('family-cell')).toEqual([]);

  await screen.rerender(block('b'));
  // The block was folded with an open editor. Another record id mounts it anew, unfolded as at the
  // start.
  await expect.element(toggle).toHaveAttribute('aria-expanded', 'true');
  await toggle.click();
  await plus.click();
  await page.getByRole('menuitem', { name: 'Étiquettes' }).click();
  await expect.poll(() => document.activeElement?.tagName).toBe('INPUT');
  await userEvent.keyboard('{Escape}');
  // Escape settles the editor without a value, the summary returns with a new button, and the
  // focus goes to it.
  await expect.element(plus).toHaveFocus();
});
