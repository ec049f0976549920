import { afterEach, expect, test, vi } from 'vitest';
import { anne, in_firm, set_up_page_firm } from '#e2e/page-firm.ts';
import { notebook_describe_schema } from '#renderer/app/clients/notebook.ts';
import { translate } from '#renderer/i18n/translate.ts';
import { blank_column, type ColumnEntry, type TableDraft } from './assistant-draft.ts';
import {
  assistant_error_message,
  type CreationProgress,
  type DuplicateMatch,
  submit_assistant,
} from './assistant-submit.ts';
import {
  column_value_list_ids,
  firm_column_fields,
  read_firm_table,
  read_firm_table_columns,
  read_firm_table_page,
  read_firm_value_lists,
} from './firm-table-content.ts';
import { read_firm_tables } from './firm-tables.ts';

set_up_page_firm();
afterEach(() => vi.restoreAllMocks());

const selector = (label: string, ...values: string[]): ColumnEntry => ({
  ...blank_column(),
  label,
  field_type: 'enum',
  values: values.map((value) => ({ id: value, label: value })),
});
const COLUMNS: ColumnEntry[] = [
  { ...blank_column(), label: 'Montant 2026', field_type: 'number', is_required: true },
  selector('État', 'Ouvert', ' ouvert ', 'Clos'),
  selector('Priorité', 'Basse', 'Moyenne', 'Haute', 'Absolue'),
];

/** One opening of the assistant: each submission goes on from where the last one stopped. */
function open_assistant(name: string, columns = COLUMNS) {
  const draft: TableDraft = { name, description: 'Pour le cabinet', classification_types: [], columns };
  let progress: CreationProgress | undefined;
  const on_progress = (next: CreationProgress) => {
    progress = next;
  };
  const creation_key = crypto.randomUUID();
  return (acknowledged?: DuplicateMatch[]) =>
    submit_assistant({ draft, creation_key, acknowledged, progress, on_progress });
}

/** Breaks the connection at the nth call of an operation, before or after the back end has served it. */
function break_connection(operation: string, nth: number, when: 'request' | 'response') {
  const send = globalThis.fetch;
  let calls = 0;
  vi.spyOn(globalThis, 'fetch').mockImplementation(async (address, options) => {
    if (!String(address).endsWith(operation) || ++calls !== nth) return send(address, options);
    if (when === 'response') await send(address, options);
    throw new TypeError('Failed to fetch');
  });
}

async function read_fields(name: string) {
  const tables = (await read_firm_tables('notebook')).tables.filter((table) => table.name === name);
  expect(tables).toHaveLength(1);
  const table_id = tables[0]?.id ?? '';
  const { columns } = await read_firm_table_columns(table_id);
  return { table_id, fields: firm_column_fields(columns, await read_firm_value_lists(column_value_list_ids(columns))) };
}

const count_lists = async () => (await notebook_describe_schema({})).value_lists.length;

test.each([
  ['Plaidoiries', 'add-list-value', 5, 'request'],
  ['Honoraires', 'add-list-value', 5, 'response'],
  ['Archives', 'create-value-list', 2, 'request'],
  ['Formations', 'add-column', 2, 'request'],
  ['Véhicules', 'add-column', 2, 'response'],
  ['Clefs', 'add-column', 3, 'response'],
] as const)(
  '%s: broken at %s no. %i (%s), the creation resumes and makes nothing twice',
  async (name, operation, nth, when) => {
    const lists_before = await count_lists();
    const submit = open_assistant(name);
    break_connection(operation, nth, when);
    expect(assistant_error_message(await submit().catch((error) => error), translate)).toMatch(/n’a pas abouti/);
    expect(await submit()).toMatchObject({ status: 'created' });

    const { fields } = await read_fields(name);
    expect(
      fields.map(({ label, creation, enumValues }) => [label, creation, enumValues?.map((value) => value.label)]),
    ).toEqual([
      ['Montant 2026', 'requis', undefined],
      ['État', 'facultatif', ['Ouvert', 'Clos']],
      ['Priorité', 'facultatif', ['Basse', 'Moyenne', 'Haute', 'Absolue']],
    ]);
    expect(await count_lists()).toBe(lists_before + 2);
  },
);

