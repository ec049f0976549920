/*
 * Tells the user, beside the provider field, what a key will serve and which keys of the firm
 * already serve it. The registry supplies the provider's usages and restrictions, while `exists`
 * and `served` come from the form, which knows the firm's keys. The notices are independent of
 * each other, so several can show together. Nothing here changes the form; the one action is to
 * open the models through `onOpenModels`.
 */
import { provider_can_stream } from '#contract/ai/process-models.ts';
import type { TextKey } from '#renderer/i18n/translate.ts';
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { credential_usages, find_provider } from '#renderer/manifest/registries/ai-providers.ts';
import { Button } from '#renderer/ui/button.tsx';
import { InlineAlert } from '#renderer/ui/inline-alert.tsx';
import { ProviderCountries } from '#renderer/ui/provider-countries.tsx';
import { type AlreadyServed, type ServedGroup, serves_without_choice } from './key-coverage.ts';
import { provider_label, usage_labels } from './provider-rows.ts';

type ProviderKeyNoticesProps = {
  provider: string;
  /** Saving would replace a key that the user did not ask to replace. */
  exists: boolean;
  /**
   * Null during a requested replacement, which hides the whole block on usages already served.
   */
  served: AlreadyServed | null;
  onOpenModels: () => void;
};

/** Explains what a key of this provider will be used for, where, and how it relates to the firm's other keys. */
export function ProviderKeyNotices({ provider, exists, served, onOpenModels }: ProviderKeyNoticesProps) {
  const t = useTranslate();
  // May be undefined for an unknown provider; the notice on a restricted router is then left out.
  const entry = find_provider(provider);
  const fournisseur = provider_label(provider);
  const usages = credential_usages(provider);
  // A subset of `usages`. If a provider serves A and B, and B only by choice, the text lists both
  // under `usages` and B again under `choix`. When the subset is empty, the simpler sentence is
  // used.
  const choice_only = usages.filter((usage) => !serves_without_choice(provider, usage));
  return (
    <>
      <ProviderCountries
        provider={provider}
        data_slot="cle-fournisseur-pays"
        className="flex flex-wrap items-center gap-1 text-small text-text-secondary"
      />
      {usages.length > 0 && (
        <p data-slot="cle-fournisseur-usages" className="text-small text-text-secondary">
          {t(
            choice_only.length > 0
              ? 'settings.providers_settings.serves_with_choice'
              : 'settings.providers_settings.serves',
            { usages: usage_labels(usages).join(' · '), choix: usage_labels(choice_only).join(' · ') },
          )}
        </p>
      )}
      {entry?.cantonnement && entry.api_base && (
        <InlineAlert tone="info" slot="cle-fournisseur-cantonne">
          {t('settings.providers_settings.restricted_router', { fournisseur, adresse: entry.api_base })}
        </InlineAlert>
      )}
      {usages.includes('llm') && !provider_can_stream(provider) && (
        <InlineAlert tone="info" slot="cle-fournisseur-sans-conversation">
          {t('settings.providers_settings.no_conversation', { fournisseur })}
        </InlineAlert>
      )}
      {exists && (
        <InlineAlert tone="info" slot="provider-key-existante">
          {t('settings.providers_settings.key_exists', { fournisseur })}
        </InlineAlert>
      )}
      {served && served.regle_anciennete.usages.length + served.sur_choix.usages.length > 0 && (
        <div data-slot="provider-key-usage-deja-servi" className="flex flex-col gap-2">
          <ServedNotice
            slot="provider-key-usage-anciennete"
            group={served.regle_anciennete}
            one="settings.providers_settings.already_served_one"
            several="settings.providers_settings.already_served_other"
          />
          <ServedNotice
            slot="provider-key-usage-sur-choix"
            group={served.sur_choix}
            one="settings.providers_settings.also_declared_one"
            several="settings.providers_settings.also_declared_other"
          />
          <OpenModelsButton onOpen={onOpenModels} />
        </div>
      )}
    </>
  );
}

export function OpenModelsButton({ onOpen }: { onOpen: () => void }) {
  const t = useTranslate();
  return (
    <Button variant="tertiary" size="sm" className="self-start" onClick={onOpen}>
      {t('settings.providers_settings.open_models')}
    </Button>
  );
}

/**
 * `one` and `several` are chosen by the number of usages, not of providers: one usage served by
 * three providers still takes `one`.
 */
type ServedNoticeProps = { slot: string; group: ServedGroup; one: TextKey; several: TextKey };

function ServedNotice({ slot, group: { usages, fournisseurs }, one, several }: ServedNoticeProps) {
  const t = useTranslate();
  // The parent shows its block as soon as either group has a usage, so the other may be empty.
  // With none in the first group and two in the second, only the second notice appears, above the
  // button.
  if (usages.length === 0) return null;
  return (
    <InlineAlert tone="info" slot={slot}>
      {t(usages.length === 1 ? one : several, {
        usages: usage_labels(usages).join(', '),
        fournisseurs: fournisseurs.join(', '),
      })}
    </InlineAlert>
  );
}
