import {
  CHANGED_DOCUMENTS_MAX,
  DOCUMENTS_CHANGES_CALL,
  DOCUMENTS_PAGE_CALL,
} from '#contract/documents/document-reads.ts';
import { define_operation } from '../../http/operation.ts';
import { DOCUMENT_COLUMNS } from './document-columns.ts';

const KEPT = { active: 'deleted_at is null', trash: 'deleted_at is not null' };

/** Selects the page's ids from the index alone, then reads only those rows. */
export const documents_page = define_operation({
  ...DOCUMENTS_PAGE_CALL,
  rights: 'member',
  action: 'documents_page_read',
}).select(({ view_mode, offset, limit }) => ({
  sql: `with page as materialized (
       select id from documents where ${KEPT[view_mode]} order by created_at desc, id limit $1 offset $2
     )
     select ${DOCUMENT_COLUMNS} from documents where documents.id in (select id from page)
     order by documents.created_at desc, documents.id`,
  values: [limit, offset],
}));

/**
 * What has changed in a list since it was read (`list-revisions.sql`): members with long lists follow a change cheaply. It
 * tells whether the views have changed too, since one that names a merged label would show none of these documents.
 */
export const documents_changes = define_operation({
  ...DOCUMENTS_CHANGES_CALL,
  rights: 'member',
  action: 'documents_page_read',
  names_revisions: true,
}).run(async ({ request: { view_mode, since }, tx }) => {
  const known = await tx.row<{ revision: unknown; depuis: unknown }>(
    `select revision, depuis from revisions where domaine = 'fonds'`,
  );
  if (!known) return null;
  const revision = String(known.revision);
  if (since === revision) return { revision, rows: [], gone: [] };
  if (Number(since) < Number(known.depuis) || Number(since) > Number(revision)) return null;
  const changed = await tx.rows<{ document_id: string; row: { id: string } | null }>(
    `select document_id, (
       select to_jsonb(listed) from (
         select ${DOCUMENT_COLUMNS} from documents where documents.id = document_id and ${KEPT[view_mode]}
       ) as listed
     ) as row
     from (select document_id from documents_modifies where revision > $1 limit $2) as changed`,
    [since, CHANGED_DOCUMENTS_MAX + 1],
  );
  if (changed.length > CHANGED_DOCUMENTS_MAX) return null;
  return {
    revision,
    rows: changed.flatMap(({ row }) => row ?? []),
    gone: changed.flatMap(({ document_id, row }) => (row ? [] : document_id)),
  };
});
