/*
 * Collects the operations defined in the neighbouring modules into one typed list and holds no
 * logic of its own. Defining and exporting an operation is not enough to include it: it has to be
 * imported and named in the array too.
 */
import type { Operation } from '../../http/operation.ts';
import { creer_dossier } from './creer-dossier.ts';
import {
  applicable_legal_systems,
  known_firm_legal_systems,
  legal_system_for_payload,
  localized_attribute_profile,
} from './legal-systems.ts';
import {
  issue_mcp_user_credential,
  revoke_mcp_user_credential,
  rotate_mcp_user_credential,
} from './mcp-credentials.ts';
import { resolve_module_graph, set_module_active } from './module-graph.ts';
import { allow_platform_key, delete_tenant_provider_credential, refuse_platform_key } from './provider-keys.ts';
import { set_document_dossiers } from './set-document-dossiers.ts';
import { set_plafond_vocabulaire } from './set-plafond-vocabulaire.ts';
import { set_profil_cabinet } from './set-profil-cabinet.ts';
import { set_seuil_quasi_doublon } from './set-seuil-quasi-doublon.ts';
import { activate_storage_backend, deactivate_storage_backend, delete_storage_backend } from './storage-backend.ts';
import { update_document_taxonomy } from './update-document-taxonomy.ts';

/**
 * `allow_platform_key` and `refuse_platform_key` share one contract, and only the first has a
 * `when` condition. Keep the conditional one ahead of the other, so that a lookup going through
 * the list in order does not meet the unconditional one first.
 */
export const PROCEDURES: Operation[] = [
  applicable_legal_systems,
  creer_dossier,
  known_firm_legal_systems,
  legal_system_for_payload,
  localized_attribute_profile,
  resolve_module_graph,
  set_document_dossiers,
  set_module_active,
  set_plafond_vocabulaire,
  set_profil_cabinet,
  update_document_taxonomy,
  delete_storage_backend,
  delete_tenant_provider_credential,
  allow_platform_key,
  refuse_platform_key,
  set_seuil_quasi_doublon,
  activate_storage_backend,
  deactivate_storage_backend,
  issue_mcp_user_credential,
  rotate_mcp_user_credential,
  revoke_mcp_user_credential,
];
