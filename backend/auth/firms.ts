/*
 * Writes the rows a new firm needs, all through the caller's transaction, so a failure at any step
 * leaves no half-made firm once that transaction rolls back. The company row comes first, because
 * its id goes into the role, the settings and the categories. Its slug is derived from the name
 * and made unique by the database.
 */
import { randomBytes } from 'node:crypto';
import { comparable } from '#contract/kit/letter-forms.ts';
import categories from '../database/seed/categories.json' with { type: 'json' };
import type { Transaction } from '../database/transaction.ts';

/** Creates a firm with its first administrator and the bar council's categories. */
export async function open_firm(tx: Transaction, name: string, user_id: string): Promise<void> {
  const company_id = await add_company(tx, name);
  await tx.run(`insert into companies_roles (company_id, user_id, role) values ($1, $2, 'admin')`, [
    company_id,
    user_id,
  ]);
  await tx.run('insert into company_settings (company_id) values ($1)', [company_id]);
  await tx.run(
    `insert into taxonomie_categories (company_id, label, description, source)
     select $1, label, description, 'cnb' from jsonb_to_recordset($2) as category (label text, description text)`,
    [company_id, categories],
  );
}

async function add_company(tx: Transaction, name: string): Promise<string> {
  // A taken slug returns no row instead of raising an error, which would abort the transaction;
  // the second pass then appends eight random hex digits.
  for (const end of ['', `-${randomBytes(4).toString('hex')}`]) {
    const added = await tx.row<{ id: string }>(
      'insert into companies (name, slug) values ($1, $2) on conflict (slug) do nothing returning id',
      [name, slug_of(name) + end],
    );
    if (added) return added.id;
  }
  throw new Error('no free address for the firm');
}

/** "Cabinet Lenoir & Associés" → "cabinet-lenoir-associes" */
export function slug_of(name: string): string {
  // A name such as "&&&" becomes "-", then an empty string, and ends as "cabinet".
  return (
    comparable(name)
      .replace(/[^a-z0-9]+/g, '-')
      .replace(/^-|-$/g, '')
      .slice(0, 60) || 'cabinet'
  );
}
