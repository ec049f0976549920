import type { ReactNode } from 'react';
import { Toast } from '#renderer/ui/toast.tsx';
import { Tooltip } from '#renderer/ui/tooltip.tsx';

/** What every screen needs, before sign-in too. Component tests render inside it as well. */
export function AppProviders({ children }: { children: ReactNode }) {
  return (
    <Tooltip.Provider>
      <Toast.Provider swipeDirection="left">
        {children}
        {/* On the right it would cover the question to the assistant, and the buttons that end a form. */}
        <Toast.Viewport className="right-auto left-8 z-[calc(var(--z-popover)-1)] [--toast-side:-1]" />
      </Toast.Provider>
    </Tooltip.Provider>
  );
}
