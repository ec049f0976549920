import { createContext, type ReactNode, useContext } from 'react';
import { createPortal } from 'react-dom';

/** The actions area in the band of an inspector pane: undefined outside a pane, null until the band is mounted. */
export type FrameBandTarget = HTMLElement | null | undefined;

export const FrameBandTargetContext = createContext<FrameBandTarget>(undefined);

export function useFrameBandTarget(): FrameBandTarget {
  return useContext(FrameBandTargetContext);
}

/** Puts controls into the band of the enclosing inspector pane; outside a pane, `fallback` places them inline. */
export function render_in_frame_band(
  target: FrameBandTarget,
  node: ReactNode,
  fallback: (node: ReactNode) => ReactNode,
): ReactNode {
  if (target === undefined) return fallback(node);
  return target && createPortal(node, target);
}
