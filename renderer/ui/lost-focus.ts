type FindFocusable = () => HTMLElement | undefined;

/** A tab that is not the open one would open with the focus; the handle between two panels leads nowhere. */
const NOT_THESE = ':disabled, [aria-hidden="true"], [role="tab"][aria-selected="false"], [role="separator"]';
const FOCUSABLE = `:is(a[href], button, input, select, textarea, [tabindex]):not(${NOT_THESE})`;

/** A closed panel of the frame stays in the page, inert. */
const is_shown = (element: Element) =>
  element.isConnected && element.checkVisibility({ visibilityProperty: true }) && !element.closest('[inert]');

/** A screen marks with `data-main-focus` what should have the focus when it opens, such as a text that keys scroll. */
export function first_focusable(place: HTMLElement): HTMLElement | undefined {
  if (!is_shown(place)) return undefined;
  const within = (selector: string) => [...place.querySelectorAll<HTMLElement>(selector)].find(is_shown);
  return within('[data-main-focus]') ?? (place.matches(FOCUSABLE) ? place : within(FOCUSABLE));
}

/** Finds, once the element is gone, what followed it, else what preceded it, else what is around it. */
function remember_neighbours(element: Element): FindFocusable {
  const levels: { around: HTMLElement; beside: Element[] }[] = [];
  for (let inner = element; inner.parentElement && inner.parentElement !== document.body; inner = inner.parentElement) {
    const siblings = [...inner.parentElement.children];
    const index = siblings.indexOf(inner);
    const beside = [...siblings.slice(index + 1), ...siblings.slice(0, index).reverse()];
    levels.push({ around: inner.parentElement, beside });
  }
  return () => {
    for (const { around, beside } of levels) {
      if (!is_shown(around)) continue;
      for (const place of [...beside, around]) {
        const found = place instanceof HTMLElement && first_focusable(place);
        if (found) return found;
      }
    }
    return undefined;
  };
}

/** Screens and overlays often place the focus themselves, in the frame after the change or soon after it. */
const PATIENCE_MS = 50;

/** When the focused element is removed or hidden, the focus goes near it; the browser would give it to nothing. */
export function install_lost_focus(): () => void {
  /** By overlay: where the focus was before it opened. */
  const entrances = new WeakMap<Element, FindFocusable>();
  const layer_of = (element: Element) => element.closest('body > *') ?? element;

  function follow({ target, relatedTarget: next }: FocusEvent) {
    if (!(target instanceof HTMLElement)) return;
    const layer = layer_of(target);
    const next_layer = next instanceof Element ? layer_of(next) : undefined;
    if (next_layer && (next_layer === layer || entrances.has(next_layer))) return;

    const find_near = remember_neighbours(target);
    const find_before = entrances.get(layer);
    const find = () => find_near() ?? find_before?.();
    if (next_layer) {
      entrances.set(next_layer, find);
      return;
    }
    const restore = () => {
      const { activeElement: focused } = document;
      // A dialog takes the focus itself when its focused control is removed.
      const is_lost = focused === document.body || (focused?.matches('[role="dialog"]') && layer.contains(focused));
      if (is_lost && !is_shown(target)) find()?.focus({ preventScroll: true });
    };
    requestAnimationFrame(() => setTimeout(restore, PATIENCE_MS));
  }
  document.addEventListener('focusout', follow);
  return () => document.removeEventListener('focusout', follow);
}
