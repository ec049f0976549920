/*
 * Renders the settings section for tags: declared caps, a rights notice, the administrator's
 * tools, and a table of tags with their document counts. The section reads the person's role and
 * derives from it which tools are mounted. A click on the merge button in a row's panel goes up
 * through `onMerge`, becomes a numbered request in the section's state, and comes down to the
 * merge panel as a prop. The table turns the usage query into rows and follows the active one,
 * whose sheet, tabs and merge button fill the row panel.
 */
import { useQuery } from '@tanstack/react-query';
import { useCallback, useMemo, useRef, useState } from 'react';
import { useQueryKeys } from '#renderer/app/backend/query-keys.ts';
import { role_query } from '#renderer/app/clients/auth-identity.ts';
import { MetaLigneHorsGraphe } from '#renderer/core/records/sheet/projection-sheet.tsx';
import { row_id, useActiveRow } from '#renderer/core/views/host/use-active-row.ts';
import { useReadState } from '#renderer/core/views/host/use-read-state.ts';
import { ViewWidget } from '#renderer/core/views/host/view-widget.tsx';
import { useLocale, useTranslate } from '#renderer/i18n/use-translate.ts';
import { projection_owner } from '#renderer/manifest/projection-lookups.ts';
import { RowPanelHost } from '#renderer/modules/processes/runs/row-panel-host.tsx';
import { Button } from '#renderer/ui/button.tsx';
import { SettingsDataset, useFullscreenResourceKind } from '#renderer/ui/settings-dataset.tsx';
import { TAG_FIELDS } from './assignments/classification-fields.ts';
import { DeclaredCaps } from './declared-caps.tsx';
import { useRecordPanelTabs } from './record-panel-tabs.tsx';
import { RightsNotice } from './rights-notice.tsx';
import { TagEquivalences } from './tag-equivalences.tsx';
import type { TagMergeRequest } from './tag-merge-form.ts';
import { TagMergePanel, type TagMergePanelHandle } from './tag-merge-panel.tsx';
import { TagMergeQueue } from './tag-merge-queue.tsx';
import { TagPurge } from './tag-purge.tsx';
import { type TagRow, to_tag_row } from './tag-rows.ts';
import { type TagTable, useTagTable } from './tag-tables.ts';
import { TAG_TYPE_CODE, taxonomy_usage_query } from './taxonomy-usage.ts';

/**
 * One id serves three uses: it finds the owning module, picks the projection of the sheet, and
 * names the entity type for the panel's tabs.
 */
const PROJECTION_ID = 'tags';
/**
 * Kept outside the component, so `useTagTable` gets the same object at each render. The default
 * sort puts a tag with 40 documents before one with 3.
 */
const TABLE: TagTable = {
  resourceKind: 'settings:etiquettes',
  slug: 'defaut',
  name: 'settings.tags_settings.view_name',
  config: { sorts: [{ key: 'doc_count', desc: true }] },
};

/**
 * Both default to true. Setting one to false hides that tool from an administrator; setting it to
 * true shows nothing to anyone else.
 */
type TagsSettingsProps = { allows_merge?: boolean; allows_equivalences?: boolean };

/** The firm's tags with their caps; an administrator also purges, equates and merges them here. */
export function TagsSettings({ allows_merge = true, allows_equivalences = true }: TagsSettingsProps) {
  const t = useTranslate();
  const role = useQuery(role_query(useQueryKeys()));
  // While the role is loading, or when its read has failed, the person does not count as an
  // administrator, so the tools stay unmounted until the role is known.
  const is_admin = role.isSuccess && role.data === 'admin';
  // One flag drives the queue's `admin` prop, the merge panel and the row button, so the button
  // cannot appear without a panel to receive its request.
  const can_merge = is_admin && allows_merge;
  // A tab shows one table alone, without the panel that the merge button leads to.
  const shows_panel = useFullscreenResourceKind() === null;

  // Stays null as long as the merge panel is not mounted, hence the optional call in
  // `request_merge`.
  const panel = useRef<TagMergePanelHandle>(null);
  const [request, set_request] = useState<TagMergeRequest | null>(null);
  const request_merge = useCallback((libelle: string) => {
    // The number makes each click a new request, even for the same label: a first click on a tag
    // gives 1, a second click on it gives 2. `useTagMerge` compares these numbers to apply each
    // request once.
    set_request((previous) => ({ libelle, jeton: (previous?.jeton ?? 0) + 1 }));
    panel.current?.amener();
  }, []);

  return (
    <section data-slot="tags-settings" className="flex flex-col gap-5">
      <DeclaredCaps kind="entree_libre" heading={t('settings.tags_settings.tag_count_heading')} />
      <RightsNotice role={role} errorMessage={t('settings.tags_settings.rights_error')} />
      {is_admin && <TagPurge code={TAG_TYPE_CODE} />}
      {is_admin && allows_equivalences && <TagEquivalences code={TAG_TYPE_CODE} />}
      <TagMergeQueue admin={can_merge} />
      {can_merge && <TagMergePanel ref={panel} code={TAG_TYPE_CODE} demande={request} />}
      <TagsTable onMerge={can_merge && shows_panel ? request_merge : undefined} />
    </section>
  );
}

