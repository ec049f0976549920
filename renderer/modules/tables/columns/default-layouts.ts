import { replaceEqualDeep, useQuery, useQueryClient } from '@tanstack/react-query';
import { useMemo } from 'react';
import type { z } from 'zod';
import {
  ColumnLayoutConfig,
  MODULE_COLUMNS_RESET_CALL,
  MODULE_COLUMNS_SET_CALL,
  type ModuleColumnsResetRequest,
  type ModuleColumnsSetRequest,
  ModuleTableRef,
} from '#contract/firm/column-defaults.ts';
import type { FunctionCall } from '#contract/kit/call.ts';
import { mark_headers, type RequestMarks } from '#contract/kit/request-marks.ts';
import { useQueryKeys } from '#renderer/app/backend/query-keys.ts';
import { post_function } from '#renderer/app/clients/function-calls.ts';
import { CapabilityError, make_capability_error } from '#renderer/app/errors/capability-error.ts';
import { canonical_error_code } from '#renderer/app/errors/error-codes.ts';
import { capability_error_from_status, read_invoke_error_body } from '#renderer/app/errors/invoke-errors.ts';
import {
  is_layout_block,
  normalize_column_layout,
  valid_layout_format,
} from '#renderer/core/views/model/column-layout.ts';
import { visible_fields } from '#renderer/core/views/model/field-descriptor.ts';
import type { ColumnLayoutItem, FieldDescriptor, ViewConfig } from '#renderer/core/views/model/types.ts';
import { is_list, is_record, own_entry } from '#renderer/core/views/model/unknown-values.ts';
import { replace_if_unchanged, saved_views_list_query } from '#renderer/core/views/saved/saved-view-calls.ts';
import type { SavedViewRow } from '#renderer/core/views/saved/saved-views.ts';
import { describe_message, type TextKey } from '#renderer/i18n/translate.ts';
import { module_table } from '#renderer/manifest/table-lookups.ts';

type Descriptors = readonly FieldDescriptor[];

/** A layout as a screen holds it, before it is validated. */
export type ModuleColumnsDraft = Pick<ViewConfig, 'columnVisibility' | 'relation_mode'> & {
  column_layout: readonly ColumnLayoutItem[];
};

export type RepairedModuleColumns = { config: ColumnLayoutConfig | null; repaired: boolean };

export const MODULE_COLUMNS_ERROR_KEYS: Readonly<Record<string, TextKey>> = {
  forbidden: 'settings.module_columns.error_forbidden',
  invalid_input: 'settings.module_columns.error_invalid_input',
  invalid_json: 'settings.module_columns.error_invalid_input',
  no_tenant: 'settings.module_columns.error_no_tenant',
  auth_invalid: 'settings.module_columns.error_auth_invalid',
  payload_too_large: 'settings.module_columns.error_payload_too_large',
  internal_error: 'settings.module_columns.error_internal',
};

const NO_LAYOUT: RepairedModuleColumns = { config: null, repaired: false };

/** The column layout that an administrator has set for a table, for the whole firm. */
export function useModuleColumns(module_id: string | null, table_id: string, descriptors: Descriptors, enabled = true) {
  const client = useQueryClient();
  const keys = useQueryKeys();
  const resource_kind = module_id ? module_columns_key(module_id, table_id) : 'module_columns:unavailable';
  const listing = saved_views_list_query(keys, resource_kind);
  const { data, error, isError, isPending, isSuccess, isFetching, refetch } = useQuery({
    ...listing,
    enabled: module_id !== null,
  });
  const stored = data?.find(is_tenant_view);
  const layout = useMemo(
    () => (stored && enabled ? repair_module_columns(stored.config, descriptors) : NO_LAYOUT),
    [stored, enabled, descriptors],
  );

  async function write(send: (table: ModuleTableRef) => Promise<unknown>): Promise<void> {
    if (!module_id) throw new Error('Table du module absente du manifeste');
    await send({ module_id, table_id });
    await client.invalidateQueries({ queryKey: listing.queryKey });
  }

  /** `known` are the layouts that the person may replace: the one seen, and what an earlier attempt may have saved. */
  const replace = (known: readonly unknown[], message: TextKey, send: (marks: RequestMarks) => Promise<unknown>) =>
    replace_if_unchanged(client, keys, resource_kind, {
      stored_in: stored_layout,
      is_unchanged: (now) => known.some((layout) => replaceEqualDeep(layout, now) === layout),
      write: send,
      message,
    });

  return {
    data,
    error,
    isError,
    isSuccess,
    isFetching,
    refetch,
    ...layout,
    isPending: isPending || !enabled,
    has_default: stored !== undefined,
    /** The layout as it was last read, for `save`. */
    last_read: () => stored_layout(client.getQueryData(listing.queryKey)),
    /** `begun_with` is the layout that was stored when the person began to change it. */
    save: (draft: ModuleColumnsDraft, begun_with: unknown) =>
      write(async (table) => {
        const config = validate_module_columns(draft, descriptors);
        await replace([begun_with, config], 'settings.module_columns.changed_meanwhile', (marks) =>
          set_module_columns_default({ ...table, config }, marks),
        );
      }),
    reset: (seen: unknown) =>
      write((table) =>
        replace([seen, undefined], 'settings.module_columns.changed_before_reset', (marks) =>
          reset_module_columns_default(table, marks),
        ),
      ),
  };
}

