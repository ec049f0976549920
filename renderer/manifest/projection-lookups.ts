/*
 * Finds projections and confirmed processes across the module manifest. Each lookup throws instead
 * of returning undefined, and callers can pass their own modules in place of the manifest.
 */
import { MODULE_MANIFEST } from './modules/index.ts';
import type { ModuleManifestEntry } from './types/module-entry.ts';
import type { ConfirmedProcessDeclaration, ProjectionDeclaration } from './types/projection.ts';

type Modules = readonly ModuleManifestEntry[];

export function get_projection(
  module_id: string,
  projection_id: string,
  modules: Modules = MODULE_MANIFEST,
): ProjectionDeclaration {
  // An unknown module and an unknown projection both end in the same error.
  const module = modules.find(({ id }) => id === module_id);
  const projection = module?.projections?.find(({ id }) => id === projection_id);
  if (projection) return projection;
  throw new Error(`Projection inconnue : ${module_id}.${projection_id}`);
}

/** The id of the one module that declares the projection. */
export function projection_owner(projection_id: string, modules: Modules = MODULE_MANIFEST): string {
  // Counts modules, not declarations, so two modules sharing an id make the lookup throw.
  const [owner, ...others] = modules.filter(({ projections = [] }) =>
    projections.some(({ id }) => id === projection_id),
  );
  if (owner && others.length === 0) return owner.id;
  throw new Error(`Propriétaire de projection ambigu : ${projection_id}`);
}

export function confirmed_process_by_id(
  process_id: string,
  modules: Modules = MODULE_MANIFEST,
): ConfirmedProcessDeclaration {
  // Returning an empty array drops the projections without a match, and a second match anywhere
  // counts as ambiguous.
  const [process, ...others] = modules
    .flatMap(({ projections = [] }) => projections)
    .flatMap(({ confirmed_process }) => (confirmed_process?.id === process_id ? confirmed_process : []));
  if (process && others.length === 0) return process;
  throw new Error(`Processus confirmé inconnu ou ambigu : ${process_id}`);
}
