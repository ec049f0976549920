import { useState } from 'react';
import { expect, onTestFinished, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render_screen } from '#e2e/component/render-screen.tsx';
import { open_firm } from '#e2e/component/test-firm.ts';
import type { FieldDescriptor, Row } from '#renderer/core/views/model/types.ts';
import { CreationForm } from './creation-form.tsx';

function text_field(key: string, label: string, creation: 'requis' | 'facultatif'): FieldDescriptor {
  return { key, label, creation, type: 'text', editable: true };
}

test('choosing another nature starts the form afresh, and creates a record of that nature', async () => {
  const firm = await open_firm();
  const notes = text_field('observations', 'Observations', 'facultatif');
  const onCree = vi.fn();
  await page.viewport(1280, 800);
  await render_screen(
    <CreationForm
      table={{ id: 'legal_persons', label: 'Personnes', natures: ['personne_morale', 'personne_physique'] }}
      libelles_nature={new Map([['personne_physique', 'Personne physique']])}
      champs_par_nature={
        new Map([
          ['personne_morale', [text_field('denomination', 'Dénomination', 'requis'), notes]],
          ['personne_physique', [text_field('nom', 'Nom', 'requis'), notes]],
        ])
      }
      onCree={onCree}
      onFermer={() => {}}
    />,
    { firm },
  );
  await page.getByRole('textbox', { name: 'Observations' }).fill('Société cliente');
  await page.getByRole('combobox', { name: 'Nature' }).click();
  await page.getByRole('option', { name: 'Personne physique' }).click();
  await expect.element(page.getByRole('textbox', { name: 'Observations' })).toHaveValue('');
  await page.getByRole('textbox', { name: 'Nom', exact: true }).fill('Morvan');
  // Enter in a field goes on to the next one: it must not create a record that is half filled in.
  await userEvent.keyboard('{Enter}');
  await expect.element(page.getByRole('textbox', { name: 'Observations' })).toHaveFocus();
  await page.getByRole('button', { name: 'Créer' }).click();
  await expect.poll(() => onCree.mock.calls.length).toBe(1);
  expect(
    await firm.sql(
      `select code, payload ->> 'observations' as notes
       from noeuds join types_entites on types_entites.id = type_id where noeuds.id = $1`,
      [onCree.mock.calls[0]?.[0].noeud_id],
    ),
  ).toEqual([{ code: 'personne_physique', notes: null }]);
});

test('a new record can only be related to tables that its nature has a relation with', async () => {
  await render_screen(
    <CreationForm
      table={{ id: 'juridictions', label: 'Juridictions', natures: ['juridiction'] }}
      champs_par_nature={new Map([['juridiction', [text_field('denomination', 'Dénomination', 'requis')]]])}
      onCree={() => {}}
      onFermer={() => {}}
    />,
    { firm: await open_firm() },
  );
  await page.getByRole('button', { name: 'Ajouter à Relations' }).click();
  const tables = page.getByRole('dialog', { name: 'Choisir une table — Juridictions' });
  await expect.element(tables).toHaveTextContent('Personnes physiques');
  await expect.element(tables).not.toHaveTextContent('Personnes morales');
});

test('until its fields are there, the form says that they are loading, and cannot be sent', async () => {
  const reads: ((fields: FieldDescriptor[]) => void)[] = [];
  await render_screen(
    <CreationForm
      table={{ id: 'places', label: 'Lieux', natures: ['lieu'] }}
      champs_par_nature={new Map()}
      charger_champs={() => new Promise((resolve) => reads.push(resolve))}
      onCree={() => {}}
      onFermer={() => {}}
    />,
    { firm: await open_firm() },
  );
  const create = page.getByRole('button', { name: 'Créer' });
  await expect.element(page.getByRole('status', { name: 'Chargement des champs…' })).toBeVisible();
  await expect.element(create).toBeDisabled();
  // Typed too early, these keys would close a dialog whose "Annuler" has the focus.
  await userEvent.keyboard('a {Enter}');
  reads[0]?.([text_field('nom', 'Nom', 'requis')]);
  await expect.element(page.getByRole('textbox', { name: 'Nom' })).toHaveFocus();
  await expect.element(create).toBeEnabled();
  await expect.element(page.getByRole('status', { name: 'Chargement des champs…' })).not.toBeInTheDocument();
});

