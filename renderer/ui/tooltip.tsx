import { Tooltip as Primitive, Slot } from 'radix-ui';
import { type ComponentProps, isValidElement } from 'react';
import { merge_classes } from './merge-classes.ts';

/** Names or explains a control on hover and on keyboard focus. It needs a `Provider` somewhere above. */
export const Tooltip = { Provider, Root: Primitive.Root, Trigger, Content };

function Provider({ delayDuration = 300, ...settings }: ComponentProps<typeof Primitive.Provider>) {
  return <Primitive.Provider delayDuration={delayDuration} {...settings} />;
}

/** Renders the child as is. A disabled child gets a wrapper, since it receives no pointer events itself. */
function Trigger({ children, ...attributes }: Omit<ComponentProps<typeof Primitive.Trigger>, 'asChild'>) {
  return (
    <Primitive.Trigger asChild {...attributes}>
      <WithoutTooltipState keepsState={'data-state' in attributes}>
        {is_disabled(children) ? (
          <span data-slot="tooltip-trigger-wrap" className="inline-flex">
            {children}
          </span>
        ) : (
          children
        )}
      </WithoutTooltipState>
    </Primitive.Trigger>
  );
}

type WithoutTooltipStateProps = ComponentProps<typeof Slot.Root> & {
  'data-state'?: string;
  /** The state comes from a control around the trigger, such as a menu's trigger, and not from the tooltip. */
  keepsState: boolean;
};

/** The tooltip's `data-state` would replace the one by which a switch, a box or a tab is drawn as on. */
function WithoutTooltipState({ 'data-state': state, keepsState, ...attributes }: WithoutTooltipStateProps) {
  return <Slot.Root {...attributes} {...(keepsState && { 'data-state': state })} />;
}

function is_disabled(child: unknown): boolean {
  return isValidElement<{ disabled?: unknown }>(child) && child.props.disabled === true;
}

function Content({ className, sideOffset = 6, ...attributes }: ComponentProps<typeof Primitive.Content>) {
  return (
    <Primitive.Portal>
      <Primitive.Content
        data-slot="content"
        sideOffset={sideOffset}
        collisionPadding={8}
        className={merge_classes(
          'z-popover max-w-[320px] select-none rounded-sm bg-tooltip-bg px-2 py-1 text-small text-text-inverse leading-chrome shadow-sm wrap-break-word',
          className,
        )}
        {...attributes}
      />
    </Primitive.Portal>
  );
}
