import { beforeEach, expect } from 'vitest';
import { userEvent } from 'vitest/browser';
import { config } from 'zod';
import '#renderer/ui/tokens.css';

config({ jitless: true });

// A button that is disabled while it has the focus says so in `aria-disabled`. Playwright counts it as disabled too.
const is_disabled = (element: Element) => element.matches(':disabled, [aria-disabled="true"]');
expect.extend({
  toBeDisabled: (element: Element) => ({ pass: is_disabled(element), message: () => `disabled: ${element.outerHTML}` }),
  toBeEnabled: (element: Element) => ({ pass: !is_disabled(element), message: () => `enabled: ${element.outerHTML}` }),
});

// Test files that run one after the other share the browser's storage, and with it a session.
localStorage.clear();

// Moves the pointer away: it stays where the last test left it, and would hover over the next test's page.
beforeEach(() => {
  const position = { x: window.innerWidth - 2, y: window.innerHeight - 2 };
  return userEvent.hover(document.documentElement, { position, force: true });
});
