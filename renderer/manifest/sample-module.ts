/*
 * Passes a full set of placeholder fields through declare_module, with the caller's declarations
 * spread last so that they replace the defaults, even the id.
 */
import { declare_module } from './modules/declare-module.ts';
import type { ModuleManifestEntry } from './types/module-entry.ts';

/** For tests: a module with only the given declarations. */
export function sample_module(id: string, declared: Partial<ModuleManifestEntry> = {}): ModuleManifestEntry {
  return declare_module({
    id,
    icone: 'Table',
    resume: '',
    path: `/${id}`,
    group: 'primary',
    core: false,
    label_key: `${id}.module.label`,
    labels: { en: id, fr: id },
    version: '1.0.0',
    data_origin: 'own',
    ...declared,
  });
}
