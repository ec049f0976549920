import { type ReactNode, useMemo, useRef, useState } from 'react';
import { runs_of } from '#contract/kit/lists.ts';
import { useLocale, useTranslate } from '#renderer/i18n/use-translate.ts';
import { band_text_classes } from '#renderer/ui/band-classes.ts';
import { QUIET_HOVER_CLASSES } from '#renderer/ui/button.tsx';
import { columns_that_fit, useContainerWidth } from '#renderer/ui/container-width.ts';
import { Icon } from '#renderer/ui/icons/icon.tsx';
import { ListView } from '#renderer/ui/list-view.tsx';
import { clip_line } from '../cells/cell-rules.ts';
import { day_text, utc_day } from '../model/calendar-days.ts';
import { format_date_pattern, is_default_date_pattern } from '../model/date-patterns.ts';
import { type FlatGroup, group_rows_by } from '../model/row-groups.ts';
import type { Row } from '../model/types.ts';
import { EAGER_ROWS_MAX, NearView } from './near-view.tsx';
import { card_fields, TemplateCard } from './row-card.tsx';
import { CountBadge, TEMPLATE_CLASSES, TemplateNote } from './template-parts.tsx';
import type { GalleryViewProps } from './types.ts';
import { useAbsoluteDatePattern } from './use-date-pattern.ts';

export const GALLERY_CARD_FIELD_COUNT = 4;
export const GALLERY_GAP = 12;
export const GALLERY_ROW_SIZE_ESTIMATE = 180;
export const GALLERY_NULL_GROUP_KEY = '__zelu_groupe_sans_valeur__';

const ROW_OVERSCAN = 2;
const GROUPS_PER_BLOCK = 20;
/** Rounded up to whole lines of the grid. A block is laid out and painted within one frame. */
const CARDS_PER_BLOCK = 8;
const GROUP_HEADER_ESTIMATE = 40;

/** How cards are drawn: `columns` side by side. */
type Grid = { columns: number; getRowId: (row: Row) => string; drawCard: (row: Row) => ReactNode };

/** Cards in a grid that follows the width, in collapsible groups when the view is grouped. */
export function GalleryView(props: GalleryViewProps) {
  const { descriptors, data, getRowId } = props;
  const fields = useMemo(() => card_fields(descriptors, GALLERY_CARD_FIELD_COUNT), [descriptors]);
  const groups = useGroups(props);
  const [collapsed, set_collapsed] = useState<ReadonlySet<string>>(new Set());
  const area = useRef<HTMLDivElement>(null);
  const probe = useRef<HTMLDivElement>(null);
  const area_width = useContainerWidth(area, 'client');
  const columns = columns_that_fit(area_width, useContainerWidth(probe), GALLERY_GAP);

  if (!fields || data.length === 0) return <TemplateNote title={props.emptyFilterLabel} />;

  function toggle(key: string) {
    const next = new Set(collapsed);
    if (!next.delete(key)) next.add(key);
    set_collapsed(next);
  }
  const grid: Grid = {
    columns,
    getRowId,
    drawCard: (row) => <TemplateCard key={getRowId(row)} row={row} fields={fields} source={props} />,
  };
  const cards = groups ? (
    <Groups groups={groups} grid={grid} collapsed={collapsed} onToggle={toggle} />
  ) : (
    <AllCards rows={data} grid={grid} />
  );
  return (
    <div data-slot="gallery-view" className={TEMPLATE_CLASSES}>
      {/* As wide as the cards' area: same margins, same scroll bar. */}
      <div ref={area} aria-hidden="true" className="invisible mx-3 h-0 shrink-0 overflow-x-hidden overflow-y-scroll">
        <div ref={probe} className="w-(--gallery-card-min-w)" />
      </div>
      {/* The width is known before the first paint; cards drawn earlier would all be drawn again in other lines. */}
      {Number.isFinite(area_width) && cards}
    </div>
  );
}

function useGroups({ data, groupDescriptor, groupGrain = 'month', groupInterval = null }: GalleryViewProps) {
  const pattern = useAbsoluteDatePattern();
  const locale = useLocale();
  // biome-ignore lint/correctness/useExhaustiveDependencies: the labels are in the current language
  return useMemo(() => {
    if (!groupDescriptor) return undefined;
    const dayLabel = is_default_date_pattern(pattern)
      ? undefined
      : (ms: number) => format_date_pattern(day_text(utc_day(ms)), pattern);
    const spec = { descriptor: groupDescriptor, grain: groupGrain, interval: groupInterval };
    return group_rows_by(data, spec, undefined, { dayLabel });
  }, [data, groupDescriptor, groupGrain, groupInterval, pattern, locale]);
}

