import { type ComponentProps, type KeyboardEvent, useId, useLayoutEffect, useRef, useState } from 'react';
import { createPortal } from 'react-dom';
import {
  GRAPH_TYPE_FILTERS,
  type GraphTypeFilter as GraphTypeFilterValue,
} from '#renderer/app/clients/graph-filters.ts';
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { useFrameBandTarget } from '#renderer/shell/state/frame-band-target.tsx';
import { Button, icon_button_classes } from '#renderer/ui/button.tsx';
import { Icon } from '#renderer/ui/icons/icon.tsx';
import { Input } from '#renderer/ui/input.tsx';
import { Select } from '#renderer/ui/select.tsx';
import { GraphLegend } from './graph-legend.tsx';

type TypeFilterProps = { typeFilter: GraphTypeFilterValue; onTypeFilterChange: (value: GraphTypeFilterValue) => void };
type TextFilterProps = { text: string; onTextChange: (text: string) => void };
export type GraphToolbarProps = TypeFilterProps & TextFilterProps;

const HEADER_CLASSES = 'flex shrink-0 flex-col gap-2 border-b border-border-subtle px-3';

/** The filters and the legend. Inside an inspector pane the filters go into the pane's band. */
export function GraphToolbar(props: GraphToolbarProps) {
  const band = useFrameBandTarget();
  if (band === undefined) return <GraphHeaderToolbar {...props} />;
  return (
    <>
      {band && createPortal(<GraphBandToolbar {...props} />, band)}
      <header data-slot="graph-toolbar" data-placement="bande" className={`${HEADER_CLASSES} py-1`}>
        <GraphLegend une_ligne />
      </header>
    </>
  );
}

function GraphHeaderToolbar({ text, onTextChange, ...type_filter }: GraphToolbarProps) {
  return (
    <header data-slot="graph-toolbar" className={`${HEADER_CLASSES} py-2`}>
      <div className="flex items-center gap-2">
        <GraphTypeFilter {...type_filter} />
        <SearchField text={text} onTextChange={onTextChange} />
      </div>
      <GraphLegend />
    </header>
  );
}

function GraphBandToolbar({ text, onTextChange, ...type_filter }: GraphToolbarProps) {
  const t = useTranslate();
  const description_id = useId();
  const toggle = useRef<HTMLButtonElement>(null);
  // "escaped" is closed too, with the focus to be handed back to the toggle.
  const [field, set_field] = useState<'closed' | 'open' | 'escaped'>('closed');
  useLayoutEffect(() => {
    if (field === 'escaped') toggle.current?.focus();
  }, [field]);

  function close_on_escape(event: KeyboardEvent) {
    prevent_enter_submit(event);
    if (event.key !== 'Escape') return;
    event.preventDefault();
    event.stopPropagation();
    set_field('escaped');
  }

  if (field === 'open') {
    return (
      <SearchField
        text={text}
        onTextChange={onTextChange}
        autoFocus
        data-slot="graph-search"
        data-captures-escape="true"
        onKeyDown={close_on_escape}
        onBlur={() => document.hasFocus() && set_field((current) => (current === 'open' ? 'closed' : current))}
      />
    );
  }
  const description = text.trim() === '' ? undefined : t('core.graph.filter_active', { text: text.trim() });
  return (
    <>
      <GraphTypeFilter {...type_filter} enBande />
      <Button
        ref={toggle}
        variant="icon"
        data-slot="graph-search-toggle"
        data-active={description && true}
        aria-label={t('core.graph.filter_text')}
        aria-describedby={description && description_id}
        tooltip={description}
        className={icon_button_classes({ sm: true, active: description !== undefined })}
        onClick={() => set_field('open')}
      >
        <Icon.Search className="size-4" />
      </Button>
      {description && (
        <span id={description_id} className="sr-only">
          {description}
        </span>
      )}
    </>
  );
}

export function GraphTypeFilter({ typeFilter, onTypeFilterChange, enBande }: TypeFilterProps & { enBande?: boolean }) {
  const t = useTranslate();
  const choose = (chosen: string) =>
    onTypeFilterChange(GRAPH_TYPE_FILTERS.find(({ value }) => value === chosen)?.value ?? 'all');
  return (
    <Select.Root value={typeFilter} onValueChange={choose}>
      <Select.Trigger
        data-slot="graph-type-filter"
        aria-label={t('core.graph.filter_type')}
        className={
          enBande ? 'h-6 min-w-0 gap-1 border-0 bg-transparent px-1 text-meta' : 'h-(--row-h) min-w-[9rem] text-small'
        }
      >
        <Select.Value />
        <Icon.ChevronDown className="size-3 shrink-0 text-text-secondary" />
      </Select.Trigger>
      <Select.Content>
        {GRAPH_TYPE_FILTERS.map(({ value, label }) => (
          <Select.Item key={value} value={value}>
            {label}
          </Select.Item>
        ))}
      </Select.Content>
    </Select.Root>
  );
}

function SearchField({ text, onTextChange, ...attributes }: TextFilterProps & ComponentProps<'input'>) {
  const t = useTranslate();
  return (
    <Input
      type="search"
      aria-label={t('core.graph.filter_text')}
      placeholder={t('core.graph.filter_placeholder')}
      value={text}
      className="h-(--row-h) min-h-0 min-w-0 max-w-[20rem] rounded-sm px-2 py-0 text-small"
      onChange={(event) => onTextChange(event.target.value)}
      onKeyDown={prevent_enter_submit}
      {...attributes}
    />
  );
}

/** A graph may be shown inside a form, which Enter must not submit. */
function prevent_enter_submit(event: KeyboardEvent) {
  if (event.key === 'Enter') event.preventDefault();
}
