import {
  COMPANY_DRAFT_CALL,
  COMPANY_SEARCH_CALL,
  type CompanyDraft,
  type CompanyProposal,
} from '#contract/directory/open-data.ts';
import { define_operation } from '../../http/operation.ts';
import { legal_form_of } from './legal-forms.ts';
import {
  is_object,
  type Json,
  number_or_null,
  objects_in,
  read_allowed_source,
  sourced,
  text_or_null,
} from './public-source.ts';

/** The public directory of companies, which needs no key. */
const ADDRESS = 'https://recherche-entreprises.api.gouv.fr/search';
const SOURCE = 'Annuaire des entreprises';
const RESULTS_DEFAULT = 10;

export const search_companies = define_operation({
  ...COMPANY_SEARCH_CALL,
  rights: 'member',
  action: 'entites_opendata.rechercher',
})
  .prepare(({ request: { recherche, limite = RESULTS_DEFAULT }, transact }) =>
    read_allowed_source(transact, ADDRESS, { q: recherche, page: 1, per_page: limite }),
  )
  .run(async ({ prepared }) => {
    if (!prepared.disponible) return { propositions: [], total_source: null, tronque: false, ...prepared };
    const propositions = objects_in(prepared.data['results']).map(company_proposal);
    const total_source = number_or_null(prepared.data['total_results']);
    const tronque = total_source !== null && total_source > propositions.length;
    return { propositions, total_source, tronque, disponible: true, motif: null };
  });

export const draft_company = define_operation({
  ...COMPANY_DRAFT_CALL,
  rights: 'member',
  action: 'entites_opendata.preparer',
})
  .prepare(({ request, transact }) =>
    read_allowed_source(transact, ADDRESS, { q: request.siren.replace(/\D/g, ''), page: 1, per_page: 1 }),
  )
  .run(async ({ request, prepared }) => {
    if (!prepared.disponible) return { brouillon: null, ...prepared };
    const siren = request.siren.replace(/\D/g, '');
    const company = objects_in(prepared.data['results']).find((result) => result['siren'] === siren);
    if (!company) return { brouillon: null, disponible: true, motif: 'Aucune entreprise ne porte ce SIREN.' };
    return { brouillon: company_draft(company_proposal(company)), disponible: true, motif: null };
  });

export function company_proposal(company: Json): CompanyProposal {
  const seat = is_object(company['siege']) ? company['siege'] : {};
  const siren = text_or_null(company['siren']);
  const form = text_or_null(company['nature_juridique']);
  return {
    siren,
    denomination: text_or_null(company['nom_raison_sociale']) ?? text_or_null(company['nom_complet']),
    sigle: text_or_null(company['sigle']),
    trade_names: trade_names_of(seat),
    forme_juridique: legal_form_of(form),
    forme_juridique_code_source: form,
    activite_code: text_or_null(company['activite_principale']),
    activite_libelle: text_or_null(company['libelle_activite_principale']),
    date_creation: text_or_null(company['date_creation']),
    siege_adresse: text_or_null(seat['adresse']),
    siege_siret: text_or_null(seat['siret']),
    // The directory doesn't give it. It could be computed from the SIREN, but not every company has one.
    tva_intra: null,
    etat_administratif: company['etat_administratif'] === 'C' ? 'cesse' : 'actif',
  };
}

function trade_names_of(seat: Json): string[] {
  const signs = Array.isArray(seat['liste_enseignes']) ? seat['liste_enseignes'] : [];
  const names = [seat['nom_commercial'], ...signs].map(text_or_null).filter((name) => name !== null);
  return [...new Set(names)].slice(0, 10);
}

const origin = { provenance: 'enrichie', source: SOURCE } as const;

/** A draft keyed by our attribute codes, ready to be created. */
function company_draft(company: CompanyProposal): CompanyDraft {
  const { payload, provenance_champs } = sourced<string>(SOURCE, {
    denomination: company.denomination,
    forme_juridique: company.forme_juridique,
    pays: 'fr',
    siren: company.siren,
    siret: company.siege_siret,
    tva_intra: company.tva_intra,
    code_naf: company.activite_code,
    date_creation: company.date_creation,
    adresse_postale: company.siege_adresse,
    etat_administratif: company.etat_administratif,
  });
  const names = { acronym: company.sigle === null ? [] : [company.sigle], alias: company.trade_names };
  const other_names = Object.entries(names).filter(([, values]) => values.length > 0);
  return {
    payload: { ...payload, ...Object.fromEntries(other_names) },
    provenance_champs: { ...provenance_champs, ...Object.fromEntries(other_names.map(([code]) => [code, origin])) },
    identifiants: Object.entries({ siren: company.siren, siret: company.siege_siret }).flatMap(([type_code, valeur]) =>
      valeur === null ? [] : [{ type_code, valeur, ...origin }],
    ),
    siege:
      company.siege_adresse === null
        ? null
        : { label: company.siege_adresse, relation_type_code: 'siege_a', ...origin },
    ...origin,
  };
}