test('a similar name creates nothing until the user has accepted it', async () => {
  await open_assistant('Expertise')();
  const submit = open_assistant('Expertises');
  const warning = await submit();
  expect(warning).toMatchObject({
    status: 'duplicates',
    matches: expect.arrayContaining([expect.objectContaining({ label: 'Expertise' })]),
  });
  expect((await read_firm_tables('notebook')).tables.map(({ name }) => name)).not.toContain('Expertises');
  expect(await submit(warning.status === 'duplicates' ? warning.matches : [])).toMatchObject({ status: 'created' });
});

test('when a colleague has switched the module off, the assistant says so', async () => {
  const switch_module = async (p_active: boolean) =>
    expect((await anne.rpc('set_module_active', { p_module: 'notebook', p_active })).error).toBeNull();
  await switch_module(false);
  const refusal = await open_assistant('Greffes')().catch((error) => error);
  await switch_module(true);
  expect(assistant_error_message(refusal, translate)).toMatch(/^Le Bloc-notes est désactivé/);
});

test('a table whose answer was lost is not made twice, also when it is sent under another name', async () => {
  const submit = open_assistant('Consignations', COLUMNS.slice(0, 1));
  break_connection('create-table', 1, 'response');
  await expect(submit()).rejects.toThrow();
  expect(await submit()).toMatchObject({ status: 'created' });
  await read_fields('Consignations');
  vi.restoreAllMocks();

  const creation_key = crypto.randomUUID();
  const send = (name: string) =>
    submit_assistant({
      draft: { name, description: 'À suivre', classification_types: [], columns: COLUMNS.slice(0, 1) },
      creation_key,
      on_progress: () => {},
    });
  break_connection('create-table', 1, 'response');
  await expect(send('Perquisitions')).rejects.toThrow();
  await send('Visites domiciliaires');
  await read_fields('Visites domiciliaires');
  expect((await read_firm_tables('notebook')).tables.map(({ name }) => name)).not.toContain('Perquisitions');
});

test('a page holds 2,000 rows and knows whether more follow, and a file holds them all', async () => {
  await open_assistant('Inventaire', COLUMNS.slice(0, 1))();
  const { table_id, fields } = await read_fields('Inventaire');
  const add_rows = (count: number) =>
    in_firm((tx) =>
      tx.run(
        `insert into table_rows (company_id, table_id, payload)
         select company_id, id, '{}' from declared_tables, generate_series(1, $2::integer) where id = $1`,
        [table_id, count],
      ),
    );
  const read = async (offset: number) => {
    const { rows, partial } = await read_firm_table_page(table_id, fields, undefined, offset);
    return [new Set(rows.map(({ id }) => id)).size, partial];
  };
  await add_rows(2000);
  expect(await read(0)).toEqual([2000, false]);
  await add_rows(1);
  expect([await read(0), await read(2000)]).toEqual([
    [2000, true],
    [1, false],
  ]);
  expect(new Set((await read_firm_table(table_id, fields)).map(({ id }) => id)).size).toBe(2001);
});

test('a sensitive column, or one that a firm table cannot hold, is not shown', () => {
  const column = {
    code: 'a',
    label: 'A',
    field_type: 'text',
    sensitive: false,
    position: 0,
    is_required: false,
    value_list_id: null,
  };
  const refused = [{ sensitive: true }, { field_type: 'relation' }, { code: 'a1' }].map((fault) => ({
    ...column,
    ...fault,
  }));
  expect(firm_column_fields([...refused, { ...column, code: 'kept' }]).map(({ key }) => key)).toEqual(['kept']);
});
