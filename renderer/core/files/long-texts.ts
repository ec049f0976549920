import type { MarkdownSlice } from './markdown-slices.ts';

/** A long Markdown text on screen. Only the slices near the reader are formatted; the others hold their source. */
export type LongText = {
  element: HTMLElement;
  text: string;
  /** One for each child of `element`. */
  slices: readonly MarkdownSlice[];
  /** Formats the slices around these offsets before it returns. Not to be called while React renders. */
  format_at: (offsets: readonly number[]) => void;
};

export const LONG_TEXTS = new WeakMap<Element, LongText>();

/** Undefined when the Markdown under `root` is short, and so formatted as a whole. */
export function long_text_in(root: Element): LongText | undefined {
  const view = root.querySelector('[data-slot="markdown-view"]');
  return LONG_TEXTS.get(view ?? root);
}

export function scroll_area_of(element: Element): Element | null {
  let parent = element.parentElement;
  while (parent && !/auto|scroll/.test(getComputedStyle(parent).overflowY)) parent = parent.parentElement;
  return parent;
}
