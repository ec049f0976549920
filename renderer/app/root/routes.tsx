/*
 * Builds the route table of the signed-in application from the module manifest and creates the
 * hash router that serves it. A single root route carries the providers and the shell, and its
 * children are the landing page, the modules, their former paths, the process page, the invitation
 * and a catch-all. Code outside React changes page through `navigate_to_path`, which the explorers
 * receive as well.
 */
import { createHashRouter, Navigate, type RouteObject } from 'react-router';
import { read_address_arrival } from '#renderer/app/backend/address-arrival.ts';
import { AcceptInvitePage } from '#renderer/app/session/accept-invite-page.tsx';
import { PasswordFirst } from '#renderer/app/session/password-first.tsx';
import { PROCESS_PAGE_DESTINATION } from '#renderer/core/processes/process-tabs.ts';
import { MODULE_MANIFEST } from '#renderer/manifest/modules/index.ts';
import { FALLBACK_MODULE_PATH } from '#renderer/manifest/runtime/module-entries.ts';
import type { ModuleManifestEntry } from '#renderer/manifest/types/module-entry.ts';
import { ProcessRoute } from '#renderer/modules/processes/runs/process-tab-resolver.tsx';
import { SettingsOverlay } from '#renderer/settings/overlay/settings-overlay.tsx';
import { AppShell } from '#renderer/shell/frame/app-shell.tsx';
import { FrameFailure } from '#renderer/shell/frame/frame-fallbacks.tsx';
import { LandingRoute } from '#renderer/shell/workspace/landing.tsx';
import { lazy_component } from '#renderer/ui/lazy-component.tsx';
import { ExplorerProviders } from './explorers/explorer-providers.tsx';
import { InactiveModuleTabsCloser } from './inactive-module-tabs.tsx';
import { ModuleGuard } from './module-guard.tsx';
import { SettingsRoute } from './settings-route.tsx';
import { SignedInProviders } from './signed-in-providers.tsx';

const GlobalGraphView = lazy_component(
  async () => (await import('#renderer/modules/classification/graph/global-graph-view.tsx')).GlobalGraphView,
);
const VocabulaireGenere = lazy_component(
  async () => (await import('#renderer/modules/classification/firm-vocabulary.tsx')).VocabulaireGenere,
);

/** One route per module, plus redirects from its former paths. */
export const APP_ROUTES: RouteObject[] = [
  {
    path: '/',
    element: (
      <PasswordFirst>
        <SignedInProviders>
          <ExplorerProviders navigate={navigate_to_path}>
            <InactiveModuleTabsCloser />
            <AppShell
              globalGraph={<GlobalGraphView />}
              settingsOverlay={<SettingsOverlay VocabulaireGenere={VocabulaireGenere} />}
            />
          </ExplorerProviders>
        </SignedInProviders>
      </PasswordFirst>
    ),
    errorElement: <FrameFailure />,
    children: [
      { index: true, element: <LandingRoute /> },
      ...MODULE_MANIFEST.flatMap(former_path_routes),
      ...MODULE_MANIFEST.map((module) => ({ path: module.path.slice(1), element: module_element(module) })),
      { path: PROCESS_PAGE_DESTINATION.path.slice(1), element: <ProcessRoute /> },
      { path: 'invite', element: <AcceptInvitePage /> },
      { path: '*', element: <CatchAllRedirect /> },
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
  // Has to come before the test on `core`, or a settings module marked as core would show the
  // landing page without opening the overlay.
  if (id === 'settings') return <SettingsRoute />;
  return core ? <LandingRoute /> : <ModuleGuard moduleId={id} />;
}

/** An unknown path leads home, unless the address holds the result of an authentication link that has yet to be read. */
function CatchAllRedirect() {
  // The hash holds both the router's path and the result of such a link, so a redirect would
  // overwrite that result before it is read.
  return read_address_arrival(window.location.hash) ? null : <Navigate to={FALLBACK_MODULE_PATH} replace />;
}

export const ROUTER = createHashRouter(APP_ROUTES);

/**
 * The route table above refers to this function before `ROUTER` exists. That works because the
 * function is hoisted and reads `ROUTER` only when called.
 */
export function navigate_to_path(path: string): void {
  void ROUTER.navigate(path);
}
