import { GENERATED_ENTITIES_CALL, type GeneratedEntityRow } from '#contract/directory/entity-listing.ts';
import type { FirmTransaction } from '../../database/transaction.ts';
import { type ProfileAttribute, read_profile } from '../../database/vocabulary/attribute-profile.ts';
import { legal_system_chain, legal_system_of } from '../../database/vocabulary/legal-systems.ts';
import { define_operation } from '../../http/operation.ts';
import { applies } from '../entites/attribute-values.ts';

/** How many values of one attribute a row returns; the row also gives their total. */
const VALUES_SHOWN = 50;

/** Sorts before every id. */
const FIRST_ID = '00000000-0000-0000-0000-000000000000';

type ListedAttribute = {
  code: string;
  cardinalite: 'unique' | 'multiple';
  stockage: 'payload' | 'coordonnee' | 'identifiant' | 'name_variant';
};
type NodeRow = Omit<GeneratedEntityRow, 'attributs' | 'sensibles'> & {
  type_id: string;
  legal_system: string | null;
  payload: Record<string, unknown>;
};
/** Values stored in side tables, by record and attribute. */
type SideValues = Map<string, { valeurs: unknown[]; total: number }>;

/**
 * Lists the records of some natures, one window at a time. Never returns sensitive values, nor those whose condition no
 * longer holds, such as the closing date of a company that is active again.
 */
export const generated_entities = define_operation({
  ...GENERATED_ENTITIES_CALL,
  rights: 'member',
  action: 'generated_entities_read',
}).run(async ({ request: { natures, codes, limit, after_updated_at, after_noeud_id }, tx }) => {
  // Nature by nature, so that each window begins where the last one ended in the index.
  const rows = await tx.rows<NodeRow>(
    `select node.id as noeud_id, type.code as nature, statut, node.created_at, updated_at, type_id, legal_system, payload
     from types_entites as type, lateral (
       select * from noeuds
       where type_id = type.id and deleted_at is null and (updated_at, id) > ($2::timestamptz, $3::uuid)
       order by updated_at, id limit $4
     ) as node
     where type.code = any ($1) order by updated_at, node.id limit $4`,
    [natures, after_updated_at ?? '-infinity', after_noeud_id ?? FIRST_ID, limit],
  );
  const attributes = await tx.rows<ListedAttribute>(
    `select distinct on (code) code, cardinalite, stockage from types_attributs
     where code = any ($1) and not sensible and stockage <> 'ligne' order by code, company_id is null`,
    [codes],
  );
  const beside = await read_side_tables(tx, attributes, rows);
  const sensitive = await read_sensitive_codes(tx, rows);
  const profile_of = profile_reader(tx);
  const listed_rows: GeneratedEntityRow[] = [];
  for (const { type_id, legal_system, payload, ...row } of rows) {
    const profile = await profile_of(type_id, legal_system, payload);
    const attributs = attributes.map((attribute) => {
      const conditional = profile.get(attribute.code);
      const is_kept = !conditional || applies(conditional, payload);
      return [attribute.code, is_kept ? value_of(attribute, row.noeud_id, payload, beside) : no_value(attribute)];
    });
    const sensibles = sensitive.get(row.noeud_id) ?? [];
    listed_rows.push({ ...row, attributs: Object.fromEntries(attributs), sensibles });
  }
  return listed_rows;
});

const no_value = ({ cardinalite }: ListedAttribute) => (cardinalite === 'multiple' ? { valeurs: [], total: 0 } : null);

/** Reads the conditional attributes of a record; many records share a nature and a legal system, which are read once. */
function profile_reader(tx: FirmTransaction) {
  const systems = new Map<string, Promise<string>>();
  const profiles = new Map<string, Promise<Map<string, ProfileAttribute>>>();

  async function read(type_id: string, system: string) {
    const profile = await read_profile(tx, type_id, await legal_system_chain(tx, system));
    return new Map(profile.filter(({ condition_code }) => condition_code !== null).map((one) => [one.code, one]));
  }
  return async (type_id: string, legal_system: string | null, payload: NodeRow['payload']) => {
    const place = JSON.stringify([payload['pays'], payload['subdivision']]);
    const system = legal_system ?? (await held(systems, place, () => legal_system_of(tx, payload)));
    return held(profiles, `${type_id} ${system}`, () => read(type_id, system));
  };
}

function held<T>(known: Map<string, T>, key: string, read: () => T): T {
  const value = known.get(key) ?? read();
  known.set(key, value);
  return value;
}

function value_of(
  { code, cardinalite, stockage }: ListedAttribute,
  id: string,
  payload: Record<string, unknown>,
  beside: SideValues,
) {
  const value = payload[code] ?? null;
  const { valeurs, total } =
    stockage === 'payload' ? listed(value) : (beside.get(`${id} ${code}`) ?? { valeurs: [], total: 0 });
  if (cardinalite === 'multiple') return { valeurs, total };
  return stockage === 'payload' ? value : (valeurs[0] ?? null);
}

function listed(value: unknown) {
  const values = Array.isArray(value) ? value : value === null ? [] : [value];
  return { valeurs: values.slice(0, VALUES_SHOWN), total: values.length };
}

async function read_sensitive_codes(tx: FirmTransaction, rows: NodeRow[]): Promise<Map<string, string[]>> {
  const found = await tx.rows<{ noeud_id: string; codes: string[] }>(
    `select noeud_id, array_agg(attribut_code order by attribut_code) as codes
     from noeuds_sensibles where noeud_id = any ($1) group by noeud_id`,
    [rows.map(({ noeud_id }) => noeud_id)],
  );
  return new Map(found.map(({ noeud_id, codes }) => [noeud_id, codes]));
}

/** The side tables that hold values, and how an attribute selects its rows there. */
const SIDE_TABLES = {
  coordonnee: `select noeud_id, usage_code as code, valeur, rang::text as place from noeuds_coordonnees`,
  identifiant: `select noeud_id, type_code as code, valeur, type_code as place from noeuds_identifiants where date_fin is null`,
  name_variant: `select noeud_id, kind as code, variant as valeur, variant as place from noeuds_noms where status = 'approved'`,
} as const;

async function read_side_tables(
  tx: FirmTransaction,
  attributes: ListedAttribute[],
  rows: NodeRow[],
): Promise<SideValues> {
  const found: SideValues = new Map();
  for (const [stockage, source] of Object.entries(SIDE_TABLES)) {
    const codes = attributes.filter((attribute) => attribute.stockage === stockage).map(({ code }) => code);
    if (codes.length === 0 || rows.length === 0) continue;
    const values = await tx.rows<{ noeud_id: string; code: string; valeurs: string[]; total: number }>(
      `select noeud_id, code, (array_agg(valeur order by place, valeur))[1:$3] as valeurs, count(*)::integer as total
       from (${source}) as beside where noeud_id = any ($1) and code = any ($2) group by noeud_id, code`,
      [rows.map(({ noeud_id }) => noeud_id), codes, VALUES_SHOWN],
    );
    for (const { noeud_id, code, valeurs, total } of values) found.set(`${noeud_id} ${code}`, { valeurs, total });
  }
  return found;
}
