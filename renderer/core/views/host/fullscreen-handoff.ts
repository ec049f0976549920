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
