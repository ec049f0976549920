import { DOCUMENT_TITLE_MAX, TAG_LABEL_MAX } from '#contract/documents/document-fields.ts';
import { is_full_date } from '#contract/kit/full-dates.ts';
import { same_list } from '#contract/kit/lists.ts';
import type { ProcessFileSource, RowSchedulePlan } from '#renderer/core/processes/types.ts';
import { text_values, value_text } from '#renderer/core/views/model/unknown-values.ts';
import { translate } from '#renderer/i18n/translate.ts';
import { as_relation_values } from '#renderer/modules/processes/dialog/relation-targets.ts';
import { build_import_row, type ImportRow } from '../import/import-rows.ts';
import { as_import_source } from '../import/import-sources.ts';

export const DOCUMENT_DATE_MIN = '1800-01-01';

/** The firm's categories, its cap on them, and why they cannot be chosen now. */
export type CategoryRules = { labels: readonly string[]; cap: number; lock_reason?: string };
/** `held_tags` are those that the document already has. */
export type FilingRules = CategoryRules & { held_tags?: readonly string[] };

/** A year from today, in UTC. */
export function document_date_max(): string {
  const date = new Date();
  date.setUTCFullYear(date.getUTCFullYear() + 1);
  return date.toISOString().slice(0, 10);
}

/** Turns a row of the dialog into an import row. Throws, with a message for the user, on a value that can't be sent. */
export function build_ingest_row(
  file: ProcessFileSource,
  values: RowSchedulePlan['rows'][number],
  rules: FilingRules,
): ImportRow {
  // The dialog has already refused the short names that may not pass.
  const row = build_import_row(as_import_source(file), true);
  const { decision } = values;
  if (decision?.state === 'refused') {
    return { ...row, etat: 'refuse', motif: decision.detail, motif_ref: decision.detail_message };
  }
  const categories_primary = text_values(values.categories_primary);
  const document_date = value_text(values.document_date);
  const titre = value_text(values.title).trim();
  const tags = text_values(values.tags);
  check_categories(categories_primary, rules);
  check_date(document_date, titre);
  check_lengths(titre, rules.held_tags && same_list(tags, rules.held_tags) ? [] : tags);
  return {
    ...row,
    titre,
    document_date,
    categories_primary,
    tags,
    relations: as_relation_values(values.relations),
  };
}

function check_categories(given: readonly string[], { labels, cap, lock_reason }: CategoryRules): void {
  const chosen = new Set(given.map((label) => label.trim().toLowerCase()).filter(Boolean)).size;
  if (chosen > 0 && lock_reason) throw new Error(lock_reason);
  if (chosen > cap) throw new Error(translate('documentation.ingest_wizard.category_cap', { count: cap, chosen }));
  // An administrator may have renamed it since it was chosen, and the back end would refuse the whole file.
  const known = new Set(labels.map((label) => label.toLowerCase()));
  const category = given.find((label) => label.trim() && !known.has(label.trim().toLowerCase()));
  if (category) throw new Error(translate('app.taxonomy.outside_vocabulary', { category }));
}

function check_lengths(title: string, tags: readonly string[]): void {
  if (title.length > DOCUMENT_TITLE_MAX) {
    const start = `${title.slice(0, 60)}…`;
    throw new Error(translate('documentation.ingest_wizard.title_too_long', { title: start, max: DOCUMENT_TITLE_MAX }));
  }
  const tag = tags.find((label) => label.trim().length > TAG_LABEL_MAX);
  if (tag) throw new Error(translate('documentation.ingest_wizard.tag_too_long', { tag, title, max: TAG_LABEL_MAX }));
}

function check_date(date: string, title: string): void {
  if (date === '') return;
  const [min, max] = [DOCUMENT_DATE_MIN, document_date_max()];
  if (is_full_date(date) && date >= min && date <= max) return;
  throw new Error(translate('documentation.ingest_wizard.date_implausible', { title, date, min, max }));
}
