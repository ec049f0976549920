import type { FirmTransaction, Member } from '../database/transaction.ts';
import { FUNCTIONS } from '../functions/all-operations.ts';
import { PROCEDURES } from '../functions/procedures/operations.ts';
import type { Backend } from '../http/backend.ts';
import { operations_by_path } from '../http/functions-route.ts';
import { find_operation } from '../http/operation.ts';
import { refuse } from '../http/refusals.ts';
import { hold_run } from './held-runs.ts';
import type { Author, Known, Step } from './step.ts';

const OPERATIONS = operations_by_path([...FUNCTIONS, ...PROCEDURES]);

/** `made` maps each completed step to the id of what it created. */
export type UnfinishedFirm = { company_id: string; made: Map<string, string | null> };

/** Runs a step and records it in the same transaction, so that a stop leaves it either done or not started. */
export async function make_step(backend: Backend, firm: UnfinishedFirm, step: Step): Promise<void> {
  const known: Known = {
    id_of: (name) => id_of(firm, name),
    read: (path, body) => call(backend, member_of(firm, 'camille'), path, body),
  };
  if ('work' in step) {
    await backend.database.as_system(firm, async (tx) => {
      await step.work(tx, known);
      await remember(tx, firm, step.name);
    });
    return;
  }
  const { name, path, author = 'camille', made, is_held } = step;
  const body = await step.body(known);
  const remembering = with_answers(backend, async (tx, answer) => {
    if (is_held) await hold_run(tx, id_at(answer, 'run_id'));
    await remember(tx, firm, name, made === undefined ? null : id_at(answer, made));
  });
  await call(remembering, member_of(firm, author), path, body);
}

export async function remember(
  tx: FirmTransaction,
  firm: UnfinishedFirm,
  step: string,
  record_id: string | null = null,
) {
  await tx.run('insert into demonstration (company_id, step, record_id) values ($1, $2, $3)', [
    firm.company_id,
    step,
    record_id,
  ]);
  tx.after_commit(() => firm.made.set(step, record_id));
}

function id_of({ made }: UnfinishedFirm, step: string): string {
  const id = made.get(step);
  if (id) return id;
  throw refuse('not_found', `« ${step} » manque.`);
}

const member_of = (firm: UnfinishedFirm, author: Author): Member => ({
  ...{ user_id: id_of(firm, author), channel: 'app' as const },
  ...{ session_id: null, credential: null, is_recent_sign_in: true as const },
});

async function call(backend: Backend, member: Member, path: string, given: object): Promise<unknown> {
  const { operation, body } = find_operation(OPERATIONS.get(path) ?? [], given);
  const answer = await operation.perform(backend, member, body);
  if ('value' in answer) return answer.value;
  const events = [];
  for await (const event of answer.events) events.push(event);
  return events;
}

/** Runs `work` inside the last transaction of an operation, the one that produces its response. */
function with_answers(backend: Backend, work: (tx: FirmTransaction, answer: unknown) => Promise<void>): Backend {
  const { database } = backend;
  return {
    ...backend,
    database: {
      ...database,
      as_member: (member, run) =>
        database.as_member(member, async (tx) => {
          const result = await run(tx);
          const given = Object(result);
          if ('value' in given) await work(tx, given.value);
          // A deposit takes several transactions: the one that queues the document gives the answer.
          else if (given.queued === true) await work(tx, result);
          // A conversation is remembered with its question: a stop may cost it its answer, but never doubles it.
          else if ('thread' in given) await work(tx, result);
          return result;
        }),
    },
  };
}

/** An operation may return no id, because the same record exists already. */
function id_at(answer: unknown, path: string): string {
  const id = path.split('.').reduce<unknown>((value, key) => Reflect.get(Object(value), key), answer);
  if (typeof id === 'string') return id;
  throw refuse('content_conflict', 'Cet élément existe déjà.');
}
