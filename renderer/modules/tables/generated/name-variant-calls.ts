import type { z } from 'zod';
import {
  NAME_VARIANT_KINDS,
  NAME_VARIANT_LIST_CALL,
  NAME_VARIANT_MANAGE_CALL,
  type NameVariant,
  type NameVariantKind,
  type NameVariantListRequest,
  type NameVariantListResponse,
  NameVariantManageRequest,
  type NameVariantManageResponse,
} from '#contract/directory/natures-and-labels.ts';
import type { FunctionCall } from '#contract/kit/call.ts';
import { mark_headers, type RequestMarks, value_mark } from '#contract/kit/request-marks.ts';
import { call_with_sentences } from '#renderer/app/clients/directory.ts';
import { changed_values, replace_values } from '#renderer/app/clients/value-edits.ts';
import type { Values } from '#renderer/app/errors/value-conflict.ts';
import { is_one_of, is_text_list } from '#renderer/core/views/model/unknown-values.ts';
import { translate } from '#renderer/i18n/translate.ts';

/** The members that a request leaves null unless it sets them. */
export const BLANK_VARIANT_REQUEST = {
  variant_id: null,
  variant: null,
  kind: null,
  language: null,
  script: null,
  valid_from: null,
  valid_to: null,
} as const;

const SENTENCES = {
  unreachable: 'directory.name_variants.network_error',
  invalid_answer: 'directory.name_variants.invalid_response',
} as const;

export const call_name_variants = <Q extends z.ZodType<object, object>, A extends z.ZodType>(
  call: FunctionCall<Q, A>,
  request: z.input<Q>,
  marks: RequestMarks = {},
): Promise<z.output<A>> => call_with_sentences(call, call.request.parse(request), SENTENCES, mark_headers(marks));

export async function name_variant_list(request: NameVariantListRequest): Promise<NameVariantListResponse> {
  return call_name_variants(NAME_VARIANT_LIST_CALL, request);
}

export async function name_variant_manage(
  request: NameVariantManageRequest,
  marks?: RequestMarks,
): Promise<NameVariantManageResponse> {
  return call_name_variants(NAME_VARIANT_MANAGE_CALL, request, marks);
}

const EDITED_MEMBERS = ['variant', 'kind', 'language', 'script', 'valid_from', 'valid_to'] as const;

const edited_values = (name: Values): Values =>
  Object.fromEntries(EDITED_MEMBERS.map((member) => [member, name[member]]));

/** Stops a name, or decides about a proposed one as the person sees it: not if a colleague has changed it since. */
export async function decide_name_variant(action: 'approve' | 'reject' | 'stop', name: NameVariant) {
  const { id: variant_id, node_id } = name;
  const marks = { replaced_value: await value_mark(edited_values(name)) };
  return name_variant_manage({ ...BLANK_VARIANT_REQUEST, action, node_id, variant_id }, marks);
}

/** Writes a name whole, and keeps what others have changed in its other parts since it was `seen`. */
export function update_name_variant(request: NameVariantManageRequest, name: Values) {
  const seen = edited_values(name);
  const edit = { seen, changes: changed_values(request, seen) };
  return replace_values(`name ${request.variant_id}`, edit, (values, marks) =>
    name_variant_manage(NameVariantManageRequest.parse({ ...request, ...values }), marks),
  );
}

function kind_of_attribute(key: string): NameVariantKind {
  return is_one_of(NAME_VARIANT_KINDS, key) ? key : 'alias';
}

/** The value of an attribute that is stored as name variants. */
export function variant_names(variants: readonly NameVariant[], key: string): string[] {
  const names = variants.filter(({ kind }) => kind === kind_of_attribute(key)).map(({ variant }) => variant);
  return [...new Set(names)];
}

/**
 * Writes an edit of such an attribute: the names that it adds, if no colleague has added them meanwhile. A removal is
 * refused, since it would be a guess what to do with the name.
 */
export async function write_variant_list(
  node_id: string,
  variants: readonly NameVariant[],
  key: string,
  value: unknown,
): Promise<void> {
  const stored = variant_names(variants, key);
  const names = is_text_list(value) ? value : [];
  if (stored.some((name) => !names.includes(name))) {
    throw new Error(translate('directory.name_variants.unavailable'));
  }
  const kind = kind_of_attribute(key);
  // One that is refused doesn't keep the others from being stored.
  const refusals: unknown[] = [];
  for (const variant of names.filter((name) => !stored.includes(name))) {
    const request = { ...BLANK_VARIANT_REQUEST, action: 'add', node_id, variant, kind } as const;
    await name_variant_manage(request).catch((error: unknown) => refusals.push(error));
  }
  if (refusals.length > 0) throw refusals[0];
}
