/*
 * Reads the followed sites with their articles, observations and keyword figures, and runs the
 * actions on them: connecting, refreshing, Search Console sign-in and provider credit. Reads go
 * through `read_sites`, which catches what `invoke_function` throws and gives one general message.
 * Actions go through `call_seo`, where `call_function` already returns a result and the answer is
 * then parsed, with separate messages for a network failure and a malformed answer. Either way the
 * caller gets a `CallResult`.
 */
import type { z } from 'zod';
import type { FunctionCall } from '#contract/kit/call.ts';
import { mark_headers, type RequestMarks } from '#contract/kit/request-marks.ts';
import {
  SEO_SITE_ARTICLES_CALL,
  SEO_SITE_KEYWORD_METRICS_CALL,
  SEO_SITE_OBSERVATIONS_CALL,
  SEO_SITE_ROWS_MAX,
  SEO_SITES_READ_CALL,
} from '#contract/seo/ideas-and-site-reads.ts';
import {
  GSC_OAUTH_CONFIG_CALL,
  GSC_OAUTH_EXCHANGE_CALL,
  type GscOauthExchangeRequest,
  type GscOauthExchangeSite,
} from '#contract/seo/search-console.ts';
import {
  SEO_PROVIDER_CREDIT_CALL,
  SEO_SITE_CONNECT_CALL,
  SEO_SITE_REFRESH_CALL,
  type SeoSiteConnectRequest,
} from '#contract/seo/sites.ts';
import { describe_message, type MessageDescriptor } from '#renderer/i18n/translate.ts';
import { type CallResult, type CapabilityErrorInfo, make_capability_error } from '../errors/capability-error.ts';
import { capability_error_from_status } from '../errors/invoke-errors.ts';
import { type CallBody, call_function, invoke_function, is_failed_call } from './function-calls.ts';
import { NO_RIGHT_CODE } from './setting-errors.ts';

/**
 * The three limits are one contract value under separate names, so a change to `SEO_SITE_ROWS_MAX`
 * moves them together.
 */
export const SEO_ARTICLES_LIMIT = SEO_SITE_ROWS_MAX;
export const SEO_OBSERVATIONS_LIMIT = SEO_SITE_ROWS_MAX;
export const SEO_KEYWORD_METRICS_LIMIT = SEO_SITE_ROWS_MAX;

type OpenRow = Record<string, unknown>;

/** An article of a site. Its title and status are those of the document that holds it. */
export type SeoSiteArticleRow = Record<
  'document_id' | 'source' | 'source_ref' | 'language' | 'fetched_at' | 'wp_modified_at' | 'title' | 'status',
  unknown
>;

export const seo_sites_read = () => read_sites(SEO_SITES_READ_CALL, {});

export async function seo_site_articles_read(site_id: string): Promise<CallResult<SeoSiteArticleRow[]>> {
  const answer = await read_sites(SEO_SITE_ARTICLES_CALL, {
    site_id,
  });
  // The server may answer null for a site without articles, which becomes an empty list here. A
  // failure is passed on as it is.
  return answer.ok ? { ok: true, value: (answer.value ?? []).map(article_row) } : answer;
}

export const seo_site_observations_read = (site_id: string) => read_sites(SEO_SITE_OBSERVATIONS_CALL, { site_id });

export const seo_site_keyword_performance_read = (site_id: string) =>
  read_sites(SEO_SITE_KEYWORD_METRICS_CALL, { site_id });

/**
 * Flattens a row by lifting the title and status out of the nested `documents`. Only the named
 * fields are copied, so a new column doesn't reach callers until it is added both here and to
 * `SeoSiteArticleRow`.
 */
function article_row(row: OpenRow): SeoSiteArticleRow {
  const { document_id, source, source_ref, language, fetched_at, wp_modified_at } = row;
  // `Object` turns null or undefined into `{}`, so a row without its document gets an undefined
  // title and status instead of throwing.
  const { title, status } = Object(row['documents']);
  return { document_id, source, source_ref, language, fetched_at, wp_modified_at, title, status };
}

async function read_sites<Q extends z.ZodType<object, object>, A extends z.ZodType>(
  call: FunctionCall<Q, A>,
  input: z.input<Q>,
): Promise<CallResult<z.output<A>>> {
  try {
    // The `await` has to stay inside the `try`: if the promise were returned unawaited, its
    // rejection would bypass the `catch`.
    return { ok: true, value: await invoke_function(call, input) };
  } catch (error) {
    return { ok: false, error: read_error(error) };
  }
}

