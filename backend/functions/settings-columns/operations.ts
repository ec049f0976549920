import {
  MODULE_COLUMNS_RESET_CALL,
  MODULE_COLUMNS_SET_CALL,
  type ModuleTableRef,
} from '#contract/firm/column-defaults.ts';
import { MANIFEST_TABLES } from '#renderer/manifest/module-lookups.ts';
import type { FirmTransaction } from '../../database/transaction.ts';
import { define_operation, type Operation } from '../../http/operation.ts';
import { refuse } from '../../http/refusals.ts';
import { check_replaced_value } from '../../http/replaced-value.ts';

/** The layout is stored as a firm-wide view, under a resource kind that nothing else writes. */
function resource_kind({ module_id, table_id }: ModuleTableRef): string {
  const is_declared = MANIFEST_TABLES.some((table) => table.module_id === module_id && table.id === table_id);
  if (!is_declared) throw refuse('invalid_input', 'Ce module n’a pas de table de ce nom.');
  return `module_columns:${module_id}:${table_id}`;
}

async function stored_layout(tx: FirmTransaction, kind: string): Promise<object | undefined> {
  const row = await tx.row<{ config: object }>('select config from ui_views where resource_kind = $1', [kind]);
  return row?.config;
}

const set_columns = define_operation({
  ...MODULE_COLUMNS_SET_CALL,
  rights: 'admin',
  action: 'settings.module_columns.set',
}).run(async ({ request, identity, headers, tx }) => {
  const kind = resource_kind(request);
  await check_replaced_value(headers, await stored_layout(tx, kind), request.config);
  await tx.run(
    `insert into ui_views (company_id, author_id, scope, resource_kind, name, config)
     values ($1, $2, 'tenant', $3, 'Colonnes par défaut', $4)
     on conflict (company_id, resource_kind) where resource_kind like 'module_columns:%' do update
       set config = excluded.config, author_id = excluded.author_id`,
    [identity.company_id, identity.user_id, kind, request.config],
  );
  return request.config;
});

/** Returns whether the firm had a layout of its own. */
const reset_columns = define_operation({
  ...MODULE_COLUMNS_RESET_CALL,
  rights: 'admin',
  action: 'settings.module_columns.reset',
}).run(async ({ request, headers, tx }) => {
  const kind = resource_kind(request);
  await check_replaced_value(headers, await stored_layout(tx, kind));
  const removed = await tx.run('delete from ui_views where resource_kind = $1', [kind]);
  return removed > 0;
});

export const SETTINGS_COLUMNS: Operation[] = [set_columns, reset_columns];
