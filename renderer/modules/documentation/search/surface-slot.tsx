import { type ReactNode, Suspense } from 'react';
import { widget_id } from '#renderer/core/records/slots/widget-contribution.ts';
import { useWidgetCatalogue } from '#renderer/core/records/slots/widget-registry-context.tsx';
import { resolve_module_id } from '#renderer/manifest/module-lookups.ts';
import { contextual_action_for_surface } from '#renderer/manifest/record-panels.ts';
import { useModules } from '#renderer/manifest/runtime/module-flags.ts';

/** The one module that declares an action for the surface, with its registered renderer. */
function useSurfaceBinding(surface: string) {
  const { resolve_action } = useWidgetCatalogue();
  const binding = contextual_action_for_surface(surface);
  const module_id = binding && resolve_module_id(binding.module_id);
  if (!binding || !module_id) return undefined;
  return { module_id, renderer: resolve_action?.(widget_id(module_id, binding.action.id)) };
}

/** Wraps a screen in the scope of the module that is bound to a surface, whether that module is active or not. */
export function SurfaceScope({ surface, children }: { surface: string; children: ReactNode }): ReactNode {
  return useSurfaceBinding(surface)?.renderer?.scope(children) ?? children;
}

/** Draws one item through the module that is bound to a surface; nothing while that module is switched off. */
export function SurfaceSlot({ surface, item }: { surface: string; item: unknown }) {
  const binding = useSurfaceBinding(surface);
  const { isLoading, isActive } = useModules();
  if (!binding || isLoading || !isActive(binding.module_id)) return null;
  return <Suspense>{binding.renderer?.render(item)}</Suspense>;
}
