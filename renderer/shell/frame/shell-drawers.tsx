import { type ReactNode, type SyntheticEvent, useEffect, useEffectEvent, useLayoutEffect, useRef } from 'react';
import { useLocation } from 'react-router';
import { drawer_policy, useLayoutBreakpoints } from '#renderer/core/records/inspector/layout-breakpoints.ts';
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { usePanels, useWorkspaceTabs } from '#renderer/shell/state/shell-accessors.ts';
import { captures_escape } from '#renderer/ui/escape-capture.ts';
import { EXPLORER, INSPECTOR } from './shell-panels.tsx';

/** The side panels of a window that is too narrow to dock them. */
export function ShellDrawers() {
  const t = useTranslate();
  const { inspectorDrawerOpen, setInspectorDrawerOpen } = usePanels();
  const { explorerAsDrawer, inspectorAsDrawer } = drawer_policy(useLayoutBreakpoints());
  return (
    <>
      {explorerAsDrawer && <ExplorerDrawer />}
      {inspectorAsDrawer && (
        <ShellDrawer
          side="right"
          open={inspectorDrawerOpen}
          onClose={() => setInspectorDrawerOpen(false)}
          title={t('core.app_shell.inspector')}
        >
          {INSPECTOR}
        </ShellDrawer>
      )}
    </>
  );
}

function ExplorerDrawer() {
  const t = useTranslate();
  const { explorerDrawerOpen, setExplorerDrawerOpen } = usePanels();
  const { pathname } = useLocation();
  const { activeTabId } = useWorkspaceTabs();
  const close = () => setExplorerDrawerOpen(false);

  // biome-ignore lint/correctness/useExhaustiveDependencies: it starts closed, and closes whenever the user goes elsewhere
  useLayoutEffect(close, [pathname, activeTabId]);

  function close_after_entry({ target }: SyntheticEvent) {
    if (is_inside_slot(target, 'explorer-item')) close();
  }

  return (
    <ShellDrawer side="left" open={explorerDrawerOpen} onClose={close} title={t('core.app_shell.explorer')}>
      {/* biome-ignore lint/a11y/noStaticElementInteractions: it only observes the activation of the entries inside */}
      <div
        className="h-full"
        onClick={close_after_entry}
        onKeyDown={(event) => (event.key === 'Enter' || event.key === ' ') && close_after_entry(event)}
      >
        {EXPLORER}
      </div>
    </ShellDrawer>
  );
}

type ShellDrawerProps = {
  side: 'left' | 'right';
  open: boolean;
  onClose: () => void;
  title: string;
  children?: ReactNode;
};

/** A panel over the workspace. Escape or a press outside closes the drawer that was opened last. */
export function ShellDrawer({ open, ...props }: ShellDrawerProps) {
  return open ? <OpenDrawer {...props} /> : null;
}

/** The open drawers, in the order in which they opened. */
const DRAWER_STACK: HTMLElement[] = [];

/** The shadow only falls on the workspace, not on the bars of the frame. */
const SIDE_CLASSES = {
  left: 'left-(--frame) border-r [clip-path:inset(0_-100%_0_0)]',
  right: 'right-0 border-l [clip-path:inset(0_0_0_-100%)]',
};

function OpenDrawer({ side, onClose, title, children }: Omit<ShellDrawerProps, 'open'>) {
  const container = useRef<HTMLDivElement>(null);
  /** React also reports the presses in menus and dialogs that the drawer's content has opened in portals. */
  const last_press_inside = useRef<Event>(null);

  const close_by_key = useEffectEvent((event: KeyboardEvent) => {
    // A menu, a dialog or an editor that has used the key keeps it.
    if (event.key !== 'Escape' || event.defaultPrevented || captures_escape(event)) return;
    event.stopImmediatePropagation();
    onClose();
  });
  const close_by_press = useEffectEvent((event: PointerEvent) => {
    if (event === last_press_inside.current || !(event.target instanceof Node)) return;
    if (!is_inside_slot(event.target, 'panel-toggle')) onClose();
  });

  useEffect(() => {
    const drawer = container.current;
    if (!drawer) return;
    const opener = document.activeElement;
    const listening = new AbortController();
    const { signal } = listening;
    const is_topmost = () => DRAWER_STACK.at(-1) === drawer;

    drawer.focus();
    DRAWER_STACK.push(drawer);
    document.addEventListener('keydown', (event) => is_topmost() && close_by_key(event), { signal });
    document.addEventListener('pointerdown', (event) => is_topmost() && close_by_press(event), { signal });
    return () => {
      listening.abort();
      DRAWER_STACK.splice(DRAWER_STACK.indexOf(drawer), 1);
      const focused = document.activeElement;
      const is_focus_lost = focused === null || focused === document.body || drawer.contains(focused);
      if (is_focus_lost && opener instanceof HTMLElement && opener.isConnected) opener.focus();
    };
  }, []);

  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset groups form controls
    <div
      ref={container}
      role="group"
      aria-label={title}
      tabIndex={-1}
      data-slot="shell-drawer"
      data-side={side}
      onPointerDownCapture={({ nativeEvent }) => {
        last_press_inside.current = nativeEvent;
      }}
      className={`fixed top-(--frame) bottom-0 z-drawer w-[20rem] max-w-[calc(85vw-var(--frame))] border-border-strong bg-surface-sidebar shadow-lg outline-none ${SIDE_CLASSES[side]}`}
    >
      {children}
    </div>
  );
}

function is_inside_slot(target: EventTarget, slot: string): boolean {
  return target instanceof Element && target.closest(`[data-slot="${slot}"]`) !== null;
}
