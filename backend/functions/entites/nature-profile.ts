/*
 * Decides which natures the directory may edit and reads their attributes. The permitted set is
 * built once, when the module loads, from the manifest tables whose columns are attributes.
 */
import { MANIFEST_TABLES } from '#renderer/manifest/module-lookups.ts';
import type { FirmTransaction } from '../../database/transaction.ts';
import { type ProfileAttribute, read_profile } from '../../database/vocabulary/attribute-profile.ts';
import { legal_system_chain } from '../../database/vocabulary/legal-systems.ts';
import { refuse } from '../../http/refusals.ts';

/** Other natures (matters, documents, maps) are created and edited by their own operations. */
const RECORD_NATURES = new Set(
  MANIFEST_TABLES.filter(({ colonnes }) => colonnes === 'attributs').flatMap(({ natures }) => natures),
);

/**
 * The id serves the profile lookup, the code the check of permitted natures.
 */
export type RecordNature = { id: string; code: string };

export async function find_nature(tx: FirmTransaction, code: string): Promise<RecordNature> {
  const nature = await tx.row<RecordNature>('select id, code from types_entites where code = $1', [code]);
  // An unknown code is refused before the scope check, so the two cases get different messages.
  if (!nature) throw refuse('nature_inconnue', `La nature « ${code} » n’existe pas.`);
  require_record_nature(code);
  return nature;
}

export function require_record_nature(code: string) {
  // Returns silently for a permitted nature; callers rely on the throw to stop.
  if (RECORD_NATURES.has(code)) return;
  throw refuse('nature_hors_perimetre', 'Les fiches de cette nature ne se modifient pas depuis l’annuaire.');
}

/** The attributes of a nature in a legal system. */
export async function profile_in(tx: FirmTransaction, nature_id: string, system: string): Promise<ProfileAttribute[]> {
  // Passes the whole chain of the system, not just its own code, to the profile read.
  return read_profile(tx, nature_id, await legal_system_chain(tx, system));
}