const stored_layout = (rows: readonly SavedViewRow[] | undefined) => rows?.find(is_tenant_view)?.config;

/** The resource kind under which the firm's layout of a table is stored as a view. */
export function module_columns_key(module_id: string, table_id: string): string {
  ModuleTableRef.parse({ module_id, table_id });
  module_table(module_id, table_id);
  return `module_columns:${module_id}:${table_id}`;
}

export function is_tenant_view({ scope }: SavedViewRow): boolean {
  return scope === 'tenant';
}

/** Fits a stored layout to today's columns. One that cannot be read is ignored, and reported as repaired. */
export function repair_module_columns(stored: unknown, descriptors: Descriptors): RepairedModuleColumns {
  if (!is_record(stored) || !is_list(stored.column_layout)) return { config: null, repaired: true };
  const stored_items = stored.column_layout;
  const items = stored_items.map(without_unknown_format);
  const parsed = ColumnLayoutConfig.safeParse({ ...stored, column_layout: items });
  if (!parsed.success) return { config: null, repaired: true };

  const known = visible_keys(descriptors);
  const { layout, removed_keys } = normalize_column_layout(parsed.data.column_layout, descriptors);
  const visibility = Object.entries(parsed.data.columnVisibility);
  const kept = visibility.filter(([key]) => known.has(key));
  const column_layout = layout.map((item) => (is_layout_block(item) ? { ...item, columns: [...item.columns] } : item));
  const lost_format = items.some((item, index) => item !== stored_items[index]);
  return {
    config: { ...parsed.data, column_layout, columnVisibility: Object.fromEntries(kept) },
    repaired: lost_format || removed_keys.length > 0 || kept.length < visibility.length,
  };
}

function without_unknown_format(item: unknown): unknown {
  if (!is_record(item) || item.format === undefined || valid_layout_format(item.format)) return item;
  const { format: _format, ...rest } = item;
  return rest;
}

export function validate_module_columns(draft: unknown, descriptors: Descriptors): ColumnLayoutConfig {
  const config = ColumnLayoutConfig.parse(draft);
  const known = visible_keys(descriptors);
  const columns = layout_columns(config.column_layout);
  const unknown = [...columns, ...Object.keys(config.columnVisibility)].find((key) => !known.has(key));
  if (unknown !== undefined) throw new Error(`Colonne absente du catalogue : ${unknown}`);
  if (has_repeats(columns)) throw new Error('Une colonne figure plusieurs fois dans la disposition');
  const groups = config.column_layout.flatMap((item) => (is_layout_block(item) ? item.group : []));
  if (has_repeats(groups)) throw new Error('Un groupe figure plusieurs fois dans la disposition');
  return config;
}

/** The members of a view's configuration that a layout replaces. */
export function layout_view_config({ column_layout, columnVisibility, relation_mode }: ModuleColumnsDraft) {
  return { column_layout, columnOrder: layout_columns(column_layout), columnVisibility, relation_mode };
}

const layout_columns = (layout: readonly ColumnLayoutItem[]) =>
  layout.flatMap((item) => (is_layout_block(item) ? item.columns : [item.column]));

const visible_keys = (descriptors: Descriptors) => new Set(visible_fields(descriptors).map(({ key }) => key));

const has_repeats = (keys: readonly string[]) => new Set(keys).size < keys.length;

export async function set_module_columns_default(
  request: ModuleColumnsSetRequest,
  marks?: RequestMarks,
): Promise<ColumnLayoutConfig> {
  return ColumnLayoutConfig.parse(await send(MODULE_COLUMNS_SET_CALL, request, marks));
}

export async function reset_module_columns_default(
  request: ModuleColumnsResetRequest,
  marks?: RequestMarks,
): Promise<boolean> {
  const answer = await send(MODULE_COLUMNS_RESET_CALL, request, marks);
  if (typeof answer !== 'boolean') throw new Error('Invalid reset result');
  return answer;
}

async function send<Q extends z.ZodType<object, object>>(
  call: FunctionCall<Q>,
  request: z.input<Q>,
  marks: RequestMarks = {},
): Promise<unknown> {
  const { data, error } = await post_function(call, call.request.parse(request), { headers: mark_headers(marks) });
  return error ? raise_module_columns_error(error) : data;
}

export async function raise_module_columns_error(error: unknown): Promise<never> {
  if (error instanceof Error && error.name === 'Error') throw error;
  const { code, message } = (await read_invoke_error_body(error)) ?? {};
  if (typeof code === 'string') {
    const key = own_entry(MODULE_COLUMNS_ERROR_KEYS, code);
    if (key) throw new CapabilityError(make_capability_error(canonical_error_code(code), describe_message(key)));
    if (typeof message === 'string' && message.trim() !== '') {
      throw new CapabilityError({ code: canonical_error_code(code), message });
    }
  }
  const mapped = capability_error_from_status(error);
  if (mapped.code !== 'network_error') throw new CapabilityError(mapped);
  const network_message = describe_message('settings.module_columns.error_network');
  throw new CapabilityError(make_capability_error(mapped.code, network_message));
}
