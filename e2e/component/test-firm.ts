import type { FirmRole } from '#renderer/app/backend/auth.ts';
import { backend_client } from '#renderer/app/backend/client.ts';
import type { Fixtures } from './fixtures.ts';

export type TestFirm = Awaited<ReturnType<typeof open_firm>>;
type AfterAuthor<Name extends keyof Fixtures> = Parameters<Fixtures[Name]> extends [unknown, ...infer Rest] ? Rest : [];

/**
 * A new firm on the real back end, with an administrator and a member. The page is signed in as the administrator, so
 * that a test can seed data through the page's own clients as well.
 */
export async function open_firm(name = 'Cabinet du centre') {
  const firm = await fixture('open_firm', [name]);
  const author = { company_id: firm.company_id, user_id: firm.admin.user_id };

  async function sign_in(role: FirmRole): Promise<void> {
    const { error } = await backend_client.auth.setSession(await fixture('open_session', [firm[role].user_id]));
    if (error) throw error;
  }
  await sign_in('admin');

  return {
    ...firm,
    sign_in,
    call,
    /** Runs a statement inside this firm and returns its rows. */
    sql: (...rest: AfterAuthor<'sql'>) => fixture('sql', [author, ...rest]),
    // These four are the functions of `sample-library.ts`; each returns the new row's id.
    insert: (...rest: AfterAuthor<'insert'>) => fixture('insert', [author, ...rest]),
    add_document: (...rest: AfterAuthor<'add_document'>) => fixture('add_document', [author, ...rest]),
    add_run: (...rest: AfterAuthor<'add_run'>) => fixture('add_run', [author, ...rest]),
    add_file: (...rest: AfterAuthor<'add_file'>) => fixture('add_file', [author, ...rest]),
  };
}

/** Calls an operation as whoever is signed in, and throws its refusal. */
async function call<Response = unknown>(path: string, body: object = {}): Promise<Response> {
  const { data, error } = await backend_client.functions.invoke(path, { body });
  if (error) throw new Error(`${path}: ${(await error.context?.text?.()) ?? error.message}`);
  return data;
}

async function fixture<Name extends keyof Fixtures>(
  name: Name,
  values: Parameters<Fixtures[Name]>,
): Promise<Awaited<ReturnType<Fixtures[Name]>>> {
  const response = await fetch(`/fixtures/${name}`, { method: 'POST', body: JSON.stringify(values) });
  if (!response.ok) throw new Error(`${name}: ${await response.text()}`);
  return response.json();
}
