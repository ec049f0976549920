import {
  annuaire_open_record,
  EntitesCapabilityError,
  entites_creer,
  entites_evaluer_cycle_de_vie,
  entites_historique_attributs,
  entites_modifier_attribut,
  entites_natures,
  entites_rechercher,
  entites_reveler_sensible,
} from './directory.ts';

type WriterInputs = Readonly<Record<string, unknown>>;

/** By the name of a declared writer: what a record sheet runs when a field of the directory is edited. */
export const entity_attribute_writer_adapters = {
  'directory.update_entity_attribute': ({ noeud_id, attribut_code, valeur }: WriterInputs) =>
    entites_modifier_attribut({ noeud_id: String(noeud_id), attribut_code: String(attribut_code), valeur }),
};

/** The whole client, for those who look a function up by its name. */
export const directory_client = {
  EntitesCapabilityError,
  annuaire_open_record,
  entites_creer,
  entites_evaluer_cycle_de_vie,
  entites_historique_attributs,
  entites_modifier_attribut,
  entites_natures,
  entites_rechercher,
  entites_reveler_sensible,
  entity_attribute_writer_adapters,
};
