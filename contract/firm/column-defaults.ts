import { z } from 'zod';
import { define_call } from '#contract/kit/call.ts';
import { closed } from '#contract/kit/object-modes.ts';
import { text, without_direction_marks } from '#contract/kit/text-limits.ts';

export const COLUMN_LAYOUT_ITEMS_MAX = 200;

const MANIFEST_ID = text({ pattern: /^[a-z][a-z0-9_]{0,79}$/ });
const COLUMN_KEY = text({ min: 1, max: 200 });
/** How values are shown. */
const FORMAT = z.enum(['default', 'chips', 'text']).optional();

/** A table that a module declares. */
export const ModuleTableRef = closed(() => ({ module_id: MANIFEST_ID, table_id: MANIFEST_ID }));
export type ModuleTableRef = z.infer<typeof ModuleTableRef>;

/** A column, or a group of them under a label. */
export const ColumnLayoutItem = z.union([
  closed(() => ({ column: COLUMN_KEY, format: FORMAT })),
  closed(() => ({
    group: text({ min: 1, max: 100 }),
    label: text({ min: 1, max: 200, normalise: without_direction_marks }),
    columns: z.array(COLUMN_KEY).max(200),
    format: FORMAT,
  })),
]);
export type ColumnLayoutItem = z.infer<typeof ColumnLayoutItem>;

export const ColumnLayoutConfig = closed(() => ({
  /** In display order. */
  column_layout: z.array(ColumnLayoutItem).max(COLUMN_LAYOUT_ITEMS_MAX),
  columnVisibility: z.record(COLUMN_KEY, z.boolean()),
  /** Whether relations are grouped by the kind of their target or by their own type. */
  relation_mode: z.enum(['entity_type', 'relationship_type']),
}));
export type ColumnLayoutConfig = z.infer<typeof ColumnLayoutConfig>;

/** Overrides the module's default column layout for the whole firm. */
export const ModuleColumnsSetRequest = ModuleTableRef.extend({ config: ColumnLayoutConfig });
export type ModuleColumnsSetRequest = z.infer<typeof ModuleColumnsSetRequest>;

export const ModuleColumnsSetResponse = ColumnLayoutConfig;
export type ModuleColumnsSetResponse = z.infer<typeof ModuleColumnsSetResponse>;

export const MODULE_COLUMNS_SET_CALL = define_call({
  path: 'settings-columns/set',
  request: ModuleColumnsSetRequest,
  response: ModuleColumnsSetResponse,
  replaces: true,
});

/** Goes back to the layout that the module declares. */
export const ModuleColumnsResetRequest = ModuleTableRef;
export type ModuleColumnsResetRequest = z.infer<typeof ModuleColumnsResetRequest>;

export const ModuleColumnsResetResponse = z.boolean();
export type ModuleColumnsResetResponse = z.infer<typeof ModuleColumnsResetResponse>;

export const MODULE_COLUMNS_RESET_CALL = define_call({
  path: 'settings-columns/reset',
  request: ModuleColumnsResetRequest,
  response: ModuleColumnsResetResponse,
  replaces: true,
});
