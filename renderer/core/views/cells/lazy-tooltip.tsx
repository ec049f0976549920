import { type FocusEvent, type PointerEvent, type ReactNode, useEffect, useState } from 'react';
import { Tooltip } from '#renderer/ui/tooltip.tsx';

const HOVER_DELAY_MS = 300;

/**
 * A tooltip that costs nothing until its element is hovered or focused. Spread `triggers` on the element, which must
 * be positioned, and render `tooltip` inside it.
 */
export function useLazyTooltip(text: string | undefined) {
  const [cause, set_cause] = useState<'hover' | 'focus' | null>(null);
  const hide = () => set_cause(null);
  const triggers = text && {
    'aria-description': text,
    onPointerEnter: (event: PointerEvent) => {
      if (event.pointerType !== 'touch') set_cause('hover');
    },
    onPointerLeave: hide,
    onPointerDown: hide,
    onFocus: (event: FocusEvent) => {
      if (event.target === event.currentTarget && event.target.matches(':focus-visible')) set_cause('focus');
    },
    onBlur: hide,
  };
  const tooltip = text && cause && (
    <OpenTooltip delayed={cause === 'hover'} onClose={hide}>
      {text}
    </OpenTooltip>
  );
  return { triggers: triggers || undefined, tooltip };
}

function OpenTooltip({ delayed, onClose, children }: { delayed: boolean; onClose: () => void; children: ReactNode }) {
  const [elapsed, set_elapsed] = useState(false);
  useEffect(() => {
    const timer = setTimeout(() => set_elapsed(true), HOVER_DELAY_MS);
    return () => clearTimeout(timer);
  }, []);
  if (delayed && !elapsed) return null;
  return (
    <Tooltip.Provider disableHoverableContent>
      <Tooltip.Root open onOpenChange={(open) => open || onClose()}>
        <Tooltip.Trigger>
          <span className="pointer-events-none absolute inset-0" />
        </Tooltip.Trigger>
        <Tooltip.Content className="pointer-events-none">{children}</Tooltip.Content>
      </Tooltip.Root>
    </Tooltip.Provider>
  );
}
