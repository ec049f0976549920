/*
 * Builds the functions that the fixture server looks up by name and runs for the component tests.
 * Accounts and sessions are written through `as_owner`; raw SQL and most seeding go through
 * `as_system` with an author, whose ids come from an earlier `open_firm`. Arguments and results
 * travel between the page and this process as JSON, so each must survive that conversion. The
 * page's side takes its types from `Fixtures`, so a changed signature here shows up there when
 * types are checked.
 */
import { randomUUID } from 'node:crypto';
import { open_firm } from '#backend/auth/firms.ts';
import { issue_session } from '#backend/auth/sessions.ts';
import { hash_password } from '#backend/database/secrets.ts';
import type { Role, Transaction } from '#backend/database/transaction.ts';
import { PASSWORD } from '../firms.ts';
import { add_document, add_file, add_run, insert, type SampleDocument } from '../sample-library.ts';
import type { TestBackend } from '../test-backend.ts';

export type Fixtures = Awaited<ReturnType<typeof make_fixtures>>;
export type Person = { user_id: string; email: string };
type Author = { company_id: string; user_id: string };
type Values = Record<string, unknown>;

/** What a component test asks of the back end's process: accounts, and data that no operation creates. */
export async function make_fixtures(backend: TestBackend) {
  const { database } = backend;
  // Hashing is the slow part of a sign-up, so all accounts share one hash.
  const password_hash = await hash_password(PASSWORD);

  async function add_person(tx: Transaction, email: string): Promise<Person> {
    const user_id = randomUUID();
    // The address counts as confirmed from the start, so these accounts need no confirmation
    // e-mail.
    await tx.run('insert into auth.users (id, email, password_hash, email_confirmed_at) values ($1, $2, $3, now())', [
      user_id,
      email,
      password_hash,
    ]);
    return { user_id, email };
  }

  return {
    open_firm: (name: string): Promise<{ company_id: string } & Record<Role, Person>> =>
      database.as_owner(async (tx) => {
        // All firms live in one database, and the names before the @ are fixed. Eight characters
        // of a UUID, as in `cabinet-3f2a9c1b.example`, keep the addresses apart.
        const domain = `cabinet-${randomUUID().slice(0, 8)}.example`;
        const admin = await add_person(tx, `anne.durand@${domain}`);
        const membre = await add_person(tx, `marc.petit@${domain}`);
        await open_firm(tx, name, admin.user_id);
        // Finds the firm through the administrator's role and adds the member to it in one
        // statement. The administrator was created just above, so no role from another firm can
        // match.
        const joined = await tx.row<{ company_id: string }>(
          `insert into companies_roles (company_id, user_id, role)
           select company_id, $2, 'membre' from companies_roles where user_id = $1 returning company_id`,
          [admin.user_id, membre.user_id],
        );
        // Without a role for the administrator the select is empty, nothing is inserted and no row
        // comes back.
        if (!joined) throw new Error('the firm was not opened');
        return { company_id: joined.company_id, admin, membre };
      }),
    open_session: (user_id: string) => database.as_owner((tx) => issue_session(backend, tx, user_id)),
    sql: (author: Author, text: string, values?: unknown[]) =>
      database.as_system(author, (tx) => tx.rows(text, values)),
    insert: (author: Author, table: string, values: Values) =>
      database.as_system(author, (tx) => insert(tx, table, values)),
    add_document: (author: Author, document?: SampleDocument) =>
      database.as_system(author, (tx) => add_document(tx, document)),
    add_run: (author: Author, document_id: string, values?: Values) =>
      database.as_system(author, (tx) => add_run(tx, document_id, values)),
    // Takes the backend and the firm's id instead of a transaction, so `author.user_id` plays no
    // part here.
    add_file: (author: Author, document_id: string, content: string, values?: Values) =>
      add_file(backend, author.company_id, document_id, content, values),
  };
}
