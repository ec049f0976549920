export const FOCUS_SOURCE_ATTRIBUTE = 'data-focus-source';

const NAVIGATION_KEYS = [
  'Tab',
  'ArrowUp',
  'ArrowDown',
  'ArrowLeft',
  'ArrowRight',
  'Home',
  'End',
  'PageUp',
  'PageDown',
  'F6',
];

/** Records on the root element whether the user moves by keyboard or pointer; the focus ring shows only for the keyboard. */
export function install_focus_source(page: Document = document): () => void {
  const root = page.documentElement;
  const write = (source: 'keyboard' | 'pointer') => {
    if (root.getAttribute(FOCUS_SOURCE_ATTRIBUTE) !== source) root.setAttribute(FOCUS_SOURCE_ATTRIBUTE, source);
  };
  const listening = new AbortController();
  const options = { capture: true, signal: listening.signal };

  write('keyboard');
  page.addEventListener('pointerdown', () => write('pointer'), options);
  page.addEventListener('keydown', ({ key }) => NAVIGATION_KEYS.includes(key) && write('keyboard'), options);
  return () => {
    listening.abort();
    root.removeAttribute(FOCUS_SOURCE_ATTRIBUTE);
  };
}
