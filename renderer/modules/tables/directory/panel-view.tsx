import type { ReactNode } from 'react';
import type { ViewConfig } from '#renderer/core/views/model/types.ts';
import { DEFAULT_VIEW_CONFIG } from '#renderer/core/views/model/view-config.ts';
import { system_view_descriptors } from '#renderer/core/views/saved/saved-views.ts';
import { type TextKey, translate } from '#renderer/i18n/translate.ts';

/** The widget props that the directory's panels share: one table view, no export, no stored working state. */
export function panel_view(resourceKind: string, slug: string, name_key: TextKey, settings: Partial<ViewConfig> = {}) {
  const config: ViewConfig = { ...DEFAULT_VIEW_CONFIG, template: 'table', ...settings };
  const systemViews = system_view_descriptors(resourceKind, [
    {
      slug,
      get name() {
        return translate(name_key);
      },
      config,
    },
  ]);
  return { resourceKind, systemViews, viewId: systemViews[0]?.id, config, exportable: false, persistSession: false };
}

/** What a panel says about its rows. */
export function PanelNotice({ children }: { children: ReactNode }) {
  return (
    <div data-slot="panel-notice" className="flex flex-col items-start gap-1 px-3 py-2 text-small text-text-secondary">
      {children}
    </div>
  );
}
