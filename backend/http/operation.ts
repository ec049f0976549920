import type { z } from 'zod';
import type { CallContract } from '#contract/kit/call.ts';
import type { Revisions } from '#contract/kit/list-revisions.ts';
import type { Declarations } from '../database/declarations.ts';
import type { Statement } from '../database/engine.ts';
import type { Json } from '../database/kept-answers.ts';
import type { Work } from '../database/open.ts';
import type { FirmTransaction, Identity, Member } from '../database/transaction.ts';
import { journaliser } from '../database/write.ts';
import type { Backend } from './backend.ts';
import { refuse } from './refusals.ts';
import { require_password, require_recent_sign_in } from './session-limits.ts';

/** A call of `contract/`, spread into the definition, and what only the back end knows about it. */
type Definition<Q extends z.ZodType, A extends z.ZodType> = CallContract<Q, A> & {
  /** Tells apart the operations of one path that have no `body_action`. The first that accepts a body gets it. */
  when?: (body: object) => boolean;
  rights: 'member' | 'admin';
  /** The action's code in the manifest, under which the audit log records the call. */
  action?: string;
  /** For an action that the manifest declares as a read, but that still changes rows. */
  writes?: true;
  /** Served to a person who came by a link and has yet to choose a password. Only the page where they do needs it. */
  before_password?: true;
  /**
   * Refused to a session older than half an hour: for what outlives a change of the password, and lets somebody in or
   * sends the firm's data to a new place. What only takes access away needs no such sign-in.
   */
  recent_sign_in?: true;
  /** For deposits only (`DEPOSIT_MAX_BYTES`): the largest body accepted at this path, in place of `BODY_MAX_BYTES`. */
  body_max_bytes?: number;
  /** The page asks for this answer regularly: it tells in passing which lists a colleague has changed. */
  names_revisions?: true;
};

/** The arguments of an operation. The request is already validated against its contract. */
export type Call<Request> = { request: Request; identity: Identity; backend: Backend; headers: Headers };

type InTransaction = { tx: FirmTransaction };
type Transact = <T>(work: Work<FirmTransaction, T>) => Promise<T>;
/**
 * Each runs a short transaction of its own. `transact` is of the kind that the action calls for; `look` never waits
 * for the firm's writers, and `change` can write even in a declared read (the usage of a model).
 */
export type WithTransactions = { transact: Transact; look: Transact; change: Transact };

/** `answer` is what the audit log sees; the caller gets what `after_commit` returns. */
type Unfinished<T> = { answer: T; after_commit(): Promise<T> };

/** `listing` is `value` as the database has written it, with the revision of the firm's library that it shows. */
export type Answer =
  | { value: unknown; listing?: { json: Json; revision: string }; revisions?: Revisions }
  | { events: AsyncIterable<unknown>; stop(): void };

/** `signal` aborts when the caller has gone. A promise can still refuse the call with an HTTP status. */
type Stream<Asked, Event> = (
  call: Asked & WithTransactions & { signal: AbortSignal },
) => AsyncIterable<Event> | Promise<AsyncIterable<Event>>;

export type Operation = Definition<z.ZodType, z.ZodType> & {
  perform(backend: Backend, member: Member, body: unknown, headers?: Headers): Promise<Answer>;
};

/**
 * Defines an operation: functions, procedures and MCP tools all go through it. `run` reads and writes in one short
 * transaction. `prepare` does slow work before it (models, network, files), and `run_then` slow work after the commit
 * (e-mail). `stream` sends a streamed response instead.
 */
