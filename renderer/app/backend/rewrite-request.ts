import { rewrite_query_string } from './rewrite-query.ts';
import { rewrite_body } from './rewrite-response.ts';
import { rules_for_surface, type VocabularyMaps } from './vocabulary-rules.ts';

export type RewritableRequest = { url: string; body: string | undefined };

/** Translates a request to the back end's identifiers. `url` and `body` are returned as is if nothing changes. */
export function rewrite_request(
  surface: string,
  method: string,
  { url, body }: RewritableRequest,
  maps: VocabularyMaps,
): RewritableRequest {
  const rules = rules_for_surface(surface, 'request', maps);
  const has_body = body !== undefined && !['GET', 'HEAD'].includes(method.toUpperCase());
  const query_rules = rules.filter((rule) => rule.path === undefined);
  return {
    url: query_rules.length > 0 ? rewrite_query_string(url, query_rules, maps) : url,
    body: has_body ? rewrite_json_text(body, (value) => rewrite_body(surface, value, rules, maps, 'to_server')) : body,
  };
}

/** Text that is not JSON, or whose value stays the same, is given back untouched. */
export function rewrite_json_text(text: string, rewrite: (value: unknown) => unknown): string {
  let value: unknown;
  try {
    value = JSON.parse(text);
  } catch {
    return text;
  }
  const rewritten = rewrite(value);
  return rewritten === value ? text : JSON.stringify(rewritten);
}
