/*
 * Reads and writes which modules the firm has switched on, and gives screens that state through a
 * hook. A read calls a database procedure and accepts the reply only if its contract version and
 * its module list agree with this application. The read and write functions return failures as
 * results. The query functions turn those into thrown errors, because React Query recognises a
 * failure by its rejected promise. The hook then combines the cached flags with the module
 * entries.
 */
import { useQuery } from '@tanstack/react-query';
import { useMemo } from 'react';
import { CORE_CONTRACT_VERSION, MODULE_GRAPH_PROCEDURE, SET_MODULE_ACTIVE_PROCEDURE } from '#contract/firm/modules.ts';
import { QUERY_FRESHNESS } from '#renderer/app/backend/freshness.ts';
import { type QueryKeys, useQueryKeys } from '#renderer/app/backend/query-keys.ts';
import { post_procedure } from '#renderer/app/clients/function-calls.ts';
import { type CallResult, CapabilityError, make_capability_error } from '#renderer/app/errors/capability-error.ts';
import { is_record } from '#renderer/core/views/model/unknown-values.ts';
import { describe_message, type MessageParameters, type TextKey } from '#renderer/i18n/translate.ts';
import { CORE_MODULE_IDS, is_module_active, type ModuleFlags, OPTIONAL_MODULE_IDS } from '../module-lookups.ts';
import { MODULE_MANIFEST } from '../modules/index.ts';
import { MODULE_ENTRIES, type ModuleEntry } from './module-entries.ts';

/** Before anything is read every module counts as active. */
export const NO_MODULE_FLAGS: ModuleFlags = {};

/** Only core modules count as active. */
export const EMPTY_MODULE_FLAGS: ModuleFlags = Object.fromEntries(MODULE_MANIFEST.map(({ id }) => [id, false]));

const MISSING_PROCEDURE = 'PGRST202';
const NOT_ALLOWED = '42501';

export function is_core_module(id: string): boolean {
  return CORE_MODULE_IDS.includes(id);
}

/**
 * Two codes, because the database and the REST layer in front of it each report a missing table in
 * their own way.
 */
export function is_missing_table_code(code: string | undefined): boolean {
  return code === '42P01' || code === 'PGRST205';
}

/** The boolean members of a response; none if it is not a plain object. */
export function boolean_flags(value: unknown): ModuleFlags {
  // An array such as [true] would otherwise yield a flag named "0".
  if (!is_record(value)) return {};
  return Object.fromEntries(
    Object.entries(value).filter((entry): entry is [string, boolean] => typeof entry[1] === 'boolean'),
  );
}

/**
 * Checks in a fixed order: the call's error, then the contract version, then the module list. The
 * list is thus interpreted only under the version that this application was built for.
 */
export async function read_module_graph(): Promise<CallResult<ModuleFlags>> {
  const { data, error } = await post_procedure(MODULE_GRAPH_PROCEDURE, {});
  if (error) {
    // A missing table or procedure means that the server does not offer this feature, which gets
    // its own message instead of the general read failure.
    const is_absent = is_missing_table_code(error.code) || error.code === MISSING_PROCEDURE;
    return refused(
      error.code === NOT_ALLOWED ? 'no_tenant' : 'internal_error',
      is_absent ? 'app.module_settings.server_unavailable' : 'app.module_settings.read_failed',
    );
  }
  if (!is_record(data) || data.core_contract !== CORE_CONTRACT_VERSION) {
    return refused('internal_error', 'app.module_settings.core_contract_incompatible');
  }
  const flags = flags_of_graph(data.modules);
  return flags ? { ok: true, value: flags } : refused('internal_error', 'app.module_settings.graph_invalid');
}

/** Gives no flags unless the list contains one valid entry for each module of the manifest. */
function flags_of_graph(modules: unknown): ModuleFlags | undefined {
  if (!Array.isArray(modules)) return undefined;
  const known = new Set(MODULE_MANIFEST.map(({ id }) => id));
  const flags = new Map<string, boolean>();

  for (const module of modules) {
    if (!is_record(module)) return undefined;
    const { id, is_active, is_valid } = module;
    if (typeof id !== 'string' || typeof is_active !== 'boolean') return undefined;
    // A repeated id is refused because the later entry would silently replace the first. Validity
    // matters only for modules of the manifest: { id: 'new', is_active: false, is_valid: false }
    // passes and yields new: false.
    if (flags.has(id) || (known.has(id) && is_valid !== true)) return undefined;
    flags.set(id, is_active);
  }
  // Completeness can be judged only after the loop. A missing module has to be caught here because
  // a flag that is absent counts as active.
  return [...known].every((id) => flags.has(id)) ? Object.fromEntries(flags) : undefined;
}

