/*
 * Builds the queries for collisions, journal, search and preview, and sends the merge itself. All
 * go through `call_mode`, which checks that the answer has the mode that was asked for; the
 * callers then take out the field they need. `code` enters the cache keys but not the requests.
 */
import { queryOptions, skipToken } from '@tanstack/react-query';
import type { TagFusionRequest, TagFusionResponse, TagMergeResult } from '#contract/classification/tag-merges.ts';
import type { QueryKeys } from '#renderer/app/backend/query-keys.ts';
import { etiquettes_fusionner } from '#renderer/app/clients/tag-merges.ts';
import { translate } from '#renderer/i18n/translate.ts';

export const TAG_COLLISIONS_LIMIT = 50;

type Mode = TagFusionResponse['mode'];
/**
 * Picks the member of the response union for one mode, so `ResponseOf<'collisions'>` is the one
 * with `groupes`.
 */
type ResponseOf<M extends Mode> = Extract<TagFusionResponse, { mode: M }>;

export type TagCollisionGroup = ResponseOf<'collisions'>['groupes'][number];
export type TagChoice = { id: string; label: string };
export type TagMergeOrder = Omit<Extract<TagFusionRequest, { mode: 'fusionner' }>, 'mode'>;

const has_mode = <M extends Mode>(response: TagFusionResponse, mode: M): response is ResponseOf<M> =>
  response.mode === mode;

/**
 * Throws when the modes differ, which makes the query or mutation fail instead of handing on an
 * answer of the wrong shape. Asking for `journal` and receiving `apercu` gives an error that names
 * `apercu`.
 */
export function expect_fusion_mode<M extends Mode>(response: TagFusionResponse, mode: M): ResponseOf<M> {
  if (has_mode(response, mode)) return response;
  throw new Error(translate('settings.tags_merge.unexpected_response', { mode: response.mode }));
}

async function call_mode<M extends Mode>(request: TagFusionRequest & { mode: M }): Promise<ResponseOf<M>> {
  return expect_fusion_mode<M>(await etiquettes_fusionner(request), request.mode);
}

const search_tags = async (texte: string) => (await call_mode({ mode: 'rechercher', texte })).etiquettes;

export const tag_collisions_query = (keys: QueryKeys, code: string) =>
  queryOptions({
    queryKey: keys.valeursClassification.fusion.collisions(code),
    // The table's note about further groups quotes this same limit.
    queryFn: () => call_mode({ mode: 'collisions', limite: TAG_COLLISIONS_LIMIT }),
  });

export const tag_merge_journal_query = (keys: QueryKeys, code: string) =>
  queryOptions({
    queryKey: keys.valeursClassification.fusion.journal(code),
    queryFn: async () => (await call_mode({ mode: 'journal' })).fusions,
  });

/**
 * An empty text sends nothing. The text isn't trimmed here, so a single space would be searched.
 */
export const tag_search_query = (keys: QueryKeys, code: string, text: string) =>
  queryOptions({
    queryKey: keys.valeursClassification.fusion.recherche(code, text),
    queryFn: text === '' ? skipToken : () => search_tags(text),
  });

/** Request numbers restart with each screen, so an answer is not kept once its screen is gone. */
export const requested_tag_query = (keys: QueryKeys, code: string, token: number | null, label: string | null) =>
  queryOptions({
    queryKey: keys.valeursClassification.fusion.demande(code, token, label),
    queryFn: label === null ? skipToken : () => search_tags(label),
    staleTime: Number.POSITIVE_INFINITY,
    gcTime: 0,
  });

/**
 * With a side missing, or the same tag on both, the query stays pending without a request.
 */
export const tag_merge_preview_query = (keys: QueryKeys, code: string, source_id?: string, cible_id?: string) =>
  queryOptions({
    queryKey: keys.valeursClassification.fusion.apercu(code, source_id, cible_id),
    queryFn:
      source_id && cible_id && source_id !== cible_id
        ? async () => (await call_mode({ mode: 'apercu', source_id, cible_id })).apercu
        : skipToken,
  });

/**
 * Not a query: each call sends the merge again.
 */
export async function merge_tags(order: TagMergeOrder): Promise<TagMergeResult> {
  return (await call_mode({ mode: 'fusionner', ...order })).resultat;
}
