/*
 * Turns the data and errors of tag merges into translated text. The preview, error and result
 * functions return sentences ready to show, while `collision_row` and `journal_row` build whole
 * table rows. The functions keep no state and take the translator as an argument, so callers must
 * run them again when the language changes. Outcomes, blockers and refusal codes are mapped to
 * text keys in tables at the top.
 */
import type {
  EquivalenceOutcome,
  MergeBlocker,
  MergePreview,
  TagMergeJournalEntry,
  TagMergeResult,
} from '#contract/classification/tag-merges.ts';
import { error_user_message } from '#renderer/app/errors/capability-error.ts';
import { RefusedCall } from '#renderer/app/errors/refused-call.ts';
import type { WriteDate } from '#renderer/core/views/templates/use-date-pattern.ts';
import type { TextKey } from '#renderer/i18n/translate.ts';
import type { Translate } from '#renderer/i18n/use-translate.ts';
import type { TagCollisionGroup } from './tag-merge-reads.ts';

/**
 * The reason field takes this as its maximum length, and the help text and the refusal messages
 * quote it, so the limit and its wording stay together.
 */
export const TAG_MERGE_REASON_MAX = 500;
/** The back end lists at most this many tags of a group. */
const TAG_COLLISION_GROUP_NOTE_AT = 10;
/**
 * Used for the message and by `is_stale_preview`, which lets a caller tell this refusal from the
 * others.
 */
const STALE_PREVIEW_CODE = 'ETIQUETTE_FUSION_APERCU_PERIME';

/**
 * A full `Record`, so a new blocker in the contract doesn't compile until it has a text.
 */
export const TAG_MERGE_BLOCKER_KEYS: Record<MergeBlocker, TextKey> = {
  collision_en_corbeille: 'settings.tags_merge.trash_collision',
  equivalence_en_conflit: 'settings.tags_merge.equivalence_conflict',
};

/**
 * Partial, since outcomes for which the panel offers the checkbox, such as `creee`, have no note.
 */
const EQUIVALENCE_NOTE_KEYS: Partial<Record<EquivalenceOutcome, TextKey>> = {
  forme_identique: 'settings.tags_merge.same_form',
  forme_partagee: 'settings.tags_merge.shared_form',
  alias_existant: 'settings.tags_merge.existing_alias',
  deja_approuvee: 'settings.tags_merge.already_approved',
};

/**
 * Refusal codes with a text of their own. Two codes share the message about a concurrent change.
 */
const MERGE_REFUSALS = new Map<string, TextKey>([
  [STALE_PREVIEW_CODE, 'settings.tags_merge.error_stale_preview'],
  ['ETIQUETTE_FUSION_CONCURRENTE', 'settings.tags_merge.error_concurrent'],
  ['ETIQUETTE_FUSION_SOURCE_NON_RETIREE', 'settings.tags_merge.error_concurrent'],
  ['ETIQUETTE_FUSION_COLLISION_EN_CORBEILLE', 'settings.tags_merge.error_trash_collision'],
  ['ETIQUETTE_EQUIVALENCE_CONFLIT', 'settings.tags_merge.error_existing_equivalence'],
  ['ETIQUETTE_FUSION_RPC_REQUISE', 'settings.tags_merge.error_dedicated_action'],
  ['ETIQUETTE_FUSION_INVALIDE', 'settings.tags_merge.error_invalid_request'],
  ['ETIQUETTE_FUSION_EQUIVALENCE_CONFLIT', 'settings.tags_merge.error_approved_equivalence'],
  ['ETIQUETTE_FUSION_MOTIF_INVALIDE', 'settings.tags_merge.error_invalid_reason'],
  ['ETIQUETTE_INTROUVABLE', 'settings.tags_merge.error_missing_tag'],
]);

/**
 * An error that isn't a `RefusedCall` has no usable code, so it matches neither a known refusal
 * nor the forbidden codes and gets the general message.
 */
const code_of = (error: Error) => (error instanceof RefusedCall ? error.code : '');
const is_forbidden = (error: Error) => ['forbidden', 'no_tenant'].includes(code_of(error));

export const is_stale_preview = (error: Error) => code_of(error) === STALE_PREVIEW_CODE;

/**
 * Looks for a specific refusal first, then for a lack of rights, and last falls back to the
 * general failure. `tag_merge_error_detail` follows the same cases, so extra detail is given for
 * the general failure alone.
 */
export function tag_merge_error_message(error: Error, t: Translate): string {
  const refusal = MERGE_REFUSALS.get(code_of(error));
  if (refusal) return t(refusal, { count: TAG_MERGE_REASON_MAX });
  return t(
    is_forbidden(error) ? 'settings.tags_merge.error_merge_forbidden' : 'settings.tags_merge.error_merge_failed',
  );
}

/** What the message doesn't say yet. */
export const tag_merge_error_detail = (error: Error) =>
  MERGE_REFUSALS.has(code_of(error)) || is_forbidden(error) ? undefined : error_user_message(error);

/**
 * Uses the same test for rights as the merge but has no messages for single codes.
 */
export function tag_search_error_message(error: Error, t: Translate): string {
  return t(
    is_forbidden(error) ? 'settings.tags_merge.error_search_forbidden' : 'settings.tags_merge.error_search_failed',
  );
}

export const preview_labels = ({ source, cible }: MergePreview) => ({ source: source.label, target: cible.label });

/**
 * Gives null for an outcome without a note, and the panel then draws an empty paragraph text.
 */
