import { createContext, useContext, useEffect, useRef } from 'react';

/** "saving": on its way to the back end, which may still refuse it. */
export type UnsavedState = 'typed' | 'saving' | null;
/** A function is called when somebody wants to leave, so that typing redraws nothing. */
type Unsaved = UnsavedState | boolean | (() => boolean);

type Held = { place: string | null; read: () => UnsavedState };

/** What is left as one, such as a workspace tab. Null for what lasts as long as the window. */
export const UnsavedPlaceContext = createContext<string | null>(null);

const HELD = new Set<Held>();
const RUNNING = new Set<() => boolean>();

/**
 * For a component that holds something its user would lose. The window then asks before it closes or reloads, and the tab
 * or the settings around the component before they are left, unless it `outlives_place`. Cells and `useCloseQuestion` call
 * it for all that use them.
 */
export function useUnsavedInput(unsaved: Unsaved, outlives_place = false): void {
  const around = useContext(UnsavedPlaceContext);
  const place = outlives_place ? null : around;
  const latest = useRef(unsaved);
  latest.current = unsaved;
  const may_hold = Boolean(unsaved);
  useEffect(
    () => (may_hold ? hold_input({ place, read: () => read_state(latest.current) }) : undefined),
    [may_hold, place],
  );
}

function read_state(unsaved: Unsaved): UnsavedState {
  const state = typeof unsaved === 'function' ? unsaved() : unsaved;
  return typeof state === 'string' ? state : state ? 'typed' : null;
}

/** Returns the function that lets it go. */
export function hold_input(held: Held): () => void {
  HELD.add(held);
  return () => void HELD.delete(held);
}

/** What a place holds; without one, the whole window. */
export function unsaved_input(place?: string): UnsavedState {
  const states = [...HELD].filter((held) => place === undefined || held.place === place).map(({ read }) => read());
  return states.includes('typed') ? 'typed' : states.includes('saving') ? 'saving' : null;
}

/** The user has agreed to lose it. */
export const give_up_input = () => HELD.clear();

/** For work that goes on when its screen is left, and ends only with the page. Returns the function that forgets it. */
export function watch_running_work(is_running: () => boolean): () => void {
  RUNNING.add(is_running);
  return () => void RUNNING.delete(is_running);
}

/** The `meta` of a mutation whose end nobody would miss: closing the window stops it unasked. */
export const ONLY_READS = { only_reads: true };

/** Counts a write until it is answered. It may take several calls, and outlast the screen that began it. */
export async function until_written<T>(write: T): Promise<Awaited<T>> {
  const end = watch_running_work(() => true);
  try {
    return await write;
  } finally {
    end();
  }
}

/** Whether closing the window now would lose something. */
export const has_unsaved_work = () => unsaved_input() !== null || [...RUNNING].some((is_running) => is_running());

globalThis.addEventListener?.('beforeunload', (event) => has_unsaved_work() && event.preventDefault());
