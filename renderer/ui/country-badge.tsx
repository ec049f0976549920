import { useLocale, useTranslate } from '#renderer/i18n/use-translate.ts';
import { Badge, type BadgeProps } from './badge.tsx';
import { country_display_name } from './country-options.ts';
import { Icon } from './icons/icon.tsx';

export type CountryBadgeProps = Omit<BadgeProps, 'tone' | 'icon' | 'children'> & {
  /** Two capital letters, or "EU"; without one there is no badge. */
  code?: string | null;
  /** Inferred from the provider's headquarters. */
  deduit?: boolean;
};

/** A country by its code, with its name on hover and for screen readers. */
export function CountryBadge({ code, deduit = false, size = 'compact', ...props }: CountryBadgeProps) {
  const locale = useLocale();
  const translate = useTranslate();
  if (!code) return null;

  const country = country_display_name(code, deduit, locale);
  return (
    <Badge
      tone="neutral"
      size={size}
      icon={Icon.Flag}
      title={country}
      data-slot="country-badge"
      data-country={code}
      data-deduit={deduit ? 'true' : undefined}
      {...props}
    >
      <span aria-hidden="true">{code}</span>
      <span className="sr-only">{translate('ui.country_badge.aria', { country })}</span>
    </Badge>
  );
}
