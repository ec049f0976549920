import type { ReactNode } from 'react';
import { single_table } from '#renderer/core/views/host/single-table.ts';
import type { ViewConfig } from '#renderer/core/views/model/types.ts';
import { type TextKey, translate } from '#renderer/i18n/translate.ts';

/** The widget props that the directory's panels share: one table view, no export, no stored working state. */
export function panel_view(resourceKind: string, slug: string, name_key: TextKey, settings: Partial<ViewConfig> = {}) {
  const table = single_table(resourceKind, slug, () => translate(name_key), settings);
  return { ...table, exportable: false, persistSession: false };
}

/** What a panel says about its rows. */
export function PanelNotice({ children }: { children: ReactNode }) {
  return (
    <div data-slot="panel-notice" className="flex flex-col items-start gap-1 px-3 py-2 text-small text-text-secondary">
      {children}
    </div>
  );
}