export function define_operation<Q extends z.ZodType, A extends z.ZodType>(definition: Definition<Q, A>) {
  type Asked = Call<z.output<Q>>;

  /** A declared read doesn't wait for the firm's writers, and can't write. Everything else takes its turn. */
  function in_transaction<T>({ database }: Backend, member: Member, work: Work<FirmTransaction, T>): Promise<T> {
    return is_read(definition, database.declarations)
      ? database.as_looker(member, work)
      : database.as_member(member, work);
  }
  /** Validates the request and checks the rights before any slow work. */
  async function open(backend: Backend, member: Member, body: unknown, headers = new Headers()) {
    const request = checked_request(definition.request, body);
    const transact: WithTransactions['transact'] = (work) => in_transaction(backend, member, work);
    const look: Transact = (work) => backend.database.as_looker(member, work);
    const change: Transact = (work) => backend.database.as_member(member, work);
    const identity = await look(async (tx) => check_rights(definition, tx));
    return { request, identity, backend, headers, transact, look, change };
  }
  /** Validates the response before the commit, so that an invalid one rolls the transaction back. */
  async function finish(backend: Backend, tx: FirmTransaction, request: unknown, answer: unknown): Promise<Answer> {
    if (definition.action) await journal(backend, tx, definition.action, request, answer);
    const revisions = definition.names_revisions && (await read_revisions(tx));
    return { value: checked_answer(definition, answer), ...(revisions && { revisions }) };
  }

  return {
    run: (run: (call: Asked & InTransaction) => Promise<z.input<A>>): Operation => ({
      ...definition,
      async perform(backend, member, body, headers = new Headers()) {
        const request = checked_request(definition.request, body);
        return in_transaction(backend, member, async (tx) => {
          const identity = check_rights(definition, tx);
          return finish(backend, tx, request, await run({ request, identity, backend, headers, tx }));
        });
      },
    }),

    /**
     * For long lists that members read again and again: the answer is the rows of one statement, as JSON that the
     * database writes and nobody here parses. Its contract must accept the rows unchanged, and is checked only once.
     */
    select: (statement_for: (request: z.output<Q>) => Statement): Operation => {
      const checked = new Set<string>();
      return {
        ...definition,
        async perform(backend, member, body) {
          const { sql, values } = statement_for(checked_request(definition.request, body));
          const { identity, json, revision } = await backend.database.look_up(member, { sql, values });
          check_rights(definition, { identity });
          if (definition.action) backend.reads.count(identity, definition.action);
          const read_value = () => JSON.parse(json.toString());
          if (!checked.has(sql) && json.length > '[]'.length) {
            checked_answer(definition, read_value());
            checked.add(sql);
          }
          return {
            listing: { json, revision },
            get value() {
              return read_value();
            },
          };
        },
      };
    },

    run_then: (run: (call: Asked & InTransaction) => Promise<Unfinished<z.input<A>>>): Operation => ({
      ...definition,
      async perform(backend, member, body, headers = new Headers()) {
        const request = checked_request(definition.request, body);
        const { after_commit } = await in_transaction(backend, member, async (tx) => {
          const identity = check_rights(definition, tx);
          const { answer, after_commit } = await run({ request, identity, backend, headers, tx });
          return { ...(await finish(backend, tx, request, answer)), after_commit };
        });
        return { value: checked_answer(definition, await after_commit()) };
      },
    }),

    prepare: <P>(prepare: (call: Asked & WithTransactions) => Promise<P>) => ({
      run: (run: (call: Asked & InTransaction & { prepared: P }) => Promise<z.input<A>>): Operation => ({
        ...definition,
        async perform(backend, member, body, headers) {
          const call = await open(backend, member, body, headers);
          const prepared = await prepare(call);
          return call.transact(async (tx) => {
            const identity = check_rights(definition, tx);
            return finish(backend, tx, call.request, await run({ ...call, identity, tx, prepared }));
          });
        },
      }),
    }),

    /** For work that takes several transactions, or that records something and then refuses. It writes the audit log itself. */
    in_steps: (steps: (call: Asked & WithTransactions) => Promise<z.input<A>>): Operation => ({
      ...definition,
      async perform(backend, member, body, headers) {
        return { value: checked_answer(definition, await steps(await open(backend, member, body, headers))) };
      },
    }),

    stream: (stream: Stream<Asked, z.input<A>>): Operation => ({
      ...definition,
      async perform(backend, member, body, headers) {
        const call = await open(backend, member, body, headers);
        const { action } = definition;
        if (action) await call.transact((tx) => journal(backend, tx, action, call.request, undefined));
        const stopping = new AbortController();
        const events = await stream({ ...call, signal: stopping.signal });
        return { events: checked_events(definition, events), stop: () => stopping.abort() };
      },
    }),
  };
}

