import { has_edited_tabs } from '#renderer/shell/state/edited-tabs.ts';

const CHANNEL = 'zelu-unsaved-text';
const ANSWER_LIMIT_MS = 500;

/** Tells other windows that ask whether this one holds unsaved text. Returns the function that stops it. */
export function answer_about_unsaved_text(): () => void {
  const channel = new BroadcastChannel(CHANNEL);
  channel.onmessage = ({ data }) => {
    if (data === 'ask' && has_edited_tabs()) channel.postMessage('unsaved');
  };
  return () => channel.close();
}

/** Whether another window of this browser would lose text if its user were replaced. */
export function is_text_unsaved_elsewhere(): Promise<boolean> {
  const channel = new BroadcastChannel(CHANNEL);
  return new Promise<boolean>((resolve) => {
    channel.onmessage = ({ data }) => data === 'unsaved' && resolve(true);
    channel.postMessage('ask');
    setTimeout(() => resolve(false), ANSWER_LIMIT_MS);
  }).finally(() => channel.close());
}
