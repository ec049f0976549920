import { Hono } from 'hono';
import { streamSSE } from 'hono/streaming';
import { REVISIONS_HEADER, revisions_text } from '#contract/kit/list-revisions.ts';
import type { Member } from '../database/transaction.ts';
import type { Backend } from './backend.ts';
import { BODY_MAX_BYTES, caller_is_gone, read_json, serve_body } from './json-body.ts';
import { json_body, text_body } from './json-portions.ts';
import { type Answer, find_operation, type Operation } from './operation.ts';
import { refusal_of, refuse } from './refusals.ts';
import type { AccessProblem } from './request-identity.ts';

const ACCESS_REFUSALS = {
  missing: () => refuse('auth_missing', 'Connectez-vous pour continuer.'),
  expired: () => refuse('auth_missing', 'Votre session a expiré. Reconnectez-vous.'),
  malformed: () => refuse('auth_malformed', 'Votre session est illisible. Reconnectez-vous.'),
} satisfies Record<AccessProblem, () => Error>;

/** `POST /functions/v1/<path>`: every function of the back end. */
export function functions_route(backend: Backend, operations: Operation[]): Hono {
  const by_path = operations_by_path(operations);
  return new Hono().post('/*', async (context) => {
    const path = context.req.path.replace('/functions/v1/', '');
    try {
      const member = await require_member(backend, context.req.raw.headers);
      const candidates = by_path.get(path);
      if (!candidates) throw refuse('not_found', 'Cette fonction n’existe pas sur ce serveur.');
      const perform = async () => {
        const found = find_operation(candidates, await read_body(backend, member, candidates, context.req.raw));
        return found.operation.perform(backend, member, found.body, context.req.raw.headers);
      };
      const takes_files = max_body(candidates) > BODY_MAX_BYTES;
      const answer = await (takes_files ? serve_body(context.req.raw, member.user_id, perform) : perform());
      if ('events' in answer) return send_events(context, path, answer);
      if (answer.revisions) context.header(REVISIONS_HEADER, revisions_text(answer.revisions));
      context.header('Content-Type', 'application/json');
      if (!answer.listing) return context.body(await json_body(answer.value));
      const { json, revision } = answer.listing;
      context.header('ETag', `"${revision}"`);
      return context.body(typeof json === 'string' ? await text_body([json]) : json);
    } catch (error) {
      const { code, message, details, status } = refusal_of(error, path);
      return context.json({ error: { code, message, details } }, status);
    }
  });
}

export function operations_by_path(operations: Operation[]): Map<string, Operation[]> {
  const by_path = new Map<string, Operation[]>();
  for (const operation of operations) {
    by_path.set(operation.path, [...(by_path.get(operation.path) ?? []), operation]);
  }
  return by_path;
}

async function require_member(backend: Backend, headers: Headers): Promise<Member> {
  const access = await backend.read_access(headers);
  if ('problem' in access) throw ACCESS_REFUSALS[access.problem]();
  return access.member;
}

const max_body = (candidates: Operation[]) =>
  Math.max(...candidates.map(({ body_max_bytes }) => body_max_bytes ?? BODY_MAX_BYTES));

/** A token outlives its session by up to an hour: before a large body is read, the database must confirm the caller. */
async function read_body(backend: Backend, member: Member, candidates: Operation[], request: Request) {
  const max_bytes = max_body(candidates);
  if (max_bytes > BODY_MAX_BYTES) await backend.database.as_reader(member, async () => {});
  return read_json(request, max_bytes);
}

type EventAnswer = Extract<Answer, { events: unknown }>;

/** A failure after the first event can't change the status any more: it becomes the last event. */
function send_events(context: Parameters<typeof streamSSE>[0], path: string, { events, stop }: EventAnswer) {
  return streamSSE(context, async (stream) => {
    stream.onAbort(stop);
    if (caller_is_gone(context.req.raw)) stream.abort();
    try {
      for await (const event of events) {
        if (stream.aborted) return;
        await stream.writeSSE({ data: JSON.stringify(event) });
      }
    } catch (error) {
      if (stream.aborted && error instanceof Error && error.name === 'AbortError') return;
      const { code, message } = refusal_of(error, path);
      await stream.writeSSE({ data: JSON.stringify({ type: 'error', code, message }) });
    }
  });
}