function grid_style({ columns }: Grid) {
  return { display: 'grid', gap: GALLERY_GAP, gridTemplateColumns: `repeat(${columns}, minmax(0, 1fr))` };
}

function AllCards({ rows, grid }: { rows: readonly Row[]; grid: Grid }) {
  const t = useTranslate();
  const runs = useMemo(() => runs_of(rows, grid.columns), [rows, grid.columns]);
  return (
    <ListView
      items={runs}
      getItemKey={([first], index) => (first ? grid.getRowId(first) : index)}
      renderItem={(run) => <div style={grid_style(grid)}>{run.map(grid.drawCard)}</div>}
      estimateSize={GALLERY_ROW_SIZE_ESTIMATE}
      gap={GALLERY_GAP}
      overscan={ROW_OVERSCAN}
      role="list"
      itemRole="presentation"
      ariaLabel={t('core.gallery_view.gallery')}
      className="min-h-0 flex-1 p-3"
    />
  );
}

type GroupsProps = {
  groups: readonly FlatGroup<Row>[];
  grid: Grid;
  collapsed: ReadonlySet<string>;
  onToggle: (key: string) => void;
};

/** Small galleries are drawn in full; in large ones, groups and cards appear as they come near the screen. */
function Groups({ groups, grid, collapsed, onToggle }: GroupsProps) {
  const key_of = (group: FlatGroup<Row>) => group.key ?? GALLERY_NULL_GROUP_KEY;
  const eager = groups.reduce((count, { rows }) => count + rows.length, 0) <= EAGER_ROWS_MAX;
  const height_of = (group: FlatGroup<Row>) =>
    GROUP_HEADER_ESTIMATE +
    (collapsed.has(key_of(group)) ? 0 : Math.ceil(group.rows.length / grid.columns) * GALLERY_ROW_SIZE_ESTIMATE);
  return (
    <div data-slot="gallery-groups" className="min-h-0 flex-1 overflow-y-auto px-3 pb-3">
      {runs_of(groups, GROUPS_PER_BLOCK).map((run, index) => (
        <NearView
          // biome-ignore lint/suspicious/noArrayIndexKey: a block is known by its position
          key={index}
          eager={eager || index === 0}
          estimate={run.reduce((sum, group) => sum + height_of(group), 0)}
        >
          {() =>
            run.map((group) => (
              <Group
                key={key_of(group)}
                group={group}
                grid={grid}
                eager={eager}
                open={!collapsed.has(key_of(group))}
                onToggle={() => onToggle(key_of(group))}
              />
            ))
          }
        </NearView>
      ))}
    </div>
  );
}

type GroupProps = { group: FlatGroup<Row>; grid: Grid; eager: boolean; open: boolean; onToggle: () => void };

function Group({ group: { key, label: whole_label, rows }, grid, eager, open, onToggle }: GroupProps) {
  const t = useTranslate();
  const label = clip_line(whole_label);
  return (
    <section data-group-key={key ?? ''} className="pt-2">
      <button
        type="button"
        aria-expanded={open}
        aria-label={t('core.gallery_view.group_count', { name: label, count: rows.length })}
        className={`flex min-h-[calc(var(--row-h)+4px)] w-full cursor-pointer items-center gap-2 rounded-sm px-1 ${QUIET_HOVER_CLASSES}`}
        onClick={onToggle}
      >
        <span className={`truncate ${band_text_classes('titre')}`}>{label}</span> <CountBadge count={rows.length} />
        <Icon.ChevronDown
          className={`ms-auto size-4 shrink-0 text-text-secondary transition-transform ${open ? '' : '-rotate-90'}`}
        />
      </button>
      {open && (
        // biome-ignore lint/a11y/useSemanticElements: the blocks stand between the list and its items
        <div role="list" aria-label={label} className="flex flex-col pt-1" style={{ gap: GALLERY_GAP }}>
          <GroupCards rows={rows} grid={grid} eager={eager} />
        </div>
      )}
    </section>
  );
}

function GroupCards({ rows, grid, eager }: { rows: readonly Row[]; grid: Grid; eager: boolean }) {
  const block_size = eager ? rows.length : Math.ceil(CARDS_PER_BLOCK / grid.columns) * grid.columns;
  return runs_of(rows, block_size).map((run, index) => (
    <NearView
      // biome-ignore lint/suspicious/noArrayIndexKey: a block is known by its position
      key={index}
      eager={eager}
      estimate={Math.ceil(run.length / grid.columns) * GALLERY_ROW_SIZE_ESTIMATE}
      // Otherwise the browser paints the cards of all blocks again whenever one block comes or goes.
      className="contain-paint"
      style={grid_style(grid)}
    >
      {() => run.map(grid.drawCard)}
    </NearView>
  ));
}
