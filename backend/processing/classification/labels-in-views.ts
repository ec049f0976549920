import type { ClassificationKind } from '#contract/kit/text-patterns.ts';
import type { Channel, FirmTransaction } from '../../database/transaction.ts';

/** The columns of each classification, in the tables of documents, of directory records and of own tables. */
const FIELDS: Readonly<Record<ClassificationKind, readonly unknown[]>> = {
  categories: ['categories_primary', 'classification_categories', 'classification.categories'],
  etiquettes: ['tags', 'classification_etiquettes', 'classification.etiquettes'],
};

type Replacement = {
  from: string;
  to: string;
  /** Documents keep the former label until their next analysis: views look for both until then. */
  on_documents_later?: boolean;
};

/**
 * Saved views name categories and tags by label, in their filters and colour rules. They follow a value that is renamed,
 * or that gives way to another one: otherwise they would show nothing, and the former label may mean something else later.
 */
export async function replace_in_views(
  tx: FirmTransaction,
  kind: ClassificationKind,
  { from, to, on_documents_later = false }: Replacement,
): Promise<void> {
  const act_through = (channel: Channel) => tx.run(`select set_config('app.canal', $1, true)`, [channel]);
  // A member can't change what colleagues have saved for themselves; background work can.
  await act_through('system');
  const views = await tx.rows<{ id: string; config: object }>(
    `select id, config from ui_views
     where exists (select from unnest($1::text[]) as field where position(field in config::text) > 0)`,
    [FIELDS[kind]],
  );
  const with_new_label = (_key: string, part: unknown) => {
    const { field = Object(part).fieldKey, operator = Object(part).op, value } = Object(part);
    if (!FIELDS[kind].includes(field) || value === undefined) return part;
    if (!Array.isArray(value)) return value === from ? { ...Object(part), value: to } : part;
    const keeps_former = on_documents_later && field === FIELDS[kind][0] && operator !== 'has_all_of';
    const present = keeps_former ? [to, from] : [to];
    return { ...Object(part), value: [...new Set(value.flatMap((label) => (label === from ? present : [label])))] };
  };
  for (const { id, config } of views) {
    const text = JSON.stringify(config, with_new_label);
    if (text !== JSON.stringify(config)) {
      await tx.run('update ui_views set config = $2 where id = $1', [id, JSON.parse(text)]);
    }
  }
  await act_through(tx.identity.channel);
}
