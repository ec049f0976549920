/*
 * Shows one dialog for two palettes, the list of actions and quick open, according to the mode
 * held in the shell state. The commands are rebuilt on render from the modules, the shell actions
 * and the graph, if one is given. Choosing a command closes the settings, runs it, remembers the
 * tab id it returned and then closes the palette. That order matters, because the focus handler
 * called on closing reads the remembered id to decide where the focus goes.
 */
import { type ReactNode, useState } from 'react';
import { drawer_policy, useLayoutBreakpoints } from '#renderer/core/records/inspector/layout-breakpoints.ts';
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { GRAPH_VIEW_MODULE_ID } from '#renderer/manifest/runtime/module-entries.ts';
import { useModules } from '#renderer/manifest/runtime/module-flags.ts';
import { useSearchPalette, useShellActions } from '#renderer/shell/state/shell-accessors.ts';
import type { PaletteMode } from '#renderer/shell/state/types.ts';
import { CommandPalette } from '#renderer/ui/command-palette.tsx';
import { Dialog } from '#renderer/ui/dialog.tsx';
import { EmptyState } from '#renderer/ui/empty-state.tsx';
import { useFocusStaysOnTab, useGoToModule } from './go-to-module.ts';
import { type PaletteCommand, palette_commands } from './palette-commands.ts';

const MODE_TEXTS = {
  actions: { title: 'core.palette.actions_title', placeholder: 'core.palette.search_action' },
  'quick-open': { title: 'core.palette.quick_open_title', placeholder: 'core.palette.open_object' },
} as const;

/**
 * French and English words, both matched whatever the language of the interface.
 */
const GRAPH_KEYWORDS = 'graphe réseau relations visualisation noeuds liens graph network visualization nodes links';

export function PaletteDialog({ globalGraph }: { globalGraph?: ReactNode }) {
  const t = useTranslate();
  const { paletteMode, closePalette } = useSearchPalette();
  const { closeSettings } = useShellActions();
  const { mode, opening } = useLastOpening(paletteMode);
  const commands = useCommands(globalGraph);
  const { remember_tab, onCloseAutoFocus } = useFocusStaysOnTab();
  const title = t(MODE_TEXTS[mode].title);

  function choose(command: PaletteCommand) {
    // While the dialog fades out its items are still mounted, so a second choice could arrive; the
    // null mode makes it do nothing.
    if (paletteMode === null) return;
    // The palette also opens over the settings, which would hide what the command does.
    closeSettings();
    // A command that returns nothing stores undefined, which also replaces an older id and lets
    // the focus go back to the opener.
    remember_tab(command.run() ?? undefined);
    closePalette();
  }

  // Only a request to close is acted on here, since opening comes from the shell state alone.
  return (
    <Dialog.Root open={paletteMode !== null} onOpenChange={(open) => open || closePalette()}>
      <Dialog.Content
        key={opening}
        flush
        data-slot="palette"
        aria-describedby={undefined}
        onCloseAutoFocus={onCloseAutoFocus}
        className="top-[round(25%,1px)] max-h-[70vh] translate-y-0"
      >
        <Dialog.Title className="sr-only">{title}</Dialog.Title>
        {/* Without the Vim keys, which would take Ctrl+K from the search. */}
        <CommandPalette.Root
          label={title}
          vimBindings={false}
          className="max-h-[70vh] rounded-none border-0 shadow-none"
        >
          <CommandPalette.Input placeholder={t(MODE_TEXTS[mode].placeholder)} />
          <CommandPalette.List label={title}>
            {mode === 'actions' ? (
              <>
                <CommandPalette.Empty>{t('core.palette.no_actions')}</CommandPalette.Empty>
                <CommandPalette.Group heading={t('core.palette.actions_group')}>
                  {commands.map((command) => (
                    <CommandPalette.Item
                      key={command.id}
                      value={`${command.label} ${command.keywords}`}
                      onSelect={() => choose(command)}
                    >
                      {command.label}
                    </CommandPalette.Item>
                  ))}
                </CommandPalette.Group>
              </>
            ) : (
              <CommandPalette.Empty className="py-0">
                <EmptyState
                  headingLevel="h4"
                  title={t('core.palette.no_openable')}
                  description={t('core.palette.quick_open_empty')}
                  className="py-5"
                />
              </CommandPalette.Empty>
            )}
          </CommandPalette.List>
        </CommandPalette.Root>
      </Dialog.Content>
    </Dialog.Root>
  );
}

/** The dialog keeps its mode while it fades out, and each opening has its own number so that it starts afresh. */
function useLastOpening(current: PaletteMode | null): { mode: PaletteMode; opening: number } {
  // A palette that is closed at mount takes 'actions', so that the title and placeholder lookups
  // have a valid key.
  const [last, set_last] = useState({ seen: current, mode: current ?? 'actions', opening: 0 });
  // Setting state during render makes React render again at once, before the dialog is drawn with
  // the old mode. Recording the value in `seen` makes the comparison fail the second time, which
  // ends the loop.
  if (current !== last.seen) {
    // For example, null to 'actions' gives opening 1, closing keeps 'actions' and 1, and
    // 'quick-open' then gives 2. The number is the key of the dialog content, so a new one
    // remounts it and drops the typed text. A direct switch between modes counts as an opening
    // too.
    set_last(current === null ? { ...last, seen: null } : { seen: current, mode: current, opening: last.opening + 1 });
  }
  return last;
}

function useCommands(global_graph: ReactNode): PaletteCommand[] {
  const t = useTranslate();
  const actions = useShellActions();
  const { modules } = useModules();
  const go_to_module = useGoToModule();
  const { explorerAsDrawer, inspectorAsDrawer } = drawer_policy(useLayoutBreakpoints());

  const open_graph: PaletteCommand = {
    id: 'open-graph',
    label: t('core.palette.open_graph'),
    keywords: GRAPH_KEYWORDS,
    run: () =>
      actions.openTab({
        id: 'graph:global',
        title: t('core.palette.graph_tab'),
        icon: 'network',
        content: global_graph,
        moduleId: GRAPH_VIEW_MODULE_ID,
      }),
  };
  // One command serves both layouts: it toggles the drawer when the breakpoints make the panel a
  // drawer, and the docked panel otherwise.
  const toggleExplorer = explorerAsDrawer ? actions.toggleExplorerDrawer : actions.toggleExplorer;
  const toggleInspector = inspectorAsDrawer ? actions.toggleInspectorDrawer : actions.toggleInspector;
  // The graph command comes last in the list, and is left out when there is no graph to put in its
  // tab.
  return palette_commands(
    { t, go_to_module, modules, toggleExplorer, toggleInspector },
    global_graph ? [open_graph] : [],
  );
}
