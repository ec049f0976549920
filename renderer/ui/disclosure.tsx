/*
 * Draws a collapsible section in one of three layouts: the usual section, a head that can wrap,
 * and the band of a record sheet. The exported component only picks the layout; each layout builds
 * its own head and hands the open state to a shared root and the children to a shared body, both
 * thin wrappers over Radix Collapsible. Radix holds or relays the open state and marks it as
 * data-state on the elements, which the arrow and the body read through CSS. No layout keeps an
 * open state of its own.
 */
import { Collapsible } from 'radix-ui';
import { type ReactNode, useId } from 'react';
import { disclosure_title_classes, SECTION_BAND_CLASSES } from './band-classes.ts';
import { type GlyphComponent, Icon } from './icons/icon.tsx';
import { merge_classes } from './merge-classes.ts';
import { has_renderable_content } from './renderable-content.ts';
import { TRANSPOSED_SHEET_CLASSES } from './sheet-classes.ts';

export type DisclosureProps = {
  /**
   * In the band, a plain string also becomes the tooltip of the title; other nodes get none.
   */
  title?: ReactNode;
  children?: ReactNode;
  /**
   * True when left out: a section starts open.
   */
  defaultOpen?: boolean;
  /**
   * When set, the caller owns the state and must update it from onOpenChange, or the section will
   * not move.
   */
  open?: boolean;
  onOpenChange?: (open: boolean) => void;
  /** Keeps the closed body in the page, hidden, so that its state and its portals survive. */
  keepMounted?: boolean;
  /** "bandeau" is the band of a record sheet; it ignores the four props below. */
  variante?: 'section' | 'bandeau';
  /** "row" lets title, meta and actions wrap onto several lines, for dense lists in narrow panels. */
  metaPlacement?: 'trigger' | 'row';
  titleVariant?: 'section' | 'row';
  /** Nested inside another section. */
  nested?: boolean;
  /**
   * "end" puts the arrow right after the title and its suffix, still before the meta, not at the
   * far edge of the head.
   */
  chevron?: 'start' | 'end';
  /** A short note after the title, not read by screen readers. */
  titleSuffix?: ReactNode;
  /** Counts or states at the end of the head. */
  meta?: ReactNode;
  /** Buttons at the end of the head, outside the trigger. */
  actions?: ReactNode;
  /** Placed before the trigger: a check box, a handle. */
  leading?: ReactNode;
  /** Band only. */
  icon?: GlyphComponent;
  'data-slot'?: string;
  /**
   * Goes to the outermost element, after the classes of the layout.
   */
  className?: string;
};

/**
 * The group name is what the arrow looks for to turn with the state; a trigger without these
 * classes would keep its arrow pointing down.
 */
const TRIGGER_CLASSES = 'group/trigger flex min-w-0 items-center rounded-sm text-start outline-offset-1';

/** A section that opens and closes under its head. */
export function Disclosure(props: DisclosureProps) {
  // Tested first, so a band stays a band even with metaPlacement="row".
  if (props.variante === 'bandeau') return <BandDisclosure {...props} />;
  return props.metaPlacement === 'row' ? <RowDisclosure {...props} /> : <SectionDisclosure {...props} />;
}

/**
 * The meta sits inside the trigger here, so a press on it toggles the section. Actions and leading
 * stay outside, since a button or a check box may not be nested in the trigger's button.
 */
function SectionDisclosure(props: DisclosureProps) {
  const { title, titleVariant, nested = false, chevron = 'end', titleSuffix, meta, actions, leading } = props;
  // Built once and placed either before the title or after the suffix, depending on the chevron
  // side.
  const arrow = <Chevron className="size-3.5 text-text-secondary" />;
  return (
    <DisclosureRoot {...props} className={merge_classes(section_classes(nested), props.className)}>
      <div className={merge_classes('flex min-h-(--row-h) items-center gap-1', head_inset(nested))}>
        {leading}
        <Collapsible.Trigger
          data-slot="disclosure-trigger"
          data-chevron={chevron === 'start' ? 'start' : 'after-title'}
          className={merge_classes(TRIGGER_CLASSES, 'min-h-(--row-h) flex-1 gap-1 hover:text-text-primary')}
        >
          {chevron === 'start' && arrow}
          <span
            className={merge_classes(
              disclosure_title_classes(titleVariant, nested),
              'min-w-0 group-hover/trigger:text-text-primary',
            )}
          >
            {title}
          </span>
          <Suffix className="shrink-0 text-meta font-normal tracking-normal text-text-secondary normal-case">
            {titleSuffix}
          </Suffix>
          {chevron !== 'start' && arrow}
          <TriggerMeta>{meta}</TriggerMeta>
        </Collapsible.Trigger>
        {actions && <div className="flex shrink-0 items-center gap-1">{actions}</div>}
      </div>
      <Body keepMounted={props.keepMounted} className={body_classes(nested)}>
        {props.children}
      </Body>
    </DisclosureRoot>
  );
}

