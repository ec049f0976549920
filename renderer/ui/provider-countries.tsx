/*
 * Shows a provider's headquarters and place of inference as one line of translated text with
 * country badges inside. The provider's registry entry supplies two codes, and each goes through
 * `CountryPart`, which puts a badge, or a sentence when there is no code, into the `country`
 * placeholder of its text.
 */
import { useMemo } from 'react';
import { Message } from '#renderer/i18n/message.tsx';
import { describe_message, type TextKey } from '#renderer/i18n/translate.ts';
import { find_provider } from '#renderer/manifest/registries/ai-providers.ts';
import { CountryBadge } from './country-badge.tsx';

export type ProviderCountriesProps = { provider: string; className?: string; data_slot?: string };

/**
 * A message description rather than a translated string, so it can be built once here and still
 * follow the language.
 */
const SELF_HOSTED = describe_message('ui.provider_countries.self_hosted');

/** Where an AI provider has its headquarters and where it works on the firm's content. */
export function ProviderCountries({
  provider,
  className = 'inline-flex flex-wrap items-center gap-1',
  data_slot = 'provider-countries',
}: ProviderCountriesProps) {
  const entry = find_provider(provider);
  // An unregistered provider renders nothing at all, not even the empty span.
  if (!entry) return null;
  return (
    <span data-slot={data_slot} className={className}>
      <CountryPart text="ui.provider_countries.headquarters" code={entry.siege} />
      <CountryPart text="ui.provider_countries.inference" code={entry.hebergement} separated />
    </span>
  );
}

type CountryPartProps = { text: TextKey; code: string | null; separated?: boolean };

function CountryPart({ text, code, separated = false }: CountryPartProps) {
  // The description contains a new element each time it is built; the memo keeps the same one
  // until the text or the code changes.
  const message = useMemo(
    () => describe_message(text, { country: code ? <CountryBadge code={code} /> : <Message value={SELF_HOSTED} /> }),
    [text, code],
  );
  return (
    <span className="whitespace-nowrap">
      {separated && '· '}
      <Message value={message} />
    </span>
  );
}
