/*
 * Changes one payload attribute of a record and whatever follows from it. The new value is checked
 * against the profile of the current legal system and compared with the former value, so that an
 * edit made meanwhile can be detected. A change of place may then move the record to another legal
 * system, with another profile. Derived values are computed under the resulting profile, and the
 * record and its side tables are written last.
 */
import { ENTITY_ATTRIBUTE_UPDATE_CALL } from '#contract/directory/entity-creation.ts';
import type { FirmTransaction } from '../../database/transaction.ts';
import { legal_system_of } from '../../database/vocabulary/legal-systems.ts';
import { ecrire } from '../../database/write.ts';
import { define_operation } from '../../http/operation.ts';
import { refuse } from '../../http/refusals.ts';
import { check_replaced_members, check_replaced_secret, check_replaced_value } from '../../http/replaced-value.ts';
import { applies, kept_value, missing, type Values } from './attribute-values.ts';
import { derived_values } from './derived-values.ts';
import { profile_in, require_record_nature } from './nature-profile.ts';
import { name_columns, payload_of, write_side_tables } from './node-rows.ts';
import { check_list_values, check_no_deactivated_value, not_applicable, writable_attribute } from './record-values.ts';
import { read_encrypted } from './sensitive-values.ts';

/**
 * A null legal_system means that none is stored yet.
 */
type StoredNode = { type_id: string; nature: string; legal_system: string | null; payload: Values };

/** These attributes decide the legal system of a record. */
const PLACE_CODES = ['pays', 'subdivision'];

export const modify_attribute = define_operation({
  ...ENTITY_ATTRIBUTE_UPDATE_CALL,
  rights: 'member',
  action: 'directory.update_entity_attribute',
}).run(async ({ request: { noeud_id, attribut_code, valeur }, headers, backend, tx }) => {
  const node = await find_node(tx, noeud_id);
  // A system worked out here is also saved by the write below, even when the place does not
  // change.
  const system = node.legal_system ?? (await legal_system_of(tx, node.payload));
  const former_profile = await profile_in(tx, node.type_id, system);
  const attribute = writable_attribute(former_profile, attribut_code);
  // Attributes stored outside the payload hold several separate values, which this operation
  // cannot replace as a whole.
  if (attribute.stockage !== 'payload') throw not_applicable(attribut_code, 'se modifie valeur par valeur.');

  const value = kept_value(attribute, valeur);
  // Null clears an attribute, which a mandatory one does not allow.
  if (value === null && attribute.obligatoire) throw missing(attribute);
  // Clearing stays possible when the attribute does not apply, so a leftover value can still be
  // removed.
  if (value !== null && !applies(attribute, node.payload)) {
    throw not_applicable(attribut_code, 'ne s’applique pas à cette fiche.');
  }
  // A sensitive value has to be decrypted for the comparison, as the payload does not serve for
  // it.
  const former = attribute.sensible
    ? await read_encrypted(tx, backend.secrets, noeud_id, attribut_code)
    : node.payload[attribut_code];
  // Absent and null count as equal. Leaving before the header checks means that sending the stored
  // value again raises no conflict and writes nothing.
  if (JSON.stringify(former ?? null) === JSON.stringify(value)) return { modifie: false };
  if (attribute.sensible) await check_replaced_secret(headers, former);
  else if (Array.isArray(valeur)) await check_replaced_value(headers, [former ?? []].flat().toSorted());
  else await check_replaced_members(headers, { valeur: former }, { valeur: value });
  await check_no_deactivated_value(tx, former_profile, node.payload, attribut_code);

  // Only a country or subdivision causes the system to be computed again; other edits keep it.
  const moves = PLACE_CODES.includes(attribut_code);
  const given = { ...node.payload, [attribut_code]: value };
  const legal_system = moves ? await legal_system_of(tx, given) : system;
  // From here on the resulting profile rules. If 'pays' moves a record from one system to another,
  // list values and derived values follow the new one.
  const profile = await profile_in(tx, node.type_id, legal_system);
  await check_list_values(tx, profile, { [attribut_code]: value });
  // Derived values come last in the spread, so they replace what the payload held under the same
  // codes.
  const values = { ...given, ...(await derived_values(tx, profile, given)) };

  // The edited attribute is included even if a derivation leaves it alone; the others only when
  // their derived value differs from the one held before.
  const changed = profile.filter(
    ({ code }) => code === attribut_code || (values[code] ?? null) !== (given[code] ?? null),
  );
  await ecrire(tx, 'noeuds', noeud_id, { legal_system, ...name_columns(values), payload: payload_of(profile, values) });
  // A sensitive value is stored elsewhere: only `updated_at` changes in the record's own row.
  if (attribute.sensible) await tx.run('update noeuds set updated_at = now() where id = $1', [noeud_id]);
  // Needs the complete values but touches only the changed attributes.
  await write_side_tables(tx, backend.secrets, { id: noeud_id, profile, values }, changed);
  return { modifie: true };
});

async function find_node(tx: FirmTransaction, id: string): Promise<StoredNode> {
  // Reads deleted_at instead of filtering on it, so that a binned record gets its own message
  // rather than 'not_found'.
  const node = await tx.row<StoredNode & { deleted_at: string | null }>(
    `select type_id, type.code as nature, legal_system, payload, deleted_at
     from noeuds join types_entites as type on type.id = type_id where noeuds.id = $1`,
    [id],
  );
  if (!node) throw refuse('not_found', 'Cette fiche n’existe plus.');
  if (node.deleted_at !== null) {
    throw refuse('entite_en_corbeille', 'Cette fiche a été refusée ou mise à la corbeille : elle ne se modifie plus.');
  }
  require_record_nature(node.nature);
  return node;
}