function read_error(error: unknown): CapabilityErrorInfo {
  // This test comes first because a missing right is recognised by its database code, whatever the
  // HTTP status. `Object` makes the lookup work even when null or a string was thrown.
  if (Object(error).code === NO_RIGHT_CODE) {
    return make_capability_error('no_tenant', describe_message('app.invoke_errors.forbidden_generic'));
  }
  const fallback = describe_message('seo.api_sites.read_error');
  // Only a failed call has a status to choose a code by. Any other error, such as an answer that
  // breaks its contract, is internal.
  return is_failed_call(error)
    ? capability_error_from_status(error, fallback)
    : make_capability_error('internal_error', fallback);
}

/**
 * `marks` become request headers in `call_seo`. This is the one action here that lets its caller
 * pass them; the others send the default empty set.
 */
export const connect_seo_site = (input: z.input<typeof SeoSiteConnectRequest>, marks?: RequestMarks) =>
  call_seo(
    SEO_SITE_CONNECT_CALL,
    input,
    {
      network: describe_message('seo.api_sites.network_connect'),
      broken: describe_message('seo.api_sites.invalid_connect_response'),
    },
    marks,
  );

/** Asks for the site's articles to be read again. */
export const refresh_seo_site = (site_id: string) =>
  call_seo(
    SEO_SITE_REFRESH_CALL,
    { site_id },
    {
      network: describe_message('seo.api_sites.network_ingestion'),
      broken: describe_message('seo.api_sites.invalid_refresh_response'),
    },
  );

export const read_gsc_oauth_config = () =>
  call_seo(
    GSC_OAUTH_CONFIG_CALL,
    {},
    {
      network: describe_message('seo.api_sites.network_generic', { name: 'seo-gsc-oauth' }),
      broken: describe_message('seo.api_sites.invalid_oauth_config'),
    },
  );

/** Completes the Search Console sign-in with its authorisation code. */
export async function exchange_gsc_oauth_code(
  input: z.input<typeof GscOauthExchangeRequest>,
): Promise<CallResult<GscOauthExchangeSite>> {
  const answer = await call_seo(GSC_OAUTH_EXCHANGE_CALL, input, {
    network: describe_message('seo.api_sites.network_generic', { name: 'seo-gsc-oauth' }),
    broken: describe_message('seo.api_sites.invalid_oauth_exchange'),
  });
  // The answer wraps the site in an object, and callers get the site alone. It has been parsed by
  // `call_seo`, so `site` is present.
  return answer.ok ? { ok: true, value: answer.value.site } : answer;
}

export const read_seo_provider_credit = () =>
  call_seo(
    SEO_PROVIDER_CREDIT_CALL,
    {},
    {
      network: describe_message('seo.api_sites.network_generic', { name: 'seo-provider-credit' }),
      broken: describe_message('seo.api_sites.invalid_credit_response'),
    },
  );

/**
 * The two messages cover different moments: `network` is handed to `call_function` for the request
 * itself, and `broken` is used after an answer arrived but failed the schema.
 */
type FailureMessages = {
  network: MessageDescriptor;
  /** Shown when the answer breaks its contract. */
  broken: MessageDescriptor;
};

/** Sends a call without validating its request, and validates the answer. */
export async function call_seo<Q extends z.ZodType<object, object>, A extends z.ZodType>(
  call: FunctionCall<Q, A>,
  body: CallBody<Q>,
  { network, broken }: FailureMessages,
  marks: RequestMarks = {},
): Promise<CallResult<z.output<A>>> {
  // The body goes out unparsed, so a mistake in the input comes back as the server's refusal and
  // not as a local one.
  const answer = await call_function(call, body, network, { headers: mark_headers(marks) });
  if (!answer.ok) return answer;
  const parsed = call.response.safeParse(answer.value);
  if (parsed.success) return { ok: true, value: parsed.data };
  const error = make_capability_error('internal_error', broken);
  // The schema issues travel in `details`, apart from the message, so the exact mismatch stays
  // available to whoever handles the error.
  error.details = parsed.error.issues;
  return { ok: false, error };
}
