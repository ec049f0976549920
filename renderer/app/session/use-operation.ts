import { useCallback, useState } from 'react';

export type Operation<A extends unknown[]> = {
  is_running: boolean;
  is_done: boolean;
  error: unknown;
  start: (...values: A) => Promise<boolean>;
};

/** One operation of a form: whether it runs, and how the last run ended. A second start while it runs is ignored. */
export function useOperation<A extends unknown[]>(work: (...values: A) => Promise<void>): Operation<A> {
  const [state, set_state] = useState({ is_running: false, is_done: false, error: undefined as unknown });

  const start = useCallback(
    async (...values: A) => {
      if (state.is_running) return false;
      set_state({ is_running: true, is_done: false, error: undefined });
      try {
        await work(...values);
        set_state({ is_running: false, is_done: true, error: undefined });
        return true;
      } catch (error) {
        set_state({ is_running: false, is_done: false, error: error ?? new Error('') });
        return false;
      }
    },
    [work, state.is_running],
  );
  return { ...state, start };
}
