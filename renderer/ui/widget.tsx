/*
 * Draws the common frame of a block and decides which of its parts exist, show or fold. Placement
 * comes down through a context, so the widget and its content can both tell whether they stand
 * alone. The fold state belongs to the caller if it passes `collapsed`, and otherwise to the
 * widget; both cases go through the same toggle. Folding hides the toolbar and body but keeps them
 * mounted, so what they hold survives, while the actions are removed.
 */
import { createContext, type ReactNode, useContext, useId, useState } from 'react';
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { frame_band_classes } from '#renderer/manifest/types/frame-band.ts';
import { icon_button_classes } from './button.tsx';
import { hover_reveal_classes } from './hover-reveal.ts';
import { Icon } from './icons/icon.tsx';
import { merge_classes } from './merge-classes.ts';
import { ROW_PANEL_BLEED_CLASSES } from './overlay-frame.tsx';
import { has_renderable_content } from './renderable-content.ts';
import './widget.css';

/** Embedded among other blocks, or alone in its own workspace tab. */
export type WidgetPlacement = 'embedded' | 'fullscreen';

/**
 * Without a provider a widget counts as embedded, so only a fullscreen host has to set this.
 */
export const WidgetPlacementContext = createContext<WidgetPlacement>('embedded');

/**
 * For content that must adapt to its placement too, not just for the frame.
 */
export function useWidgetContext(): WidgetPlacement {
  return useContext(WidgetPlacementContext);
}

/** For the element that hosts one widget in a cell of fixed size: the widget fills it and its body scrolls. */
export const WIDGET_CELL_CLASSES =
  'widget-cell min-h-0 overflow-hidden *:h-full *:overflow-hidden **:data-[slot=widget-body]:overflow-y-auto **:data-[slot=widget-body]:[scrollbar-width:thin]';

type WidgetProps = {
  title?: ReactNode;
  /**
   * Changes only the level in the page's outline; the text looks the same at each level.
   */
  headingLevel?: 'h1' | 'h2' | 'h3' | 'h4' | 'h5' | 'h6';
  /**
   * Unmounted while the widget is folded, so state kept inside them is lost.
   */
  actions?: ReactNode;
  /** Shows the actions at rest too, wherever the widget stands. */
  actionsAlwaysVisible?: boolean;
  /** A strip between the header and the body. */
  toolbar?: ReactNode;
  /**
   * Stays mounted while folded.
   */
  children?: ReactNode;
  /** For content that draws its own edges, such as a table. */
  flush?: boolean;
  /**
   * Brings a header with the fold button, even without title or actions.
   */
  collapsible?: boolean;
  /** Makes the state controlled; update it in `onCollapsedChange`. */
  collapsed?: boolean;
  /**
   * Gets the state that the click asks for, whether or not the caller controls it.
   */
  onCollapsedChange?: (collapsed: boolean) => void;
  className?: string;
};

