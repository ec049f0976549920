/*
 * Draws the columns panel: a read-only note, the search field, a message when there are no rows,
 * the list itself and a footer. The list is edited either as a stored layout or as a plain order
 * with folders, depending on whether a layout is given. The panel state is made once here and
 * shared with the list and the footer. The footer shows or hides all columns and switches the
 * relation mode, and it also takes care of the focus when that switch disappears.
 */
import { useRef } from 'react';
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { Button } from '#renderer/ui/button.tsx';
import { DropdownMenu } from '#renderer/ui/dropdown-menu.tsx';
import { Icon } from '#renderer/ui/icons/icon.tsx';
import { Input } from '#renderer/ui/input.tsx';
import { merge_classes } from '#renderer/ui/merge-classes.ts';
import { sticky_footer_classes } from '#renderer/ui/sticky-classes.ts';
import type { RelationMode } from '../model/types.ts';
import { has_relation_column } from './column-catalogue.ts';
import { ColumnLayoutEditor } from './layout-mode.tsx';
import { ColumnOrderList } from './order-mode.tsx';
import type { ColumnsPanelProps } from './panel-props.ts';
import { type Panel, usePanelState } from './panel-state.ts';

/**
 * The order in which the menu offers the modes.
 */
const RELATION_MODES: readonly RelationMode[] = ['entity_type', 'relationship_type'];

/**
 * The trigger text names the present mode on the button or, in a read-only panel, as plain text.
 * The label and the description belong to the choice in the menu.
 */
const RELATION_MODE_TEXTS = {
  entity_type: {
    trigger: 'core.columns_menu_grouping.relation_mode_trigger_entity',
    label: 'core.columns_menu_grouping.mode_entity',
    description: 'core.columns_menu_grouping.mode_entity_description',
  },
  relationship_type: {
    trigger: 'core.columns_menu_grouping.relation_mode_trigger_relation',
    label: 'core.columns_menu_grouping.mode_relation',
    description: 'core.columns_menu_grouping.mode_relation_description',
  },
} as const;

/** Shows, orders, pins and groups the columns of a view. It expects the 4 px inset of a menu around it. */
export function ColumnsPanel(props: ColumnsPanelProps) {
  const t = useTranslate();
  const panel = usePanelState(props);
  const search_field = useRef<HTMLInputElement>(null);
  const { search, empty } = props;

  // The button that calls this goes away with the empty message as soon as rows are back, so the
  // focus is moved to the search field, which stays.
  function clear_search() {
    search?.onChange('');
    search_field.current?.focus();
  }

  return (
    <div data-slot="columns-panel" className="flex min-w-0 flex-col">
      {props.read_only && (
        <p role="note" className="px-1 pb-1 text-meta text-text-secondary">
          {props.read_only_message ?? t('core.columns_menu_grouping.read_only')}
        </p>
      )}
      {search && (
        <Input
          ref={search_field}
          aria-label={t('core.view_toolbar.search_columns')}
          placeholder={t('core.view_toolbar.search_columns')}
          autoComplete="off"
          value={search.value}
          onChange={(event) => search.onChange(event.target.value)}
          className="mb-1 min-h-[max(var(--row-h),26px)] scroll-mt-7 rounded-sm px-2 py-0 text-small focus-visible:-outline-offset-1"
        />
      )}
      {empty && (
        <div className="flex flex-col items-center gap-1 p-2 text-small text-text-secondary">
          {t('core.view_toolbar.no_columns')}
          {panel.is_searching && (
            <Button variant="tertiary" size="sm" onClick={clear_search}>
              {t('core.columns_menu_grouping.clear_search')}
            </Button>
          )}
        </div>
      )}
      <div ref={panel.list} data-slot="columns-list" tabIndex={-1} className="outline-none">
        {props.column_layout ? <ColumnLayoutEditor panel={panel} /> : <ColumnOrderList panel={panel} />}
      </div>
      <PanelFooter panel={panel} />
    </div>
  );
}

