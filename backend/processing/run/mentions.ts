import { capitalized } from '#contract/kit/letter-forms.ts';
import { normalised_text } from '../../database/normalised-text.ts';
import type { FirmTransaction } from '../../database/transaction.ts';
import { phrase_counter } from './words.ts';

/** Beyond this a text is a list or a code, whose names would flood the approvals. */
const READ_CHARACTERS = 400_000;
const PROPOSALS_MAX = 50;
const QUOTED_MAX = 200;
const IDENTIFIER_MIN = 9;

/** Clues in a text by which records are recognised. Computed before the transaction. */
export type Clues = {
  words: string[];
  count(phrase: readonly string[]): number;
  /** Words that are written with a capital somewhere but at the start of a sentence. */
  proper_nouns: Set<string>;
  identifiers: string[];
  quoted: string[];
};

export function read_clues(markdown: string): Clues {
  const text = markdown.slice(0, READ_CHARACTERS);
  const all = (pattern: RegExp) => [...new Set(Array.from(text.matchAll(pattern), (match) => match[1] ?? match[0]))];
  const words = normalised_text(text).split(' ');
  const quoted = all(/[«“"]\s?([^«»“”"\n]{8,500}?)\s?[»”"]/gu).slice(0, QUOTED_MAX);
  return {
    words: [...new Set(words)],
    count: phrase_counter(words),
    proper_nouns: new Set(all(/(?<=[\p{L},:»)] |[’'(])\p{Lu}[\p{L}\d]+/gu).map(normalised_text)),
    identifiers: all(/\b[A-Z]{0,2}\d{2,14}(?:[ \u00a0\u202f.]\d{2,14}){0,5}\b/g)
      .map((identifier) => identifier.replace(/\W/g, ''))
      .filter(({ length }) => length >= IDENTIFIER_MIN),
    quoted: quoted.flatMap((title) => [title, capitalized(title)]),
  };
}

type Named = { id: string; name: string; payload: Record<string, unknown> };
type Link = { type_code: 'mentions' | 'cite'; target_id: string };

const RELATION_TYPE = (code: string) => `(select id from types_relations where code = ${code} and company_id is null)`;
const MAY_BE_MENTIONED = `noeuds.deleted_at is null and noeuds.type_id = any (array(
  select nature_cible_id from applicabilite_relations where type_id = ${RELATION_TYPE(`'mentions'`)}
))`;

/**
 * Proposes "mentions" to the records whose full name or identifier appears in the text, and "cite" to the documents
 * whose title appears in it between quotation marks. No record is created. Earlier proposals of runs that the text no
 * longer supports are withdrawn; what a person has approved, refused or ended is left alone.
 */
export async function propose_links(tx: FirmTransaction, document_id: string, clues: Clues): Promise<number> {
  const mentioned = new Set([...(await find_identified(tx, clues)), ...(await find_named(tx, clues))]);
  const links: Link[] = [
    ...(await find_cited(tx, document_id, clues)).map((target_id) => ({ type_code: 'cite' as const, target_id })),
    ...[...mentioned].map((target_id) => ({ type_code: 'mentions' as const, target_id })),
  ].slice(0, PROPOSALS_MAX);
  await tx.run(
    `with link as (
       select ${RELATION_TYPE('type_code')} as type_id, target_id
       from jsonb_to_recordset($2) as link (type_code text, target_id uuid)
     ),
     withdrawn as (
       delete from relations
       where source_id = $1 and status = 'proposed' and provenance = 'extraite' and run_id is not null
         and recu_id is null and date_fin is null and (type_id, target_id) not in (select * from link)
     )
     insert into relations (company_id, type_id, source_id, target_id, status, provenance, run_id)
     select $3, type_id, $1, target_id, 'proposed', 'extraite', $4 from link
     where (type_id, target_id) not in (select type_id, target_id from relations where source_id = $1)`,
    [document_id, links, tx.identity.company_id, tx.identity.run_id],
  );
  return links.length;
}

/** A name that several records share designates none of them. */
async function find_named(tx: FirmTransaction, { words, count, proper_nouns }: Clues): Promise<string[]> {
  const candidates = await tx.rows<Named>(
    `with word as (select unnest(string_to_array($1, ' ')))
     select id, label as name, payload from noeuds
     where ${MAY_BE_MENTIONED} and split_part(label_norm, ' ', 1) in (select * from word)
     union all
     select noeuds.id, variant, '{}' from noeuds_noms join noeuds on noeuds.id = noeud_id
     where ${MAY_BE_MENTIONED} and status = 'approved' and split_part(variant_norm, ' ', 1) in (select * from word)`,
    [words.join(' ')],
  );
  const bearers = new Map<string, Set<string>>();
  for (const candidate of candidates) {
    for (const name of names_of(candidate)) {
      const phrase = name.split(' ');
      const appears_in_text = phrase.length > 1 ? count(phrase) > 0 : name.length > 3 && proper_nouns.has(name);
      if (appears_in_text) bearers.set(name, (bearers.get(name) ?? new Set()).add(candidate.id));
    }
  }
  return [...bearers.values()].flatMap((ids) => (ids.size === 1 ? [...ids] : []));
}

/** A person is named by first name and surname in either order, an address by street and postcode. */
function names_of({ name, payload: { nom, prenoms, voie, code_postal } }: Named): string[] {
  if (voie && code_postal) return [normalised_text(`${voie} ${code_postal}`)];
  if (!nom) return [normalised_text(name)];
  const [first_name] = Array.isArray(prenoms) ? prenoms : [];
  return first_name ? [name, `${first_name} ${nom}`, `${nom} ${first_name}`].map(normalised_text) : [];
}

async function find_identified(tx: FirmTransaction, { identifiers }: Clues): Promise<string[]> {
  if (identifiers.length === 0) return [];
  const rows = await tx.rows<{ id: string }>(
    `select noeuds.id from noeuds_identifiants join noeuds on noeuds.id = noeud_id
     where valeur_norm in (select unnest($1::text[])) and ${MAY_BE_MENTIONED}`,
    [identifiers],
  );
  return rows.map(({ id }) => id);
}

async function find_cited(tx: FirmTransaction, document_id: string, { quoted }: Clues): Promise<string[]> {
  if (quoted.length === 0) return [];
  const rows = await tx.rows<{ id: string }>(
    `select min(id::text) as id from documents where title = any ($1) and deleted_at is null and id <> $2
     group by title having count(*) = 1`,
    [quoted, document_id],
  );
  return rows.map(({ id }) => id);
}
