import type { Channel, FirmTransaction } from '../../database/transaction.ts';

/** The columns of categories, of documents, directory records and rows of own tables. */
const CATEGORY_FIELDS: readonly unknown[] = [
  'categories_primary',
  'classification_categories',
  'classification.categories',
];

/**
 * Saved views name the categories that they keep by label, and so follow a renaming: the former label may be given to
 * another category later.
 */
export async function rename_in_views(tx: FirmTransaction, from: string, to: string): Promise<void> {
  const act_through = (channel: Channel) => tx.run(`select set_config('app.canal', $1, true)`, [channel]);
  // A member can't change what colleagues have saved for themselves; background work can.
  await act_through('system');
  const views = await tx.rows<{ id: string; config: object }>(
    `select id, config from ui_views
     where exists (select from unnest($1::text[]) as field where position(field in config::text) > 0)`,
    [CATEGORY_FIELDS],
  );
  const with_new_label = (_key: string, part: unknown) =>
    is_category_condition(part) ? { ...part, value: part.value.map((label) => (label === from ? to : label)) } : part;
  for (const { id, config } of views) {
    const text = JSON.stringify(config, with_new_label);
    if (text !== JSON.stringify(config)) {
      await tx.run('update ui_views set config = $2 where id = $1', [id, JSON.parse(text)]);
    }
  }
  await act_through(tx.identity.channel);
}

function is_category_condition(part: unknown): part is { value: unknown[] } {
  const { field, value } = Object(part);
  return CATEGORY_FIELDS.includes(field) && Array.isArray(value);
}
