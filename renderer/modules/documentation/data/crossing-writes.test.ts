import { QueryClient } from '@tanstack/react-query';
import { expect, onTestFinished, test, vi } from 'vitest';
import { anne, set_up_page_firm } from '#e2e/page-firm.ts';
import { make_query_keys } from '#renderer/app/backend/query-keys.ts';
import { edit_classification, read_labels } from '#renderer/app/clients/classification.ts';
import { read_document_metadata } from '#renderer/app/clients/documents-read.ts';
import {
  create_saved_view,
  replace_if_unchanged,
  saved_views_read,
  update_saved_view,
} from '#renderer/core/views/saved/saved-view-calls.ts';
import { record_matters } from './document-rows.ts';
import { edit_document_matters } from './matter-edits.ts';
import { rpc_creer_dossier } from './matters.ts';

set_up_page_firm();

/** Somebody else saves once the page has read, and before its first request to `path` arrives. */
function save_meanwhile(path: string, save: () => PromiseLike<unknown>) {
  const send = globalThis.fetch;
  let is_saved = false;
  const network = vi.spyOn(globalThis, 'fetch').mockImplementation(async (address, options) => {
    if (String(address).endsWith(path) && !is_saved) {
      is_saved = true;
      await save();
    }
    return send(address, options);
  });
  onTestFinished(() => network.mockRestore());
}

async function new_document() {
  const { data } = await anne.functions.invoke('ingest-document', {
    body: { title: 'Bail', content_markdown: `Texte ${crypto.randomUUID()}` },
  });
  return data.document_id;
}

test('tags that two people add at the same moment are both kept', async () => {
  const ids = { document_id: await new_document() };
  const add = (label: string) => edit_classification(ids, 'etiquettes', { before: [], after: [label] });
  save_meanwhile('classement/remplacer', () =>
    anne.functions.invoke('classement/remplacer', { body: { ...ids, etiquettes: ['loyer'] } }),
  );
  await add('urgent');
  expect((await read_labels(ids, 'etiquettes')).toSorted()).toEqual(['loyer', 'urgent']);
});

test('matters that two people add at the same moment are both kept', async () => {
  const document_id = await new_document();
  const matter = async (label: string) => {
    const created = await rpc_creer_dossier(label);
    return created.ok ? created.value.id : '';
  };
  const [mine, theirs] = [await matter('Martin'), await matter('Petit')];
  save_meanwhile('rpc/set_document_dossiers', () =>
    anne.rpc('set_document_dossiers', { p_document_id: document_id, p_dossier_ids: [theirs] }),
  );
  await edit_document_matters(document_id, { before: [], after: [mine] });
  const record = await read_document_metadata(document_id);
  expect(
    record_matters(record?.documents_dossiers)
      .map(({ id }) => id)
      .toSorted(),
  ).toEqual([mine, theirs].toSorted());
});

test('a view that a colleague saves at the same moment is not replaced unseen', async () => {
  const resource_kind = 'pieces';
  const stored = async () => (await saved_views_read({ projection: 'list', resource_kind }))[0];
  await create_saved_view({ scope: 'tenant', name: 'Baux', resource_kind, config: { globalFilter: 'bail' } });
  const begun = await stored();
  const id = begun?.id ?? '';
  save_meanwhile('object-menu/view-menu-action', () => update_saved_view(id, { globalFilter: 'acte' }));
  const replacing = replace_if_unchanged(new QueryClient(), make_query_keys(null), resource_kind, {
    stored_in: (views) => views[0]?.config,
    is_unchanged: (now) => JSON.stringify(now) === JSON.stringify(begun?.config),
    write: (marks) => update_saved_view(id, { globalFilter: 'rural' }, marks),
    message: 'core.template_library.view_changed',
  });
  await expect(replacing).rejects.toThrow('a été modifiée');
  expect(await stored()).toMatchObject({ config: { globalFilter: 'acte' } });
});
