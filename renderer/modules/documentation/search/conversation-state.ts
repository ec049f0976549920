import { type ConverseMeta, ConverseSource } from '#contract/documents/conversation.ts';
import type { ConversationThread, ThreadMessage } from '#contract/workspace/journal-and-menu.ts';

/** The back end returns no more messages of a thread than this. */
export const CONVERSATION_MESSAGE_CAP = 100;

export type ConversationMessage = {
  id: string;
  role: 'user' | 'assistant';
  content: string;
  sources?: ConverseSource[];
  /** Only on an answer that was streamed in this view. */
  meta?: ConverseMeta;
  interrupted?: boolean;
  /** The whole text has arrived, whatever becomes of its quotes. */
  written?: boolean;
};

/** `unpriced`: the cost of at least one counted answer is unknown. */
export type ConversationUsage = { prompt_tokens: number; completion_tokens: number; eur: number; unpriced: boolean };

export const EMPTY_USAGE: ConversationUsage = { prompt_tokens: 0, completion_tokens: 0, eur: 0, unpriced: false };

export type Conversation = {
  /** Null until the back end has stored the first question. */
  thread_id: string | null;
  /** Names a question that has no answer yet: asked again, changed or not, it is the same one. */
  question_key: string | null;
  messages: readonly ConversationMessage[];
  truncated: boolean;
  /** The answer that is being written. */
  answer: ConversationMessage | null;
  /** The last finished answer, for screen readers. */
  announced: string;
  error: string | null;
  usage: ConversationUsage;
};

export const NEW_CONVERSATION: Conversation = {
  thread_id: null,
  question_key: null,
  messages: [],
  truncated: false,
  answer: null,
  announced: '',
  error: null,
  usage: EMPTY_USAGE,
};

let message_count = 0;

export function next_message_id(): string {
  message_count += 1;
  return `msg-${message_count}`;
}

/** Undefined when the stored value is not a list of valid sources. */
export function parse_message_sources(stored: unknown): ConverseSource[] | undefined {
  return ConverseSource.array().min(1).safeParse(stored).data;
}

export function thread_message_to_view({ role, content, source_chunks }: ThreadMessage): ConversationMessage {
  return { id: next_message_id(), role, content, sources: parse_message_sources(source_chunks) };
}

export function opened_conversation({ id, messages }: ConversationThread): Conversation {
  return {
    ...NEW_CONVERSATION,
    thread_id: id,
    messages: messages.map(thread_message_to_view),
    truncated: messages.length >= CONVERSATION_MESSAGE_CAP,
  };
}

export function with_answer_completed(conversation: Conversation, meta: ConverseMeta): Conversation {
  const { answer, messages, usage } = conversation;
  if (!answer) return conversation;
  return {
    ...conversation,
    thread_id: meta.conversation_id,
    question_key: null,
    messages: [...messages, { ...answer, meta }],
    answer: null,
    announced: answer.content,
    usage: add_usage(usage, meta),
  };
}

/** What had arrived of the answer stays, marked as interrupted. Without any, the question goes back to its field. */
export function with_answer_interrupted(conversation: Conversation): Conversation {
  const { answer, messages } = conversation;
  if (!answer) return conversation;
  if (!answer.content) return { ...conversation, messages: messages.slice(0, -1), answer: null };
  return {
    ...conversation,
    question_key: null,
    messages: [...messages, { ...answer, interrupted: !answer.written }],
    answer: null,
    announced: answer.content,
  };
}

function add_usage(usage: ConversationUsage, { prompt_tokens, completion_tokens, cost_eur }: ConverseMeta) {
  if (prompt_tokens === undefined || completion_tokens === undefined) return usage;
  return {
    prompt_tokens: usage.prompt_tokens + prompt_tokens,
    completion_tokens: usage.completion_tokens + completion_tokens,
    eur: usage.eur + (cost_eur ?? 0),
    unpriced: usage.unpriced || typeof cost_eur !== 'number',
  };
}