/**
 * Holds the button for all columns and the relation mode, each only where it applies. A read-only
 * panel keeps at most the name of the mode, without a way to change it.
 */
function PanelFooter({ panel }: { panel: Panel }) {
  const t = useTranslate();
  // Receives the focus when the relation menu has gone. The list is the fallback, and its tab
  // index of -1 lets it take the focus from code without being a tab stop.
  const toggle_all = useRef<HTMLButtonElement>(null);
  const { read_only, relation_mode, on_relation_mode_change } = panel;
  // In the relationship mode the choice is offered even without a relation column, as it is the
  // way back to the other mode. In the entity mode it appears only if some row is a relation
  // column, since it would have no effect to show otherwise.
  const has_relation_mode =
    relation_mode &&
    on_relation_mode_change &&
    (relation_mode === 'relationship_type' || has_relation_column(panel.allRows));
  // With neither part to show, the footer is left out altogether, so that no empty bar sticks to
  // the bottom.
  if (read_only && !has_relation_mode) return null;

  return (
    <div
      className={merge_classes(
        sticky_footer_classes('menu'),
        'flex items-center justify-between gap-1 shadow-[0_2px_var(--color-surface-structure)]',
      )}
    >
      {!read_only && (
        <Button
          ref={toggle_all}
          variant="tertiary"
          size="sm"
          onClick={panel.onToggleAll}
          className={has_relation_mode ? undefined : 'w-full'}
        >
          <Icon.Eye className="size-[14px]" />
          {t(panel.anyVisible ? 'core.view_toolbar.hide_all' : 'core.view_toolbar.show_all')}
        </Button>
      )}
      {has_relation_mode && read_only && (
        <span className="px-1 text-small text-text-secondary">{t(RELATION_MODE_TEXTS[relation_mode].trigger)}</span>
      )}
      {has_relation_mode && !read_only && (
        <RelationModeMenu
          mode={relation_mode}
          onChange={on_relation_mode_change}
          onGone={() => (toggle_all.current ?? panel.list.current)?.focus()}
        />
      )}
    </div>
  );
}

type RelationModeMenuProps = {
  mode: RelationMode;
  onChange: (mode: RelationMode) => void;
  /** The chosen mode has no relation column, so the button that would get the focus back has left the footer. */
  onGone: () => void;
};

/**
 * Offers the two modes in a menu that opens above the footer. Choosing the mode that is already
 * set closes the menu without calling the host.
 */
function RelationModeMenu({ mode, onChange, onGone }: RelationModeMenuProps) {
  const t = useTranslate();
  // Also tells whether the button is still mounted, because React sets the ref to null when the
  // button is removed.
  const trigger = useRef<HTMLButtonElement>(null);
  return (
    <DropdownMenu.Root>
      <DropdownMenu.Trigger asChild>
        <Button ref={trigger} variant="tertiary" size="sm">
          {t(RELATION_MODE_TEXTS[mode].trigger)}
          <Icon.ChevronDown className="size-[14px]" />
        </Button>
      </DropdownMenu.Trigger>
      <DropdownMenu.Content
        side="top"
        align="end"
        onCloseAutoFocus={(event) => {
          // If the button is still there, the menu gives the focus back to it by default. If the
          // new mode has removed it, that default has no target, so it is cancelled and the footer
          // picks another element.
          if (trigger.current) return;
          event.preventDefault();
          onGone();
        }}
      >
        <DropdownMenu.RadioGroup value={mode}>
          {RELATION_MODES.map((value) => (
            <DropdownMenu.RadioItem
              key={value}
              value={value}
              description={t(RELATION_MODE_TEXTS[value].description)}
              onSelect={() => value !== mode && onChange(value)}
            >
              {t(RELATION_MODE_TEXTS[value].label)}
              <DropdownMenu.ItemIndicator />
            </DropdownMenu.RadioItem>
          ))}
        </DropdownMenu.RadioGroup>
      </DropdownMenu.Content>
    </DropdownMenu.Root>
  );
}
