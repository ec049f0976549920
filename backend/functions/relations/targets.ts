/*
 * Proposes what a relation can point to, either for one relation type or for a row and a table.
 * Both ways work out the natures allowed at the other end, pass them to `find_targets`, and
 * request one result more than the limit to learn whether there are more. The row variant also
 * reads which types can link the two sides and attaches them to each target. Problems that don't
 * prevent an answer are returned as `degradations`.
 */
import {
  RELATION_TABLE_TARGETS_CALL,
  RELATION_TARGETS_CALL,
  RELATION_TARGETS_MAX,
  RELATION_TYPES_PER_TARGET_MAX,
  type RelationTableTargetsResponse,
  type RelationTargetsRequest,
} from '#contract/directory/relation-reads.ts';
import { normalised_text } from '../../database/normalised-text.ts';
import type { FirmTransaction } from '../../database/transaction.ts';
import { define_operation } from '../../http/operation.ts';
import { refuse } from '../../http/refusals.ts';
import { find_resource, natures_of_table } from './entity-tables.ts';
import { find_targets } from './find-targets.ts';

/** Shorter terms would find nearly everything. */
const TERM_MIN = 2;

const action = 'relations.cibles';

/** What a relation of one type can point to. */
export const targets_of_type = define_operation({
  ...RELATION_TARGETS_CALL,
  // Claims only bodies that name a relation type.
  when: (body) => 'type_code' in body,
  rights: 'member',
  action,
}).run(async ({ request: { type_code, terme, limite = RELATION_TARGETS_MAX }, tx }) => {
  // The inner joins give no row for an unknown code, nor for a type without any declared pair of
  // natures; both end in the refusal below.
  const natures = await tx.rows<{ code: string }>(
    `select distinct cible.code from types_relations as type
     join applicabilite_relations on type_id = type.id join types_entites as cible on cible.id = nature_cible_id
     where type.code = $1`,
    [type_code],
  );
  if (natures.length === 0) throw refuse('hors_contrat', `Le type de relation « ${type_code} » n’existe pas.`);
  const found = await find_targets(
    tx,
    natures.map(({ code }) => code),
    terme,
    limite + 1,
  );
  // With a limit of 20, 21 results are requested: a 21st sets `tronque` and is not returned.
  return { cibles: found.slice(0, limite), tronque: found.length > limite };
});

/**
 * Either member can be null: the nature when nothing tells it, the node when the row has none.
 */
type Row = { nature: string | null; noeud_id: string | null };
/**
 * `nature` is that of the target, used to match options with targets and then removed by
 * `types_of`.
 */
type Option = RelationTableTargetsResponse['cibles'][number]['types'][number] & { nature: string };

/** What a row of a table can be related to in another table, with the relation types that can link the two. */
export const targets_of_row = define_operation({
  ...RELATION_TABLE_TARGETS_CALL,
  rights: 'member',
  action,
}).run(async ({ request, tx }) => {
  const { ressource = '', table = '', terme, limite = RELATION_TARGETS_MAX } = request;
  const resource = find_resource(ressource);
  const natures = natures_of_table(table);
  const ligne = await find_row(tx, request);
  // When the row's own nature is unknown, any nature of the resource may apply, so the options
  // cover them all.
  const row_natures = ligne.nature === null ? resource.natures : [ligne.nature];
  const options = await read_options(tx, row_natures, natures);
  // Checked before the search, so a pair that nothing can link is refused even when the term is
  // too short.
  if (options.length === 0) {
    throw refuse('sans_type', 'Aucun type de relation n’est déclaré entre cette ligne et cette table.');
  }
  // Measured on the normalised term, the form that `find_targets` searches with. A short term
  // gives an empty list and a degradation, not an error.
  const is_short = normalised_text(terme).length < TERM_MIN;
  const found = is_short ? [] : await find_targets(tx, natures, terme, limite + 1);
  // A row is not offered as its own target. The extra result requested above can take its place,
  // so the page may still be full.
  const others = found.filter(({ noeud_id }) => noeud_id !== ligne.noeud_id).slice(0, limite);
  // Returns the full list, because the degradations below compare its length with the limit that
  // the response is cut to.
  const types_of = (nature: string) =>
    options.filter((option) => option.nature === nature).map(({ nature: _, ...type }) => type);
  return {
    warnings: resource.warnings,
    ligne,
    cibles: others.map((target) => ({
      ...target,
      ref_id: RECORDS.includes(target.nature_code) ? target.noeud_id : null,
      types: types_of(target.nature_code).slice(0, RELATION_TYPES_PER_TARGET_MAX),
    })),
    tronque: found.length > limite,
    degradations: [
      ...(is_short ? [{ code: 'TERME_TROP_COURT' as const }] : []),
      ...(request.ligne_id && ligne.noeud_id === null ? [{ code: 'LIGNE_SANS_NOEUD' as const }] : []),
      ...others
        .filter(({ nature_code }) => types_of(nature_code).length > RELATION_TYPES_PER_TARGET_MAX)
        .map(({ noeud_id }) => ({ code: 'RELATIONS_TYPES_PAR_CIBLE_MAX' as const, noeud_id })),
    ].slice(0, RELATION_TARGETS_MAX),
  };
});

/** Natures whose records have an id of their own, which is that of their node. */
const RECORDS = ['document', 'dossier'];

/** One in the trash is found too: it has its node, and whoever adds a relation to it is told why that is refused. */
async function find_row(tx: FirmTransaction, { ligne_id, nature_ligne }: RelationTargetsRequest): Promise<Row> {
  // A row without an id has only the nature that the caller states. Its null node equals no
  // target, so nothing is filtered out.
  if (ligne_id === undefined) return { nature: nature_ligne ?? null, noeud_id: null };
  const row = await tx.row<Row>(
    `select code as nature, noeuds.id as noeud_id from noeuds join types_entites on types_entites.id = type_id
     where noeuds.id = $1`,
    [ligne_id],
  );
  // An unknown id is no error here; the caller falls back to the resource's natures and reports
  // LIGNE_SANS_NOEUD.
  return row ?? { nature: null, noeud_id: null };
}

/** The relation types between two groups of natures, from the row's side. A symmetric type is listed once. */
function read_options(tx: FirmTransaction, row_natures: readonly string[], natures: readonly string[]) {
  // The lateral join turns each declared pair into two, one seen from either end, and the joins
  // keep those whose near end is the row. If a type reads "conjoint de" both ways, its two sides
  // differ only in `sens`; `distinct on` keeps the first, and `sens desc` makes that 'sortant'.
  // The sort must begin with the `distinct on` columns.
  return tx.rows<Option>(
    `select distinct on (libelle, type_code, nature) type.code as type_code, sens, left(libelle, 256) as libelle,
       autre.code as nature
     from applicabilite_relations as lien
     join types_relations as type on type.id = type_id
     cross join lateral (
       values ('sortant', label_forward, nature_source_id, nature_cible_id),
         ('entrant', label_reverse, nature_cible_id, nature_source_id)
     ) as side (sens, libelle, ligne_id, autre_id)
     join types_entites as ligne on ligne.id = side.ligne_id and ligne.code = any ($1)
     join types_entites as autre on autre.id = side.autre_id and autre.code = any ($2)
     order by libelle, type_code, nature, sens desc`,
    [row_natures, natures],
  );
}