/**
 * Unlike in the other layouts, the trigger holds only the arrow. Title, meta and actions are its
 * siblings, which lets each of them wrap onto a line of its own.
 */
function RowDisclosure(props: DisclosureProps) {
  const { title, titleVariant, nested = false, meta, actions, leading } = props;
  // The two ids tie title and trigger both ways: the label points at the trigger, so a press on
  // the title clicks it, and the trigger takes its name from the label, as an arrow alone would
  // give it none.
  const title_id = useId();
  const trigger_id = useId();
  // Truthiness is not enough for these two: an array such as [null, false, ''] is truthy but draws
  // nothing, and would leave an empty box at the end of the head.
  const has_meta = has_renderable_content(meta);
  const has_actions = has_renderable_content(actions);
  return (
    <DisclosureRoot
      {...props}
      data-meta-placement="row"
      className={merge_classes(section_classes(nested), props.className)}
    >
      <div className={merge_classes('flex min-h-(--row-h) flex-wrap items-center gap-1', head_inset(nested))}>
        {leading}
        {/* As a label, the title clicks the trigger; it takes its own width before the trigger gets any more room. */}
        <label
          id={title_id}
          htmlFor={trigger_id}
          data-slot="disclosure-title"
          className={merge_classes(
            disclosure_title_classes(titleVariant, nested),
            'min-w-0 max-w-max shrink grow-9999 basis-(--disclosure-row-title-min) cursor-pointer',
          )}
        >
          {title}
        </label>
        <Collapsible.Trigger
          id={trigger_id}
          aria-labelledby={title_id}
          data-slot="disclosure-trigger"
          data-chevron="after-title"
          className={merge_classes(
            TRIGGER_CLASSES,
            'min-h-(--row-h) grow cursor-pointer text-text-secondary hover:text-text-primary',
          )}
        >
          <Chevron className="size-3.5" />
        </Collapsible.Trigger>
        {(has_meta || has_actions) && (
          <div
            data-slot="disclosure-row-end"
            className="ms-auto flex min-w-0 max-w-full flex-wrap items-center justify-end gap-1"
          >
            {has_meta && (
              <div data-slot="disclosure-meta" className="min-w-0 text-end text-meta text-text-secondary">
                {meta}
              </div>
            )}
            {has_actions && (
              <div data-slot="disclosure-actions" className="flex shrink-0 items-center gap-1">
                {actions}
              </div>
            )}
          </div>
        )}
      </div>
      <Body keepMounted={props.keepMounted} className={body_classes(nested)}>
        {props.children}
      </Body>
    </DisclosureRoot>
  );
}

function BandDisclosure(props: DisclosureProps) {
  // Renamed with a capital because JSX reads a lower-case tag as an HTML element, not as a
  // component.
  const { title, titleSuffix, meta, actions, leading, icon: BandIcon } = props;
  return (
    <DisclosureRoot {...props} data-variante="bandeau" className={merge_classes('flex flex-col', props.className)}>
      <div className={merge_classes(SECTION_BAND_CLASSES.rangee, 'flex items-center gap-1')}>
        {leading}
        <Collapsible.Trigger
          data-slot="disclosure-trigger"
          data-chevron="after-title"
          className={merge_classes(
            TRIGGER_CLASSES,
            'flex-1 self-stretch',
            SECTION_BAND_CLASSES.ecart,
            SECTION_BAND_CLASSES.survol,
          )}
        >
          {BandIcon && <BandIcon data-slot="disclosure-icon" className={SECTION_BAND_CLASSES.icone} />}
          <span title={typeof title === 'string' ? title : undefined} className={SECTION_BAND_CLASSES.titre}>
            {title}
          </span>
          <Suffix className={SECTION_BAND_CLASSES.suffixe}>{titleSuffix}</Suffix>
          <Chevron className={SECTION_BAND_CLASSES.fleche} />
          <TriggerMeta>{meta}</TriggerMeta>
        </Collapsible.Trigger>
        {actions && <div className="flex shrink-0 items-center gap-1">{actions}</div>}
      </div>
      <Body keepMounted={props.keepMounted} className={TRANSPOSED_SHEET_CLASSES.conteneur}>
        {props.children}
      </Body>
    </DisclosureRoot>
  );
}

