/*
 * Reports which modules the firm uses and lets an administrator switch the optional ones. Stored
 * switches sit in one JSON column of `company_settings`; `read_flags` loads them and
 * `module_flags` combines them with the manifest's defaults. Both operations read through that
 * path, so a change is answered with the state worked out anew, not with the stored value alone.
 */
import { CORE_CONTRACT_VERSION, MODULE_GRAPH_PROCEDURE, SET_MODULE_ACTIVE_PROCEDURE } from '#contract/firm/modules.ts';
import { is_module_active, type ModuleFlags, OPTIONAL_MODULE_IDS } from '#renderer/manifest/module-lookups.ts';
import { MODULE_MANIFEST } from '#renderer/manifest/modules/index.ts';
import type { FirmTransaction } from '../../database/transaction.ts';
import { define_operation } from '../../http/operation.ts';
import { refuse } from '../../http/refusals.ts';

/** Every module of the platform, and whether the firm uses it. */
export const resolve_module_graph = define_operation({
  ...MODULE_GRAPH_PROCEDURE,
  rights: 'member',
}).run(async ({ tx }) => {
  const flags = await read_flags(tx);
  const modules = MODULE_MANIFEST.map(({ id }) => ({ id, is_active: flags[id] === true, is_valid: true as const }));
  return { core_contract: CORE_CONTRACT_VERSION, modules };
});

/** Returns the state of every module after the change. */
export const set_module_active = define_operation({
  ...SET_MODULE_ACTIVE_PROCEDURE,
  rights: 'admin',
  action: 'set_module_active',
}).run(async ({ request: { p_module, p_active }, tx }) => {
  // Refused before anything is written, so an unknown or mandatory module id never enters the
  // stored switches through this operation.
  if (!OPTIONAL_MODULE_IDS.includes(p_module)) {
    throw refuse('refus_metier', `Le module « ${p_module} » ne peut pas être activé ni désactivé.`);
  }
  // The merge happens in the database and touches a single key: `{"a":true}` with b switched off
  // becomes `{"a":true,"b":false}`. Writing back a whole object read earlier could lose a switch
  // made in the meantime.
  await tx.run('update company_settings set modules = modules || jsonb_build_object($1::text, $2::boolean)', [
    p_module,
    p_active,
  ]);
  return read_flags(tx);
});

async function read_flags(tx: FirmTransaction): Promise<ModuleFlags> {
  const settings = await tx.row<{ modules: ModuleFlags }>('select modules from company_settings');
  return module_flags(settings?.modules);
}

/** `switched` is what the firm has stored; the manifest's default applies to the other modules. */
export function module_flags(switched: ModuleFlags | null | undefined): ModuleFlags {
  // Later spreads win, and spreading null or undefined adds nothing, so a firm without stored
  // switches gets the defaults. With defaults a on, b off and stored `{b: true, old: true}`, the
  // merged flags have a, b and old on.
  const defaults = Object.fromEntries(MODULE_MANIFEST.map((module) => [module.id, module.is_enabled_by_default]));
  const flags = { ...defaults, ...switched };
  // Each module is judged against the complete merged flags. Building the result from the manifest
  // drops stored ids that it no longer lists, such as `old` above.
  return Object.fromEntries(MODULE_MANIFEST.map(({ id }) => [id, is_module_active(flags, id)]));
}
