/** Marks an element that handles Escape itself, such as an editor that cancels its edit. */
const CAPTURING_SELECTOR = '[data-captures-escape]';

export function captures_escape(event: KeyboardEvent): boolean {
  return event.target instanceof Element && event.target.closest(CAPTURING_SELECTOR) !== null;
}

/** The Escape handler of an overlay: it stays open while the focused field handles the key itself. */
export function with_escape_capture(handler?: (event: KeyboardEvent) => void): (event: KeyboardEvent) => void {
  return (event) => {
    handler?.(event);
    if (captures_escape(event)) event.preventDefault();
  };
}
