import { z } from 'zod';
import { UUID } from '#contract/kit/text-patterns.ts';
import {
  type ConversationThread,
  ObjectMenuActionRequest,
  ObjectMenuActionResponse,
  type ThreadMessage,
} from '#contract/workspace/journal-and-menu.ts';
import type { FirmTransaction } from '../../database/transaction.ts';
import { define_operation } from '../../http/operation.ts';
import { refuse } from '../../http/refusals.ts';

/** Of a longer conversation only the beginning is opened. */
const MESSAGES_MAX = 100;

const ThreadGestureRequest = ObjectMenuActionRequest.extend({
  kind: ObjectMenuActionRequest.shape.kind.extract(['thread']),
  object_id: UUID,
});
const THREAD_GESTURE = { response: ObjectMenuActionResponse, rights: 'member' } as const;

export const open_thread = define_operation({
  ...THREAD_GESTURE,
  path: 'object-menu/thread-open',
  request: ThreadGestureRequest.extend({ action_id: z.literal('thread-open') }),
  action: 'documentation.thread.open',
}).run(async ({ request, tx }) => ({ accepted: true, thread: await read_thread(tx, request.object_id) }));

export const rename_thread = define_operation({
  ...THREAD_GESTURE,
  path: 'object-menu/thread-rename',
  request: ThreadGestureRequest.extend({
    action_id: z.literal('thread-rename'),
    name: ObjectMenuActionRequest.shape.name.unwrap(),
  }),
  action: 'documentation.thread.rename',
}).run(({ request, tx }) => change(tx, request.object_id, 'title = $2', request.name));

export const archive_thread = define_operation({
  ...THREAD_GESTURE,
  path: 'object-menu/thread-archive',
  request: ThreadGestureRequest.extend({ action_id: z.literal('thread-archive') }),
  action: 'documentation.thread.archive',
}).run(({ request, tx }) => change(tx, request.object_id, 'status = $2', 'archived'));

async function change(tx: FirmTransaction, id: string, assignment: string, value: string) {
  const changed = await tx.run(`update conversations set ${assignment} where id = $1`, [id, value]);
  if (changed === 0) throw gone();
  return { accepted: true } as const;
}

async function read_thread(tx: FirmTransaction, id: string): Promise<ConversationThread> {
  const thread = await tx.row<ConversationThread>('select id, title, status from conversations where id = $1', [id]);
  if (!thread) throw gone();
  const messages = await tx.rows<ThreadMessage>(
    `select id, role, content, created_at, source_chunks from conversation_messages
     where conversation_id = $1 order by rang limit $2`,
    [id, MESSAGES_MAX],
  );
  return { ...thread, messages };
}

const gone = () => refuse('not_found', 'Cette conversation n’existe plus.');
