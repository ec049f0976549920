/*
 * Lays out the title bar of the window: menu, tab history, tabs, search, layout buttons and window
 * controls. The bar as a whole is a drag region, and the group of layout buttons opts out of it,
 * since a press there would otherwise move the window instead of reaching the button. The split
 * and panel buttons keep no state of their own: they read the shell state, derive whether they are
 * pressed, and call the matching toggle.
 */
import { drawer_policy, useLayoutBreakpoints } from '#renderer/core/records/inspector/layout-breakpoints.ts';
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { usePanels, useWorkspaceSplit } from '#renderer/shell/state/shell-accessors.ts';
import { ChromeTabStrip } from '#renderer/shell/workspace/tab-strip.tsx';
import { Icon } from '#renderer/ui/icons/icon.tsx';
import { FrameButton } from './frame-button.tsx';
import { SearchTrigger } from './search-trigger.tsx';
import { TabHistoryButtons } from './tab-history-buttons.tsx';
import { UniversalMenu } from './universal-menu.tsx';
import { useWindowControls } from './use-window-controls.ts';
import { WindowControls } from './window-controls.tsx';

/** The window has no frame of its own: it is dragged by this bar. */
export const TITLE_BAR_CLASSES =
  'flex h-(--frame) shrink-0 select-none items-center border-border-subtle border-b bg-surface-frame pe-1 [-webkit-app-region:drag]';

export function AppBar() {
  // The first cell is as wide as the activity bar, so the menu sits above that column. The empty
  // `app-bar-drag` element takes up the spare width and keeps at least 1rem of bare bar to drag
  // when the tabs fill the rest.
  return (
    <header data-slot="app-bar" data-band="frame" className={TITLE_BAR_CLASSES}>
      <div className="flex w-(--frame) shrink-0 justify-center">
        <UniversalMenu />
      </div>
      <TabHistoryButtons />
      <ChromeTabStrip />
      <div data-slot="app-bar-drag" className="h-full min-w-[1rem] flex-1" />
      <SearchTrigger />
      <div className="mx-1 flex shrink-0 items-center gap-0.5 [-webkit-app-region:no-drag]">
        <SplitButtons />
        <NewWindowButton />
        <PanelToggle side="left" />
        <PanelToggle side="right" />
      </div>
      <WindowControls />
    </header>
  );
}

/**
 * `as const` keeps the directions and message keys as literal types, which a plain array would
 * widen to string.
 */
const SPLIT_BUTTONS = [
  {
    direction: 'vertical',
    slot: 'split-vertical',
    icon: Icon.SplitVertical,
    label: 'core.app_bar.split_vertical',
    tooltip: 'core.app_bar.split_vertical_title',
  },
  {
    direction: 'horizontal',
    slot: 'split-horizontal',
    icon: Icon.SplitHorizontal,
    label: 'core.app_bar.split_horizontal',
    tooltip: 'core.app_bar.split_horizontal_title',
  },
] as const;

export function SplitButtons() {
  const t = useTranslate();
  const { split, toggleSplit } = useWorkspaceSplit();
  // `split` holds a single value, so at most one button is pressed: with 'vertical', the first is
  // pressed and the second is not.
  return SPLIT_BUTTONS.map(({ direction, slot, icon, label, tooltip }) => (
    <FrameButton
      key={direction}
      data-slot={slot}
      icon={icon}
      label={t(label)}
      title={t(tooltip)}
      pressed={split === direction}
      onClick={() => toggleSplit(direction)}
    />
  ));
}

export function NewWindowButton() {
  const t = useTranslate();
  const { isDesktop, newWindow } = useWindowControls();
  // Outside the desktop application there is no button at all, not a disabled one. The check
  // follows the hooks, whose order must not vary.
  if (!isDesktop) return null;
  return (
    <FrameButton
      data-slot="new-window"
      icon={Icon.ExternalLink}
      label={t('core.app_bar.new_window')}
      onClick={newWindow}
    />
  );
}

/**
 * The texts name what a press will do, so a pressed toggle reads "collapse" and a released one
 * "expand".
 */
const PANEL_TOGGLES = {
  left: { icon: Icon.PanelLeft, collapse: 'core.panel_toggle.collapse_left', expand: 'core.panel_toggle.expand_left' },
  right: {
    icon: Icon.PanelRight,
    collapse: 'core.panel_toggle.collapse_right',
    expand: 'core.panel_toggle.expand_right',
  },
} as const;

/** Shows or hides the explorer (left) or the inspector (right), whether it is docked or a drawer. */
export function PanelToggle({ side }: { side: 'left' | 'right' }) {
  const t = useTranslate();
  const panels = usePanels();
  const { explorerAsDrawer, inspectorAsDrawer } = drawer_policy(useLayoutBreakpoints());
  // The docked panel and the drawer have separate flags, and the layout decides which pair the
  // button uses. If the explorer is a drawer, with `explorerVisible` true and `explorerDrawerOpen`
  // false, the left button is not pressed, offers to expand, and toggles only the drawer. Reading
  // one flag while toggling the other would leave the button out of step with the screen.
  const { pressed, toggle } = {
    left: explorerAsDrawer
      ? { pressed: panels.explorerDrawerOpen, toggle: panels.toggleExplorerDrawer }
      : { pressed: panels.explorerVisible, toggle: panels.toggleExplorer },
    right: inspectorAsDrawer
      ? { pressed: panels.inspectorDrawerOpen, toggle: panels.toggleInspectorDrawer }
      : { pressed: panels.inspectorVisible, toggle: panels.toggleInspector },
  }[side];
  const { icon, collapse, expand } = PANEL_TOGGLES[side];
  return (
    <FrameButton
      data-slot="panel-toggle"
      icon={icon}
      label={t(pressed ? collapse : expand)}
      pressed={pressed}
      onClick={toggle}
    />
  );
}
