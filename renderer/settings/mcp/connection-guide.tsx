/*
 * Renders the address of the MCP server with a copy button, followed by numbered steps for
 * connecting an assistant. The address is worked out once, and both the first step and the hint
 * after it depend on whether there is one and whether it is local. The component keeps no copy
 * state: a click goes up through `onCopy`, and the result comes back as `copied` and `failed`.
 */
import { useState } from 'react';
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { InlineAlert } from '#renderer/ui/inline-alert.tsx';
import { merge_classes } from '#renderer/ui/merge-classes.ts';
import { RichText } from '#renderer/ui/rich-text.tsx';
import { CopyField } from './copy-field.tsx';
import type { CopyKey, CopyMarks } from './copy-marks.ts';
import { NOTE_CLASSES } from './note-classes.ts';
import { authorization_line } from './secret-panel.tsx';
import { is_loopback_host, mcp_server_address } from './server-address.ts';

/**
 * Monospace text that may break at any character, so a long header line or path can't push the
 * guide wider than its column.
 */
const code = (text: string) => <span className="font-mono wrap-anywhere">{text}</span>;

/**
 * The owner of the marks does the copying. This component reacts only to the key 'url'; marks for
 * other values leave it unchanged.
 */
type ConnectionGuideProps = CopyMarks & { onCopy: (key: CopyKey, value: string) => void };

/** The server's address, and the steps to follow in the assistant. */
export function ConnectionGuide({ copied, failed, onCopy }: ConnectionGuideProps) {
  const t = useTranslate();
  // The initializer runs on the first render only, so the address stays the same for as long as
  // the guide is mounted.
  const [address] = useState(() => mcp_server_address());
  // The null test must come first, because `new URL` throws on text that isn't a URL. Without an
  // address this is false, and the first step ends with the hint about a custom connector.
  const is_local = address !== null && is_loopback_host(new URL(address).hostname);
  // The header step builds its sample with `authorization_line`, filled with the literal words in
  // angle brackets, so its layout follows that function and isn't written out a second time in the
  // translations.
  return (
    <div data-slot="mcp-branchement" className="flex max-w-(--reading-width) flex-col gap-3">
      <h4 className="text-small font-semibold text-text-primary">{t('settings.mcp_settings.connect_assistant')}</h4>
      {address ? (
        <CopyField
          slot="mcp-adresse"
          libelle={t('settings.mcp_settings.server_address')}
          valeur={address}
          copie={copied === 'url'}
          onCopie={() => onCopy('url', address)}
        />
      ) : (
        <p data-slot="mcp-adresse-absente" className={NOTE_CLASSES}>
          {t('settings.mcp_settings.server_address_missing')}
        </p>
      )}
      {failed === 'url' && (
        <InlineAlert tone="error" slot="mcp-adresse-copie-echec">
          {t('settings.mcp_settings.address_copy_failed')}
        </InlineAlert>
      )}
      <ol data-slot="mcp-branchement-etapes" className={merge_classes(NOTE_CLASSES, 'list-decimal space-y-1 ps-6')}>
        <li>
          <RichText
            text={
              address
                ? 'settings.mcp_settings.connect_step_with_address'
                : 'settings.mcp_settings.connect_step_without_address'
            }
            bold={{ server: 'settings.mcp_settings.remote_mcp_server' }}
          />{' '}
          {t(is_local ? 'settings.mcp_settings.local_only' : 'settings.mcp_settings.custom_connector_hint')}
        </li>
        <li>
          <RichText
            text="settings.mcp_settings.authentication_step"
            bold={{ no_connection: 'settings.mcp_settings.no_connection' }}
          />
        </li>
        <li>
          <RichText
            text="settings.mcp_settings.header_step"
            bold={{ header: 'settings.mcp_settings.http_header', at_creation: 'settings.mcp_settings.at_creation' }}
            values={{ authorization: code(authorization_line('<identifiant>', '<secret>')) }}
          />{' '}
          <RichText text="settings.mcp_settings.header_period_hint" bold={{ period: 'settings.mcp_settings.dot' }} />
        </li>
        <li data-slot="mcp-branchement-depannage">
          <RichText
            text="settings.mcp_settings.troubleshooting_step"
            bold={{ heading: 'settings.mcp_settings.troubleshoot' }}
            values={{
              message: code(t('settings.mcp_settings.server_entry_quote')),
              path: code(t('settings.mcp_settings.mcp_path')),
            }}
          />
        </li>
      </ol>
    </div>
  );
}
