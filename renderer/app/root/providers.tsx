import type { ReactNode } from 'react';
import { Toast } from '#renderer/ui/toast.tsx';
import { Tooltip } from '#renderer/ui/tooltip.tsx';

/** What every screen needs, before sign-in too. Component tests render inside it as well. */
export function AppProviders({ children }: { children: ReactNode }) {
  return (
    <Tooltip.Provider>
      <Toast.Provider>
        {children}
        <Toast.Viewport className="toast-middle z-[calc(var(--z-popover)-1)]" />
      </Toast.Provider>
    </Tooltip.Provider>
  );
}
