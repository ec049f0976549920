import { isDeepStrictEqual } from 'node:util';
import type { Secrets } from '../../database/secrets.ts';
import type { FirmTransaction } from '../../database/transaction.ts';
import type { ProfileAttribute } from '../../database/vocabulary/attribute-profile.ts';
import { ecrire } from '../../database/write.ts';
import { refuse } from '../../http/refusals.ts';
import { changed_since_made } from '../../http/repeated-creation.ts';
import type { Values } from './attribute-values.ts';
import { insert_rows, name_columns, type name_row, payload_of, write_side_tables } from './node-rows.ts';
import { read_encrypted } from './sensitive-values.ts';

type Name = Pick<ReturnType<typeof name_row>, 'kind' | 'variant'>;

type MadeRecord = {
  type_id: string;
  legal_system: string;
  payload: Values;
  is_untouched: boolean;
  is_trashed: boolean;
};

type SentRecord = {
  id: string;
  type_id: string;
  legal_system: string;
  profile: readonly ProfileAttribute[];
  values: Values;
  names: ReturnType<typeof name_row>[];
};

/**
 * A creation form is sent again when its answer was lost. The record that it had made then takes what has changed in the
 * form since, unless somebody has worked on the record. Returns false when there is no record yet.
 */
export async function correct_made_record(tx: FirmTransaction, secrets: Secrets, sent: SentRecord): Promise<boolean> {
  const { id, type_id, legal_system, profile, values, names } = sent;
  const made = await tx.row<MadeRecord>(
    `select type_id, legal_system, payload, updated_at = created_at as is_untouched, deleted_at is not null as is_trashed
     from noeuds where id = $1`,
    [id],
  );
  if (!made) return false;
  if (made.is_trashed) throw changed_since_made();

  const changed: ProfileAttribute[] = [];
  for (const attribute of profile.filter(({ stockage }) => stockage === 'payload')) {
    const { code, sensible } = attribute;
    const former = sensible ? await read_encrypted(tx, secrets, id, code) : made.payload[code];
    if (!isDeepStrictEqual(former ?? null, values[code] ?? null)) changed.push(attribute);
  }
  // A name that a colleague has added since doesn't come from the form.
  const made_names = await tx.rows<Name & { id: string }>(
    `select id, kind, variant from noeuds_noms where noeud_id = $1 and source = 'manual'
       and created_at <= (select updated_at from noeuds where id = $1)`,
    [id],
  );
  const has_other_names = !isDeepStrictEqual(name_set(made_names), name_set(names));
  // Another nature or country has other attributes: what only the former one has would stay behind.
  const has_same_profile = made.type_id === type_id && made.legal_system === legal_system;
  if (changed.length === 0 && !has_other_names && has_same_profile) return true;
  if (!has_same_profile || !made.is_untouched) {
    throw refuse(
      'content_conflict',
      'Un envoi précédent de ce formulaire a déjà créé une fiche, qui diffère de ce que vous envoyez. Fermez le formulaire et complétez cette fiche.',
    );
  }

  await ecrire(tx, 'noeuds', id, { ...name_columns(values), payload: payload_of(profile, values) });
  await write_side_tables(tx, secrets, { id, profile, values }, changed);
  if (has_other_names) {
    await tx.run('delete from noeuds_noms where id = any ($1)', [made_names.map((name) => name.id)]);
    await insert_rows(tx, 'noeuds_noms', id, names);
  }
  return true;
}

const name_set = (names: readonly Name[]) => new Set(names.map(({ kind, variant }) => `${kind} ${variant}`));
