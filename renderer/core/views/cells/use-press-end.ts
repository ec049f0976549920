import { useEffect, useRef } from 'react';

/**
 * Returns a function that runs an action at the end of the press under way, just before its click, or at once if there is
 * none. An editor that closes at the beginning of a press moves what is under the pointer, and the click is lost.
 */
export function usePressEnd(): (action: () => void) => void {
  const waiting = useRef<(() => void)[] | null>(null);
  useEffect(() => {
    const begin = () => {
      waiting.current ??= [];
    };
    const end = () => {
      const actions = waiting.current ?? [];
      waiting.current = null;
      for (const action of actions) action();
    };
    const listeners = new AbortController();
    const options = { capture: true, signal: listeners.signal };
    window.addEventListener('pointerdown', begin, options);
    window.addEventListener('pointerup', end, options);
    window.addEventListener('pointercancel', end, options);
    return () => {
      listeners.abort();
      end();
    };
  }, []);
  return (action) => {
    if (waiting.current) waiting.current.push(action);
    else action();
  };
}
