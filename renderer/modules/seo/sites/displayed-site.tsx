import { type ReactNode, useState } from 'react';
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { ChoiceSelect, site_choices } from '../data/choice-select.tsx';
import type { SeoSite } from '../data/site-rows.ts';

/** The site that a panel shows, and its selector: the chosen one, else the first preferred one, else the first. */
export function useDisplayedSite(
  sites: readonly SeoSite[],
  is_preferred: (site: SeoSite) => boolean = () => true,
): { site: SeoSite | undefined; selector: ReactNode } {
  const t = useTranslate();
  const [chosen_id, choose] = useState<string>();
  const site = sites.find(({ id }) => id === chosen_id) ?? sites.find(is_preferred) ?? sites[0];
  const selector = (
    <ChoiceSelect
      label={t('seo.site_provider_data_panel.site_aria')}
      placeholder={t('seo.site_provider_data_panel.site_placeholder')}
      choices={site_choices(sites)}
      value={site?.id}
      onChange={choose}
    />
  );
  return { site, selector };
}
