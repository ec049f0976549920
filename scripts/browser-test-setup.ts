import { beforeEach } from 'vitest';
import { userEvent } from 'vitest/browser';
import { config } from 'zod';
import '#renderer/ui/tokens.css';

config({ jitless: true });

// Test files that run one after the other share the browser's storage, and with it a session.
localStorage.clear();

// Moves the pointer away: it stays where the last test left it, and would hover over the next test's page.
beforeEach(() => {
  const position = { x: window.innerWidth - 2, y: window.innerHeight - 2 };
  return userEvent.hover(document.documentElement, { position, force: true });
});
