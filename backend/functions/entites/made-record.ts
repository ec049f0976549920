import { isDeepStrictEqual } from 'node:util';
import type { Secrets } from '../../database/secrets.ts';
import type { FirmTransaction } from '../../database/transaction.ts';
import type { ProfileAttribute } from '../../database/vocabulary/attribute-profile.ts';
import { ecrire } from '../../database/write.ts';
import { refuse } from '../../http/refusals.ts';
import type { Values } from './attribute-values.ts';
import { insert_rows, name_columns, type name_row, payload_of, write_side_tables } from './node-rows.ts';
import { read_encrypted } from './sensitive-values.ts';

type Name = Pick<ReturnType<typeof name_row>, 'kind' | 'variant'>;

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
  const made = await tx.row<{ type_id: string; payload: Values; is_untouched: boolean }>(
    'select type_id, payload, updated_at = created_at as is_untouched from noeuds where id = $1',
    [id],
  );
  if (!made) return false;

  const changed: ProfileAttribute[] = [];
  for (const attribute of profile.filter(({ stockage }) => stockage === 'payload')) {
    const { code, sensible } = attribute;
    const former = sensible ? await read_encrypted(tx, secrets, id, code) : made.payload[code];
    if (!isDeepStrictEqual(former ?? null, values[code] ?? null)) changed.push(attribute);
  }
  const made_names = await tx.rows<Name>(
    `select kind, variant from noeuds_noms where noeud_id = $1 and source = 'manual'`,
    [id],
  );
  const has_other_names = !isDeepStrictEqual(name_set(made_names), name_set(names));
  if (changed.length === 0 && !has_other_names && made.type_id === type_id) return true;
  if (made.type_id !== type_id || !made.is_untouched) {
    throw refuse(
      'content_conflict',
      'Un envoi précédent de ce formulaire a déjà créé une fiche, qui diffère de ce que vous envoyez. Fermez le formulaire et complétez cette fiche.',
    );
  }

  await ecrire(tx, 'noeuds', id, { legal_system, ...name_columns(values), payload: payload_of(profile, values) });
  await write_side_tables(tx, secrets, { id, profile, values }, changed);
  if (has_other_names) {
    await tx.run(`delete from noeuds_noms where noeud_id = $1 and source = 'manual'`, [id]);
    await insert_rows(tx, 'noeuds_noms', id, names);
  }
  return true;
}

const name_set = (names: readonly Name[]) => new Set(names.map(({ kind, variant }) => `${kind} ${variant}`));
