import type { Translate } from '#renderer/i18n/use-translate.ts';
import type { ModuleEntry } from '#renderer/manifest/runtime/module-entries.ts';
import type { GoToModule } from './go-to-module.ts';

export type PaletteCommand = {
  id: string;
  label: string;
  /** Further words that the typed text is matched against. */
  keywords: string;
  /** May return the id of a tab that it activated or opened. */
  // biome-ignore lint/suspicious/noConfusingVoidType: most commands are shell actions, which return nothing
  run: () => string | undefined | void;
};

type PaletteSources = {
  t: Translate;
  go_to_module: GoToModule;
  modules: readonly ModuleEntry[];
  toggleExplorer: () => void;
  toggleInspector: () => void;
};

export function palette_commands(
  { t, go_to_module, modules, toggleExplorer, toggleInspector }: PaletteSources,
  extra: readonly PaletteCommand[] = [],
): PaletteCommand[] {
  return [
    ...modules.map((module) => ({
      id: `go-${module.id}`,
      label: t('core.palette.go_to', { module: module.label }),
      keywords: ['module navigation', module.id, module.label, module.resume, ...module.search_terms].join(' '),
      run: () => go_to_module(module),
    })),
    {
      id: 'toggle-inspector',
      label: t('core.palette.toggle_inspector'),
      keywords: 'panneau droit contexte',
      run: toggleInspector,
    },
    {
      id: 'toggle-explorer',
      label: t('core.palette.toggle_explorer'),
      keywords: 'panneau gauche arbre',
      run: toggleExplorer,
    },
    ...extra,
  ];
}
