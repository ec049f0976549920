import { unsaved_input } from '#renderer/ui/unsaved-input.ts';

const CHANNEL = 'zelu-unsaved-text';
/** A window in the background may be slow to answer, and its text would be lost. */
const ANSWER_LIMIT_MS = 2000;

/** Tells other windows that ask whether this one holds this user's unsaved text. Returns the function that stops it. */
export function answer_about_unsaved_text(email: string | undefined): () => void {
  const channel = new BroadcastChannel(CHANNEL);
  channel.onmessage = ({ data }) => {
    if (data.next_user !== undefined && data.next_user !== email && unsaved_input()) channel.postMessage('unsaved');
  };
  return () => channel.close();
}

/** Whether another window of this browser would lose text if this user signed in. Signed out, it may still hold some. */
export function is_text_unsaved_elsewhere(next_user: string): Promise<boolean> {
  const channel = new BroadcastChannel(CHANNEL);
  return new Promise<boolean>((resolve) => {
    channel.onmessage = ({ data }) => data === 'unsaved' && resolve(true);
    channel.postMessage({ next_user });
    setTimeout(() => resolve(false), ANSWER_LIMIT_MS);
  }).finally(() => channel.close());
}
