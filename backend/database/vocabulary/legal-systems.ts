import type { FirmTransaction } from '../transaction.ts';

/** Last in every chain of legal systems. Attribute profiles call it "universel". */
export const UNIVERSAL_SYSTEM = 'universal';

/** This legal system and its ancestors, closest first. An unknown code gives only the universal one. */
export async function legal_system_chain(tx: FirmTransaction, code: string): Promise<string[]> {
  const rows = await tx.rows<{ code: string }>(
    `with recursive chain as (
       select code, parent_code, 1 as place from systemes_juridiques where code = lower($1)
       union all
       select parent.code, parent.parent_code, place + 1
       from chain join systemes_juridiques as parent on parent.code = chain.parent_code
     )
     select code from chain where code <> $2 order by place`,
    [code, UNIVERSAL_SYSTEM],
  );
  return [...rows.map((row) => row.code), UNIVERSAL_SYSTEM];
}

/** The location of a record, taken from its own attributes. */
export type Place = { pays?: unknown; subdivision?: unknown };

/** The legal system of a place; without a country, the firm's own. */
export async function legal_system_of(tx: FirmTransaction, { pays, subdivision }: Place): Promise<string> {
  const country = code_of(pays);
  const region = code_of(subdivision);
  const found = await tx.row<{ code: string }>(
    `select systeme.code
     from (values ($2::text, 1), ($1::text || '-' || $2, 2), ($1, 3)) as candidate (code, place)
     join systemes_juridiques as systeme on systeme.code = candidate.code
     order by place limit 1`,
    [country || (await firm_country(tx)), region],
  );
  return found?.code ?? UNIVERSAL_SYSTEM;
}

const code_of = (value: unknown) => (typeof value === 'string' ? value.trim().toLowerCase() : '');

async function firm_country(tx: FirmTransaction): Promise<string> {
  const settings = await tx.row<{ country: string }>('select country from company_settings');
  return settings?.country ?? UNIVERSAL_SYSTEM;
}
