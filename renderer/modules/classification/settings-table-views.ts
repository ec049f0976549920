import type { ViewConfig } from '#renderer/core/views/model/types.ts';
import { DEFAULT_VIEW_CONFIG } from '#renderer/core/views/model/view-config.ts';
import { system_view_descriptors } from '#renderer/core/views/saved/saved-views.ts';

/** The props of a `ViewWidget` that has one system view, a table. Memoise the result. */
export function single_table_view(resourceKind: string, slug: string, name: string, given: Partial<ViewConfig> = {}) {
  const config: ViewConfig = { ...DEFAULT_VIEW_CONFIG, template: 'table', ...given };
  const systemViews = system_view_descriptors(resourceKind, [{ slug, name, config }]);
  return { resourceKind, config, systemViews, viewId: systemViews[0]?.id };
}
