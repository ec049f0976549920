import type { ReactNode } from 'react';
import type { Translate } from '#renderer/i18n/use-translate.ts';
import type { GeneratedTable } from '#renderer/manifest/declared-modules.ts';
import { declared_icon } from '#renderer/manifest/runtime/declared-icon.ts';
import { localized } from '#renderer/manifest/runtime/localized-text.ts';
import type { ExplorerMenuItem } from '#renderer/shell/state/types.ts';
import { Icon } from '#renderer/ui/icons/icon.tsx';

export function dashboard_entry(tabId: string, content: ReactNode, t: Translate): ExplorerMenuItem {
  return { tabId, label: t('generated.navigation.dashboard'), icon: Icon.Gallery, content };
}

export function entity_table_entry(table: GeneratedTable, content: ReactNode): ExplorerMenuItem {
  const icon = declared_icon(table.icone) ?? Icon.Table;
  return { tabId: table.onglet_id, label: localized(table.labels), icon, content };
}

/** The declared landing when the menu has it, else the dashboard, else the first entry. */
export function pick_landing_tab(
  declared: string | undefined,
  menu: readonly ExplorerMenuItem[],
  dashboard_tab_id: string,
): string | undefined {
  return [declared, dashboard_tab_id].find((id) => menu.some(({ tabId }) => tabId === id)) ?? menu[0]?.tabId;
}
