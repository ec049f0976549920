import { useEffect, useMemo, useState } from 'react';
import type { BridgeSendChannel } from '#bridge/protocol/channels.ts';
import '#bridge/protocol/objects.ts';

export type WindowControlsState = {
  isDesktop: boolean;
  /** False until the main process reports otherwise. */
  isMaximized: boolean;
  minimize: () => void;
  toggleMaximize: () => void;
  close: () => void;
  newWindow: () => void;
};

/** In a plain browser there is no bridge, and asking for anything does nothing. */
function ask_window(channel: BridgeSendChannel & `window:${string}`): void {
  window.messageBridge?.send(channel);
}

/** The window services of the desktop application. */
export function useWindowControls(): WindowControlsState {
  const [isDesktop] = useState(() => window.messageBridge !== undefined);
  const [isMaximized, set_maximized] = useState(false);

  useEffect(() => {
    const unsubscribe = window.messageBridge?.on('window:maximize-changed', (_event, value) => {
      set_maximized(Boolean(value));
    });
    ask_window('window:request-state');
    return unsubscribe;
  }, []);

  return useMemo(
    () => ({
      isDesktop,
      isMaximized,
      minimize: () => ask_window('window:minimize'),
      toggleMaximize: () => ask_window('window:toggle-maximize'),
      close: () => ask_window('window:close'),
      newWindow: () => ask_window('window:new'),
    }),
    [isDesktop, isMaximized],
  );
}
