const ELEMENT_WAIT_MS = 5000;

export const by_slot = (slot: string) => `[data-slot="${slot}"]`;

/** Runs `action` at the next display frame. Returns the function that cancels it. */
export function on_next_frame(action: () => void): () => void {
  const frame = requestAnimationFrame(action);
  return () => cancelAnimationFrame(frame);
}

/**
 * Tries `attempt` at the next frame and after each change below `root`, until it returns true. Returns the function
 * that stops watching. The first try waits for a frame so that an effect that React runs twice does not click twice.
 */
export function watch_until(root: Element, attempt: () => boolean): () => void {
  const check = () => {
    if (attempt()) stop();
  };
  const observer = new MutationObserver(check);
  const cancel_frame = on_next_frame(check);
  function stop() {
    observer.disconnect();
    cancel_frame();
  }
  observer.observe(root, { subtree: true, childList: true, attributes: true });
  return stop;
}

/** Resolves to the element as soon as `probe` finds it, or to undefined after five seconds. */
export function wait_for_element<Found extends Element>(probe: () => Found | null | undefined) {
  return new Promise<Found | undefined>((resolve) => {
    const timer = setTimeout(() => {
      stop();
      resolve(undefined);
    }, ELEMENT_WAIT_MS);
    const stop = watch_until(document.body, () => {
      const element = probe();
      if (!element) return false;
      clearTimeout(timer);
      resolve(element);
      return true;
    });
  });
}

/** Returns whether there was an element to click. */
export function click(element: Element | null | undefined): boolean {
  if (!(element instanceof HTMLElement)) return false;
  element.click();
  return true;
}

/** React ignores a plain assignment to `value`, so this goes through the setter of the element's type. */
export function type_into(field: HTMLInputElement | HTMLTextAreaElement, text: string): void {
  Reflect.set(Object.getPrototypeOf(field), 'value', text, field);
  field.dispatchEvent(new Event('input', { bubbles: true }));
}

/** Returns whether the dialog with this slot had a form. */
export function submit_dialog_form(dialog_slot: string): boolean {
  const form = document.querySelector(`${by_slot(dialog_slot)} form`);
  form?.dispatchEvent(new Event('submit', { bubbles: true, cancelable: true }));
  return form !== null;
}
