import { type ReactNode, useLayoutEffect, useMemo, useRef } from 'react';
import { useLocation } from 'react-router';
import { process_declaration, process_label } from '#renderer/core/processes/process-labels.ts';
import {
  PROCESS_PAGE_DESTINATION,
  process_id_from_path,
  process_id_from_tab_key,
  process_tab_key,
} from '#renderer/core/processes/process-tabs.ts';
import { translate } from '#renderer/i18n/translate.ts';
import { module_icon_name } from '#renderer/shell/state/icon-names.ts';
import { useShellActions } from '#renderer/shell/state/shell-accessors.ts';
import type { ShellActions } from '#renderer/shell/state/shell-actions.ts';
import { TabResolversContext, useTabResolvers } from '#renderer/shell/state/tab-resolution.ts';
import type { TabResolver } from '#renderer/shell/state/types.ts';
import { LandingRoute } from '#renderer/shell/workspace/landing.tsx';
import { lazy_component } from '#renderer/ui/lazy-component.tsx';

const HOST_MODULE_ID = PROCESS_PAGE_DESTINATION.module;

export const LazyProcessPage = lazy_component(async () => (await import('./process-page.tsx')).ProcessPage);

export function process_page_tab(process_id?: string) {
  const declared = process_id === undefined ? undefined : process_declaration(process_id);
  return {
    key: process_id === undefined ? 'process-unavailable' : process_tab_key(process_id),
    // The recent destinations keep the title that a tab is opened with.
    title: declared ? process_label(declared.id) : translate('settings.process_page.title'),
    icon: module_icon_name(HOST_MODULE_ID),
    // Opening a tab that is already open resets its title: a new key makes the page read again and rename it.
    content: <LazyProcessPage key={crypto.randomUUID()} process_id={process_id} />,
  };
}

/** Also closes the settings, which would hide the page. */
export function open_process_page({ openTab, closeSettings }: ShellActions, process_id: string | undefined): void {
  const tab = process_page_tab(process_id);
  openTab({ ...tab, id: tab.key, moduleId: HOST_MODULE_ID });
  closeSettings();
}

/** Opens the tab of the process that the address names, once for each arrival at that address. */
export function ProcessRoute() {
  const shell = useShellActions();
  const { pathname, search, hash } = useLocation();
  const opened = useRef<string | null>(null);
  useLayoutEffect(() => {
    const address = pathname + search + hash;
    if (opened.current === address) return;
    opened.current = address;
    open_process_page(shell, search || hash ? undefined : process_id_from_path(pathname));
  }, [pathname, search, hash, shell]);
  return <LandingRoute />;
}

const PROCESS_TAB_RESOLVER: TabResolver = {
  matches: (tab_id) => process_id_from_tab_key(tab_id) !== undefined,
  resolve: (tab_id) => {
    const process_id = process_id_from_tab_key(tab_id);
    return process_id === undefined ? undefined : process_page_tab(process_id);
  },
};

export function ProcessTabResolverProvider({ children }: { children: ReactNode }) {
  const others = useTabResolvers();
  const resolvers = useMemo(() => new Map(others).set(HOST_MODULE_ID, PROCESS_TAB_RESOLVER), [others]);
  return <TabResolversContext value={resolvers}>{children}</TabResolversContext>;
}