/** What a window has changed itself is no news to it: it gets the latest revision that another one made. */
async function read_revisions(tx: FirmTransaction): Promise<Revisions> {
  return tx.one<Revisions>(
    `select now_or_after(0) as now, coalesce(jsonb_object_agg(domaine, latest) filter (where domaine is not null), '{}') as changed
     from (
       select domaine, case when page = current_setting('app.page', true) then coalesce(avant, 0) else revision end as latest
       from revisions
     ) as part`,
  );
}

/** Finds the operation for a body, and removes the `action` field if it only served to choose it. */
export function find_operation(candidates: Operation[], body: unknown): { operation: Operation; body: unknown } {
  const given = typeof body === 'object' && body !== null && !Array.isArray(body) ? body : {};
  const { action, ...fields } = { action: undefined, ...given };
  const operation = candidates.find(
    ({ body_action, when }) => (body_action === undefined || body_action === action) && (!when || when(given)),
  );
  if (!operation) throw refuse('invalid_input', 'Input validation failed', shortened({ action }));
  return { operation, body: operation.body_action === undefined ? body : fields };
}

function checked_request<Q extends z.ZodType>(contract: Q, body: unknown): z.output<Q> {
  const parsed = contract.safeParse(body);
  if (parsed.success) return parsed.data;
  throw refuse('invalid_input', 'Input validation failed', shortened({ issues: parsed.error.issues }));
}

const [LISTED_MAX, QUOTED_MAX] = [20, 500];

/** The issues of a request may name each of its values, and quote its keys. */
const shortened = (details: object): Record<string, unknown> =>
  JSON.parse(
    JSON.stringify(details, (_, value) => {
      if (typeof value === 'string') return value.slice(0, QUOTED_MAX);
      return Array.isArray(value) ? value.slice(0, LISTED_MAX) : value;
    }),
  );

function is_read({ action = '', writes }: Definition<z.ZodType, z.ZodType>, { reads }: Declarations): boolean {
  return reads.has(action) && !writes;
}

function check_rights(
  definition: Definition<z.ZodType, z.ZodType>,
  { identity }: Pick<FirmTransaction, 'identity'>,
): Identity {
  if (!definition.before_password) require_password(identity);
  if (definition.rights === 'admin' && identity.role !== 'admin') {
    throw refuse('forbidden', 'Cette action est réservée aux administrateurs du cabinet.');
  }
  if (definition.recent_sign_in) require_recent_sign_in(identity);
  return identity;
}

function checked_answer({ path, response }: Definition<z.ZodType, z.ZodType>, answer: unknown): unknown {
  const parsed = response.safeParse(answer);
  if (parsed.success) return parsed.data;
  const issues = parsed.error.issues.slice(0, 5).map((issue) => `${issue.path.join('.')}: ${issue.message}`);
  throw new Error(`${path} answers against its contract: ${issues.join('; ')}`);
}

async function* checked_events(definition: Definition<z.ZodType, z.ZodType>, events: AsyncIterable<unknown>) {
  for await (const event of events) yield checked_answer(definition, event);
}

async function journal(backend: Backend, tx: FirmTransaction, action: string, request: unknown, answer: unknown) {
  if (await backend.reads.note(tx, action, request, answer)) return;
  await journaliser(tx, action, { ...ids_of(answer), ...ids_of(request) }, { id: tx.audit_id });
}

/** Credentials whose names end in `_id`; they must not reach the audit log. */
const CREDENTIALS = ['access_key_id', 'client_id'];

/** The top-level ids of a request or a response, which name the records that it concerns. */
function ids_of(value: unknown): Record<string, unknown> {
  if (typeof value !== 'object' || value === null) return {};
  return Object.fromEntries(
    Object.entries(value).filter(([key]) => /^id$|_ids?$/.test(key) && !CREDENTIALS.includes(key)),
  );
}
