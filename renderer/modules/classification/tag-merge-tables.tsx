/*
 * Draws the two tables around the merge form: groups of similar tags and the journal of past
 * merges. Each component runs its own query, turns the entries into rows with the builders from
 * the texts module and shows them in a `ViewWidget`. Nothing is written here; a collision row can
 * merely hand a pair to the form through `onPrepare`.
 */
import { useQuery } from '@tanstack/react-query';
import { useCallback, useMemo } from 'react';
import { useQueryKeys } from '#renderer/app/backend/query-keys.ts';
import { useReadState } from '#renderer/core/views/host/use-read-state.ts';
import { ViewWidget } from '#renderer/core/views/host/view-widget.tsx';
import { useWriteDate } from '#renderer/core/views/templates/use-date-pattern.ts';
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { Icon } from '#renderer/ui/icons/icon.tsx';
import { RowButton } from '#renderer/ui/row-button.tsx';
import { SettingsDataset, useFullscreenResourceKind } from '#renderer/ui/settings-dataset.tsx';
import {
  TAG_COLLISIONS_LIMIT,
  type TagChoice,
  tag_collisions_query,
  tag_merge_journal_query,
} from './tag-merge-reads.ts';
import { type CollisionRow, collision_row, type JournalRow, journal_row } from './tag-merge-texts.ts';
import { type TagTable, useProjectionColumns, useTagTable } from './tag-tables.ts';

const COLLISIONS: TagTable = {
  resourceKind: 'settings:etiquettes-collisions',
  slug: 'defaut',
  name: 'settings.tags_merge.collisions_title',
};
const JOURNAL: TagTable = {
  resourceKind: 'settings:etiquettes-fusions-journal',
  slug: 'defaut',
  name: 'settings.tags_merge.recent_merges',
};

/**
 * Defined outside the component, so the table gets the same function on each render.
 */
const collision_name = (row: CollisionRow) => row.entrees;
const journal_name = (row: JournalRow) => row.detail;

/**
 * `onPrepare` takes the tag to absorb first and the kept one second. Both are tag choices, so the
 * compiler wouldn't notice a swap that reverses the merge.
 */
type TagCollisionsProps = { code: string; onPrepare: (source: TagChoice, target: TagChoice) => void };

/** Groups of tags that differ only in form. Each offers to merge its second most used tag into the first. */
export function TagCollisions({ code, onPrepare }: TagCollisionsProps) {
  const t = useTranslate();
  const read = useQuery(tag_collisions_query(useQueryKeys(), code));
  const table = useTagTable(COLLISIONS);
  const read_state = useReadState(read, 'settings.tags_merge.collisions_error');
  const descriptors = useProjectionColumns('tag_merge_collisions');
  // Missing data gives an empty list; `read_state` tells the table whether that means loading,
  // failure or a true absence of groups.
  const rows = useMemo(() => (read.data?.groupes ?? []).map((group) => collision_row(group, t)), [read.data, t]);
  // A tab shows the table alone, without the form that the action fills.
  const shows_form = useFullscreenResourceKind() === null;

  // The tags are sorted by use, so the first becomes the target and the second the source. With
  // 12, 5 and 2 uses, the button prepares merging the tag used 5 times into the one used 12 times,
  // and the third is left out. A group with fewer than two tags gets no button.
  const prepare_action = useCallback(
    ({ tags: [target, source] }: CollisionRow) =>
      source &&
      target && (
        <RowButton
          aria-label={t('settings.tags_merge.prepare_merge_named', { source: source.label, target: target.label })}
          tooltip={t('settings.tags_merge.prepare_merge')}
          onPress={() => onPrepare(source, target)}
        >
          <Icon.Link />
        </RowButton>
      ),
    [onPrepare, t],
  );

  // The row action is omitted in the fullscreen display. The closing note appears when the answer
  // says that more groups exist, so a cut list isn't read as complete.
  return (
    <div data-slot="tag-merge-collisions" className="flex flex-col gap-2">
      <p className="text-small text-text-secondary">{t('settings.tags_merge.intro')}</p>
      <SettingsDataset resourceKind={COLLISIONS.resourceKind}>
        <ViewWidget
          {...table}
          {...read_state}
          descriptors={descriptors}
          data={rows}
          rowIdentityLabel={collision_name}
          rowActions={shows_form ? prepare_action : undefined}
          rowActionsCount={1}
          emptyTitle={t('settings.tags_merge.no_collisions')}
          emptyDescription={t('settings.tags_merge.no_collisions_help')}
          renderAllRows
        />
        {read.data?.suite_disponible && (
          <p className="text-small text-text-secondary">
            {t('settings.tags_merge.more_collisions', { count: TAG_COLLISIONS_LIMIT })}
          </p>
        )}
      </SettingsDataset>
    </div>
  );
}

/**
 * Shows past merges, one sentence for each, with no row action.
 */
export function TagMergeJournal({ code }: { code: string }) {
  const t = useTranslate();
  const write_date = useWriteDate();
  const read = useQuery(tag_merge_journal_query(useQueryKeys(), code));
  const table = useTagTable(JOURNAL);
  const read_state = useReadState(read, 'settings.tags_merge.journal_error');
  const descriptors = useProjectionColumns('tag_merge_history');
  // `write_date` is a dependency because the date is already written into each row's text; without
  // it, a change of date format would leave old dates on screen.
  const rows = useMemo(
    () => (read.data ?? []).map((entry) => journal_row(entry, t, write_date)),
    [read.data, t, write_date],
  );
  return (
    <div data-slot="tag-merge-journal">
      <SettingsDataset resourceKind={JOURNAL.resourceKind}>
        <ViewWidget
          {...table}
          {...read_state}
          descriptors={descriptors}
          data={rows}
          rowIdentityLabel={journal_name}
          emptyTitle={t('settings.tags_merge.no_merges')}
        />
      </SettingsDataset>
    </div>
  );
}
