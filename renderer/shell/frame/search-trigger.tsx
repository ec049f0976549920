import { type SubmitEvent, useEffect, useRef, useState } from 'react';
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { useSearchPalette, useShellActions } from '#renderer/shell/state/shell-accessors.ts';
import { SEARCH_RESULTS_TAB_ID, tab_element } from '#renderer/shell/state/tab-ids.ts';
import { Icon } from '#renderer/ui/icons/icon.tsx';
import { Kbd } from '#renderer/ui/key-label.tsx';
import { Popover } from '#renderer/ui/popover.tsx';
import { FrameButton } from './frame-button.tsx';

/** The search button and its field, which keeps its text for the next opening. */
export function SearchTrigger() {
  const t = useTranslate();
  const { searchOpen, setSearchOpen, submitSearch } = useSearchPalette();
  const { closeSettings } = useShellActions();
  const field = useRef<HTMLInputElement>(null);
  const has_submitted = useRef(false);
  const [is_open, set_open] = useState(false);
  const [text, set_text] = useState('');

  // `searchOpen` is a request, not the state of the popover.
  useEffect(() => {
    if (!searchOpen) return;
    set_open(true);
    setSearchOpen(false);
    field.current?.focus();
  }, [searchOpen, setSearchOpen]);

  function submit(event: SubmitEvent) {
    event.preventDefault();
    if (text.trim() === '') return;
    submitSearch(text.trim());
    has_submitted.current = true;
    set_open(false);
    // The shortcut also works over the settings, which would hide the results.
    closeSettings();
  }

  // The results hide the tab that had the focus, so it cannot go back there.
  function focus_results(event: Event) {
    const tab = has_submitted.current && tab_element(SEARCH_RESULTS_TAB_ID);
    has_submitted.current = false;
    if (!tab) return;
    event.preventDefault();
    tab.focus();
  }

  const label = t('core.search_bar.search');
  return (
    <Popover.Root open={is_open} onOpenChange={set_open}>
      <Popover.Trigger asChild>
        <FrameButton
          data-slot="search-trigger"
          icon={Icon.Search}
          label={label}
          title={t('core.search_bar.search_shortcut')}
        />
      </Popover.Trigger>
      <Popover.Content align="end" className="w-[18rem] p-0" onCloseAutoFocus={focus_results}>
        {/* biome-ignore lint/a11y/useSemanticElements: the search element is not a form */}
        <form
          role="search"
          data-slot="search-bar"
          onSubmit={submit}
          className="flex h-(--control-h) items-center gap-2 px-3"
        >
          <Icon.Search className="size-4 text-text-secondary" />
          <input
            ref={field}
            aria-label={label}
            placeholder={label}
            value={text}
            onChange={(event) => set_text(event.target.value)}
            className="h-full min-w-0 flex-1 bg-transparent outline-none placeholder:text-text-secondary"
          />
          <Kbd>{t('core.search_bar.keyboard_shortcut')}</Kbd>
        </form>
      </Popover.Content>
    </Popover.Root>
  );
}
