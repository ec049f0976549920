import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { useWorkspaceSplit } from '#renderer/shell/state/shell-accessors.ts';
import { WorkspaceLanding } from './landing.tsx';
import { PANE_BODY_CLASSES, usePaneFocus } from './pane.ts';
import { TabPanels } from './tab-panels.tsx';
import { ChromeTabStrip } from './tab-strip.tsx';

/** Unlike the primary pane, whose strip is in the app bar, this one carries its own. */
export function SecondaryPane() {
  const t = useTranslate();
  const { secondary } = useWorkspaceSplit();
  return (
    <section
      data-slot="workspace-pane"
      aria-label={t('core.workspace_tabs.secondary_pane')}
      {...usePaneFocus('secondary')}
      className="flex h-full flex-col"
    >
      <div
        data-slot="workspace-pane-strip"
        data-band="frame"
        className="flex h-(--frame) shrink-0 items-center border-border-subtle border-b bg-surface-frame px-1"
      >
        <ChromeTabStrip pane="secondary" />
      </div>
      <div className={`flex-1 ${PANE_BODY_CLASSES}`}>
        <TabPanels tabs={secondary.tabs} activeTabId={secondary.activeTabId} />
        {secondary.activeTabId === null && <WorkspaceLanding />}
      </div>
    </section>
  );
}
