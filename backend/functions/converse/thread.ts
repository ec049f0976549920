import type { ConverseSource } from '#contract/documents/conversation.ts';
import type { FirmTransaction } from '../../database/transaction.ts';
import { refuse } from '../../http/refusals.ts';
import { cut_at_word } from './citations.ts';

const TITLE_MAX = 80;
/** How many of a thread's last messages a model is shown. */
const HISTORY_MAX = 6;

export type Message = { role: 'user' | 'assistant'; content: string };
export type Thread = { id: string; history: Message[] };

/** Stores a question in one of the member's threads, or in a new one named after it. `history` is what came before. */
export async function add_question(tx: FirmTransaction, thread_id: string | null, question: string): Promise<Thread> {
  const title = cut_at_word(question.replace(/\s+/g, ' '), TITLE_MAX);
  const id = thread_id ?? (await tx.insert('conversations', { user_id: tx.identity.user_id, title })).id;
  const latest = await tx.rows<Message>(
    'select role, content from conversation_messages where conversation_id = $1 order by rang desc limit $2',
    [id, HISTORY_MAX],
  );
  await add_message(tx, id, { role: 'user', content: question });
  return { id, history: latest.reverse() };
}

export async function add_message(tx: FirmTransaction, id: string, message: Message, sources: ConverseSource[] = []) {
  const found = await tx.run('update conversations set updated_at = now() where id = $1', [id]);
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
