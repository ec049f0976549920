import { dispatch_writer_source } from '#renderer/core/processes/writer-adapters.ts';
import { own_entry } from '#renderer/core/views/model/unknown-values.ts';
import { get_projection, projection_owner } from '#renderer/manifest/projection-lookups.ts';
import { key_form_from_credential, type ProviderKeyFormState } from './provider-key-state.ts';
import type { ProviderKeyRow } from './provider-rows.ts';

export const CREDENTIAL_PROJECTION = 'provider_credential_record';

/** The member of the form that each editable column writes. */
const FORM_MEMBERS = { libelle: 'libelle', modele: 'model', endpoint_url: 'endpoint_url' } as const;

/** The stored values that a form writes over, as the person has seen them, under the names of a row. */
export type SeenCredential = Record<'modele' | 'endpoint_url' | 'libelle', unknown>;

/** The key is sent exactly as typed; without one the stored key stays. */
export async function save_provider_credential(form: ProviderKeyFormState, seen?: SeenCredential): Promise<unknown> {
  const source = get_projection(projection_owner(CREDENTIAL_PROJECTION), CREDENTIAL_PROJECTION).writer?.source;
  if (!source) throw new Error('Écrivain de fournisseur absent.');
  const inputs = {
    provider: form.provider,
    model: form.model.trim() || null,
    endpoint_url: form.endpoint_url.trim() || null,
    libelle: form.libelle.trim() || null,
    api_key: form.api_key || null,
  };
  return dispatch_writer_source(source, inputs, {}, undefined, seen);
}

/** The credential of a row that can be edited or replaced: the firm's own, for a provider of the registry. */
export const editable_credential = ({ state, fournisseur_id }: ProviderKeyRow) => (fournisseur_id ? state : null);

/** The form to save after the edit of a cell; null when there is nothing to write. */
export function edited_key_form(row: ProviderKeyRow, key: string, value: unknown): ProviderKeyFormState | null {
  const credential = editable_credential(row);
  const member = own_entry(FORM_MEMBERS, key);
  if (!credential || !member) return null;
  const form = key_form_from_credential(credential);
  const text = typeof value === 'string' ? value.trim() : '';
  return text === form[member] ? null : { ...form, [member]: text };
}

export const key_name = ({ libelle, fournisseur }: ProviderKeyRow) => libelle || fournisseur;
