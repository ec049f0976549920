import type { FirmTransaction } from '../../database/transaction.ts';

export type Window = { window_start: string | null; window_end: string | null };

/** The last days of a site's search data. They end with the latest observation, which is always a few days old. */
export const read_window = (tx: FirmTransaction, site_id: string, days: number) =>
  tx.one<Window>(
    'select max(date) - ($2::integer - 1) as window_start, max(date) as window_end from seo_observations where site_id = $1',
    [site_id, days],
  );

/** As the SQL function `adresse_de_page`. */
export const page_address = (url: string) => url.replace(/#.*/s, '').replace(/(?<!\/)\/+$/, '');

/** SQL over `seo_observations`: the mean position, weighed by impressions. */
export const MEAN_POSITION = 'sum(position * impressions) / nullif(sum(impressions), 0)';

/** SQL: the articles of the firm's sites that aren't in the trash. */
export const SITE_ARTICLES = `(
  select site_id, document_id, source_ref, page_url, title, text_hash
  from seo_site_articles join documents on documents.id = document_id where deleted_at is null
)`;
