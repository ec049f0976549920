import { afterEach, expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { button, texts } from '#e2e/component/find-elements.ts';
import { hold_requests } from '#e2e/component/hold-requests.ts';
import { lose_next_answer } from '#e2e/component/lost-answer.ts';
import { render_screen } from '#e2e/component/render-screen.tsx';
import { open_firm } from '#e2e/component/test-firm.ts';
import { QUERY_CLIENT } from '#renderer/app/root/query-client.ts';
import { blank_column, type ColumnEntry } from './assistant-draft.ts';
import { submit_assistant } from './assistant-submit.ts';
import { FirmTableView } from './firm-table-view.tsx';
import { read_firm_tables } from './firm-tables.ts';

afterEach(() => vi.restoreAllMocks());

async function show_table(
  row_count: number,
  classification_types: string[],
  initial_creation_open = false,
  more_columns: Partial<ColumnEntry>[] = [],
) {
  const firm = await open_firm();
  const columns = [{ label: 'Objet', field_type: 'text' as const }, ...more_columns].map((column) => ({
    ...blank_column(),
    ...column,
  }));
  await submit_assistant({
    draft: { name: 'Plaidoiries', description: 'À venir', classification_types, columns },
    creation_key: crypto.randomUUID(),
    on_progress() {},
  });
  await firm.sql(
    `insert into table_rows (company_id, table_id, payload, created_at)
     select company_id, id, jsonb_build_object('objet', 'Affaire ' || number), now() + number * interval '1 second'
     from declared_tables, generate_series(1, $1::integer) as number where label = 'Plaidoiries'`,
    [row_count],
  );
  const [table] = (await read_firm_tables('notebook')).tables;
  await page.viewport(1280, 800);
  await render_screen(
    <div className="flex h-screen flex-col">{table && <FirmTableView {...{ table, initial_creation_open }} />}</div>,
    { firm },
  );
  return firm;
}

test('the form that was asked for opens once, and the rows beyond 2,000 are on a second page', async () => {
  await show_table(2001, [], true);
  await page.getByRole('dialog').getByRole('button', { name: 'Annuler' }).click();
  await expect.element(page.getByText(/^Lignes 1 à 2\s000 affichées/)).toBeVisible();
  const next = page.getByRole('navigation', { name: 'Pages de la table' }).getByRole('button', { name: 'Suivant' });
  await next.click();
  await expect.element(page.getByText('Affaire 2001')).toBeVisible();
  await expect.element(next).toBeDisabled();
  expect(page.getByRole('dialog').query()).toBeNull();

  const saved = vi.spyOn(URL, 'createObjectURL');
  await button('Afficher les critères de la vue').click();
  await button('Vues').click();
  await page.getByText('Exporter', { exact: true }).click();
  await page.getByText('En CSV (tableur)').click();
  await expect.element(page.getByText(/Le fichier se prépare/)).toBeVisible();
  await expect.element(page.getByText(/Le fichier se prépare/)).not.toBeInTheDocument();
  const file = saved.mock.calls[0]?.[0];
  expect(file instanceof Blob && (await file.text()).trim().split('\n')).toHaveLength(2002);
});

test('a new row is announced only where the search leaves it out', async () => {
  await show_table(1, []);
  await button('Afficher les critères de la vue').click();
  await button('Rechercher dans le tableau').click();
  await userEvent.keyboard('affaire');
  const notice = page.getByText('Un filtre ou la recherche le masque dans cette liste.');
  async function add(name: string) {
    await page.getByRole('button', { name: 'Créer' }).click();
    await page.getByRole('dialog').getByLabelText('Objet').fill(name);
    await page.getByRole('dialog').getByRole('button', { name: 'Créer' }).click();
  }
  await add('Référé');
  await expect.element(notice).toBeVisible();
  await add('Affaire Dupont');
  await expect.element(page.getByRole('gridcell', { name: 'Affaire Dupont' })).toBeVisible();
  await expect.element(notice).not.toBeInTheDocument();
});

test('a row is tagged, and a refused tagging says why', async () => {
  const firm = await show_table(1, ['etiquettes']);
  async function add_tag(label: string) {
    await page
      .getByRole('gridcell')
      .filter({ has: page.getByLabelText('Ajouter à Étiquettes') })
      .hover();
    await page.getByLabelText('Ajouter à Étiquettes').click();
    await page.getByRole('textbox').fill(label);
    await page.getByRole('option', { name: label }).click();
    await page.getByRole('heading', { name: 'Plaidoiries' }).click();
  }
  await add_tag('urgent');
  await expect.poll(() => firm.sql('select from classement_etiquettes')).toHaveLength(1);
  await expect.element(page.getByRole('gridcell').getByText('urgent')).toBeVisible();

  await firm.sql('update table_rows set deleted_at = now()');
  await add_tag('référé');
  await expect.element(page.getByText('Cette ligne ou son classement n’est plus disponible.')).toBeVisible();
});

test('neither a search nor a file takes tags that are still being read for none', async () => {
  const send = hold_requests(/row_classifications/);
  await show_table(1, ['etiquettes']);
  await button('Afficher les critères de la vue').click();
  await button('Rechercher dans le tableau').click();
  await userEvent.keyboard('urgent');
  await expect.element(page.getByText('Chargement', { exact: true })).toBeVisible();
  await userEvent.keyboard('{Escape}');
  await button('Vues').click();
  await expect.element(page.getByText('Densité')).toBeVisible();
  expect(page.getByText('Exporter', { exact: true }).query()).toBeNull();
  send();
  await expect.element(page.getByText('Exporter', { exact: true })).toBeVisible();
  await expect.element(page.getByText('Aucune ligne ne correspond au filtre.')).toBeVisible();
});

test('the row form takes a time and unticked boxes, refuses a half-typed date, and adds its row once', async () => {
  const firm = await show_table(0, [], true, [
    { label: 'Audience', field_type: 'timestamp', is_required: true },
    { label: 'Payé', field_type: 'boolean', is_required: true },
    { label: 'Urgent', field_type: 'boolean' },
    { label: 'Délibéré', field_type: 'date' },
  ]);
  const dialog = page.getByRole('dialog');
  const create = dialog.getByRole('button', { name: 'Créer' });
  await create.click();
  await expect.element(dialog.getByText('Le champ « Audience » est obligatoire.')).toBeVisible();
  await expect.element(dialog.getByLabelText(/^Audience/)).toHaveFocus();

  await dialog.getByLabelText(/^Audience/).fill('2027-03-14T09:30');
  const date = dialog.getByLabelText('Délibéré');
  date.element().focus();
  await userEvent.keyboard('03');
  await create.click();
  await expect.element(date).toHaveFocus();

  await date.fill('2027-04-02');
  const form = dialog.element().querySelector('form');
  form?.requestSubmit();
  form?.requestSubmit();
  await expect.element(page.getByRole('gridcell').getByText('2027-04-02').first()).toBeVisible();
  await expect.element(page.getByRole('gridcell').getByText('2027-03-14 09:30').first()).toBeVisible();
  expect(await firm.sql('select payload from table_rows')).toEqual([
    {
      payload: {
        audience: '2027-03-14T09:30',
        paye: false,
        urgent: false,
        delibere: '2027-04-02',
      },
    },
  ]);
});

test('columns that change meanwhile leave the table and a begun form as they are', async () => {
  const firm = await show_table(2, [], true, [
    { label: 'Avis', field_type: 'text' },
    { label: 'Payé', field_type: 'boolean' },
  ]);
  const dialog = page.getByRole('dialog');
  await dialog.getByLabelText('Objet').fill('Bail');
  await dialog.getByLabelText('Avis').fill('Favorable');
  const row = page.getByText('Affaire 2', { exact: true }).element();

  await firm.sql(
    `update table_columns set deprecated_at = now()
     where attribute_id in (select id from types_attributs where code in ('avis', 'paye'))`,
  );
  await QUERY_CLIENT.invalidateQueries();
  await expect.element(dialog.getByText('Payé')).not.toBeInTheDocument();
  expect(row.isConnected).toBe(true);
  await dialog.getByRole('button', { name: 'Créer' }).click();
  await expect.element(dialog.getByText('Cette table n’a pas de colonne « Avis ».')).toBeVisible();
  await dialog.getByLabelText('Avis').fill('');
  await dialog.getByRole('button', { name: 'Créer' }).click();
  await expect.element(page.getByRole('gridcell').getByText('Bail')).toBeVisible();
});

test('a column with several values takes and shows each of them', async () => {
  const firm = await show_table(0, [], false, [
    { label: 'Audiences', field_type: 'date' },
    { label: 'Versements', field_type: 'number' },
    {
      label: 'Actes',
      field_type: 'enum',
      values: ['Assignation', 'Conclusions'].map((label) => ({ id: label, label })),
    },
  ]);
  await firm.sql(
    "update types_attributs set cardinalite = 'multiple' where code in ('audiences', 'versements', 'actes')",
  );
  await QUERY_CLIENT.resetQueries();
  await button('Créer').click();
  const form = page.getByRole('dialog').first();
  async function enter(label: string, ...values: string[]) {
    form.getByLabelText(`Ajouter à ${label}`).element().parentElement?.click();
    for (const value of values) {
      await page.getByRole('textbox', { name: `— ${label}` }).fill(value);
      await userEvent.keyboard('{Enter}');
    }
    await form.getByRole('heading').first().click();
  }
  await enter('Audiences', '11/01/2027', '2027-02-15');
  await enter('Versements', '1.200,50 €', '50', '50');
  await expect.element(form.getByText('1200,5')).toBeVisible();
  await enter('Actes', 'Assignation', 'conclu');
  await form.getByRole('button', { name: 'Créer' }).click();
  await expect
    .poll(() => firm.sql('select payload from table_rows'))
    .toEqual([
      {
        payload: {
          audiences: ['2027-01-11', '2027-02-15'],
          versements: [1200.5, 50, 50],
          actes: ['assignation', 'conclusions'],
        },
      },
    ]);
  // A narrow column counts the values that it has no room for.
  await expect
    .poll(() => texts('[role=gridcell]').join())
    .toMatch(/2027-01-11(2027-02-15|\+1).*1\s200,5(50|\+[12]).*Assignation(Conclusions|\+1)/);
});

test('a row whose answer was lost is sent again without being added twice', async () => {
  const firm = await show_table(0, [], true);
  const form = page.getByRole('dialog');
  await form.getByRole('textbox', { name: 'Objet' }).fill('Référé');
  lose_next_answer('notebook/create-row');
  await form.getByRole('button', { name: 'Créer' }).click();
  await expect.element(form.getByRole('alert')).toBeVisible();
  await form.getByRole('button', { name: 'Créer' }).click();
  await expect.element(form).not.toBeInTheDocument();
  expect(await firm.sql('select from table_rows')).toHaveLength(1);
});

test('a form that is given up after an unanswered attempt says that the row may exist, and the list shows it', async () => {
  await show_table(0, [], true);
  const form = page.getByRole('dialog').first();
  await form.getByRole('textbox', { name: 'Objet' }).fill('Référé');
  await form.getByRole('button', { name: 'Annuler' }).click();
  await expect.element(page.getByText('Ce que vous avez saisi sera perdu.')).toBeVisible();
  await page.getByRole('button', { name: 'Continuer la saisie' }).click();
  lose_next_answer('notebook/create-row');
  await form.getByRole('button', { name: 'Créer' }).click();
  await expect.element(form.getByRole('alert')).toBeVisible();
  await form.getByRole('button', { name: 'Annuler' }).click();
  await expect.element(page.getByText(/a peut-être été créé/)).toBeVisible();
  await page.getByRole('button', { name: 'Fermer', exact: true }).last().click();
  await expect.element(page.getByRole('gridcell').getByText('Référé').first()).toBeVisible();
});
