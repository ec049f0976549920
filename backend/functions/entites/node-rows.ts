import {
  cadastral_reference,
  entity_designation,
  given_names_text,
  upper_keep_eszett,
} from '#contract/directory/designations.ts';
import { COMPARED_VALUE_MAX } from '#contract/directory/entity-creation.ts';
import { cut_text } from '#contract/kit/text-limits.ts';
import { normalised_text } from '../../database/normalised-text.ts';
import type { Secrets } from '../../database/secrets.ts';
import { platform_id } from '../../database/seed/vocabulary-rows.ts';
import type { FirmTransaction } from '../../database/transaction.ts';
import type { ProfileAttribute } from '../../database/vocabulary/attribute-profile.ts';
import { noter_valeurs } from '../../database/write.ts';
import type { Values } from './attribute-values.ts';
import { comparable_contact, comparable_identifier } from './comparable-values.ts';

/** The table under which the history of attributes is kept; each attribute is a field of it. */
export const ATTRIBUTE_HISTORY_TABLE = platform_id('cell_value_provenance', 'noeuds');

/** Binds an encrypted value to its record and attribute. */
export const sensitive_row_id = (node_id: string, code: string) => `${node_id}:${code}`;

type Node = { id: string; profile: readonly ProfileAttribute[]; values: Values };

/** A record's name and its searchable form, which for a parcel includes its reference without spaces. */
export function name_columns(values: Values) {
  const label = entity_designation(values) ?? '';
  return { label, label_norm: normalised_text(`${label} ${cadastral_reference(values) ?? ''}`) };
}

/** The values stored in the record's own row: all but the empty and the sensitive ones. */
export function payload_of(profile: readonly ProfileAttribute[], values: Values): Values {
  const elsewhere = new Set(
    profile.filter(({ sensible, stockage }) => sensible || stockage !== 'payload').map(({ code }) => code),
  );
  return Object.fromEntries(
    Object.entries(values).filter(([code, value]) => !elsewhere.has(code) && value !== null && value !== undefined),
  );
}

/**
 * Writes what is stored outside the record's row: encrypted values, copies for search and comparison, and the history.
 */
export async function write_side_tables(
  tx: FirmTransaction,
  secrets: Secrets,
  node: Node,
  changed: ProfileAttribute[],
) {
  const open = changed.filter(({ sensible }) => !sensible);
  await encrypt_values(
    tx,
    secrets,
    node,
    changed.filter(({ sensible }) => sensible),
  );
  await write_identifiers(
    tx,
    node,
    open.filter(({ miroir }) => miroir === 'identifiant'),
  );
  await write_contacts(tx, node, open);
  await write_birth_name(tx, node, open);
  await noter_valeurs(
    tx,
    ATTRIBUTE_HISTORY_TABLE,
    changed.map(({ attribut_id, code, sensible }) => ({
      row_id: node.id,
      field_id: attribut_id,
      keeps_value: !sensible,
      value: node.values[code],
    })),
  );
}

async function encrypt_values(
  tx: FirmTransaction,
  secrets: Secrets,
  { id, values }: Node,
  changed: ProfileAttribute[],
) {
  if (changed.length === 0) return;
  await tx.run('delete from noeuds_sensibles where noeud_id = $1 and attribut_code = any ($2)', [id, codes(changed)]);
  const sealed = filled(changed, values).map(({ code, value }) => ({
    attribut_code: code,
    valeur_chiffree: secrets.encrypt(JSON.stringify(value), sensitive_row_id(id, code)),
  }));
  await insert_rows(tx, 'noeuds_sensibles', id, sealed);
}

async function write_identifiers(tx: FirmTransaction, { id, values }: Node, changed: ProfileAttribute[]) {
  if (changed.length === 0) return;
  await tx.run('delete from noeuds_identifiants where noeud_id = $1 and type_code = any ($2) and date_fin is null', [
    id,
    codes(changed),
  ]);
  const pays = typeof values['pays'] === 'string' ? values['pays'].toUpperCase() : null;
  const rows = filled(changed, values).map(({ code, value }) => identifier_row(code, String(value), pays));
  await insert_rows(tx, 'noeuds_identifiants', id, rows);
}

export const identifier_row = (type_code: string, valeur: string, pays: string | null) => ({
  type_code,
  valeur,
  valeur_norm: comparable_identifier(valeur),
  pays,
});

const CHANNELS = ['email', 'telephone', 'web'] as const;

/** The usage of a contact that an attribute holds is the attribute's code. */
async function write_contacts(tx: FirmTransaction, { id, values }: Node, changed: ProfileAttribute[]) {
  const contacts = changed.flatMap((attribute) => {
    const canal = CHANNELS.find((channel) => channel === attribute.miroir);
    return canal ? [{ canal, attribute }] : [];
  });
  if (contacts.length === 0) return;
  await tx.run('delete from noeuds_coordonnees where noeud_id = $1 and usage_code = any ($2)', [
    id,
    contacts.map(({ attribute }) => attribute.code),
  ]);
  const rows = contacts.flatMap(({ canal, attribute }) =>
    filled([attribute], values).map(({ code, value }) => ({
      canal,
      valeur: String(value),
      valeur_norm: comparable_contact(canal, String(value)),
      usage_code: code,
      rang: 0,
    })),
  );
  await insert_rows(tx, 'noeuds_coordonnees', id, rows);
}

/** A person is also found by the name that the register of births gives. */
async function write_birth_name(tx: FirmTransaction, { id, profile, values }: Node, changed: ProfileAttribute[]) {
  const attribute = profile.find(({ miroir }) => miroir === 'nom');
  if (!attribute || !changed.some(({ code }) => code === attribute.code || code === 'prenoms')) return;
  await tx.run(`delete from noeuds_noms where noeud_id = $1 and source = 'official'`, [id]);
  const [name] = filled([attribute], values);
  if (!name) return;
  const variant = [given_names_text(values['prenoms']), upper_keep_eszett(String(name.value))]
    .filter(Boolean)
    .join(' ');
  await insert_rows(tx, 'noeuds_noms', id, [
    { ...name_row(cut_text(variant, COMPARED_VALUE_MAX), 'official'), source: 'official' },
  ]);
}

export const name_row = (variant: string, kind: string) => ({
  variant,
  variant_norm: normalised_text(variant),
  kind,
  provenance: 'manual',
  status: 'approved',
  source: 'manual',
});

type SideTable = 'noeuds_sensibles' | 'noeuds_identifiants' | 'noeuds_coordonnees' | 'noeuds_noms';

export async function insert_rows(tx: FirmTransaction, table: SideTable, noeud_id: string, rows: Values[]) {
  const [first] = rows;
  if (!first) return;
  const columns = Object.keys(first);
  await tx.run(
    `insert into ${table} (company_id, noeud_id, ${columns})
     select $1, $2, ${columns} from jsonb_populate_recordset(null::${table}, $3)`,
    [tx.identity.company_id, noeud_id, rows],
  );
}

const codes = (attributes: ProfileAttribute[]) => attributes.map(({ code }) => code);

const filled = (attributes: ProfileAttribute[], values: Values) =>
  attributes.flatMap(({ code }) => {
    const value = values[code];
    return value === null || value === undefined ? [] : [{ code, value }];
  });
