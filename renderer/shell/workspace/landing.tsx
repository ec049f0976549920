import { useWorkspaceSplit } from '#renderer/shell/state/shell-accessors.ts';
import { NewTabPage } from './new-tab-page.tsx';

/** What a pane shows while it has no tab. */
export function WorkspaceLanding() {
  return (
    <div data-slot="workspace-landing" className="min-h-0 flex-1">
      <NewTabPage />
    </div>
  );
}

/** The element of most routes. Screens live in tabs, so a route only fills the primary pane while that is empty. */
export function LandingRoute() {
  return useWorkspaceSplit().primary.activeTabId === null ? <WorkspaceLanding /> : null;
}
