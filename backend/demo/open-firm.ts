/*
 * Opens the demonstration firm on a database that has no account: three users, the firm, their
 * roles, and a record of each user's id under the author's name, where make_step looks authors up.
 * These writes share one transaction, so a failure in any of them leaves no half-made firm.
 */
import { randomInt } from 'node:crypto';
import { capitalized } from '#contract/kit/letter-forms.ts';
import { open_firm } from '../auth/firms.ts';
import { hash_password } from '../database/secrets.ts';
import type { Transaction } from '../database/transaction.ts';
import type { Backend } from '../http/backend.ts';
import type { Author } from './step.ts';

const FIRM = 'Cabinet de démonstration';
/** These addresses use a reserved domain and never reach anybody. */
const MEMBERS: Record<Author, string> = {
  camille: 'camille.aubry@demo.example',
  hugo: 'hugo.marcheterre@demo.example',
  ines: 'ines.lefortin@demo.example',
};

/** Creates the demonstration firm if no account exists yet, and prints its credentials. */
export async function open_demonstration_firm({ database }: Backend): Promise<void> {
  // A select without columns still returns a row when an account exists, and that is all this test
  // needs.
  if (await database.as_owner((tx) => tx.row('select from auth.users limit 1'))) return;
  const password = make_password();
  // The three accounts get this one hash, so a single password opens them all.
  const password_hash = await hash_password(password);
  await database.as_owner(async (tx) => {
    const members = await add_members(tx, password_hash);
    // This must come before the two inserts below, which find the company through the role of this
    // first member.
    await open_firm(tx, FIRM, members.camille);
    // The one role row is joined with the two unnested ids, which gives two rows with the same
    // company.
    await tx.run(
      `insert into companies_roles (company_id, user_id, role)
       select company_id, colleague, 'membre' from companies_roles, unnest($2::uuid[]) as colleague where user_id = $1`,
      [members.camille, [members.hugo, members.ines]],
    );
    // The object becomes one row per key, so `hugo` is stored as a step whose record is his user
    // id.
    await tx.run(
      `insert into demonstration (company_id, step, record_id)
       select company_id, key, value::uuid from companies_roles, jsonb_each_text($2) where user_id = $1`,
      [members.camille, members],
    );
    // Printed before it is stored: a stored password that was never shown would lock everybody out.
    console.log(`
  ${FIRM}, dont le contenu arrive pendant la première minute
  Adresse       ${MEMBERS.camille}
  Mot de passe  ${password}
  Notez-le : il ne sera plus affiché. Il ouvre aussi le compte d’un simple membre, ${MEMBERS.hugo}.
`);
  });
}

async function add_members(tx: Transaction, password_hash: string): Promise<Record<Author, string>> {
  const add = async (email: string) => {
    const user = await tx.one<{ id: string }>(
      'insert into auth.users (email, password_hash, email_confirmed_at) values ($1, $2, now()) returning id',
      [email, password_hash],
    );
    return user.id;
  };
  return { camille: await add(MEMBERS.camille), hugo: await add(MEMBERS.hugo), ines: await add(MEMBERS.ines) };
}

const LETTERS = 'bcdfghjkmnpqrtvwxz';
const DIGITS = '2346789';

/** "K7mw-d4xr-t9hq-v3nz": no vowels, so no words, and no two characters that look alike. */
function make_password(): string {
  // randomInt excludes its upper bound, so the index stays inside the string and the fallback only
  // satisfies the type.
  const one_of = (characters: string) => characters[randomInt(characters.length)] ?? '';
  const groups = Array.from({ length: 4 }, () => [LETTERS, DIGITS, LETTERS, LETTERS].map(one_of).join(''));
  const password = groups.join('-');
  return capitalized(password);
}
