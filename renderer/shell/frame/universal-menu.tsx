/*
 * Lists the modules that useModules returns, in that order, and goes to the one the user picks.
 * What go_to_module returns for the pick is handed to remember_tab, and the focus handler from the
 * same hook then decides where the focus goes when the menu closes.
 */
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { useModules } from '#renderer/manifest/runtime/module-flags.ts';
import { icon_button_classes } from '#renderer/ui/button.tsx';
import { DropdownMenu } from '#renderer/ui/dropdown-menu.tsx';
import { Logo } from '#renderer/ui/logo.tsx';
import { merge_classes } from '#renderer/ui/merge-classes.ts';
import { useFocusStaysOnTab, useGoToModule } from './go-to-module.ts';

/** The product's mark, which opens the list of all active modules. */
export function UniversalMenu() {
  const t = useTranslate();
  const { modules } = useModules();
  const go_to_module = useGoToModule();
  // Both functions must come from one call of the hook: the pick is recorded through the first,
  // and the menu content calls the second on closing.
  const { remember_tab, onCloseAutoFocus } = useFocusStaysOnTab();
  return (
    <DropdownMenu.Root>
      <DropdownMenu.Trigger
        data-slot="universal-menu"
        aria-label={t('core.app_bar.menu')}
        className={merge_classes(
          icon_button_classes(),
          'text-accent [-webkit-app-region:no-drag] hover:text-accent [&_svg]:size-[18px]',
        )}
      >
        <Logo />
      </DropdownMenu.Trigger>
      <DropdownMenu.Content align="start" onCloseAutoFocus={onCloseAutoFocus}>
        {modules.map((module) => (
          <DropdownMenu.Item key={module.id} onSelect={() => remember_tab(go_to_module(module))}>
            <module.icon className="size-4 text-text-secondary" />
            {module.label}
          </DropdownMenu.Item>
        ))}
      </DropdownMenu.Content>
    </DropdownMenu.Root>
  );
}
