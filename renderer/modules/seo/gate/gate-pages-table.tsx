/*
 * Shows gate pages in an `SeoTable`, with columns taken from the `gate_pages` projection and a
 * translated message for an empty list.
 */
import type { GatePage } from '#contract/seo/gate-and-intentions.ts';
import { projection_column_descriptors } from '#renderer/core/processes/projection-columns.ts';
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { SeoTable } from '../data/seo-table.tsx';

/**
 * Built once at module level, so the descriptors keep the same identity and the column memo in
 * `SeoTable` holds between renders.
 */
const GATE_PAGE_COLUMNS = projection_column_descriptors('seo', 'gate_pages');

/**
 * A page without a document id is identified by its address.
 */
const page_id = ({ document_id, page_url }: GatePage) => document_id ?? page_url ?? '';

/** The pages of a site that compete for a target. */
export function GatePagesTable({ pages }: { pages: readonly GatePage[] }) {
  const t = useTranslate();
  return (
    <SeoTable
      slot="seo-gate-pages-table"
      descriptors={GATE_PAGE_COLUMNS}
      data={pages}
      getRowId={page_id}
      emptyTitle={t('seo.gate_verdict_panel.no_page')}
      emptyDescription={t('seo.gate_verdict_panel.no_page_description')}
    />
  );
}
