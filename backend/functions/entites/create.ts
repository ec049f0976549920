/*
 * Creates an entity together with its names, contacts and identifiers, in the request's
 * transaction. The nature and the legal system select a profile of attributes, which drives the
 * rest: contacts are sorted into attributes, values are checked, and keys are derived to look for
 * duplicates. Only then are rows written, the node first and the side tables after it. If
 * `correct_made_record` reports that it has dealt with the record, the inserts are skipped and the
 * same answer is returned.
 */
import { ENTITY_CREATE_CALL, type EntityCreateRequest } from '#contract/directory/entity-creation.ts';
import type { Identity } from '../../database/transaction.ts';
import type { ProfileAttribute } from '../../database/vocabulary/attribute-profile.ts';
import { legal_system_of } from '../../database/vocabulary/legal-systems.ts';
import { inserer } from '../../database/write.ts';
import { define_operation } from '../../http/operation.ts';
import { creation_id } from '../../http/repeated-creation.ts';
import type { Values } from './attribute-values.ts';
import { comparable_contact } from './comparable-values.ts';
import { channel_of, check_duplicates, keys_of } from './duplicate-check.ts';
import { correct_made_record } from './made-record.ts';
import { find_nature, profile_in } from './nature-profile.ts';
import { identifier_row, insert_rows, name_columns, name_row, payload_of, write_side_tables } from './node-rows.ts';
import { checked_record } from './record-values.ts';

const PROVENANCES = {
  creation: 'manuelle',
  edition: 'manuelle',
  enrichissement_open_data: 'enrichie',
  import: 'importee',
} as const;

export const create_entity = define_operation({
  ...ENTITY_CREATE_CALL,
  rights: 'member',
  action: 'entites.creer',
}).run(async ({ request, identity, headers, backend, tx }) => {
  const id = creation_id({ identity, headers });
  const nature = await find_nature(tx, request.nature);
  // Read from the raw payload, because the profile that checks the payload depends on the legal
  // system.
  const legal_system = await legal_system_of(tx, request.payload);
  const profile = await profile_in(tx, nature.id, legal_system);
  const { given, coordonnees, identifiants } = sort_contacts(profile, request);

  // The keys are built from checked values, so the search for duplicates sees them as they will be
  // stored. Both steps precede the first insert.
  const values = await checked_record(tx, profile, given);
  const keys = keys_of(profile, values, { ...request, coordonnees, identifiants });
  const doublons = await check_duplicates(tx, nature.id, keys, request.acquittement, id);

  const { statut, provenance } = initial_status(identity, request);
  const answer = {
    noeud_id: id,
    nature: nature.code,
    statut,
    provenance,
    doublons,
    coordonnees_creees: keys.contacts.length,
    identifiants_crees: keys.identifiers.length,
  };
  const names = other_names(profile, values);
  const node = { id, type_id: nature.id, legal_system, profile, values, names };
  // The answer is complete at this point because this path returns it without reaching the inserts
  // below.
  if (await correct_made_record(tx, backend.secrets, node)) return answer;

  await inserer(tx, 'noeuds', {
    id,
    type_id: nature.id,
    statut,
    provenance,
    legal_system,
    created_by: identity.user_id,
    ...name_columns(values),
    payload: payload_of(profile, values),
  });
  // Only null and missing values are left out; `false` and 0 are real values and are kept.
  const filled = profile.filter(({ code }) => (values[code] ?? null) !== null);
  await write_side_tables(tx, backend.secrets, { id, profile, values }, filled);
  await insert_rows(tx, 'noeuds_noms', id, names);
  await insert_rows(tx, 'noeuds_coordonnees', id, coordonnees.map(contact_row));
  await insert_rows(
    tx,
    'noeuds_identifiants',
    id,
    identifiants.map(({ type_code, valeur, pays }) => identifier_row(type_code, valeur, pays ?? null)),
  );
  return answer;
});

/** A record created by an external assistant is only a proposal. */
function initial_status({ channel }: Identity, { chemin }: EntityCreateRequest) {
  // The path of entry sets the provenance. Through the 'mcp' channel, 'creation' gives 'inferee'
  // instead of 'manuelle', since nobody typed the values, while 'import' remains 'importee'.
  const provenance = PROVENANCES[chemin];
  if (channel !== 'mcp') return { statut: 'validee', provenance } as const;
  return { statut: 'candidate', provenance: provenance === 'manuelle' ? 'inferee' : provenance } as const;
}

/** Moves contacts and identifiers into the record's attributes where one fits; the others are stored separately. */
function sort_contacts(profile: readonly ProfileAttribute[], request: EntityCreateRequest) {
  // A copy, since `take` writes into it and the request must keep its original payload.
  const given = { ...request.payload };
  const take = (attribute: ProfileAttribute | undefined, valeur: string) => {
    if (attribute) given[attribute.code] = valeur;
    return attribute !== undefined;
  };
  // Looks at `given` at the time of the call, so an attribute filled by `take` is no longer free.
  // With two e-mail addresses and one e-mail attribute, the first fills the attribute and the
  // second remains a separate contact.
  const is_free = ({ code }: ProfileAttribute) => (given[code] ?? '') === '';
  const coordonnees = (request.coordonnees ?? []).filter(
    ({ canal, valeur }) =>
      !take(
        profile.find((attribute) => channel_of(attribute) === canal && is_free(attribute)),
        valeur,
      ),
  );
  // An identifier needs an attribute with its very code, whereas a contact goes to the first free
  // attribute of its channel.
  const identifiants = (request.identifiants ?? []).filter(
    ({ type_code, valeur }) =>
      !take(
        profile.find(
          (attribute) => attribute.miroir === 'identifiant' && attribute.code === type_code && is_free(attribute),
        ),
        valeur,
      ),
  );
  return { given, coordonnees, identifiants };
}

const NAME_KINDS = ['translation', 'transliteration', 'former', 'acronym'];

/** The code of an attribute that holds alternative names gives their kind. */
const other_names = (profile: readonly ProfileAttribute[], values: Values) =>
  profile
    .filter(({ stockage }) => stockage === 'name_variant')
    .flatMap(({ code }) => {
      const names = Array.isArray(values[code]) ? values[code] : [];
      // A code outside the known kinds is stored as 'alias', while an attribute coded 'acronym'
      // keeps that kind.
      return names.map((name) => name_row(String(name), NAME_KINDS.includes(code) ? code : 'alias'));
    });

/**
 * Keeps the contact as given beside a form made for comparison: "+33 6 12 34 56 78" and "06 12 34
 * 56 78" both get the `valeur_norm` "0612345678".
 */
const contact_row = ({ canal, valeur, usage_code, rang }: NonNullable<EntityCreateRequest['coordonnees']>[number]) => ({
  canal,
  valeur,
  valeur_norm: comparable_contact(canal, valeur),
  usage_code: usage_code || null,
  rang: rang ?? 0,
});
