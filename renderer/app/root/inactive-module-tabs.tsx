import { useEffect } from 'react';
import { OPTIONAL_MODULE_IDS } from '#renderer/manifest/module-lookups.ts';
import { useModules } from '#renderer/manifest/runtime/module-flags.ts';
import { SEO_MODULE_ID } from '#renderer/modules/seo/data/sites-tab.ts';
import { useShellActions, useWorkspaceSplit } from '#renderer/shell/state/shell-accessors.ts';
import { SPLIT_TAB_SUFFIX, tab_target } from '#renderer/shell/state/tab-ids.ts';
import { useTabModuleResolver } from '#renderer/shell/state/tab-resolution.ts';

/** The pages of the SEO module say themselves that it is switched off, so its tabs stay. */
const CLOSED_WHEN_OFF = OPTIONAL_MODULE_IDS.filter((id) => id !== SEO_MODULE_ID);

/** Closes the tabs that show a module that is switched off. */
export function InactiveModuleTabsCloser() {
  const { isLoading, isActive } = useModules();
  const { primary, secondary } = useWorkspaceSplit();
  const { closeTab } = useShellActions();
  const module_of = useTabModuleResolver();

  useEffect(() => {
    if (isLoading) return;
    const switched_off = CLOSED_WHEN_OFF.filter((id) => !isActive(id));
    for (const tab of [...primary.tabs, ...secondary.tabs]) {
      // A tab may have gone on to another module's page since it was opened.
      const module_id = module_of(tab_target(tab).replaceAll(SPLIT_TAB_SUFFIX, '')) ?? tab.moduleId;
      if (module_id && switched_off.includes(module_id)) closeTab(tab.id);
    }
  }, [isLoading, isActive, primary, secondary, module_of, closeTab]);

  return null;
}
