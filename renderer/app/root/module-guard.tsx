import { Navigate } from 'react-router';
import { FALLBACK_MODULE_PATH } from '#renderer/manifest/runtime/module-entries.ts';
import { useModules } from '#renderer/manifest/runtime/module-flags.ts';
import { LandingRoute } from '#renderer/shell/workspace/landing.tsx';

/** A module that the firm has switched off leads home, once that is known. */
export function ModuleGuard({ moduleId }: { moduleId: string }) {
  const { isLoading, isActive } = useModules();
  if (!isLoading && !isActive(moduleId)) return <Navigate to={FALLBACK_MODULE_PATH} replace />;
  return <LandingRoute />;
}
