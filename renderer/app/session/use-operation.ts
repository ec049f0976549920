import { useCallback, useEffect, useRef, useState } from 'react';

export type Operation = {
  is_running: boolean;
  is_done: boolean;
  error: unknown;
  start: () => Promise<void>;
  /** Clears the result of the last run. */
  forget: () => void;
};

const IDLE = { is_running: false, is_done: false, error: undefined as unknown };

/** One operation of a form: whether it runs, and how the last run ended. A second start while it runs is ignored. */
export function useOperation(work: () => Promise<void>): Operation {
  const [state, set_state] = useState(IDLE);
  const focused = useRef<HTMLElement>(null);

  const start = useCallback(async () => {
    if (state.is_running) return;
    focused.current = document.activeElement instanceof HTMLElement ? document.activeElement : null;
    set_state({ ...IDLE, is_running: true });
    try {
      await work();
      set_state({ ...IDLE, is_done: true });
    } catch (error) {
      set_state({ ...IDLE, error: error ?? new Error('') });
    }
  }, [work, state.is_running]);

  // A control that is disabled during the operation loses the focus: give it back, so that the user can try again.
  useEffect(() => {
    if (!state.is_running && document.activeElement === document.body) focused.current?.focus();
  }, [state.is_running]);

  const forget = useCallback(() => set_state(IDLE), []);
  return { ...state, start, forget };
}
