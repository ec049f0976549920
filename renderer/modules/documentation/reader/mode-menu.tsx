/*
 * Shows a document's display modes as a dropdown: the trigger carries the label of the current
 * mode and the menu offers one radio item for each mode. It keeps no state of its own. The host
 * passes the current value in, and a selection goes back through onValueChange, so the mark moves
 * only once the host passes a new value.
 */
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { Button } from '#renderer/ui/button.tsx';
import { DropdownMenu } from '#renderer/ui/dropdown-menu.tsx';
import { Icon } from '#renderer/ui/icons/icon.tsx';
import { merge_classes } from '#renderer/ui/merge-classes.ts';
import type { DisplayModeOption, DocumentDisplayMode } from './display-modes.ts';

type DocumentModeMenuProps = {
  modes: readonly DisplayModeOption[];
  value: DocumentDisplayMode | null;
  onValueChange: (mode: DocumentDisplayMode) => void;
  /** It sits in the title band of an inspector pane. */
  enBande?: boolean;
};

export function DocumentModeMenu({ modes, value, onValueChange, enBande = false }: DocumentModeMenuProps) {
  const t = useTranslate();
  // With one mode or none there is nothing to choose. The return stands after the hook, which has
  // to run on each render.
  if (modes.length < 2) return null;
  const name = t('documentation.document_mode_menu.view_mode');
  // A null value, or one that is not among the modes, gives an empty label, and the trigger then
  // shows just its chevron.
  const shown = modes.find((mode) => mode.value === value)?.label ?? '';
  return (
    <DropdownMenu.Root>
      <DropdownMenu.Trigger asChild>
        <Button
          data-slot="document-mode-trigger"
          variant={enBande ? 'tertiary' : 'secondary'}
          size="sm"
          aria-label={`${name} — ${shown}`}
          title={name}
          className={merge_classes('shrink-0 whitespace-nowrap', enBande && 'min-h-(--ibtn-sm-size) px-1 text-meta')}
        >
          {shown}
          <Icon.ChevronDown className="size-3.5" />
        </Button>
      </DropdownMenu.Trigger>
      <DropdownMenu.Content align="end">
        <DropdownMenu.RadioGroup value={value ?? undefined}>
          {modes.map((option) => (
            <ViewModeRadioItem key={option.value} option={option} onSelect={() => onValueChange(option.value)} />
          ))}
        </DropdownMenu.RadioGroup>
      </DropdownMenu.Content>
    </DropdownMenu.Root>
  );
}

/**
 * The item reports the selection itself, through a closure over its own option, so the caller gets
 * a typed mode and not the radio group's value.
 */
function ViewModeRadioItem({ option, onSelect }: { option: DisplayModeOption; onSelect: () => void }) {
  return (
    <DropdownMenu.RadioItem value={option.value} onSelect={onSelect}>
      <span className="flex size-4 shrink-0">
        <DropdownMenu.ItemIndicator inline />
      </span>
      {option.label}
    </DropdownMenu.RadioItem>
  );
}
