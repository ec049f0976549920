import { type TextKey, translate } from '#renderer/i18n/translate.ts';
import type { ViewConfig } from '../model/types.ts';
import { DEFAULT_VIEW_CONFIG } from '../model/view-config.ts';
import { system_view_descriptors } from '../saved/saved-views.ts';

/** The props of a `ViewWidget` that has one system view, a table. Build them once, or memoise them. */
export function single_table(resourceKind: string, slug: string, name: () => string, changes?: Partial<ViewConfig>) {
  const config: ViewConfig = { ...DEFAULT_VIEW_CONFIG, template: 'table', ...changes };
  const systemViews = system_view_descriptors(resourceKind, [
    {
      slug,
      get name() {
        return name();
      },
      config,
    },
  ]);
  return { resourceKind, systemViews, viewId: systemViews[0]?.id, config };
}

/** The same for a table of a settings page. */
export function settings_table(resourceKind: string, name: TextKey, changes?: Partial<ViewConfig>, slug = 'defaut') {
  const table = single_table(resourceKind, slug, () => translate(name), changes);
  return { ...table, headingLevel: 'h4', largeurs_adaptatives: true } as const;
}
