/*
 * Provides small stand-alone explorers and screens for tests of the shell. `SampleModules`
 * publishes a set of explorers by context, keyed by module; each menu entry carries a
 * `SampleScreen` as its content. Once mounted, that screen reports to the inspector and can
 * replace its own tab's content.
 */
import { type ReactNode, useEffect, useMemo } from 'react';
import { useSetInspectorPanels } from '#renderer/shell/state/inspector-panels.ts';
import { ModuleExplorersContext } from '#renderer/shell/state/module-explorers.ts';
import { useShellActions } from '#renderer/shell/state/shell-accessors.ts';
import { useRecordPanelTabId } from '#renderer/shell/state/tab-context.ts';
import type { ExplorerMenuItem, ModuleExplorer } from '#renderer/shell/state/types.ts';
import { Icon } from '#renderer/ui/icons/icon.tsx';

/** A screen with a field, an inspector panel, and a button that navigates its tab. */
function SampleScreen({ name }: { name: string }) {
  const { navigateTabContent } = useShellActions();
  const id = useRecordPanelTabId() ?? '';
  const set_panels = useSetInspectorPanels();
  useEffect(() => {
    set_panels({ mode: 'object', subjectTitle: name, meta: `Fiche de ${name}` });
    // Runs on unmount and before the effect repeats for another `name`, so the inspector never
    // keeps the panel of a screen that has gone.
    return () => set_panels(null);
  }, [name, set_panels]);

  // The detail is the same component under the same tab id, so its field becomes "Note de Détail"
  // and its panel "Fiche de Détail".
  const show_detail = () =>
    navigateTabContent({ id, key: 'detail', title: 'Détail', content: <SampleScreen name="Détail" /> });
  return (
    <div>
      <input aria-label={`Note de ${name}`} />
      <button type="button" onClick={show_detail}>
        Voir le détail
      </button>
    </div>
  );
}

export function sample_entry(tabId: string, label: string, more?: Partial<ExplorerMenuItem>): ExplorerMenuItem {
  // `more` comes last, so a test can override the label, icon or content as well as add
  // properties.
  return { tabId, label, icon: Icon.Folder, content: <SampleScreen name={label} />, ...more };
}

export const SAMPLE_EXPLORERS: Record<string, ModuleExplorer> = {
  documentation: {
    menu: [sample_entry('documentation:dossiers', 'Dossiers'), sample_entry('documentation:pieces', 'Pièces')],
  },
  annuaire: { menu: [sample_entry('annuaire:contacts', 'Contacts')] },
};

/** Publishes explorers as the modules do. */
export function SampleModules({
  explorers = SAMPLE_EXPLORERS,
  children,
}: {
  explorers?: typeof SAMPLE_EXPLORERS;
  children: ReactNode;
}) {
  // A new Map on each render would re-render every reader of the context. Callers should therefore
  // pass a stable `explorers` object, not an inline one.
  const by_module = useMemo(() => new Map(Object.entries(explorers)), [explorers]);
  return <ModuleExplorersContext value={by_module}>{children}</ModuleExplorersContext>;
}
