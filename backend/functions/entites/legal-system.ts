/*
 * Suggests and applies the legal system of a record. The proposal only reads: it looks at the
 * country first and turns to identifiers when there is none. The change writes the new system
 * alone, then tests the stored values against the profile of that system to report those that no
 * longer fit. Both start from the same read, which replaces a missing system by the universal one.
 */
import { LEGAL_SYSTEM_CHANGE_CALL, LEGAL_SYSTEM_PROPOSAL_CALL } from '#contract/directory/entity-records.ts';
import type { FirmTransaction } from '../../database/transaction.ts';
import type { ProfileAttribute } from '../../database/vocabulary/attribute-profile.ts';
import { legal_system_of, UNIVERSAL_SYSTEM } from '../../database/vocabulary/legal-systems.ts';
import { ecrire } from '../../database/write.ts';
import { define_operation } from '../../http/operation.ts';
import { Refusal, refuse } from '../../http/refusals.ts';
import { check_replaced_members } from '../../http/replaced-value.ts';
import { kept_value, type Values } from './attribute-values.ts';
import { profile_in, require_record_nature } from './nature-profile.ts';

/** Registers that belong to a single legal system. */
const SYSTEM_OF_IDENTIFIER: Readonly<Record<string, string>> = {
  siren: 'fr',
  siret: 'fr',
  rcs: 'fr',
  rna: 'fr',
  numero_copropriete: 'fr',
  reference_cadastrale: 'fr',
  neq: 'ca-qc',
};

/** Suggests another legal system for a record when its country or one of its identifiers points to one. */
export const propose_legal_system = define_operation({
  ...LEGAL_SYSTEM_PROPOSAL_CALL,
  rights: 'member',
  action: 'entites.legal_system_proposal',
}).run(async ({ request: { noeud_id }, tx }) => {
  const node = await read_node(tx, noeud_id);
  if (!node) return { proposal: null };
  // The proposal is dated by the last change of the record, not by the moment of the request.
  const { payload, system, updated_at: created_at } = node;
  const country = payload['pays'];
  // A country settles the question by itself: even when it yields no proposal, the identifiers are
  // not consulted.
  if (typeof country === 'string') {
    const system_code = await legal_system_of(tx, payload);
    // The universal system is what remains when nothing specific is found, so it is not worth
    // suggesting.
    const is_new = system_code !== system && system_code !== UNIVERSAL_SYSTEM;
    return {
      proposal: is_new ? { system_code, source_kind: 'payload_country', source_code: country, created_at } : null,
    };
  }
  const identifiers = await tx.rows<{ type_code: string }>(
    'select type_code from noeuds_identifiants where noeud_id = $1 and date_fin is null order by created_at, type_code',
    [noeud_id],
  );
  // The earliest current identifier that the table knows decides. For a record in 'fr' whose first
  // known identifier is a neq, the proposal is 'ca-qc', even if a siren follows.
  const source_code = identifiers.map(({ type_code }) => type_code).find((code) => SYSTEM_OF_IDENTIFIER[code]) ?? '';
  const system_code = SYSTEM_OF_IDENTIFIER[source_code];
  const is_new = system_code !== undefined && system_code !== system;
  return { proposal: is_new ? { system_code, source_kind: 'identifier_type', source_code, created_at } : null };
});

/** Keeps the values; the response lists those that the new system formats differently. */
export const change_legal_system = define_operation({
  ...LEGAL_SYSTEM_CHANGE_CALL,
  rights: 'member',
  action: 'entites.legal_system_change',
}).run(async ({ request: { noeud_id, system_code }, headers, tx }) => {
  const node = await read_node(tx, noeud_id);
  if (!node) throw refuse('not_found', 'Cette fiche n’existe plus.');
  require_record_nature(node.nature);
  // The code comes from the request, so it must exist before it is written to the record.
  if (!(await tx.row('select from systemes_juridiques where code = $1', [system_code]))) {
    throw refuse('refus_metier', `Le système juridique « ${system_code} » n’existe pas.`);
  }
  // Compares against the system read above, so it has to come before the write.
  await check_replaced_members(headers, { system_code: node.system }, { system_code });
  await ecrire(tx, 'noeuds', noeud_id, { legal_system: system_code });
  // The profile of the new system, since the stored values are to be judged by its formats.
  const profile = await profile_in(tx, node.type_id, system_code);
  // Warnings come after the write and do not undo it.
  const format_warnings = profile.filter((attribute) => !fits(attribute, node.payload)).map(({ code }) => code);
  return { noeud_id, system_code, system_precedent: node.system, format_warnings };
});

type StoredNode = { type_id: string; nature: string; system: string; payload: Values; updated_at: string };

/**
 * A record in the bin gives no row. Filling in the universal system here lets the callers compare
 * codes without handling null.
 */
const read_node = (tx: FirmTransaction, id: string) =>
  tx.row<StoredNode>(
    `select type_id, type.code as nature, coalesce(legal_system, $2) as system, payload, noeuds.updated_at
     from noeuds join types_entites as type on type.id = type_id where noeuds.id = $1 and deleted_at is null`,
    [id, UNIVERSAL_SYSTEM],
  );

/**
 * Runs the same conversion as a real entry and drops its result; only whether it refuses counts.
 */
function fits(attribute: ProfileAttribute, payload: Values): boolean {
  try {
    kept_value(attribute, payload[attribute.code]);
    return true;
  } catch (error) {
    // Only a refusal means that the value does not fit. Any other error must go up, or a failure
    // would pass for a format warning.
    if (error instanceof Refusal) return false;
    throw error;
  }
}
