import { to_local_datetime_input } from '#renderer/core/views/model/date-patterns.ts';
import type { ViewConfig } from '#renderer/core/views/model/types.ts';
import { DEFAULT_VIEW_CONFIG } from '#renderer/core/views/model/view-config.ts';
import { system_view_descriptors } from '#renderer/core/views/saved/saved-views.ts';
import { type TextKey, translate } from '#renderer/i18n/translate.ts';

/** The `ViewWidget` props of a settings table that has one system view. */
export function settings_table(resourceKind: string, name: TextKey, changes: Partial<ViewConfig>, slug = 'defaut') {
  const config: ViewConfig = { ...DEFAULT_VIEW_CONFIG, template: 'table', ...changes };
  const systemViews = system_view_descriptors(resourceKind, [
    {
      slug,
      get name() {
        return translate(name);
      },
      config,
    },
  ]);
  return {
    resourceKind,
    systemViews,
    viewId: systemViews[0]?.id,
    config,
    headingLevel: 'h4',
    largeurs_adaptatives: true,
  } as const;
}

/** A time as date cells show it; an unreadable one stays as it was read. */
export const local_time = (time: string) => to_local_datetime_input(time) ?? time;
