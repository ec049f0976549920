import type { Operation } from '../../http/operation.ts';
import { attribute_profile } from './attribute-profile.ts';
import { civilities } from './civilities.ts';
import { approve_label, list_variants, reject_label, set_label } from './concept-label-variants.ts';
import { concept_labels } from './concept-labels.ts';
import { create_entity } from './create.ts';
import { detect_duplicates } from './detect-duplicates.ts';
import { graph } from './graph.ts';
import { attribute_history } from './history.ts';
import { change_legal_system, propose_legal_system } from './legal-system.ts';
import { life_state } from './life-state.ts';
import { modify_attribute } from './modify-attribute.ts';
import { list_names, manage_name, propose_name } from './name-variants.ts';
import { natures } from './natures.ts';
import { open_record, read_identifiers } from './record-reads.ts';
import { salutation } from './salutation.ts';
import { search_entities } from './search.ts';
import { reveal_sensitive } from './sensitive-values.ts';
import { purge_node, restore_node, trash_node } from './trash.ts';
import { add_value, update_value } from './vocabulary-values.ts';

export const ENTITES: Operation[] = [
  natures,
  attribute_profile,
  concept_labels,
  list_variants,
  set_label,
  approve_label,
  reject_label,
  search_entities,
  detect_duplicates,
  create_entity,
  modify_attribute,
  open_record,
  read_identifiers,
  life_state,
  attribute_history,
  reveal_sensitive,
  propose_legal_system,
  change_legal_system,
  civilities,
  salutation,
  list_names,
  manage_name,
  propose_name,
  trash_node,
  restore_node,
  purge_node,
  add_value,
  update_value,
  graph,
];
