import { z } from 'zod';
import { open } from '#contract/kit/object-modes.ts';
import { type CallResult, capability_failure } from '#renderer/app/errors/capability-error.ts';

// The contracts of the site reads accept any keys. These are the fields that the screens rely on.
const OPTIONAL_TEXT = z.string().nullish();

export const SeoSite = open(() => ({
  id: z.string(),
  name: z.string(),
  url: z.string(),
  serie: z.int(),
  has_wp_credential: z.boolean(),
  /** WordPress has refused the account. Null while it has not answered. */
  wp_refused: z.boolean().nullish(),
  has_gsc_credential: z.boolean(),
  gsc_property: OPTIONAL_TEXT,
  gsc_baseline_frozen_at: OPTIONAL_TEXT,
  wp_username: OPTIONAL_TEXT,
  /** Why the last background reading of the articles, or of the search data, failed. */
  refresh_error: OPTIONAL_TEXT,
  gsc_error: OPTIONAL_TEXT,
  /** How many background tasks are still to be done for the site. */
  work_left: z.int().optional(),
}));
export type SeoSite = z.infer<typeof SeoSite>;

export const is_wordpress_connected = ({ has_wp_credential, wp_refused = false }: SeoSite) =>
  has_wp_credential && wp_refused === false;

export const SeoSiteArticle = open(() => ({ source: z.string(), source_ref: z.string() }));
export type SeoSiteArticle = z.infer<typeof SeoSiteArticle>;

export const SeoGscObservation = open(() => ({
  date: z.string(),
  page: OPTIONAL_TEXT,
  query: OPTIONAL_TEXT,
  fetched_at: z.string(),
}));
export type SeoGscObservation = z.infer<typeof SeoGscObservation>;

export function checked_rows<Item>(schema: z.ZodType<Item>, read: CallResult<unknown>): CallResult<Item[]> {
  if (!read.ok) return read;
  const parsed = z.array(schema).safeParse(read.value);
  if (parsed.success) return { ok: true, value: parsed.data };
  return capability_failure('internal_error', 'seo.api_sites.read_error');
}
