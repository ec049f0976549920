/*
 * Feeds the SEO menu into the explorers context for everything rendered below it. It reads the map
 * from the context above and passes on either that same map or an extended copy, so providers of
 * this kind can be nested.
 */
import { type ReactNode, useMemo } from 'react';
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { useModules } from '#renderer/manifest/runtime/module-flags.ts';
import { ModuleExplorersContext, useModuleExplorers } from '#renderer/shell/state/module-explorers.ts';
import { SEO_MODULE_ID, SEO_SITES_TAB_ID } from './data/sites-tab.ts';
import { SEO_EXPLORER_MENU } from './module-entry.tsx';

/** Adds the module's tabs to the explorers, as long as the firm uses the module. */
export function SeoExplorerProvider({ children }: { children: ReactNode }) {
  const t = useTranslate();
  const incoming = useModuleExplorers();
  const is_active = useModules().isActive(SEO_MODULE_ID);
  const explorers = useMemo(() => {
    if (!is_active) return incoming;
    // label_key is taken out and replaced by the translated label. Since t is a dependency, a new
    // t rebuilds the menu.
    const menu = SEO_EXPLORER_MENU.map(({ label_key, ...entry }) => ({ ...entry, label: t(label_key) }));
    // Copied first, because set() on the incoming map would change the outer context's value in
    // place.
    return new Map(incoming).set(SEO_MODULE_ID, { menu, landing: SEO_SITES_TAB_ID });
  }, [incoming, is_active, t]);
  return <ModuleExplorersContext value={explorers}>{children}</ModuleExplorersContext>;
}
