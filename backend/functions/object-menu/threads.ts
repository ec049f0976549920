/*
 * Opens, renames and archives one conversation at the request of an object menu. The three
 * operations narrow the same menu request to threads and are told apart by a literal `action_id`.
 * Renaming and archiving both end in `change`, which writes a single column, while opening goes
 * through `read_thread`, which reads the conversation first and its messages second. An id that
 * matches no row ends in the same "not found" refusal on every path.
 */
import { z } from 'zod';
import { UUID } from '#contract/kit/text-patterns.ts';
import {
  type ConversationThread,
  ObjectMenuActionRequest,
  THREAD_ARCHIVE_CALL,
  THREAD_OPEN_CALL,
  THREAD_RENAME_CALL,
  type ThreadMessage,
} from '#contract/workspace/journal-and-menu.ts';
import type { FirmTransaction } from '../../database/transaction.ts';
import { define_operation } from '../../http/operation.ts';
import { refuse } from '../../http/refusals.ts';
import { check_replaced_members } from '../../http/replaced-value.ts';

/** Only the first messages of a longer conversation are returned. */
const MESSAGES_MAX = 100;

const ThreadActionRequest = ObjectMenuActionRequest.extend({
  kind: ObjectMenuActionRequest.shape.kind.extract(['thread']),
  object_id: UUID,
});

export const open_thread = define_operation({
  ...THREAD_OPEN_CALL,
  request: ThreadActionRequest.extend({ action_id: z.literal('thread-open') }),
  rights: 'member',
  action: 'documentation.thread.open',
}).run(async ({ request, tx }) => ({ accepted: true, thread: await read_thread(tx, request.object_id) }));

/**
 * `unwrap` takes the optional wrapper off the shared `name` rule, so a rename without a name fails
 * validation while the rule's other limits still apply.
 */
export const rename_thread = define_operation({
  ...THREAD_RENAME_CALL,
  request: ThreadActionRequest.extend({
    action_id: z.literal('thread-rename'),
    name: ObjectMenuActionRequest.shape.name.unwrap(),
  }),
  rights: 'member',
  action: 'documentation.thread.rename',
}).run(async ({ request: { object_id, name }, headers, tx }) => {
  // The alias gives the stored title the same key as the request's `name`, so that the two objects
  // handed to the check have matching members.
  const stored = await tx.row<{ name: string }>('select title as name from conversations where id = $1', [object_id]);
  if (!stored) throw gone();
  await check_replaced_members(headers, stored, { name });
  return change(tx, object_id, 'title = $2', name);
});

export const archive_thread = define_operation({
  ...THREAD_ARCHIVE_CALL,
  request: ThreadActionRequest.extend({ action_id: z.literal('thread-archive') }),
  rights: 'member',
  action: 'documentation.thread.archive',
}).run(({ request, tx }) => change(tx, request.object_id, 'status = $2', 'archived'));

/**
 * `assignment` is spliced into the SQL text, so it must stay a constant written in this code that
 * refers to `$2`. Whatever the user typed travels in `value` only.
 */
async function change(tx: FirmTransaction, id: string, assignment: string, value: string) {
  const changed = await tx.run(`update conversations set ${assignment} where id = $1`, [id, value]);
  // Zero means that no row has this id. Writing the value a row already holds still counts as a
  // change, so archiving a conversation twice is accepted both times.
  if (changed === 0) throw gone();
  return { accepted: true } as const;
}

async function read_thread(tx: FirmTransaction, id: string): Promise<ConversationThread> {
  const thread = await tx.row<ConversationThread>('select id, title, status from conversations where id = $1', [id]);
  if (!thread) throw gone();
  // Sorting by `rang` before the limit decides which messages remain: of 130, the 100 with the
  // lowest `rang` are returned. A conversation without messages gives an empty list, not a
  // refusal.
  const messages = await tx.rows<ThreadMessage>(
    `select id, role, content, created_at, source_chunks from conversation_messages
     where conversation_id = $1 order by rang limit $2`,
    [id, MESSAGES_MAX],
  );
  return { ...thread, messages };
}

const gone = () => refuse('not_found', 'Cette conversation n’existe plus.');
