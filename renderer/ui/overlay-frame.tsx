import { createContext, type ReactNode, useContext } from 'react';

const OverlayFrameContext = createContext(false);

/** Marks everything below as being inside an overlay, where menus and popovers must not lock the rest of it. */
export function OverlayFrame({ children }: { children: ReactNode }) {
  return <OverlayFrameContext value={true}>{children}</OverlayFrameContext>;
}

export function useInsideOverlayFrame(): boolean {
  return useContext(OverlayFrameContext);
}

/**
 * How far a record sheet extends beyond its padded wrapper. Only the wrapper's first sheet reaches its top edge.
 * Widgets, popovers and menus reset these values, so that a sheet in them stays inside.
 */
export const ROW_PANEL_BLEED_CLASSES = {
  enveloppe:
    '[--row-panel-bleed:var(--spacing-2)] [--row-panel-opening:1] px-(--row-panel-bleed) pt-(--row-panel-bleed) **:not-first:[--row-panel-opening:0]',
  coupure: '[--row-panel-bleed:0px] [--row-panel-opening:0]',
};

/** Whole pixels keep the text of the centred overlay sharp. */
export const SETTINGS_OVERLAY_SIZE_CLASSES =
  'flex h-[round(down,90vh,1px)] max-h-[round(down,90vh,1px)] w-[round(down,92vw,1px)] max-w-(--settings-overlay-max-w) flex-row';
