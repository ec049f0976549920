import {
  COMPARED_VALUE_MAX,
  DEDUPLICATABLE_NATURES,
  ENTITY_SEARCH_CALL,
  type EntitySearchRequest,
  type EntitySearchResponse,
  FOUND_DESIGNATION_MAX,
} from '#contract/directory/entity-creation.ts';
import { cut_text } from '#contract/kit/text-limits.ts';
import { normalised_text } from '../../database/normalised-text.ts';
import type { FirmTransaction } from '../../database/transaction.ts';
import { define_operation } from '../../http/operation.ts';
import { type ContactChannel, comparable_contact, comparable_identifier } from './comparable-values.ts';

type Hit = EntitySearchResponse['resultats'][number];
type IgnoredKey = EntitySearchResponse['cles_ignorees'][number];

const RESULTS_DEFAULT = 20;
/** Maximum number of entities per criterion. */
const SCANNED_MAX = 200;

const HIT = `noeuds.id as noeud_id, type.code as nature, statut, noeuds.label as designation`;
const HIT_SOURCE =
  'join noeuds on noeuds.id = noeud_id and deleted_at is null join types_entites as type on type.id = type_id';

/** Entities that share an identifier or a contact with what is asked, or whose name holds or resembles it. */
export const search_entities = define_operation({
  ...ENTITY_SEARCH_CALL,
  rights: 'member',
  action: 'entites.rechercher',
}).run(async ({ request, tx }) => {
  const natures = request.nature ? [request.nature] : [...DEDUPLICATABLE_NATURES];
  const type_ids = await tx.rows<{ id: string }>('select id from types_entites where code = any ($1)', [natures]);
  const scope = type_ids.map(({ id }) => id);

  const found: Hit[] = [];
  const cles_evaluees: string[] = [];
  const cles_ignorees: IgnoredKey[] = [];
  let scan_plafonne = false;
  for (const { cle, comparable, find } of criteria(tx, scope, request)) {
    if (comparable === '') {
      cles_ignorees.push({ cle, motif: cle === 'designation' ? 'normalisation_indisponible' : 'forme_invalide' });
      continue;
    }
    const hits = await find(comparable);
    cles_evaluees.push(cle);
    scan_plafonne ||= hits.length >= SCANNED_MAX;
    found.push(...hits);
  }
  const distinct = [...new Map(found.toReversed().map((hit) => [hit.noeud_id, hit])).values()].toReversed();
  const limit = request.limite ?? RESULTS_DEFAULT;
  return {
    resultats: distinct.slice(0, limit).map(shortened),
    tronque: distinct.length > limit,
    scan_plafonne,
    cles_evaluees,
    cles_ignorees,
    recherche_par_designation: natures.map((nature) => ({ nature, disponible: true, motif: null })),
  };
});

/** Cut here and not in SQL, which counts an emoji as one where the contract counts two. */
const shortened = (hit: Hit): Hit => ({
  ...hit,
  designation: hit.designation && cut_text(hit.designation, FOUND_DESIGNATION_MAX),
  valeur_confrontee: cut_text(hit.valeur_confrontee, COMPARED_VALUE_MAX),
});

/** The search criteria, the most reliable first; `comparable` is empty when a criterion has nothing to compare. */
function criteria(
  tx: FirmTransaction,
  scope: string[],
  { identifiant, courriel, telephone, designation }: EntitySearchRequest,
) {
  const contact = (cle: string, channel: ContactChannel, value: string) => ({
    cle,
    comparable: comparable_contact(channel, value),
    find: (comparable: string) => by_contact(tx, scope, cle, channel, comparable),
  });
  return [
    ...(identifiant
      ? [
          {
            cle: identifiant.type_code,
            comparable: comparable_identifier(identifiant.valeur),
            find: (comparable: string) => by_identifier(tx, scope, identifiant.type_code, comparable),
          },
        ]
      : []),
    ...(courriel ? [contact('courriel', 'email', courriel)] : []),
    ...(telephone ? [contact('telephone', 'telephone', telephone)] : []),
    ...(designation
      ? [
          {
            cle: 'designation',
            comparable: normalised_text(designation),
            find: (comparable: string) => by_name(tx, scope, comparable),
          },
        ]
      : []),
  ];
}

const by_identifier = (tx: FirmTransaction, scope: string[], type_code: string, comparable: string) =>
  tx.rows<Hit>(
    `select ${HIT}, type_code as cle, valeur as valeur_confrontee from noeuds_identifiants ${HIT_SOURCE}
     where type_code = $2 and valeur_norm = $3 and type_id = any ($1) order by date_fin is not null, noeud_id limit $4`,
    [scope, type_code, comparable, SCANNED_MAX],
  );

const by_contact = (tx: FirmTransaction, scope: string[], cle: string, channel: string, comparable: string) =>
  tx.rows<Hit>(
    `select ${HIT}, $2 as cle, valeur as valeur_confrontee from noeuds_coordonnees ${HIT_SOURCE}
     where canal = $3 and valeur_norm = $4 and type_id = any ($1) order by noeud_id limit $5`,
    [scope, cle, channel, comparable, SCANNED_MAX],
  );

const by_name = (tx: FirmTransaction, scope: string[], comparable: string) =>
  tx.rows<Hit>(
    `select ${HIT}, 'designation' as cle, coalesce(
       (select variant from noeuds_noms as autre where autre.noeud_id = noeuds.id and variant_norm = nom limit 1),
       noeuds.label) as valeur_confrontee
     from entites_par_nom($2, $3, $1) ${HIT_SOURCE} order by ressemblance desc, noeuds.label, noeud_id`,
    [scope, comparable, SCANNED_MAX],
  );
