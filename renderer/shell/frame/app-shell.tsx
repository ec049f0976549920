import { type MouseEvent, type ReactNode, Suspense, useLayoutEffect } from 'react';
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { useAppearance, useShellActions } from '#renderer/shell/state/shell-accessors.ts';
import { WORKSPACE_ELEMENT_ID } from '#renderer/shell/workspace/workspace-tabs.tsx';
import { ScopedErrorBoundary } from '#renderer/ui/error-boundary.tsx';
import { install_lost_focus } from '#renderer/ui/lost-focus.ts';
import { ActivityBar } from './activity-bar.tsx';
import { AppBar } from './app-bar.tsx';
import { PaletteDialog } from './command-palette.tsx';
import { install_focus_source } from './focus-source.ts';
import { ModuleFlagsGate } from './frame-fallbacks.tsx';
import { LiveAnnouncer } from './live-announcer.tsx';
import { ShellDrawers } from './shell-drawers.tsx';
import { ShellPanels } from './shell-panels.tsx';
import { useShellShortcuts } from './shortcuts.ts';
import { TabPanelsProvider } from './tab-panels-provider.tsx';

type AppShellProps = {
  /** Rendered last; it opens itself when the shell state asks for the settings. */
  settingsOverlay?: ReactNode;
  /** The graph of the whole firm. The palette offers to open it when it is given. */
  globalGraph?: ReactNode;
};

/** The frame of a signed-in window. It stays mounted while the user moves between modules. */
export function AppShell({ settingsOverlay, globalGraph }: AppShellProps) {
  useLayoutEffect(() => install_focus_source(), []);
  useLayoutEffect(() => install_lost_focus(), []);
  return (
    <AppearanceColumn>
      <ModuleFlagsGate>
        <LiveAnnouncer>
          <TabPanelsProvider>
            <Shortcuts />
            <SkipLink />
            <AppBar />
            <div className="flex min-h-0 flex-1">
              <ActivityBar />
              <ShellPanels />
            </div>
            <ShellDrawers />
            <PaletteDialog globalGraph={globalGraph} />
            {/* Empty unless the overlay fails, since it draws itself in a portal. */}
            <div className="max-h-1/2 shrink-0 overflow-y-auto">
              <ScopedErrorBoundary portee="panel">
                <Suspense>{settingsOverlay}</Suspense>
              </ScopedErrorBoundary>
            </div>
          </TabPanelsProvider>
        </LiveAnnouncer>
      </ModuleFlagsGate>
    </AppearanceColumn>
  );
}

/** Also writes the appearance on the root element, where menus and dialogs find it. */
function AppearanceColumn({ children }: { children: ReactNode }) {
  const { ramp, accent, density } = useAppearance().appearance;

  useLayoutEffect(() => {
    const { dataset } = document.documentElement;
    Object.assign(dataset, { ramp, accent, density });
    return () => {
      for (const name of ['ramp', 'accent', 'density']) delete dataset[name];
    };
  }, [ramp, accent, density]);

  return (
    <div
      data-slot="app-shell"
      data-ramp={ramp}
      data-accent={accent}
      data-density={density}
      className="relative flex h-dvh flex-col overflow-clip bg-surface-core"
    >
      {children}
    </div>
  );
}

function Shortcuts() {
  const { openPalette, openSearch } = useShellActions();
  useShellShortcuts({
    onActionsPalette: () => openPalette('actions'),
    onQuickOpen: () => openPalette('quick-open'),
    onSearch: openSearch,
  });
  return null;
}

function SkipLink() {
  const t = useTranslate();

  // The address fragment holds the route, so the link must not be followed.
  function skip(event: MouseEvent) {
    event.preventDefault();
    document.getElementById(WORKSPACE_ELEMENT_ID)?.focus();
  }

  return (
    <a
      data-slot="skip-link"
      href={`#${WORKSPACE_ELEMENT_ID}`}
      onClick={skip}
      className="absolute top-1 left-1 z-popover rounded-md border border-border-strong bg-surface-elevated px-3 py-1 text-accent shadow-md not-focus:sr-only"
    >
      {t('core.app_shell.skip_to_content')}
    </a>
  );
}