/** The frame of every block that is laid out on a surface: header band, toolbar strip, body. */
export function Widget({
  title,
  headingLevel: Heading = 'h3',
  actions,
  actionsAlwaysVisible = false,
  toolbar,
  children,
  flush = false,
  collapsible = false,
  collapsed: collapsed_by_caller,
  onCollapsedChange,
  className,
}: WidgetProps): ReactNode {
  const placement = useWidgetContext();
  // Unused while the caller passes `collapsed`, and not kept in step with it: should the caller
  // stop passing it, the widget returns to this value.
  const [held_collapsed, set_held_collapsed] = useState(false);
  const title_id = useId();
  const body_id = useId();

  // Without `collapsible`, a `collapsed` from the caller is ignored, since there would be no
  // button to unfold the widget. A caller's false wins over a held true, because `??` only passes
  // over a missing value.
  const collapsed = collapsible && (collapsed_by_caller ?? held_collapsed);
  // A folded widget shows its button at rest, without waiting for a hover. The same flag sets the
  // hover group on the section and the overlay style on the actions; one is of no use without the
  // other.
  const reveals_actions = placement === 'embedded' && !actionsAlwaysVisible && !collapsed;
  const has_title = has_renderable_content(title);
  const has_actions = has_renderable_content(actions);
  const has_toolbar = has_renderable_content(toolbar);
  // Also decides who draws the top corners and the body's upper padding: the header if there is
  // one, else the toolbar or body.
  const has_header = has_title || has_actions || collapsible;

  // A controlled widget only reports the click and changes once the caller passes the new value.
  // An open widget without `collapsed` stores true itself, then reports true.
  const toggle = () => {
    if (collapsed_by_caller === undefined) set_held_collapsed(!collapsed);
    onCollapsedChange?.(!collapsed);
  };

  // The section refers to the title's id only if a title is rendered, and the body has its id only
  // if a fold button points to it.
  return (
    <section
      data-slot="widget"
      aria-labelledby={has_title ? title_id : undefined}
      className={merge_classes(
        'flex min-w-0 flex-col rounded-lg border border-border-subtle bg-surface-core',
        ROW_PANEL_BLEED_CLASSES.coupure,
        reveals_actions && 'group/widget',
        flush && 'overflow-hidden',
        className,
      )}
    >
      {has_header && (
        <header
          data-slot="widget-header"
          data-band="frame"
          className={merge_classes(
            frame_band_classes({ tone: 'sidebar' }),
            'relative rounded-t-lg px-3',
            collapsed && 'rounded-lg border-b-transparent',
          )}
        >
          {has_title && (
            <Heading
              id={title_id}
              data-slot="widget-title"
              className="min-w-0 flex-1 text-small font-semibold wrap-anywhere text-text-primary"
            >
              {title}
            </Heading>
          )}
          {(has_actions || collapsible) && (
            <div
              data-slot="widget-actions"
              className={merge_classes(
                'flex shrink-0 items-center gap-1',
                reveals_actions
                  ? [
                      'top-1/2 right-3 -translate-y-1/2 rounded-sm bg-surface-sidebar',
                      hover_reveal_classes({ group: 'widget', overlay: true, whileOpen: true }),
                    ]
                  : 'ml-auto',
              )}
            >
              {!collapsed && actions}
              {collapsible && (
                <CollapseButton title={title} collapsed={collapsed} body_id={body_id} onToggle={toggle} />
              )}
            </div>
          )}
        </header>
      )}
      {has_toolbar && (
        <div
          data-slot="widget-toolbar"
          hidden={collapsed}
          className={merge_classes('min-w-0 shrink-0', !has_header && 'overflow-hidden rounded-t-lg')}
        >
          {toolbar}
        </div>
      )}
      <div
        id={collapsible ? body_id : undefined}
        data-slot="widget-body"
        hidden={collapsed}
        className="flex min-h-0 min-w-0 flex-1 flex-col"
      >
        {flush ? (
          children
        ) : (
          <div
            data-slot="widget-body-inner"
            className={merge_classes('flex h-full min-w-0 flex-col gap-2 px-3 pb-3', has_header ? 'pt-2' : 'pt-3')}
          >
            {children}
          </div>
        )}
      </div>
    </section>
  );
}

type CollapseButtonProps = { title: ReactNode; collapsed: boolean; body_id: string; onToggle: () => void };

/**
 * The button shows just an icon, so its label is the name that assistive technology reads, and the
 * tooltip as well.
 */
function CollapseButton({ title, collapsed, body_id, onToggle }: CollapseButtonProps): ReactNode {
  const t = useTranslate();
  // Only a text can be put into the translated sentence: an open widget titled "Dossiers" gets
  // "Replier « Dossiers »". An element or a blank title gets the general wording.
  const label =
    typeof title === 'string' && title.trim() !== ''
      ? t(collapsed ? 'core.widget.expand_named' : 'core.widget.collapse_named', { name: title })
      : t(collapsed ? 'core.widget.expand' : 'core.widget.collapse');

  // `type="button"` keeps a fold from submitting a form around the widget.
  return (
    <button
      type="button"
      data-slot="widget-collapse"
      aria-expanded={!collapsed}
      aria-controls={body_id}
      aria-label={label}
      title={label}
      className={icon_button_classes({ sm: true })}
      onClick={onToggle}
    >
      <Icon.ChevronDown className={merge_classes('transition-transform duration-fast', collapsed && '-rotate-90')} />
    </button>
  );
}
