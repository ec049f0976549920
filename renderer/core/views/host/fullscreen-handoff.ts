import { createContext, useContext } from 'react';

/** A view on its way to a tab of its own. */
export type FullscreenHandoff = { resourceKind: string; viewId?: string };

let handoff: FullscreenHandoff | undefined;

/** Filled just before the tab is opened; the view that mounts there reads it and empties it. */
export function set_fullscreen_handoff(value: FullscreenHandoff): void {
  handoff = value;
}

export function peek_fullscreen_handoff(): FullscreenHandoff | undefined {
  return handoff;
}

export function clear_fullscreen_handoff(): void {
  handoff = undefined;
}

/** Fills the hand-off, then opens a tab that renders the same screen in the "fullscreen" placement, without an opener. */
export type FullscreenOpener = (request: FullscreenHandoff & { title: string }) => void;

export const FullscreenOpenerContext = createContext<FullscreenOpener | null>(null);

export function useFullscreenOpener(): FullscreenOpener | null {
  return useContext(FullscreenOpenerContext);
}
