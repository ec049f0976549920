import { Button } from '#renderer/ui/button.tsx';
import { Icon } from '#renderer/ui/icons/icon.tsx';

/** Opens the screen that a block's figures come from. */
export function WidgetSourceAction({ label, onOpen }: { label: string; onOpen: () => void }) {
  const name = `Ouvrir ${label}`;
  return (
    <Button variant="icon" data-slot="widget-source-action" aria-label={name} tooltip={name} onClick={onOpen}>
      <Icon.ExternalLink />
    </Button>
  );
}
