import { module_menu_tab, useModuleExplorers } from '#renderer/shell/state/module-explorers.ts';
import { useShellActions } from '#renderer/shell/state/shell-accessors.ts';

export const SEO_MODULE_ID = 'seo';
export const SEO_SITES_TAB_ID = 'seo:sites';

/** Returns a function that shows the sites in place of the active tab. It does nothing while the module is off. */
export function useOpenSeoSitesTab(): () => void {
  const { openTabInPlace } = useShellActions();
  const entry = useModuleExplorers()
    .get(SEO_MODULE_ID)
    ?.menu.find(({ tabId }) => tabId === SEO_SITES_TAB_ID);
  return () => {
    if (entry) openTabInPlace(module_menu_tab(entry, SEO_MODULE_ID));
  };
}
