/*
 * Pages through assigned values or whole vocabularies with a cursor instead of an offset. The
 * chosen select is wrapped in a query that sorts by kind, label and id, and the cursor holds those
 * three values from the last line shown. The sort, the row comparison and `read_cursor` must
 * therefore keep the same order.
 */
import {
  CLASSIFICATION_LIST_CALL,
  type ClassificationValue,
  type ResourceRef,
} from '#contract/classification/assignments.ts';
import type { ClassificationKind } from '#contract/kit/text-patterns.ts';
import { define_operation } from '../../http/operation.ts';
import { refuse } from '../../http/refusals.ts';
import { IS_PROTECTED, VOCABULARIES } from '../../processing/classification/vocabularies.ts';

/** Lists the values assigned to records or, when no record is given, the vocabularies themselves. */
export const lister = define_operation({
  ...CLASSIFICATION_LIST_CALL,
  rights: 'member',
  action: 'classement.lister',
}).run(async ({ request: { ressource, ressources, limite, curseur }, tx }) => {
  // A single `ressource` wins over the list. An empty list still counts as records and gives no
  // lines, whereas leaving both out lists the vocabularies.
  const records = ressource ? [ressource] : ressources;
  // `$5` is bound only with records, since the vocabulary select doesn't mention it. One line
  // beyond the limit is fetched to learn whether another page follows.
  const listed = await tx.rows<ClassificationValue & { place: string }>(
    `select * from (${records ? assigned_values(records) : VOCABULARY_VALUES}) as value
     where $1::text is null or (classement, libelle, place) > ($1, $2, $3::uuid)
     order by classement, libelle, place limit $4`,
    [
      ...(curseur === undefined ? [null, null, null] : read_cursor(curseur)),
      limite + 1,
      ...(records ? [records.flatMap((record) => Object.values(record))] : []),
    ],
  );
  const page = listed.slice(0, limite);
  // With a limit of 2 and three lines fetched, the second line becomes the cursor; with two
  // fetched, there is no next page.
  const last = listed.length > limite ? page.at(-1) : undefined;
  return {
    valeurs: page.map(({ place: _, ...value }) => value),
    curseur_suivant: last ? [last.classement, last.place, last.libelle].join(' ') : null,
  };
});

/** Decodes the position after which the next page begins. */
function read_cursor(cursor: string) {
  // The label comes last because it may contain spaces, and the `s` flag lets it contain line
  // breaks too.
  const [, kind, place, label] =
    /^(categories|etiquettes) ([0-9a-f]{8}(?:-[0-9a-f]{4}){3}-[0-9a-f]{12}) (.*)$/s.exec(cursor) ?? [];
  if (kind === undefined) throw refuse('invalid_input', 'Ce curseur ne vient pas d’une page précédente.');
  return [kind, label, place];
}

const VOCABULARY_VALUES = `
  select 'categories' as classement, id as valeur_id, label as libelle, description, id as place from taxonomie_categories
  union all select 'etiquettes', id, label, null, id from etiquettes`;

/**
 * The key of the first record decides the column for all of them, so a list must not mix rows and
 * nodes.
 */
function assigned_values([record]: ResourceRef[]): string {
  const name = Object.keys(record ?? {})[0] ?? '';
  const column = name === 'ligne_id' ? 'ligne_id' : 'noeud_id';
  const values_of = (kind: ClassificationKind) => {
    const { assignments, value_id } = VOCABULARIES[kind];
    return `select '${kind}' as classement, ${value_id} as valeur_id, libelle, provenance, id as assignation_id,
      approbation, ${IS_PROTECTED} as protegee, approuvee_par, approuvee_le,
      jsonb_build_object('${name}', ${column}) as ressource, id as place
      from ${assignments} where recu_id is null and ${column} = any ($5)`;
  };
  return `${values_of('categories')} union all ${values_of('etiquettes')}`;
}
