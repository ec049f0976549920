/*
 * Reads attribute changes from the provenance of cell values, where each row carries a version
 * number. A change is a row joined to the version just before it in the same cell, which supplies
 * the former value. The request picks a mode, the query fetches one line more than asked to detect
 * a cut, and the raw values become text last.
 */
import { value_text } from '#contract/directory/designations.ts';
import { ATTRIBUTE_HISTORY_CALL, type AttributeHistoryLine } from '#contract/directory/entity-records.ts';
import { normalised_text } from '../../database/normalised-text.ts';
import { define_operation } from '../../http/operation.ts';
import { ATTRIBUTE_HISTORY_TABLE } from './node-rows.ts';

/**
 * Applies only when the request gives no limit.
 */
const LINES_DEFAULT = 100;

/**
 * Values leave the database untyped and turn into text in shown_value.
 */
type HistoryRow = Omit<AttributeHistoryLine, 'valeur_avant' | 'valeur_apres'> & {
  valeur_avant: unknown;
  valeur_apres: unknown;
};

/**
 * The changes of one record, or the changes whose former value contains a text. Initial values do not count as changes.
 */
export const attribute_history = define_operation({
  ...ATTRIBUTE_HISTORY_CALL,
  rights: 'member',
  action: 'entites.historique_attributs',
}).run(async ({ request: { noeud_id, recherche, limite = LINES_DEFAULT }, tx }) => {
  // Must have the shape that the SQL gives to the former value: lower case, no accents, each run
  // of punctuation or spaces as one space. Otherwise the match fails.
  const wanted = normalised_text(recherche ?? '');
  // A record id takes precedence in the mode, but a text sent with it still narrows the lines.
  // With neither, no query runs, which avoids listing the changes of every record.
  const mode = noeud_id !== undefined ? 'consultation' : wanted !== '' ? 'recherche' : 'aucun_critere';
  const rows =
    mode === 'aucun_critere'
      ? []
      : await tx.rows<HistoryRow>(
          `select cell.id, cell.row_id as noeud_id, attribut.code as attribut_code,
             former.value as valeur_avant, cell.value as valeur_apres,
             cell.value_state = 'not_included' as masque, cell.actor_id as actor, cell.created_at,
             case cell.canal when 'mcp' then 'mcp' when 'system' then 'pipeline' else 'app' end as origin
           from cell_value_provenance as cell
           join noeuds on noeuds.id = cell.row_id and noeuds.deleted_at is null
           join types_attributs as attribut on attribut.id = cell.field_id
           left join cell_value_provenance as former
             on former.row_id = cell.row_id and former.field_id = cell.field_id and former.version = cell.version - 1
           where cell.table_id = $1 and ($2::uuid is null or cell.row_id = $2) and cell.created_at > noeuds.created_at
             and ($3 = '' or regexp_replace(lower(unaccent(former.value #>> '{}')), '[^[:alnum:]]+', ' ', 'g')
               like '%' || $3 || '%')
           order by cell.created_at desc, attribut.code limit $4`,
          [ATTRIBUTE_HISTORY_TABLE, noeud_id, wanted, limite + 1],
        );
  // With a limit of 100, a 101st row is dropped here and only makes tronque true.
  const lignes = rows.slice(0, limite).map((row) => ({
    ...row,
    valeur_avant: shown_value(row.valeur_avant),
    valeur_apres: shown_value(row.valeur_apres),
  }));
  return { mode, lignes, nb: lignes.length, tronque: rows.length > limite, limite, seuil: null };
});

/**
 * A list becomes one line, its items joined by commas.
 */
function shown_value(value: unknown): string | null {
  return Array.isArray(value) ? value.map(value_text).join(', ') : value_text(value);
}