test('the country that is entered beforehand shows by its name alone', async () => {
  const wait = Promise.withResolvers<void>();
  const send = window.fetch;
  const network = vi.spyOn(window, 'fetch').mockImplementation(async (url, init) => {
    if (!String(url).includes('lists_valeurs')) return send(url, init);
    await wait.promise;
    throw new TypeError('Failed to fetch');
  });
  onTestFinished(() => network.mockRestore());
  await render_screen(
    <CreationForm
      table={{ id: 'juridictions', label: 'Juridictions', natures: ['juridiction'] }}
      country="fr"
      champs_par_nature={new Map([['juridiction', [{ ...text_field('pays', 'Pays', 'requis'), type: 'enum' }]]])}
      referentiels_par_nature={new Map([['juridiction', new Map([['pays', 'pays']])]])}
      onCree={() => {}}
      onFermer={() => {}}
    />,
    { firm: await open_firm() },
  );
  const form = page.getByRole('dialog');
  await expect.element(form).toHaveTextContent(/Pays \(obligatoire\)…/);
  wait.resolve();
  const retry = page.getByRole('button', { name: 'Réessayer' });
  await expect.element(retry).toBeVisible();
  // Nothing is awaited any more.
  await expect.element(form).toHaveTextContent(/Pays \(obligatoire\)fr/);
  network.mockRestore();
  await retry.click();
  await expect.element(page.getByRole('combobox', { name: 'Pays' })).toHaveTextContent('France');
});

test('when the fields come after “Réessayer”, the first of them takes the focus', async () => {
  let is_reachable = false;
  await render_screen(
    <CreationForm
      table={{ id: 'places', label: 'Lieux', natures: ['lieu'] }}
      champs_par_nature={new Map()}
      charger_champs={async () => {
        if (!is_reachable) throw new Error('Failed to fetch');
        return [text_field('nom', 'Nom', 'requis')];
      }}
      onCree={() => {}}
      onFermer={() => {}}
    />,
    { firm: await open_firm() },
  );
  const retry = page.getByRole('button', { name: 'Réessayer' });
  await expect.element(retry).toBeVisible();
  is_reachable = true;
  await retry.click();
  await expect.element(page.getByRole('textbox', { name: 'Nom' })).toHaveFocus();
});

function RefusingPopover() {
  const [open, set_open] = useState(false);
  const [row, set_row] = useState<Row>({});
  const [error, set_error] = useState<string | null>(null);
  return (
    <CreationForm
      ligne_declaree
      {...{ open, row, error }}
      has_input={row.label !== undefined}
      onOpenChange={set_open}
      title="Nouvelle valeur"
      aria_label="Nouvelle valeur"
      submit_label="Enregistrer"
      trigger={<button type="button">Ajouter</button>}
      type_de_table="vocabulaire"
      champs={[text_field('label', 'Libellé', 'requis')]}
      changer_brouillon={(key, value) => set_row({ [key]: value })}
      enregistrer={() => set_error(`${row.label} existe déjà.`)}
      slot="valeur"
    />
  );
}

test('the popover form hands over what was typed, and keeps it beside a refusal', async () => {
  await render_screen(<RefusingPopover />);
  await page.getByRole('button', { name: 'Ajouter' }).click();
  const form = page.getByRole('dialog', { name: 'Nouvelle valeur' });
  await form.getByRole('textbox').fill('SELARL');
  await form.getByRole('button', { name: 'Enregistrer' }).click();
  await expect.element(form.getByRole('alert')).toHaveTextContent('SELARL existe déjà.');
  await expect.element(form.getByRole('textbox')).toHaveValue('SELARL');
});
