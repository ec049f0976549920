/**
 * For an editor that stays open when the user presses outside it. The press must do nothing else either: it may be on
 * the button that sends the form.
 */
export function stop_current_press() {
  const press = new AbortController();
  const stop = (event: Event) => {
    event.preventDefault();
    event.stopPropagation();
    if (event.type === 'click') press.abort();
  };
  for (const type of ['mousedown', 'mouseup', 'click']) {
    window.addEventListener(type, stop, { capture: true, signal: press.signal });
  }
  for (const type of ['pointerdown', 'keydown']) {
    window.addEventListener(type, () => press.abort(), { capture: true, signal: press.signal });
  }
}
