import { Navigate } from 'react-router';
import { FALLBACK_MODULE_PATH } from '#renderer/manifest/runtime/module-entries.ts';
import { useModules } from '#renderer/manifest/runtime/module-flags.ts';
import { LandingRoute } from '#renderer/shell/workspace/landing.tsx';

/** Redirects to the home page once the module is known to be switched off. */
export function ModuleGuard({ moduleId }: { moduleId: string }) {
  const { isLoading, isActive } = useModules();
  if (!isLoading && !isActive(moduleId)) return <Navigate to={FALLBACK_MODULE_PATH} replace />;
  return <LandingRoute />;
}
