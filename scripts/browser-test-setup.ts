import { beforeEach } from 'vitest';
import { userEvent } from 'vitest/browser';
import { config } from 'zod';
import '#renderer/ui/tokens.css';

config({ jitless: true });

// Test files that run one after the other share the browser's storage, and with it a session.
localStorage.clear();

// The pointer stays where the last test left it, which would be over something of the next one.
beforeEach(() => {
  const position = { x: window.innerWidth - 2, y: window.innerHeight - 2 };
  return userEvent.hover(document.documentElement, { position, force: true });
});
