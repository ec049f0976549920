/*
 * Moves the active tab through its own history, by two buttons and by two keys that end in the
 * same tabBack and tabForward calls. Both routes look at the tab's back and forward lists: an
 * empty or absent list disables the button and makes the key do nothing here.
 */
import { useEffect } from 'react';
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { active_tab } from '#renderer/shell/state/pane-tab-reducer.ts';
import { useWorkspaceTabs } from '#renderer/shell/state/shell-accessors.ts';
import { Icon } from '#renderer/ui/icons/icon.tsx';
import { FrameButton } from './frame-button.tsx';
import { is_text_field } from './shortcuts.ts';

/** Back and forward in the active tab of the focused pane, also by Alt+Left and Alt+Right. */
export function TabHistoryButtons() {
  const t = useTranslate();
  const { tabBack, tabForward, ...pane } = useWorkspaceTabs();
  const tab = active_tab(pane);

  // The listener closes over the tab, so it is registered again whenever the tab changes;
  // otherwise it would go on reading the lists of an earlier one.
  useEffect(() => {
    if (!tab) return;
    const go_by_key = (event: KeyboardEvent) => {
      if (!event.altKey || event.ctrlKey || event.metaKey || event.shiftKey) return;
      // is_text_field does not match a select element, hence the second test.
      if (is_text_field(event.target) || event.target instanceof HTMLSelectElement) return;
      // With nothing to go to, the key reaches the final return and keeps its default action.
      if (event.key === 'ArrowLeft' && tab.back?.length) tabBack(tab.id);
      else if (event.key === 'ArrowRight' && tab.forward?.length) tabForward(tab.id);
      else return;
      event.preventDefault();
    };
    window.addEventListener('keydown', go_by_key);
    return () => window.removeEventListener('keydown', go_by_key);
  }, [tab, tabBack, tabForward]);

  return (
    <div data-slot="tab-history" className="flex shrink-0 items-center [-webkit-app-region:no-drag]">
      <FrameButton
        data-slot="tab-back"
        icon={Icon.ChevronLeft}
        label={t('core.tab_history_buttons.previous')}
        title={t('core.tab_history_buttons.previous_shortcut')}
        disabled={!tab?.back?.length}
        onClick={() => tab && tabBack(tab.id)}
      />
      <FrameButton
        data-slot="tab-forward"
        icon={Icon.ChevronRight}
        label={t('core.tab_history_buttons.next')}
        title={t('core.tab_history_buttons.next_shortcut')}
        disabled={!tab?.forward?.length}
        onClick={() => tab && tabForward(tab.id)}
      />
    </div>
  );
}
