import { type ReactElement, type RefObject, useRef, useState } from 'react';
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { ObjectActionMenuItem } from '#renderer/manifest/runtime/object-action-items.tsx';
import { useObjectActions } from '#renderer/manifest/runtime/use-object-actions.ts';
import { frame_band_classes } from '#renderer/manifest/types/frame-band.ts';
import { useAnnouncer } from '#renderer/ui/announcer.ts';
import { toolbar_mode, useContainerWidth } from '#renderer/ui/container-width.ts';
import { Icon } from '#renderer/ui/icons/icon.tsx';
import { Popover } from '#renderer/ui/popover.tsx';
import { useColumnsPanelController } from '../columns/columns-controller.tsx';
import { BLANK_VIEW_REF } from '../saved/saved-views.ts';
import { CriterionChip, QuickSearchField, ToolButton, ToolbarSeparator } from './toolbar-controls.tsx';
import { CRITERION_KINDS, type CriterionKind, criterion_chips, offered_kinds } from './toolbar-criteria.ts';
import { AddCriterionPill, GlyphAndLabel, LayoutMenu, OverflowMenu } from './toolbar-menus.tsx';
import type { ViewToolbarProps } from './toolbar-props.ts';
import { CriteriaPanel } from './toolbar-sections.tsx';

/** The band above a data view: its name, its criteria and its tools. The caller keeps every value. */
export function ViewToolbar(props: ViewToolbarProps) {
  const { filterOnly = false, template, availableTemplates, onTemplateChange, trashAction, primaryAction } = props;
  const t = useTranslate();
  const band = useRef<HTMLDivElement>(null);
  /** The pill, or the cog when the band is narrow. It takes the focus when the focused element goes away. */
  const home = useRef<HTMLButtonElement>(null);
  const is_inline = toolbar_mode(useContainerWidth(band)) === 'inline';
  const { graphItem, errorToast } = useGraphItem(props);
  const columns = useColumnsPopover(props);

  const [chosen_kind, set_chosen_kind] = useState<CriterionKind>('filtrer');
  const [is_open, set_open] = useState(false);
  const [was_inline, set_was_inline] = useState(is_inline);
  if (was_inline !== is_inline) {
    set_was_inline(is_inline);
    if (!is_inline) set_open(false);
  }

  const kinds = offered_kinds(props);
  const kind = kinds.includes(chosen_kind) ? chosen_kind : 'filtrer';
  const chips = criterion_chips(props, t);
  const layout = filterOnly ? undefined : { template, availableTemplates, onTemplateChange, graphItem };
  const has_columns = !filterOnly && template === 'table';
  const open_kind = (next: CriterionKind) => {
    set_chosen_kind(next);
    set_open(true);
  };

  return (
    <>
      <div ref={band} data-slot="view-toolbar" data-band="frame" className={`${frame_band_classes()} ps-3 pe-1.5`}>
        <Popover.Root open={is_open} onOpenChange={set_open}>
          <Popover.Anchor
            data-slot="view-criteria"
            className="flex min-w-0 flex-1 flex-wrap items-center gap-x-2 gap-y-1 py-2"
          >
            {props.viewName && (
              <div data-slot="view-name" className="me-1 flex min-w-0 font-semibold text-body text-text-primary">
                {props.viewName}
              </div>
            )}
            {chips.map((chip) => (
              <CriterionChip
                key={chip.slot}
                {...chip}
                onOpen={() => open_kind(chip.kind)}
                onClear={() => {
                  home.current?.focus();
                  chip.onClear();
                }}
              />
            ))}
            {is_inline && (
              <AddCriterionPill
                ref={home}
                kinds={kinds}
                kind={kind}
                open={is_open}
                onToggle={() => set_open(!is_open)}
                onOpenKind={open_kind}
              />
            )}
          </Popover.Anchor>
          <Popover.Content
            data-slot="criteria-panel"
            align="start"
            aria-label={t('core.view_toolbar.criterion_named', { name: CRITERION_KINDS[kind].label })}
            onInteractOutside={(event) => {
              // The chips and the pill change or close the panel themselves.
              const opener = event.target instanceof Element ? event.target.closest('[data-opens-criteria]') : null;
              if (band.current?.contains(opener)) event.preventDefault();
            }}
            onCloseAutoFocus={() => focus_when_lost(home)}
            className="flex w-max min-w-[min(26rem,var(--radix-popover-content-available-width))] max-w-[min(56rem,var(--radix-popover-content-available-width))] flex-col gap-3 *:shrink-0"
          >
            <CriteriaPanel kind={kind} toolbar={props} />
          </Popover.Content>
        </Popover.Root>

        <div
          data-slot="view-tools"
          className="flex min-h-[calc(var(--frame)-1px)] shrink-0 items-center gap-0.5 self-start"
        >
          {is_inline && layout && (
            <>
              <QuickSearchTool value={props.globalFilter} onChange={props.onGlobalFilterChange} />
              <ToolbarSeparator />
              <LayoutMenu {...layout} />
              {has_columns && <ColumnsPopover {...columns} />}
            </>
          )}
          {!is_inline && (
            <>
              <OverflowMenu
                ref={home}
                active={chips.length > 0}
                layout={layout}
                onOpenColumns={has_columns ? () => columns.onOpenChange(true) : undefined}
                kinds={kinds}
                onOpenKind={open_kind}
              />
              {has_columns && <ColumnsPopover {...columns} anchor={home} />}
            </>
          )}
          {!filterOnly && props.directActions}
          {(trashAction || primaryAction) && <ToolbarSeparator />}
          {trashAction}
          {primaryAction}
        </div>
      </div>
      {errorToast}
    </>
  );
}

