import type { PanelGroupStorage } from 'react-resizable-panels';
import { z } from 'zod';
import { drawer_policy, type LayoutBreakpoints } from '#renderer/core/records/inspector/layout-breakpoints.ts';

export const SHELL_LAYOUT_ID_PREFIX = 'zelu-shell-layout-';

/** Names the orientation and the docked panels, as in "h-ei" or "v-ex". Each layout remembers its own sizes. */
export function layout_key(breakpoints: LayoutBreakpoints): string {
  const { explorerAsDrawer, inspectorAsDrawer } = drawer_policy(breakpoints);
  return `${breakpoints.orientation === 'portrait' ? 'v' : 'h'}-${explorerAsDrawer ? 'x' : 'e'}${inspectorAsDrawer ? 'x' : 'i'}`;
}

const SIZE = z.number().min(0).max(100);

/** The library's stored form: sizes by the comma-separated ids of the panels that they apply to. */
const StoredLayouts = z
  .record(z.string(), z.object({ layout: z.array(SIZE), expandToSizes: z.record(z.string(), SIZE) }))
  .refine((layouts) =>
    Object.entries(layouts).every(
      ([ids, { layout }]) => layout.length === ids.split(',').length && layout.some((size) => size > 0),
    ),
  );

/** The library throws while rendering when a stored layout does not fit its panels, so a damaged one is not handed to it. */
export const PANEL_LAYOUT_STORAGE: PanelGroupStorage = {
  getItem(name) {
    try {
      const text = localStorage.getItem(name);
      return text !== null && StoredLayouts.safeParse(JSON.parse(text)).success ? text : null;
    } catch {
      return null;
    }
  },
  setItem: (name, value) => localStorage.setItem(name, value),
};