export function tag_merge_equivalence_note(preview: MergePreview, t: Translate): string | null {
  const key = EQUIVALENCE_NOTE_KEYS[preview.equivalence];
  return key ? t(key, preview_labels(preview)) : null;
}

/** What the merge will do, in three or four sentences. */
export function preview_sentences(preview: MergePreview, t: Translate): string[] {
  // The same builder serves both tags, so their counts are worded alike.
  const side = ({ label, usages, usages_proteges }: MergePreview['source']) => ({
    name: label,
    usages: t('settings.tags_merge.usage_count', { count: usages }),
    protected: t('settings.tags_merge.protected_count', { count: usages_proteges }),
  });
  const { approuvees, autres } = preview.equivalences_source;
  // The fourth sentence appears when the source has at least one equivalence. With 0 approved and
  // 0 others the list has three sentences; with 0 and 1 it has four.
  return [
    t('settings.tags_merge.source_preview', side(preview.source)),
    t('settings.tags_merge.target_preview', side(preview.cible)),
    shared_documents_sentence(preview, t),
    ...(approuvees + autres > 0 ? [equivalences_sentence(preview, t)] : []),
  ];
}

/**
 * With no document in common, one fixed sentence is enough. Otherwise the part about protected
 * assignments is added when `source_conservee` is above zero, so the text never mentions a count
 * of zero there.
 */
function shared_documents_sentence(preview: MergePreview, t: Translate): string {
  const { nombre, source_conservee } = preview.collisions;
  if (nombre === 0) return t('settings.tags_merge.no_shared_document');
  const labels = preview_labels(preview);
  return t('settings.tags_merge.collision_preview', {
    ...labels,
    documents: t('settings.tags_merge.documents_both_count', { count: nombre }),
    saved: source_conservee > 0 ? t('settings.tags_merge.protected_saved', { ...labels, count: source_conservee }) : '',
  });
}

/**
 * What moves is the total less the conflicts and the abandoned ones. With 2 approved, 3 others, 1
 * in conflict and 1 abandoned, 2 + 3 - 1 - 1 gives 3 moved. `Math.max` keeps the number from going
 * below zero if the counts overlap.
 */
function equivalences_sentence(preview: MergePreview, t: Translate): string {
  const { approuvees, autres, en_conflit, abandonnees } = preview.equivalences_source;
  const proposals = t('settings.tags_merge.abandoned_count', { count: abandonnees });
  const conflicts = t('settings.tags_merge.conflict_count', { count: en_conflit });
  return t('settings.tags_merge.equivalence_preview', {
    ...preview_labels(preview),
    moved: t('settings.tags_merge.moved_count', { count: Math.max(0, approuvees + autres - en_conflit - abandonnees) }),
    abandoned: abandonnees > 0 ? t('settings.tags_merge.abandoned_detail', { proposals }) : '',
    conflicts: en_conflit > 0 ? t('settings.tags_merge.conflicts_detail', { conflicts }) : '',
  });
}

/**
 * Reports the counts returned by the merge itself, not those forecast by the preview.
 */
export function merge_done_text(result: TagMergeResult, t: Translate): string {
  return t('settings.tags_merge.merge_done', {
    transferred: t('settings.tags_merge.transferred_assignment_count', { count: result.assignations_transferees }),
    absorbed: t('settings.tags_merge.absorbed_assignment_count', { count: result.assignations_absorbees }),
  });
}

/** `tags` begins with the most used one. */
export type CollisionRow = { id: string; entrees: string; tags: TagCollisionGroup['etiquettes'] };

/**
 * Builds one row for a group, keyed by `cle`, with the tags kept next to the text because the row
 * action needs their ids.
 */
export function collision_row({ cle, etiquettes }: TagCollisionGroup, t: Translate): CollisionRow {
  // `toSorted` returns a new array, which leaves the cached answer untouched; sorting in place
  // would change it for other readers. Tags with equal use keep the order in which they came.
  const tags = etiquettes.toSorted((a, b) => b.usages - a.usages);
  const entries = tags.map(({ label, usages }) =>
    t('settings.tags_merge.collision_entry', {
      name: label,
      usages: t('settings.tags_merge.usage_count', { count: usages }),
    }),
  );
  // A group that reaches the limit may have been cut, so it gets the note: 10 listed tags show it,
  // 9 don't. A group of exactly 10 shows it too, as the two cases can't be told apart here.
  const is_full = tags.length >= TAG_COLLISION_GROUP_NOTE_AT;
  const note = is_full ? t('settings.tags_merge.group_limit', { count: TAG_COLLISION_GROUP_NOTE_AT }) : '';
  return { id: cle, entrees: entries.join(' · ') + note, tags };
}

export type JournalRow = { id: string; detail: string };

/**
 * Folds the labels, date, reason and both counts into one sentence, which is the row's sole text
 * and also its name in the table.
 */
export function journal_row(entry: TagMergeJournalEntry, t: Translate, write_date: WriteDate): JournalRow {
  const detail = t('settings.tags_merge.journal_entry', {
    source: entry.source_label,
    target: entry.cible_label,
    date: write_date(entry.created_at, true),
    reason: entry.motif,
    transferred: t('settings.tags_merge.transferred_count', { count: entry.assignations_transferees }),
    absorbed: t('settings.tags_merge.absorbed_count', { count: entry.assignations_absorbees }),
  });
  return { id: entry.id, detail };
}
