/*
 * Answers questions about legal systems: the chain of one system, the system of a payload, the
 * systems known, and the attribute profile of a nature. The first two hand the request straight to
 * the vocabulary helpers. The last two read rows, build one label query per row and join the
 * labels back by position, so rows, queries and labels must stay in the same order.
 */
import {
  APPLICABLE_LEGAL_SYSTEMS_PROCEDURE,
  KNOWN_LEGAL_SYSTEMS_PROCEDURE,
  LEGAL_SYSTEM_FOR_PAYLOAD_PROCEDURE,
  LOCALIZED_PROFILE_PROCEDURE,
  type LocalizedProfileResponse,
} from '#contract/directory/legal-systems.ts';
import { packs_of } from '../../database/vocabulary/attribute-profile.ts';
import { read_concept_labels } from '../../database/vocabulary/concept-labels.ts';
import { legal_system_chain, legal_system_of, UNIVERSAL_SYSTEM } from '../../database/vocabulary/legal-systems.ts';
import { define_operation } from '../../http/operation.ts';

export const applicable_legal_systems = define_operation({
  ...APPLICABLE_LEGAL_SYSTEMS_PROCEDURE,
  rights: 'member',
}).run(({ request, tx }) => legal_system_chain(tx, request.p_code));

export const legal_system_for_payload = define_operation({
  ...LEGAL_SYSTEM_FOR_PAYLOAD_PROCEDURE,
  rights: 'member',
}).run(({ request, tx }) => legal_system_of(tx, request.p_payload));

export const known_firm_legal_systems = define_operation({
  ...KNOWN_LEGAL_SYSTEMS_PROCEDURE,
  rights: 'member',
}).run(async ({ request, tx }) => {
  // False sorts before true, so `code <> 'fr'` puts French first and the rest follow by code: be,
  // fr, lu come out as fr, be, lu. The universal system is left out.
  const systems = await tx.rows<{ code: string }>(
    'select code from systemes_juridiques where code <> $1 order by code <> $2, code',
    [UNIVERSAL_SYSTEM, 'fr'],
  );
  const queries = systems.map(({ code }) => ({ kind: 'legal_system', source_id: code, system: null }));
  const labels = await read_concept_labels(tx, queries, request.p_language);
  // A system without a label is shown by its code, so a gap in the vocabulary does not drop it
  // from the list.
  return systems.map(({ code }, index) => ({ code, label: labels[index]?.label ?? code }));
});

/**
 * The query yields no label, and the response has no `id`: the id serves only to look up the label
 * and is removed before returning.
 */
type ProfileRow = Omit<LocalizedProfileResponse[number], 'label'> & { id: string };

/** A nature's attribute profile, with the labels of a legal system and a language. */
export const localized_attribute_profile = define_operation({
  ...LOCALIZED_PROFILE_PROCEDURE,
  rights: 'member',
}).run(async ({ request, tx }) => {
  const { p_nature_code, p_system, p_language } = request;
  // With `||` the right side wins, so a profile overrides its attribute key by key:
  // `{"min":1,"max":5}` with `{"max":3}` becomes `{"min":1,"max":3}`. Only packs derived from the
  // chain of `p_system` are included.
  const rows = await tx.rows<ProfileRow>(
    `select profil.id, attribut.code, pack, origine, obligatoire,
       attribut.contraintes || profil.contraintes as contraintes
     from profils_attributs as profil
     join types_attributs as attribut on attribut.id = attribut_id
     join types_entites as nature on nature.id = nature_id
     where nature.code = $1 and pack = any ($2)
     order by ordre, attribut.code`,
    [p_nature_code, packs_of(await legal_system_chain(tx, p_system))],
  );
  // An empty `p_system` is sent as null, the same as an absent one.
  const queries = rows.map(({ id }) => ({ kind: 'attribute_applicability', source_id: id, system: p_system || null }));
  const labels = await read_concept_labels(tx, queries, p_language);
  return rows.map(({ id: _, ...row }, index) => ({ ...row, label: labels[index]?.label ?? row.code }));
});