/** Enables or disables an optional module for the firm. Returns the updated flags. */
export async function write_module_active(module_id: string, active: boolean): Promise<CallResult<ModuleFlags>> {
  // Tested before the call, so nothing is sent, whether the module was to be switched on or off.
  if (!OPTIONAL_MODULE_IDS.includes(module_id)) {
    return refused('invalid_input', 'app.module_settings.core_module', { module: module_id });
  }
  const { data, error } = await post_procedure(SET_MODULE_ACTIVE_PROCEDURE, { p_module: module_id, p_active: active });
  // The reply is only reduced to its boolean members, without the checks made on a graph: { seo:
  // true, note: 'x' } gives { seo: true }.
  if (!error) return { ok: true, value: boolean_flags(data) };

  if (is_missing_table_code(error.code) || error.code === MISSING_PROCEDURE) {
    return refused('internal_error', 'app.errors.setting_unavailable');
  }
  if (error.code === NOT_ALLOWED) return refused('no_tenant', 'app.errors.admin_only_firm');
  // Only failures that have no message of their own are logged, as the user sees just a general
  // text for them.
  console.error('SET_MODULE_ACTIVE_ERROR', error);
  return refused('internal_error', 'app.errors.save_setting');
}

/**
 * The thrown message is the text that ModulesState.error shows.
 */
export async function module_flags_query_fn(): Promise<ModuleFlags> {
  const result = await read_module_graph();
  if (!result.ok) throw new Error(result.error.message);
  return result.value;
}

/** The same read for the settings, which show the failure in the current language. */
export async function fetch_module_flags(): Promise<ModuleFlags> {
  const result = await read_module_graph();
  if (!result.ok) throw new CapabilityError(result.error);
  return result.value;
}

/**
 * Uses the same key as useModules, so both share one cache entry and a read by either serves the
 * other.
 */
export const module_flags_query = (keys: QueryKeys) => ({
  queryKey: keys.moduleFlags,
  queryFn: fetch_module_flags,
  staleTime: QUERY_FRESHNESS.liste,
});

export type ModulesState = {
  flags: ModuleFlags;
  /** The active modules, in the order of the manifest. */
  modules: readonly ModuleEntry[];
  isActive: (id: string) => boolean;
  /**
   * Stays false while flags that are already known are read again.
   */
  isLoading: boolean;
  /** Set only if no read has succeeded: known flags are kept when a later read fails. */
  error: string | null;
  retry: () => void;
};

export function useModules(): ModulesState {
  const { data, isPending, error, refetch } = useQuery({
    queryKey: useQueryKeys().moduleFlags,
    queryFn: module_flags_query_fn,
    staleTime: QUERY_FRESHNESS.liste,
  });
  // The fallback is a shared constant because a new object on each render would defeat the memo
  // below.
  const flags = data ?? NO_MODULE_FLAGS;
  // React Query keeps the last data when a later read fails, so the error is passed on only while
  // there is none.
  const failure = data ? null : (error?.message ?? null);
  // Keeps the state object, its list and its functions identical between renders until one of the
  // four dependencies changes.
  return useMemo(() => {
    const isActive = (id: string) => is_module_active(flags, id);
    return {
      flags,
      modules: MODULE_ENTRIES.filter(({ id }) => isActive(id)),
      isActive,
      isLoading: isPending,
      error: failure,
      // The promise can be dropped, as the outcome arrives through the query's state.
      retry: () => void refetch(),
    };
  }, [flags, isPending, failure, refetch]);
}

/**
 * Typed with never so that the refusal fits a result of any value type.
 */
function refused(code: string, message_key: TextKey, parameters?: MessageParameters): CallResult<never> {
  return { ok: false, error: make_capability_error(code, describe_message(message_key, parameters)) };
}
