/*
 * Merges the drawing tables into one frozen registry. A key present in two tables would silently
 * keep the later drawing, and the total checked in the test would fall short.
 */
import { ACTION_GLYPHS } from './drawings/actions.tsx';
import { ENTITY_GLYPHS } from './drawings/entities.tsx';
import { SIGN_GLYPHS } from './drawings/signs.tsx';
import { TOOL_GLYPHS } from './drawings/tools.tsx';
import { VALUE_GLYPHS } from './drawings/values.tsx';
import { VIEW_GLYPHS } from './drawings/views.tsx';
import { WINDOW_GLYPHS } from './drawings/window.tsx';

export type { GlyphComponent, GlyphProps } from './icon-base.tsx';

/** Every pictogram of the interface, by name. */
export const Icon = Object.freeze({
  ...VALUE_GLYPHS,
  ...ENTITY_GLYPHS,
  ...VIEW_GLYPHS,
  ...TOOL_GLYPHS,
  ...ACTION_GLYPHS,
  ...WINDOW_GLYPHS,
  ...SIGN_GLYPHS,
});

/**
 * Derived from the registry, so a drawing added to a table becomes a valid key by itself.
 */
export type IconKey = keyof typeof Icon;
