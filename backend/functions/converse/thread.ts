import type { ConverseSource } from '#contract/documents/conversation.ts';
import type { FirmTransaction } from '../../database/transaction.ts';
import { refuse } from '../../http/refusals.ts';
import { cut_at_word } from './citations.ts';

const TITLE_MAX = 80;
/** How many of a thread's last messages a model is shown. */
const HISTORY_MAX = 6;

export type Message = { role: 'user' | 'assistant'; content: string };
/** The page gives a question the same id until it has seen something of the answer. */
export type Question = { id: string; content: string };
export type Thread = { id: string; history: Message[] };

/**
 * Stores a question in one of the member's threads, or in a new one named after it. `history` is what came before. A
 * question that is asked again takes the place of its first attempt, and of the answer that never arrived.
 */
export async function add_question(tx: FirmTransaction, thread_id: string | null, question: Question): Promise<Thread> {
  const { id, content } = question;
  const first = await tx.row<{ conversation_id: string; rang: number; content: string; was_continued: boolean }>(
    `select conversation_id, rang, content, exists (
       select from conversation_messages as later
       where later.conversation_id = asked.conversation_id and later.rang > asked.rang + 1
     ) as was_continued
     from conversation_messages as asked where id = $1`,
    [id],
  );
  const thread = first?.conversation_id ?? thread_id ?? (await open_thread(tx, question));
  const is_repeated = first !== undefined && !first.was_continued;
  if (is_repeated) {
    await tx.run('delete from conversation_messages where conversation_id = $1 and rang >= $2', [thread, first.rang]);
    const titles = [title_of(content), title_of(first.content)];
    await tx.run('update conversations set title = $2 where id = $1 and title = $3', [thread, ...titles]);
  }
  const latest = await tx.rows<Message>(
    'select role, content from conversation_messages where conversation_id = $1 order by rang desc limit $2',
    [thread, HISTORY_MAX],
  );
  await add_message(tx, thread, { ...((is_repeated || !first) && { id }), role: 'user', content });
  return { id: thread, history: latest.reverse() };
}

const title_of = (question: string) => cut_at_word(question.replace(/\s+/g, ' '), TITLE_MAX);

async function open_thread(tx: FirmTransaction, { id, content }: Question): Promise<string> {
  const values = { id, user_id: tx.identity.user_id, title: title_of(content) };
  return (await tx.insert('conversations', values)).id;
}

export async function add_message(
  tx: FirmTransaction,
  id: string,
  message: Message & { id?: string },
  sources: ConverseSource[] = [],
) {
  // A question brings back a thread that was archived elsewhere meanwhile: no list would show the answer.
  const found = await tx.run(
    `update conversations set updated_at = now(), status = case when $2 = 'user' then 'active' else status end
     where id = $1`,
    [id, message.role],
  );
  if (found === 0) throw refuse('not_found', 'Cette conversation n’existe plus.');
  const { rang } = await tx.one<{ rang: number }>(
    'select coalesce(max(rang), 0) + 1 as rang from conversation_messages where conversation_id = $1',
    [id],
  );
  const values = { conversation_id: id, rang, ...message, source_chunks: sources };
  await tx.insert('conversation_messages', values, { returning: 'id' });
  // A cited document may have been purged while the answer was being written.
  await tx.run(
    `select effacer_reponses($1, cited) from unnest($2::uuid[]) as cited
     where not exists (select from documents where id = cited)`,
    [tx.identity.company_id, sources.map(({ document_id }) => document_id)],
  );
}
