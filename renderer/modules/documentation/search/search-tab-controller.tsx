import { useEffect, useRef } from 'react';
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { DOCUMENTS_MODULE_ID } from '#renderer/shell/state/document-tabs.ts';
import { useSearchQuery, useShellActions, useWorkspaceSplit } from '#renderer/shell/state/shell-accessors.ts';
import { SEARCH_RESULTS_TAB_ID } from '#renderer/shell/state/tab-ids.ts';
import { lazy_component } from '#renderer/ui/lazy-component.tsx';
import { new_search_memory } from './search-filters.ts';

const SearchResultsTab = lazy_component(async () => (await import('./search-tab.tsx')).SearchResultsTab);

/** Opens the results tab, with a fresh history, each time a search is submitted. */
export function SearchTabController() {
  const title = useTranslate()('search.search_tab_controller.title');
  const { submitId } = useSearchQuery();
  const { openTab, setTabContent, retitleTabContent } = useShellActions();
  const { primary, secondary } = useWorkspaceSplit();
  const tab = [...primary.tabs, ...secondary.tabs].find(({ id }) => id === SEARCH_RESULTS_TAB_ID);
  const handled = useRef(0);

  useEffect(() => {
    if (submitId === 0 || submitId === handled.current) return;
    handled.current = submitId;
    const content = <SearchResultsTab memory={new_search_memory()} />;
    openTab({ id: SEARCH_RESULTS_TAB_ID, title, icon: 'search', content, moduleId: DOCUMENTS_MODULE_ID });
    setTabContent({ id: SEARCH_RESULTS_TAB_ID, title, icon: 'search', content });
  }, [submitId, title, openTab, setTabContent]);

  // A tab with a key shows a passage in place of the results, under the passage's title.
  useEffect(() => {
    if (tab && tab.key === undefined && tab.title !== title) retitleTabContent(tab.id, undefined, title);
  }, [tab, title, retitleTabContent]);

  return null;
}
