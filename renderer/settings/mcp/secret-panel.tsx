import { useEffect, useRef } from 'react';
import type { IssuedMcpCredential } from '#contract/firm/mcp-credentials.ts';
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { Button } from '#renderer/ui/button.tsx';
import { Icon } from '#renderer/ui/icons/icon.tsx';
import { InlineAlert } from '#renderer/ui/inline-alert.tsx';
import { RichText } from '#renderer/ui/rich-text.tsx';
import { CopyField } from './copy-field.tsx';
import type { CopyKey, CopyMarks } from './copy-marks.ts';
import { NOTE_CLASSES } from './note-classes.ts';

/** Lives in the page's state only: never in the query cache, in storage or in a log. */
export type McpSecretDisplay = IssuedMcpCredential & { origine: 'emission' | 'rotation' };

export const authorization_line = (identifiant: string, secret: string) =>
  `Authorization: Bearer ${identifiant}.${secret}`;

const TEXTS = {
  emission: {
    name: 'settings.mcp_settings.created_mcp_secret',
    warning: 'settings.mcp_settings.secret_creation_warning',
  },
  rotation: { name: 'settings.mcp_settings.new_mcp_secret', warning: 'settings.mcp_settings.secret_rotation_warning' },
} as const;

type McpSecretPanelProps = CopyMarks & {
  secret: McpSecretDisplay | null;
  onCopy: (key: CopyKey, value: string) => void;
  onHide: () => void;
};

/** Shows a secret for the only time. */
export function McpSecretPanel({ secret, copied, failed, onCopy, onHide }: McpSecretPanelProps) {
  const t = useTranslate();
  const panel = useRef<HTMLFieldSetElement>(null);
  // The table that asked for the secret lies below: the panel could open out of sight.
  useEffect(() => {
    if (secret) panel.current?.scrollIntoView({ block: 'start' });
  }, [secret]);
  if (!secret) return null;

  const { name, warning } = TEXTS[secret.origine];
  const field = (key: CopyKey, valeur: string) => ({
    valeur,
    copie: copied === key,
    onCopie: () => onCopy(key, valeur),
  });
  return (
    <fieldset
      ref={panel}
      data-slot="mcp-secret"
      aria-label={t(name)}
      className="flex min-w-0 scroll-mt-4 flex-col gap-3 rounded-md border border-warning p-3"
    >
      <div className="flex items-start gap-2">
        <InlineAlert tone="warning" urgent slot="mcp-secret-avertissement" className="min-w-0 flex-1">
          <RichText text={warning} bold={{ never_shown: 'settings.mcp_settings.never_shown_again' }} />
        </InlineAlert>
        <Button
          variant="icon"
          data-slot="mcp-secret-fermer"
          aria-label={t('settings.mcp_settings.hide_copied_secret')}
          title={t('settings.mcp_settings.hide_copied')}
          onClick={onHide}
        >
          <Icon.X />
        </Button>
      </div>
      <div className="flex max-w-(--reading-width) flex-col gap-3">
        <CopyField
          slot="mcp-secret-ligne"
          libelle={t('settings.mcp_settings.authorization_line')}
          {...field('ligne', authorization_line(secret.identifiant, secret.secret))}
        />
        <CopyField
          slot="mcp-secret-identifiant"
          libelle={t('settings.mcp_settings.identifier')}
          {...field('identifiant', secret.identifiant)}
        />
        <CopyField
          slot="mcp-secret-valeur"
          libelle={t('settings.mcp_settings.secret')}
          {...field('secret', secret.secret)}
        />
      </div>
      {failed && failed !== 'url' && (
        <InlineAlert tone="error" slot="mcp-copie-echec">
          {t('settings.mcp_settings.secret_copy_failed')}
        </InlineAlert>
      )}
      <p className={NOTE_CLASSES}>{t('settings.mcp_settings.basic_auth_hint')}</p>
    </fieldset>
  );
}
