/*
 * Declares the tabs of the SEO module's explorer, each with an id, an icon and ready-made page
 * content. The array is built once when the module loads, outside React, so it holds translation
 * keys instead of text, and SeoExplorerProvider turns them into labels when it renders. The
 * content of the pages with code of their own is wrapped in SeoLazyPage, while the data tab shows
 * a placeholder.
 */
import type { ReactNode } from 'react';
import type { TextKey } from '#renderer/i18n/translate.ts';
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { EmptyState } from '#renderer/ui/empty-state.tsx';
import { type GlyphComponent, Icon } from '#renderer/ui/icons/icon.tsx';
import { lazy_component } from '#renderer/ui/lazy-component.tsx';
import { SeoLazyPage, seo_page_frame } from './data/page-frame.tsx';
import { SEO_SITES_TAB_ID } from './data/sites-tab.ts';

type MenuEntry = { tabId: string; label_key: TextKey; icon: GlyphComponent; content: ReactNode };

/**
 * The import() sits inside the loader, so the page's code is requested only once lazy_component
 * calls it, and the loader picks out the named export.
 */
const SitesSpace = lazy_component(async () => (await import('./sites/sites-space.tsx')).SitesSpace);
const IntentionsPanel = lazy_component(async () => (await import('./intentions/intentions-panel.tsx')).IntentionsPanel);
const CartesSpace = lazy_component(async () => (await import('./maps/maps-space.tsx')).CartesSpace);

/**
 * The provider maps the entries in order, so the array order is the menu order.
 */
export const SEO_EXPLORER_MENU: readonly MenuEntry[] = [
  {
    tabId: SEO_SITES_TAB_ID,
    label_key: 'seo.explorer_provider.sites',
    icon: Icon.Globe,
    content: (
      <SeoLazyPage>
        <SitesSpace />
      </SeoLazyPage>
    ),
  },
  {
    tabId: 'seo:production',
    label_key: 'seo.explorer_provider.production',
    icon: Icon.FileText,
    content: (
      <SeoLazyPage>
        <IntentionsPanel />
      </SeoLazyPage>
    ),
  },
  { tabId: 'seo:data', label_key: 'seo.explorer_provider.data_seo', icon: Icon.Table, content: <SeoDataPlaceholder /> },
  {
    tabId: 'seo:cartes',
    label_key: 'seo.explorer_provider.maps',
    icon: Icon.Network,
    content: (
      <SeoLazyPage>
        <CartesSpace />
      </SeoLazyPage>
    ),
  },
];

/**
 * The hook runs when the element is rendered, so the text can follow the language although the
 * element itself is created at load time.
 */
export function SeoDataPlaceholder() {
  const t = useTranslate();
  return seo_page_frame(
    <EmptyState
      className="flex-1"
      title={t('seo.explorer_provider.soon_title')}
      description={t('seo.explorer_provider.soon_description')}
    />,
  );
}
