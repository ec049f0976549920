/*
 * Measures the opening of the tags page and the merging of a tag, in a firm with many tags and
 * documents and in one with few. Both firms are filled by SQL before any measure. Opening goes
 * through a new browser page each time, while merging calls the back end directly with a signed-in
 * client. The merges change the data for good, so each one continues from the tag where the
 * previous one ended.
 */
import type { SupabaseClient } from '@supabase/supabase-js';
import type { FirmTransaction } from '#backend/database/transaction.ts';
import { build_page } from '../../scripts/build-page.mjs';
import { make_client, PASSWORD } from '../firms.ts';
import { sign_in } from '../screens/sign-in.ts';
import { open_settings_menu, show_tags } from '../screens/tags.ts';
import type { Bench } from './bench.ts';
import { type Subject, time_of } from './measure.ts';

const MANY = { tags: 5000, documents: 10_000 };
const FEW = { tags: 50, documents: 100 };
const USER = { email: 'etiquettes@cabinet.fr', password: PASSWORD };
const RUNS = 3;

export async function subjects(bench: Bench): Promise<Subject[]> {
  await build_page();
  const start_firm = (size: typeof MANY) => bench.start_filled_firm(USER.email, (tx) => write_tags(tx, size));
  // The firms are started one after the other, and each is known from here on by its own origin.
  const [many, few] = [await start_firm(MANY), await start_firm(FEW)];
  return [
    {
      name: 'the tags page, from the click to its first rows',
      unit: 'ms',
      runs: RUNS,
      sides: [
        { name: `${MANY.tags} tags`, measure: () => open_page(bench, many) },
        { name: `${FEW.tags}`, measure: () => open_page(bench, few) },
      ],
    },
    {
      name: 'merging a tag',
      unit: 'ms',
      runs: RUNS,
      sides: [
        { name: `used ${MANY.documents} times`, measure: await merger(many) },
        { name: `${FEW.documents} times`, measure: await merger(few) },
      ],
    },
  ];
}

/** Every document has "Étiquette 0" and one of the others. */
async function write_tags(tx: FirmTransaction, { tags, documents }: typeof MANY): Promise<void> {
  // The title is the document's number as text; the next statement turns it back into a number to
  // choose a tag.
  await tx.run(
    `insert into documents (company_id, title, status)
     select auth.company(), n::text, 'processed' from generate_series(1, $1) as n`,
    [documents],
  );
  // Step 0 gives each document tag 0; step 1 gives it tag 1 + number % (tags - 1). With 50 tags,
  // document 49 gets tag 1 and document 50 gets tag 2. The second tag is never 0, so no document
  // has the same tag twice. At least two tags are needed, or the modulo would divide by zero.
  await tx.run(
    `with tag as (
       insert into etiquettes (company_id, label, label_norm, forme)
       select auth.company(), 'Étiquette ' || n, 'étiquette ' || n, n from generate_series(0, $1 - 1) as n
       returning id, label
     )
     insert into classement_etiquettes (company_id, noeud_id, etiquette_id, libelle, provenance)
     select auth.company(), documents.id, tag.id, label, 'manuelle'
     from documents cross join generate_series(0, 1) as step
     join tag on label = 'Étiquette ' || step * (1 + title::integer % ($1 - 1))`,
    [tags],
  );
}

/** In a new page, so that nothing comes from the cache. */
async function open_page(bench: Bench, origin: string): Promise<number> {
  const page = await bench.new_page();
  await page.goto(`${origin}/app/`);
  await sign_in(page, USER);
  await open_settings_menu(page);
  // Signing in and opening the menu come before the clock, so only the way from the click to the
  // rows is timed.
  const time = await time_of(() => show_tags(page));
  await page.close();
  return time;
}

/** Each measure merges the tag that all documents have into the next one, which then is that tag. */
async function merger(origin: string): Promise<() => Promise<number>> {
  // The sign-in happens once, when the subject is made, and the returned measure reuses the
  // client.
  const client = make_client(origin);
  await client.auth.signInWithPassword(USER);
  const id_of = async (number: number) =>
    (await call(client, { mode: 'rechercher', texte: `Étiquette ${number}` })).etiquettes[0].id;
  // Lives across the runs: the first merges tag 0 into tag 1, the second tag 1 into tag 2, the
  // third tag 2 into tag 3. Starting again at 0 would look for a tag that has already been merged.
  let merged = 0;
  return async () => {
    const pair = { source_id: await id_of(merged), cible_id: await id_of(merged + 1) };
    merged += 1;
    // The merge takes the value that the preview returns for this very pair, so a preview precedes
    // each merge. It stays outside the clock, like the two searches for the ids.
    const { empreinte } = (await call(client, { mode: 'apercu', ...pair })).apercu;
    return time_of(() => call(client, { mode: 'fusionner', ...pair, empreinte, motif: 'Mesure' }));
  };
}

async function call(client: SupabaseClient, body: object) {
  const { data, error } = await client.functions.invoke('classement/etiquettes-fusionner', { body });
  // The client hands back a failure as a value; throwing it keeps a refused merge from being
  // timed.
  if (error) throw error;
  return data;
}
