import { normalised_text } from '../../database/normalised-text.ts';
import type { FirmTransaction } from '../../database/transaction.ts';
import type { Clues } from './mentions.ts';

const PROPOSALS_MAX = 50;

type Named = { id: string; name: string; payload: Record<string, unknown> };
type Link = { type_code: 'mentions' | 'cite'; target_id: string };

const RELATION_TYPE = (code: string) => `(select id from types_relations where code = ${code} and company_id is null)`;
const MAY_BE_MENTIONED = `noeuds.deleted_at is null and noeuds.type_id = any (array(
  select nature_cible_id from applicabilite_relations where type_id = ${RELATION_TYPE(`'mentions'`)}
))`;

/**
 * Proposes "mentions" to the records whose full name or identifier appears in the text, and "cite" to the documents
 * whose title appears in it between quotation marks: a common title only if both belong to one matter. No record is
 * created. Earlier proposals of runs that the text no longer supports are withdrawn; what a person has approved, refused
 * or ended is left alone.
 */
export async function propose_links(
  tx: FirmTransaction,
  document_id: string,
  clues: Clues,
  named: readonly string[],
): Promise<number> {
  const mentioned = new Set([...(await find_identified(tx, clues)), ...named]);
  const links: Link[] = [
    ...(await find_cited(tx, document_id, clues)).map((target_id) => ({ type_code: 'cite' as const, target_id })),
    ...[...mentioned].map((target_id) => ({ type_code: 'mentions' as const, target_id })),
  ].slice(0, PROPOSALS_MAX);
  await tx.run(
    `with link as (
       select ${RELATION_TYPE('type_code')} as type_id, target_id
       from jsonb_to_recordset($2) as link (type_code text, target_id uuid)
       where target_id in (select id from noeuds where deleted_at is null)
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

/** The records of which the text holds the first word of a name: by each of their names, the ids of its bearers. */
export async function read_named(tx: FirmTransaction, { words }: Clues): Promise<Map<string, Set<string>>> {
  const candidates = await tx.rows<Named>(
    `with word as (select unnest(string_to_array($1, ' ')))
     select id, label as name, payload from noeuds
     where ${MAY_BE_MENTIONED} and split_part(label_norm, ' ', 1) in (select * from word)
     union all
     select noeuds.id, variant, '{}' from noeuds_noms join noeuds on noeuds.id = noeud_id
     where ${MAY_BE_MENTIONED} and status = 'approved' and split_part(variant_norm, ' ', 1) in (select * from word)`,
    [words],
  );
  const bearers = new Map<string, Set<string>>();
  for (const candidate of candidates) {
    for (const name of names_of(candidate)) bearers.set(name, (bearers.get(name) ?? new Set()).add(candidate.id));
  }
  return bearers;
}

/** Before a blank these aren't a whole first name: "Jean Pierre", "Dr Paul". */
const PART_OF_NAME =
  /^(?:jean|marie|anne|pierre|paul|louis|charles|fran[cç]ois|marc|rose|maria|juan|jos[eé]|jo[aã]o|m[ou]{1,2}hamm?[ae]d|abdel|monsieur|madame|ma[iî]tre|mlle|\S{1,3}\.?)\s/i;

/** A person is named by first name and surname in either order, an address by street and postcode. */
function names_of({ name, payload: { nom, prenoms, voie, code_postal } }: Named): string[] {
  if (voie && code_postal) return [normalised_text(`${voie} ${code_postal}`)];
  if (!nom) return [normalised_text(name)];
  const [first_names] = Array.isArray(prenoms) ? prenoms : [];
  // Some enter all of them at once: "Solène, Anne" as an identity card has them, or "Solène Anne".
  const entered = String(first_names ?? '')
    .replace(/,.*/, '')
    .trim();
  if (!entered) return [];
  const usual = PART_OF_NAME.test(entered) ? entered : entered.replace(/\s.*/, '');
  // After the surname, the usual one alone also begins other people's names: "Nguyen Ngoc Lan", "Nguyen Ngoc Mai".
  return [name, `${entered} ${nom}`, `${nom} ${entered}`, `${usual} ${nom}`].map(normalised_text);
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

/** "Bail du 3 mai 2019" and "Protocole Vidal" name one paper, "Contrat de travail" and "Pièce 12" one of each client. */
const NAMES_ONE_PAPER = /\d{3}|[^\p{L}]\p{Lu}\p{Ll}/u;

async function find_cited(tx: FirmTransaction, document_id: string, { quoted }: Clues): Promise<string[]> {
  if (quoted.length === 0) return [];
  const rows = await tx.rows<{ id: string }>(
    `select min(id::text) as id from documents
     where title = any ($1) and deleted_at is null and id <> $2 and (title = any ($3) or id in (
       select its.document_id from documents_dossiers as its join documents_dossiers as own using (dossier_id)
       where own.document_id = $2
     ))
     group by title having count(*) = 1`,
    [quoted, document_id, quoted.filter((title) => NAMES_ONE_PAPER.test(title))],
  );
  return rows.map(({ id }) => id);
}