/**
 * Layouts spread all their props into the root, but only those named here are used.
 */
type RootProps = Pick<DisclosureProps, 'defaultOpen' | 'open' | 'onOpenChange' | 'data-slot' | 'className'> & {
  'data-meta-placement'?: string;
  'data-variante'?: string;
  children?: ReactNode;
};

/**
 * Each prop is passed on by name, so title, meta and the like never reach the DOM. Layouts set
 * className and children after the spread, so theirs replace the caller's, which they have already
 * worked in.
 */
function DisclosureRoot({ defaultOpen = true, open, onOpenChange, className, children, ...props }: RootProps) {
  return (
    <Collapsible.Root
      open={open}
      defaultOpen={defaultOpen}
      onOpenChange={onOpenChange}
      data-slot={props['data-slot'] ?? 'disclosure'}
      data-meta-placement={props['data-meta-placement']}
      data-variante={props['data-variante']}
      className={className}
    >
      {children}
    </Collapsible.Root>
  );
}

type BodyProps = Pick<DisclosureProps, 'keepMounted' | 'className' | 'children'>;

/**
 * With forceMount, Radix leaves the content mounted and visible when closed, so the hidden class
 * on the closed state is what takes it off the screen. A false keepMounted becomes undefined,
 * because forceMount accepts only true or nothing.
 */
function Body({ keepMounted = false, className, children }: BodyProps) {
  return (
    <Collapsible.Content
      data-slot="disclosure-content"
      forceMount={keepMounted || undefined}
      className={merge_classes(className, 'data-[state=closed]:hidden')}
    >
      {children}
    </Collapsible.Content>
  );
}

type PartProps = { className?: string; children?: ReactNode };

/**
 * Points down when open and turns a quarter, to point right, when closed. It reads the state from
 * the enclosing trigger, so it has to be drawn inside one.
 */
function Chevron({ className }: PartProps) {
  return (
    <Icon.ChevronDown
      data-slot="disclosure-chevron"
      className={merge_classes(
        'shrink-0 transition-transform duration-fast group-data-[state=closed]/trigger:-rotate-90',
        className,
      )}
    />
  );
}

function Suffix({ className, children }: PartProps) {
  // An empty span would still count as a flex item and add a gap before the arrow.
  if (!has_renderable_content(children)) return null;
  return (
    <span aria-hidden="true" className={className}>
      {children}
    </span>
  );
}

/** Shrinks first when the header is too narrow. */
function TriggerMeta({ children }: PartProps) {
  // Same rule as for the suffix: without content there is no element, hence no stray gap.
  if (!has_renderable_content(children)) return null;
  return (
    <span
      data-slot="disclosure-meta"
      className="ms-auto min-w-0 shrink-9999 truncate text-meta font-normal tracking-normal text-text-secondary normal-case"
    >
      {children}
    </span>
  );
}

/**
 * A nested section has no line under it; only top-level ones are separated.
 */
function section_classes(nested: boolean): string {
  return nested ? 'flex flex-col' : 'flex flex-col border-b border-border-subtle';
}

/**
 * A nested head starts flush, because the body around it already indents it; the end padding is
 * the same for both.
 */
function head_inset(nested: boolean): string {
  return nested ? 'pe-2' : 'px-2';
}

/**
 * The extra 8px at the top level equals the start padding of its head (px-2 at Tailwind's default
 * spacing), so the body is indented by the same amount from the title row in both cases.
 */
function body_classes(nested: boolean): string {
  return nested ? 'ps-(--disclosure-indent) pe-2 pb-2' : 'ps-[calc(var(--disclosure-indent)+8px)] pe-2 pb-2';
}