/**
 * Defined at module level so that the widget receives the same function at each render.
 */
const tag_name = (row: TagRow) => row.libelle;

function TagsTable({ onMerge }: { onMerge?: (label: string) => void }) {
  const t = useTranslate();
  const locale = useLocale();
  const module_id = projection_owner(PROJECTION_ID);
  const usage = useQuery(taxonomy_usage_query(useQueryKeys(), 'tag'));
  const table = useTagTable(TABLE);
  const read_state = useReadState(usage, 'app.taxonomy_usage.read_failed');
  // No data gives an empty list. The memo keeps the same row objects until the query data changes.
  const rows = useMemo(() => (usage.data?.rows ?? []).map(to_tag_row), [usage.data]);
  // biome-ignore lint/correctness/useExhaustiveDependencies: a new list redraws the labels in the new language
  const fields = useMemo(() => [...TAG_FIELDS], [locale]);

  const { active, selection } = useActiveRow(rows, row_id);
  // Called without an active row too, because a hook may not be skipped between renders.
  const tabs = useRecordPanelTabs({
    consumer_id: module_id,
    entity_id: active?.id ?? '',
    entity_type: PROJECTION_ID,
    table: 'etiquettes',
  });
  // Empty without an active row. `onMerge` is undefined for a person who may not merge and when
  // the table is shown alone, and the button is then left out. `t` and `fields` are dependencies
  // so that a change of language redraws the panel.
  const row_panel = useMemo(
    () =>
      active && (
        <>
          <MetaLigneHorsGraphe
            module_id={module_id}
            projection_id={PROJECTION_ID}
            record_key={active.id}
            champs={fields}
            row={active}
            presentation="groups"
            panels_in_inspector
          />
          {onMerge && (
            <Button variant="tertiary" size="sm" className="my-2 self-start" onClick={() => onMerge(active.libelle)}>
              {t('settings.tags_settings.merge_tag')}
            </Button>
          )}
        </>
      ),
    [active, fields, module_id, onMerge, t],
  );

  // The note under the table appears when the counts came from the search facets, which cover only
  // the processed documents. The count in the title is then the length of that partial list.
  return (
    <div data-slot="tags-table" className="flex flex-col gap-2">
      <SettingsDataset resourceKind={TABLE.resourceKind}>
        <RowPanelHost fitsContent>
          <ViewWidget
            {...table}
            {...read_state}
            // No count until there is one: a failed read is not a firm without tags.
            title={usage.data ? t('settings.tags_settings.tags_count', { count: rows.length }) : table.title}
            descriptors={fields}
            data={rows}
            rowIdentityLabel={tag_name}
            emptyTitle={t('settings.tags_settings.no_tag')}
            emptyDescription={t('settings.tags_settings.no_tag_description')}
            {...selection}
            rowPanel={row_panel}
            rowPanelExtras={tabs}
            rowPanelTitle={active?.libelle}
          />
        </RowPanelHost>
        {usage.data?.perimetre === 'module-documentation' && (
          <p className="text-small text-text-secondary">{t('settings.tags_settings.partial_list')}</p>
        )}
      </SettingsDataset>
    </div>
  );
}
