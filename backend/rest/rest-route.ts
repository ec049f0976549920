import { Hono } from 'hono';
import type { Member, Transaction } from '../database/transaction.ts';
import type { Backend } from '../http/backend.ts';
import { operations_by_path } from '../http/functions-route.ts';
import { read_json } from '../http/json-body.ts';
import { json_body, text_body } from '../http/json-portions.ts';
import { find_operation, type Operation } from '../http/operation.ts';
import { refusal_of } from '../http/refusals.ts';
import { require_password } from '../http/session-limits.ts';
import { build_select } from './build-select.ts';
import { parse_query, type RestQuery } from './parse-query.ts';
import type { ReadableTable } from './readable-tables.ts';
import { database_error, RestError } from './rest-error.ts';

/** The firm's name, for the page where a person who came by a link chooses a password. */
const READ_BEFORE_PASSWORD = 'companies';

const ONE_OBJECT = 'application/vnd.pgrst.object+json';

/** `/rest/v1`: reading these tables, and the procedures. */
export function rest_route(backend: Backend, procedures: Operation[], tables: Map<string, ReadableTable>): Hono {
  const by_name = operations_by_path(procedures);

  async function signed_in(request: Request): Promise<Member> {
    const access = await backend.read_access(request.headers);
    if ('member' in access) return access.member;
    if (access.problem === 'missing') throw new RestError('42501', 'permission denied', { status: 401 });
    throw new RestError('PGRST301', access.problem === 'expired' ? 'JWT expired' : 'JWT unreadable');
  }

  const app = new Hono();
  app.post('/rpc/:name', async (context) => {
    const { name } = context.req.param();
    const member = await signed_in(context.req.raw);
    const candidates = by_name.get(name);
    if (!candidates) {
      throw new RestError('PGRST202', `Could not find the function public.${name} in the schema cache`);
    }
    const found = find_operation(candidates, await read_json(context.req.raw));
    const answer = await found.operation.perform(backend, member, found.body, context.req.raw.headers);
    return context.body(await json_body('value' in answer ? answer.value : null), 200, {
      'Content-Type': 'application/json',
    });
  });

  app.get('/:table', async (context) => {
    const member = await signed_in(context.req.raw);
    const query = parse_query(new URL(context.req.url).searchParams);
    take_range(query, context.req.header('range'));
    const statements = build_select(tables, context.req.param('table'), query);
    const is_counted = context.req.header('prefer')?.includes('count=exact') === true;

    const { body, served, total } = await backend.database.as_reader(member, async (tx) => {
      if (context.req.param('table') !== READ_BEFORE_PASSWORD) require_password(tx.identity);
      const answer = await read_rows(tx, statements.rows);
      const count = is_counted
        ? await tx.row<{ total: number }>(statements.total.sql, statements.total.values)
        : undefined;
      return { ...answer, total: count?.total };
    });
    const is_object = context.req.header('accept')?.includes(ONE_OBJECT) === true;
    if (is_object && served !== 1) {
      const details = `The result contains ${served} rows`;
      throw new RestError('PGRST116', 'Cannot coerce the result to a single JSON object', { details });
    }
    const last = query.offset + served - 1;
    context.header('Content-Range', `${served === 0 ? '*' : `${query.offset}-${last}`}/${total ?? '*'}`);
    context.header('Content-Type', is_object ? ONE_OBJECT : 'application/json; charset=utf-8');
    return context.body(await text_body([is_object ? body.slice(1, -1) : body]));
  });

  app.all('/*', (context) => {
    throw new RestError('42501', `${context.req.method} is not served: data is written by procedures and functions`);
  });

  app.onError((error, context) => {
    if (error instanceof RestError) return context.json(error.body, error.status);
    const { status, body } = database_error(refusal_of(error, context.req.path));
    return context.json(body, status);
  });
  return app;
}

async function read_rows(tx: Transaction, { sql, values }: { sql: string; values: unknown[] }) {
  const answer = await tx.row<{ body: string; served: number }>(sql, values).catch((error: unknown) => {
    // An invalid value, or an operator that does not fit the column's type
    const is_bad_question = error instanceof Error && 'code' in error && /^22|^42[78]/.test(String(error.code));
    throw is_bad_question ? new RestError('22P02', error.message) : error;
  });
  return answer ?? { body: '[]', served: 0 };
}

/** The older way to ask for a page: `Range: 0-9`. */
function take_range(query: RestQuery, range: string | undefined) {
  const [, from, to] = /^(\d{1,9})-(\d{1,9})?$/.exec(range ?? '') ?? [];
  if (from === undefined || query.limit !== undefined) return;
  query.offset = Number(from);
  if (to !== undefined) query.limit = Number(to) - Number(from) + 1;
}
