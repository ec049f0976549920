import { useCallback, useSyncExternalStore } from 'react';
import type { InterruptOutcome, RelaunchOutcome } from './outcomes.ts';

export type ProcessSelection = {
  /** The ticked pairs, by `selection_key`. */
  selected: ReadonlySet<string>;
  /** The documents for which "all processes" was ticked. */
  root_documents: ReadonlySet<string>;
};

export type ProcessSelectionState = ProcessSelection & {
  /** The documents that the panel showed last. */
  document_ids: readonly string[];
  /** A relaunch is being sent. */
  pending: boolean;
  result: RelaunchOutcome | null;
  interrupting: boolean;
  interrupt_result: InterruptOutcome | null;
};

export const SELECTION_STORE_IDLE_MAX = 20;

const DEFAULT_STATE: ProcessSelectionState = {
  selected: new Set(),
  root_documents: new Set(),
  document_ids: [],
  pending: false,
  result: null,
  interrupting: false,
  interrupt_result: null,
};

// Kept outside React, so that a relaunch still reports its outcome after its panel was closed and opened again.
// The least recently updated key comes first.
const states = new Map<string, ProcessSelectionState>();
const listeners = new Map<string, Set<() => void>>();

export function selection_store_key(company_id: string, table: string, scope: string): string {
  return `${company_id}:${table}:${scope}`;
}

export function read_selection_state(key: string): ProcessSelectionState {
  return states.get(key) ?? DEFAULT_STATE;
}

export function update_selection_state(key: string, changes: Partial<ProcessSelectionState>): void {
  const state = { ...read_selection_state(key), ...changes };
  states.delete(key);
  states.set(key, state);
  for (const listener of listeners.get(key) ?? []) listener();

  const idle = [...states].filter(([id, { pending, interrupting }]) => !listeners.has(id) && !pending && !interrupting);
  for (const [id] of idle.slice(0, -SELECTION_STORE_IDLE_MAX)) states.delete(id);
}

function subscribe(key: string, listener: () => void): () => void {
  const own = listeners.get(key) ?? new Set();
  listeners.set(key, own.add(listener));
  return () => {
    own.delete(listener);
    if (own.size === 0) listeners.delete(key);
  };
}

export function useSelectionState(key: string): ProcessSelectionState {
  const subscribe_to_key = useCallback((listener: () => void) => subscribe(key, listener), [key]);
  return useSyncExternalStore(subscribe_to_key, () => read_selection_state(key));
}
