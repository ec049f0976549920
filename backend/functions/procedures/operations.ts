import type { Operation } from '../../http/operation.ts';
import { creer_dossier } from './creer-dossier.ts';
import {
  applicable_legal_systems,
  known_firm_legal_systems,
  legal_system_for_payload,
  localized_attribute_profile,
} from './legal-systems.ts';
import { resolve_module_graph, set_module_active } from './module-graph.ts';
import { set_document_dossiers } from './set-document-dossiers.ts';
import { set_profil_cabinet } from './set-profil-cabinet.ts';

export const PROCEDURES: Operation[] = [
  applicable_legal_systems,
  creer_dossier,
  known_firm_legal_systems,
  legal_system_for_payload,
  localized_attribute_profile,
  resolve_module_graph,
  set_document_dossiers,
  set_module_active,
  set_profil_cabinet,
];
