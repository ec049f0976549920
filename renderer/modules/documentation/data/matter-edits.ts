/*
 * Changes which matters a document belongs to, from an edit that holds the list as the user saw it
 * and as they left it. Labels are first resolved to ids, then `edit_document_matters` hands
 * `write_list_edit` a way to read the current ids and a way to write new ones. Failures are
 * thrown, not returned.
 */
import type { QueryClient } from '@tanstack/react-query';
import type { RequestMarks } from '#contract/kit/request-marks.ts';
import type { QueryKeys } from '#renderer/app/backend/query-keys.ts';
import { read_document_metadata } from '#renderer/app/clients/documents-read.ts';
import { type ValueEdit, write_list_edit } from '#renderer/app/clients/list-edits.ts';
import { CapabilityError, capability_refusal } from '#renderer/app/errors/capability-error.ts';
import { capability_error_from_invoke } from '#renderer/app/errors/invoke-errors.ts';
import { value_or_throw } from '#renderer/core/processes/writer-adapters.ts';
import { describe_message } from '#renderer/i18n/translate.ts';
import { record_matters } from './document-rows.ts';
import { MSG_DOCUMENT_INTROUVABLE } from './matter-links.ts';
import { resolve_matter_labels, rpc_set_document_dossiers } from './matters.ts';

/**
 * Puts a document into matters, given by id, and takes it out of others. Where colleagues have put it meanwhile stays as it
 * is.
 */
export async function edit_document_matters(document_id: string, edit: ValueEdit<readonly string[]>) {
  // Reads the matters from the back end rather than the cache, so that colleagues' changes are
  // seen.
  const read = async () => {
    // A failed read is turned into a `CapabilityError` with a message for the user; a document
    // that isn't found throws separately below.
    const record = await read_document_metadata(document_id).catch(async (error: unknown) => {
      const network_message = describe_message('core.entity_actions.menu_network');
      throw new CapabilityError(await capability_error_from_invoke(error, network_message));
    });
    if (!record) throw new Error(MSG_DOCUMENT_INTROUVABLE);
    return record_matters(record.documents_dossiers).map(({ id }) => id);
  };
  // The current ids go unused, because the call sends the list of ids to set rather than a
  // difference.
  const write = (ids: readonly string[], _now: readonly string[], marks: RequestMarks) =>
    rpc_set_document_dossiers(document_id, ids, marks);
  return value_or_throw(await write_list_edit(`matters ${document_id}`, edit, read, write));
}

/** The same with the labels of the matters. */
export async function edit_document_matter_labels(
  client: QueryClient,
  keys: QueryKeys,
  document_id: string,
  { before, after }: ValueEdit<readonly string[]>,
) {
  const left = await resolve_matter_labels(client, keys, after);
  const seen = await resolve_matter_labels(client, keys, before);
  // A matter that was there already may have been renamed since it was read.
  const unknown = left.unknown.filter((label) => !before.includes(label));
  // If Morvan was renamed, before `['Morvan']` and after `['Morvan', 'Baux']` leave Morvan
  // unresolved on both sides. It is filtered out here, so adding Baux isn't refused. A label that
  // is new and unknown stops the edit before anything is written.
  if (unknown.length > 0) {
    throw capability_refusal('invalid_input', 'documentation.document_meta_panel.matter_unknown', {
      names: unknown.join(', '),
    });
  }
  await edit_document_matters(document_id, { before: seen.ids, after: left.ids });
}
