import type { ReactNode } from 'react';
import { useWindowControls } from '#renderer/shell/frame/use-window-controls.ts';
import { WindowControls } from '#renderer/shell/frame/window-controls.tsx';

/** The frame of every screen shown before sign-in. */
export function PreSessionShell({ children }: { children: ReactNode }) {
  return (
    <div data-slot="pre-session-shell" className="flex h-dvh flex-col bg-surface-core">
      <PreSessionTitleBar />
      <div className="min-h-0 flex-1 overflow-y-auto">{children}</div>
    </div>
  );
}

/** The frameless window of the desktop application is moved and closed here. */
export function PreSessionTitleBar() {
  const { isDesktop } = useWindowControls();
  if (!isDesktop) return null;
  return (
    <header
      data-slot="pre-session-title-bar"
      data-band="frame"
      className="flex h-(--frame) shrink-0 items-center border-b border-border-subtle bg-surface-frame px-1 [-webkit-app-region:drag]"
    >
      <div data-slot="pre-session-drag" className="h-full flex-1" />
      <WindowControls />
    </header>
  );
}
