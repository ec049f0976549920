import { unsaved_input } from './unsaved-input.ts';

/** The channel on which windows ask each other, and the lock that each window holds which will answer. */
const NAME = 'zelu-unsaved-work';
/** A window in the background may be slow to answer, and its text would be lost. */
const ANSWER_LIMIT_MS = 2000;
const THIS_WINDOW = crypto.randomUUID();

const as_address = (email = '') => email.trim().toLowerCase();

/**
 * Tells other windows that ask whether this one holds this user's unsaved text, or is still adding their files. Returns the
 * function that stops it.
 */
export function answer_about_unsaved_work(email: string | undefined): () => void {
  const channel = new BroadcastChannel(NAME);
  channel.onmessage = ({ data: { question, asked_by, next_user } }) => {
    if (!question) return;
    const is_at_risk = asked_by !== THIS_WINDOW && next_user !== as_address(email) && unsaved_input() !== null;
    channel.postMessage({ answered: question, is_at_risk });
  };
  const { promise: until_stopped, resolve: stop } = Promise.withResolvers<void>();
  // Browsers have no locks on a page without encryption.
  void navigator.locks?.request(NAME, { mode: 'shared' }, () => until_stopped);
  return () => {
    channel.close();
    stop();
  };
}

/**
 * Whether another window of this browser would lose something if this user signed in, or if nobody were signed in any more.
 * Signed out, it may still hold some.
 */
export async function is_work_unsaved_elsewhere(next_user?: string): Promise<boolean> {
  const { held = [] } = (await navigator.locks?.query()) ?? {};
  let awaited = held.filter(({ name }) => name === NAME).length;
  if (awaited === 0) return false;
  const channel = new BroadcastChannel(NAME);
  const question = crypto.randomUUID();
  return new Promise<boolean>((resolve) => {
    channel.onmessage = ({ data: { answered, is_at_risk } }) => {
      if (answered !== question) return;
      awaited -= 1;
      if (is_at_risk || awaited === 0) resolve(is_at_risk);
    };
    channel.postMessage({ question, asked_by: THIS_WINDOW, next_user: next_user && as_address(next_user) });
    setTimeout(() => resolve(false), ANSWER_LIMIT_MS);
  }).finally(() => channel.close());
}
