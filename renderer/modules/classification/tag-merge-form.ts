import type { MergePreview } from '#contract/classification/tag-merges.ts';
import type { TagChoice } from './tag-merge-reads.ts';

const TAG_MERGE_REQUEST_LABEL_MAX = 120;

/** Asks the panel to choose the tag to absorb by its label. `jeton` grows by one with each request. */
export type TagMergeRequest = { libelle: string; jeton: number };

export type TagMergeForm = {
  source: TagChoice | null;
  target: TagChoice | null;
  reason: string;
  /** Keeps the absorbed label as an approved equivalence of the kept tag. */
  retain: boolean;
  /** The preview on which the confirmation is open. */
  confirming: MergePreview | null;
  /** The preview changed while it was being confirmed. */
  preview_changed: boolean;
  /** The `jeton` of the last request whose search answer was applied. */
  applied_request: number | null;
  /** The `jeton` of the request that a manual choice or a merge has overridden. */
  dismissed_request: number | null;
};

export const EMPTY_TAG_MERGE_FORM: TagMergeForm = {
  source: null,
  target: null,
  reason: '',
  retain: true,
  confirming: null,
  preview_changed: false,
  applied_request: null,
  dismissed_request: null,
};

export function valid_merge_request_label(request: TagMergeRequest | null | undefined): string | null {
  const label = request?.libelle.trim() ?? '';
  return label !== '' && label.length <= TAG_MERGE_REQUEST_LABEL_MAX ? label : null;
}

/** The tag with this very label, or else with the same one but for case and surrounding spaces. */
export function find_tag_by_exact_label(tags: readonly TagChoice[], label: string): TagChoice | null {
  const folded = (text: string) => text.trim().toLocaleLowerCase();
  return tags.find((tag) => tag.label === label) ?? tags.find((tag) => folded(tag.label) === folded(label)) ?? null;
}

/** Makes the requested tag the source, unless the user has chosen by hand while the search was running. */
export function apply_merge_request(form: TagMergeForm, token: number, found: TagChoice | null): TagMergeForm {
  const applied = { ...form, applied_request: token };
  if (!found || form.dismissed_request === token) return applied;
  return { ...applied, source: found, target: form.target?.id === found.id ? null : form.target };
}

/** Whether the administrator decides about the equivalence; with the other outcomes the merge creates none. */
export const offers_equivalence = ({ equivalence }: MergePreview) =>
  equivalence === 'creee' || equivalence === 'approuvee';
