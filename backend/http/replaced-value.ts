import { read_marks, value_mark } from '#contract/kit/request-marks.ts';
import { refuse } from './refusals.ts';

/**
 * Refuses to replace a stored value that the sender has not seen, and tells the value as it is now. Who sends no mark
 * replaces whatever is there. An earlier attempt, whose answer was lost, may already have stored what is `sent`.
 */
export async function check_replaced_value(headers: Headers, stored: unknown, sent?: unknown): Promise<void> {
  if (await is_replaced_unseen(headers, stored, sent)) throw changed_meanwhile({ stored_value: stored ?? null });
}

/** For a value that must not appear in an answer. */
export async function check_replaced_secret(headers: Headers, stored: unknown, sent?: unknown): Promise<void> {
  if (await is_replaced_unseen(headers, stored, sent)) throw changed_meanwhile();
}

type Members = Readonly<Record<string, unknown>>;

/**
 * The same for a request that names what it changes. Only those members of the record count: what colleagues have written
 * into the others stays.
 */
export function check_replaced_members(headers: Headers, stored: Members, sent: Members): Promise<void> {
  const names = Object.keys(sent).filter((name) => sent[name] !== undefined);
  const named = (values: Members) => Object.fromEntries(names.map((name) => [name, values[name] ?? null]));
  return check_replaced_value(headers, named(stored), named(sent));
}

async function is_replaced_unseen(headers: Headers, stored: unknown, sent: unknown): Promise<boolean> {
  const { replaced_value } = read_marks(headers);
  if (!replaced_value) return false;
  const stored_mark = await value_mark(stored);
  return stored_mark !== replaced_value && (sent === undefined || stored_mark !== (await value_mark(sent)));
}

const changed_meanwhile = (details?: object) =>
  refuse('content_conflict', 'Cette valeur a changé entre-temps. Relisez-la avant de la remplacer.', details);
