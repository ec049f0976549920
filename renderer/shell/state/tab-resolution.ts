import { createContext, useCallback, useContext } from 'react';
import { icon_name } from './icon-names.ts';
import { type ModuleExplorers, useModuleExplorers } from './module-explorers.ts';
import { is_special_tab_id } from './tab-ids.ts';
import type { ResolvedTab, TabHint, TabResolver } from './types.ts';

/** By module id, in the order in which the modules were added. */
export type TabResolvers = ReadonlyMap<string, TabResolver>;

/** Each provider copies the map that it receives, adds its own module and provides the copy. */
export const TabResolversContext = createContext<TabResolvers>(new Map());

export function useTabResolvers(): TabResolvers {
  return useContext(TabResolversContext);
}

export type TabOwner = { moduleId: string; snapshot: ResolvedTab } | { moduleId: string; resolver: TabResolver };

/** Traces a tab id back to its module. Explorer entries win over resolvers. */
export function resolve_tab_owner(
  tab_id: string,
  explorers: ModuleExplorers,
  resolvers: TabResolvers,
): TabOwner | undefined {
  if (is_special_tab_id(tab_id)) return undefined;

  for (const [moduleId, { menu, favorites, tree }] of explorers) {
    for (const entries of [menu, favorites, tree?.entries]) {
      const entry = entries?.find((candidate) => candidate.tabId === tab_id);
      if (entry)
        return { moduleId, snapshot: { title: entry.label, icon: icon_name(entry.icon), content: entry.content } };
    }
  }
  for (const [moduleId, resolver] of resolvers) {
    if (resolver.matches(tab_id)) return { moduleId, resolver };
  }
  return undefined;
}

/** Returns a function that rebuilds a tab from its id. */
export function useTabSnapshotResolver(): (tab_id: string, hint?: TabHint) => ResolvedTab | undefined {
  const explorers = useModuleExplorers();
  const resolvers = useTabResolvers();
  return useCallback(
    (tab_id, hint = { title: '' }) => {
      const owner = resolve_tab_owner(tab_id, explorers, resolvers);
      if (!owner) return undefined;
      return 'snapshot' in owner ? owner.snapshot : (owner.resolver.resolve(tab_id, hint) ?? undefined);
    },
    [explorers, resolvers],
  );
}

/** Returns a function that gives the id of the module that owns a tab id. */
export function useTabModuleResolver(): (tab_id: string) => string | undefined {
  const explorers = useModuleExplorers();
  const resolvers = useTabResolvers();
  return useCallback((tab_id) => resolve_tab_owner(tab_id, explorers, resolvers)?.moduleId, [explorers, resolvers]);
}
