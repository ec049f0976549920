import type { Operation } from '../../http/operation.ts';
import { add_column, deprecate_column, rename_column } from './columns.ts';
import { describe_schema } from './describe-schema.ts';
import { generated_entities } from './generated-entities.ts';
import { firm_table_rows, get_row, list_rows } from './row-reads.ts';
import { create_row, restore_row, trash_row, update_row } from './rows.ts';
import { restore_table, trash_table } from './table-trash.ts';
import { check_duplicates, create_table, rename_table } from './tables.ts';
import { add_list_value, create_value_list } from './value-lists.ts';

export const NOTEBOOK: Operation[] = [
  describe_schema,
  check_duplicates,
  create_table,
  rename_table,
  trash_table,
  restore_table,
  add_column,
  rename_column,
  deprecate_column,
  create_value_list,
  add_list_value,
  generated_entities,
  firm_table_rows,
  list_rows,
  get_row,
  create_row,
  update_row,
  trash_row,
  restore_row,
];
