/*
 * Binds the contracts for intentions, the gate, document actions, briefs and publication to plain
 * functions that the query hooks can call. Each function picks the invoker of its family, which
 * fixes the message for a malformed answer, and adds its own message for a network failure. Values
 * that guard a write, such as a creation key or the mark of a replaced value, travel beside the
 * request as marks and not inside its body. Nothing is cached or thrown on purpose here: the
 * callers unwrap the result that comes back.
 */
import { type RequestMarks, value_mark } from '#contract/kit/request-marks.ts';
import {
  SEO_BRIEFS_LIST_CALL,
  SEO_INTENTION_ROUTE_CALL,
  SEO_PUBLICATION_GET_CALL,
  SEO_PUBLICATION_PREVIEW_CALL,
  SEO_PUBLISH_CALL,
  type SeoBriefListRequest,
  type SeoIntentionRouteRequest,
  type SeoPublishRequest,
} from '#contract/seo/briefs-and-publication.ts';
import {
  SEO_COVERAGE_PLAN_CALL,
  SEO_FANOUT_CALL,
  SEO_RIN_FINDINGS_CALL,
  type SeoFanoutRequest,
} from '#contract/seo/coverage-and-findings.ts';
import {
  SEO_GATE_CHECK_CALL,
  SEO_INTENTION_CHECK_GATE_CALL,
  SEO_INTENTION_CREATE_CALL,
  SEO_INTENTION_RESOLVE_CALL,
  SEO_INTENTION_TRANSITION_CALL,
  SEO_INTENTIONS_LIST_CALL,
  type SeoGateCheckRequest,
  type SeoIntentionCreateRequest,
  type SeoIntentionResolveRequest,
  type SeoIntentionTransitionRequest,
} from '#contract/seo/gate-and-intentions.ts';
import { seo_invoker } from './seo-invoker.ts';

/**
 * One invoker for each family of answers. The text key given here is used when an answer breaks
 * its contract, whichever call of the family was made.
 */
const invoke_seo_intentions = seo_invoker('seo.api_intentions.invalid_response');
const invoke_seo_gate = seo_invoker('seo.api_gate.invalid_check_response');
const invoke_seo_document_actions = seo_invoker('seo.api_documents.invalid_response');
const invoke_seo_briefs = seo_invoker('seo.api_briefs.invalid_response');
const invoke_seo_publish = seo_invoker('seo.api_publish.invalid_response');

export const list_seo_intentions = () =>
  invoke_seo_intentions(SEO_INTENTIONS_LIST_CALL, {}, 'seo.api_intentions.network_list');

/**
 * `creation_key` is taken out before the rest becomes the body, so the key reaches the back end
 * only as a mark.
 */
export const create_seo_intention = ({ creation_key, ...request }: SeoIntentionCreateRequest & RequestMarks) =>
  invoke_seo_intentions(SEO_INTENTION_CREATE_CALL, request, 'seo.api_intentions.network_create', { creation_key });

/** `seen` is the status that the person decides on. */
export async function transition_seo_intention({ seen, ...request }: SeoIntentionTransitionRequest & { seen: string }) {
  // The mark has to be computed before the call is sent, hence the `await`. It is made from the
  // status shown to the person, not from one read again here, so it still stands for what the
  // decision was based on.
  const marks = { replaced_value: await value_mark(seen) };
  return invoke_seo_intentions(SEO_INTENTION_TRANSITION_CALL, request, 'seo.api_intentions.network_transition', marks);
}

export const resolve_seo_intention_keyword = (request: SeoIntentionResolveRequest) =>
  invoke_seo_intentions(SEO_INTENTION_RESOLVE_CALL, request, 'seo.api_intentions.network_resolve');

export const check_seo_intention_gate = (intention_id: string) =>
  invoke_seo_intentions(SEO_INTENTION_CHECK_GATE_CALL, { intention_id }, 'seo.api_intentions.network_gate');

export const route_seo_intention = (request: SeoIntentionRouteRequest) =>
  invoke_seo_intentions(SEO_INTENTION_ROUTE_CALL, request, 'seo.api_intentions.network_route');

/**
 * Shares the invoker of the intentions, so a malformed answer gives their message, while a network
 * failure has a message of its own.
 */
export const read_seo_article_findings = (site_id: string, document_id: string) =>
  invoke_seo_intentions(SEO_RIN_FINDINGS_CALL, { site_id, document_id }, 'seo.api_rin.network_findings');

export const check_seo_gate = (request: SeoGateCheckRequest) =>
  invoke_seo_gate(SEO_GATE_CHECK_CALL, request, 'seo.api_gate.network_check');

export const fanout_seo_document = (request: SeoFanoutRequest) =>
  invoke_seo_document_actions(SEO_FANOUT_CALL, request, 'seo.api_documents.network_fanout');

export const read_seo_coverage_plan = (coverage_run_id: string) =>
  invoke_seo_document_actions(SEO_COVERAGE_PLAN_CALL, { coverage_run_id }, 'seo.api_documents.network_coverage');

export const list_seo_briefs = (request: SeoBriefListRequest) =>
  invoke_seo_briefs(SEO_BRIEFS_LIST_CALL, request, 'seo.api_briefs.network_list');

export const preview_seo_publication = (intention_id: string) =>
  invoke_seo_publish(SEO_PUBLICATION_PREVIEW_CALL, { intention_id }, 'seo.api_publish.network_preview');

/**
 * `marks` is optional and passed on as it is. The publishing hook uses it to send `replaced_text`,
 * the mark of the text that the person agreed to replace.
 */
export const publish_seo_publication = (request: SeoPublishRequest, marks?: RequestMarks) =>
  invoke_seo_publish(SEO_PUBLISH_CALL, request, 'seo.api_publish.network_publish', marks);

export const get_seo_publication = (intention_id: string) =>
  invoke_seo_publish(SEO_PUBLICATION_GET_CALL, { intention_id }, 'seo.api_publish.network_get');