function QuickSearchTool({ value, onChange }: { value: string; onChange: (text: string) => void }) {
  const t = useTranslate();
  const name = t('core.view_toolbar.search');
  return (
    <Popover.Root>
      <Popover.Trigger asChild>
        <ToolButton
          glyph={Icon.Search}
          active={value.trim() !== ''}
          aria-label={t('core.view_toolbar.search_table')}
          title={name}
        />
      </Popover.Trigger>
      <Popover.Content align="end" aria-label={name} className="w-[18rem]">
        <QuickSearchField caption={name} value={value} onChange={onChange} />
      </Popover.Content>
    </Popover.Root>
  );
}

type ColumnsPopoverProps = {
  open: boolean;
  onOpenChange: (open: boolean) => void;
  panel: ReactElement;
  hidesColumns: boolean;
  /** The popover opens against this button instead of drawing its own. */
  anchor?: RefObject<HTMLButtonElement | null>;
};

function useColumnsPopover(props: ViewToolbarProps): ColumnsPopoverProps {
  const [open, set_open] = useState(props.initial_columns_open ?? false);
  const { panel, clear_search } = useColumnsPanelController({ ...props, announce: useAnnouncer() });
  const onOpenChange = (next: boolean) => {
    set_open(next);
    if (!next) clear_search();
  };
  return { open, onOpenChange, panel, hidesColumns: Object.values(props.columnVisibility).includes(false) };
}

function ColumnsPopover({ open, onOpenChange, panel, hidesColumns, anchor }: ColumnsPopoverProps) {
  const t = useTranslate();
  const name = t('core.view_toolbar.visible_columns');
  return (
    <Popover.Root open={open} onOpenChange={onOpenChange} anchorRef={anchor}>
      {!anchor && (
        <Popover.Trigger asChild>
          <ToolButton
            glyph={Icon.Columns}
            active={hidesColumns}
            aria-label={name}
            title={t('core.view_toolbar.columns')}
          />
        </Popover.Trigger>
      )}
      <Popover.Content
        align="end"
        aria-label={name}
        onCloseAutoFocus={anchor && (() => focus_when_lost(anchor))}
        className="w-[24rem] max-w-(--radix-popover-content-available-width) p-1"
      >
        <Popover.Header pad="menu">{name}</Popover.Header>
        {panel}
      </Popover.Content>
    </Popover.Root>
  );
}

function useGraphItem({ view_ref = BLANK_VIEW_REF, onOpenGraph }: ViewToolbarProps) {
  const { actionsFor, errorToast } = useObjectActions('view-graph-error');
  if (!onOpenGraph) return { graphItem: undefined, errorToast };
  // The handler returns no undo: the graph stays open when the action cannot be recorded.
  const actions = actionsFor(view_ref, { object_actions: { 'view-graph': () => void onOpenGraph() } });
  const action = actions.find(({ id }) => id === 'view-graph');
  const graphItem = action && (
    <ObjectActionMenuItem action={action} entity_ref={view_ref}>
      <GlyphAndLabel of={action} />
    </ObjectActionMenuItem>
  );
  return { graphItem, errorToast };
}

/** A popover that was opened from a menu has no opener to give the focus back to. */
function focus_when_lost(button: RefObject<HTMLElement | null>): void {
  queueMicrotask(() => {
    if (document.activeElement === document.body) button.current?.focus();
  });
}
