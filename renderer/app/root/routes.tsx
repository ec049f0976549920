import { createHashRouter, Navigate, type RouteObject } from 'react-router';
import { came_by_invitation } from '#renderer/app/backend/client.ts';
import { AcceptInvitePage } from '#renderer/app/session/accept-invite-page.tsx';
import { MODULE_MANIFEST } from '#renderer/manifest/modules/index.ts';
import { PAGE_DESTINATIONS } from '#renderer/manifest/registries/page-destinations.ts';
import { FALLBACK_MODULE_PATH } from '#renderer/manifest/runtime/module-entries.ts';
import type { ModuleManifestEntry } from '#renderer/manifest/types/module-entry.ts';
import { INVITATION_ADDRESS } from './identity-change.ts';
import { LandingRoute } from './landing-route.tsx';
import { ModuleGuard } from './module-guard.tsx';
import { SignedInFrame } from './signed-in-frame.tsx';

/** Every module has its path; the paths that it had before lead to it. */
export const APP_ROUTES: RouteObject[] = [
  {
    path: '/',
    element: <SignedInFrame />,
    children: [
      { index: true, element: <LandingRoute /> },
      ...MODULE_MANIFEST.flatMap(former_path_routes),
      ...MODULE_MANIFEST.map((module) => ({ path: module.path.slice(1), element: module_element(module) })),
      ...PAGE_DESTINATIONS.map(({ path }) => ({ path: path.slice(1), element: <LandingRoute /> })),
      { path: 'invite', element: <AcceptInvitePage /> },
      { path: '*', element: <Navigate to={FALLBACK_MODULE_PATH} replace /> },
    ],
  },
];

function former_path_routes({ anciens_paths = [], path }: ModuleManifestEntry): RouteObject[] {
  const element = <Navigate to={path} replace />;
  return anciens_paths.flatMap((former) => [
    { path: former.slice(1), element },
    { path: `${former.slice(1)}/*`, element },
  ]);
}

function module_element({ id, core }: ModuleManifestEntry) {
  return core ? <LandingRoute /> : <ModuleGuard moduleId={id} />;
}

if (came_by_invitation()) window.history.replaceState(null, '', INVITATION_ADDRESS);

export const ROUTER = createHashRouter(APP_ROUTES);

export function navigate_to_path(path: string): void {
  void ROUTER.navigate(path);
}
