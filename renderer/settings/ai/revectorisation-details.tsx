/*
 * Builds the confirmation that is asked before the embeddings model changes and the library's
 * vectors are computed again. `revectorisation_confirmation` supplies the title, the button and
 * the phrase to type, and puts `RevectorisationDetails` in the body. The figures come from the row
 * it is given and from the model registry and prices; the user's role is the only thing the body
 * queries. Any figure can be missing, and each has its own fallback text, so the question can be
 * asked even then.
 */
import { useQuery } from '@tanstack/react-query';
import type { ReactNode } from 'react';
import { estimate_tokens } from '#contract/ai/benchmarks-and-costs.ts';
import { useQueryKeys } from '#renderer/app/backend/query-keys.ts';
import { role_query } from '#renderer/app/clients/auth-identity.ts';
import { format_eur } from '#renderer/app/clients/euro-amounts.ts';
import { call_cost } from '#renderer/app/clients/model-prices.ts';
import type { ProjectionConfirmation } from '#renderer/core/records/sheet/projection-checks.ts';
import { useLocaleFormat } from '#renderer/core/views/model/locale-formats.ts';
import { type TextKey, translate } from '#renderer/i18n/translate.ts';
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { embedding_dimension } from '#renderer/manifest/registries/ai-models.ts';
import { find_provider } from '#renderer/manifest/registries/ai-providers.ts';
import { CountryBadge } from '#renderer/ui/country-badge.tsx';
import { provider_label } from './provider-rows.ts';
import type { UsedModelRow } from './used-model-rows.ts';

/**
 * `provider` and `model` are the new choice, while `row` describes the library as it is now, with
 * its present size and dimension.
 */
export type RevectorisationTarget = { provider: string; model: string; row: UsedModelRow };

/** The same question, whether the embeddings model is changed in the table or in a sheet. */
export const revectorisation_confirmation = (target: RevectorisationTarget): ProjectionConfirmation => ({
  title: translate('settings.benchmarks_settings.revectorize_all_title'),
  description: translate('settings.benchmarks_settings.revectorize_all_description'),
  details: <RevectorisationDetails target={target} />,
  confirm_label: translate('settings.benchmarks_settings.revectorize'),
  confirm_phrase: 'RE-VECTORISER',
});

/** What computing the library's vectors anew will do and, for an administrator, what it will cost. */
export function RevectorisationDetails({ target: { provider, model, row } }: { target: RevectorisationTarget }) {
  const t = useTranslate();
  const { format_number } = useLocaleFormat();
  // False while the role is loading or can't be read, so the cost stays hidden until the user is
  // known to be an administrator.
  const is_admin = useQuery(role_query(useQueryKeys())).data === 'admin';
  const tokens = estimate_tokens(row.fonds_caracteres);
  // An unknown volume gives no cost at all, rather than a cost of zero that would look like a real
  // estimate.
  const cost = tokens === null ? null : call_cost(model, tokens, 0, provider);
  const from = row.fonds_dimension_courante;
  const to = embedding_dimension(model, provider);
  // Both dimensions have to be known. Going from 1024 to 1536 adds the sentence; 1024 to 1024, or
  // an unknown one on either side, doesn't.
  const changes_dimension = from !== null && to !== null && from !== to;

  // Only a null document count counts as unknown, so an empty library is still described with its
  // 0. An unknown passage count shows a dash inside the sentence instead of replacing it. Tokens
  // and cost fall back separately: a model without a price still shows its token estimate, next to
  // the text that no cost is available.
  return (
    <>
      <Paragraph slot="revectorisation-quoi" heading="settings.benchmarks_settings.revectorization_what">
        {row.fonds_documents === null
          ? t('settings.benchmarks_settings.library_unknown')
          : t('settings.benchmarks_settings.revectorization_scope', {
              count: String(row.fonds_documents),
              passages_label: t('settings.benchmarks_settings.passage_count', { count: row.fonds_passages ?? '—' }),
              model,
              provider: provider_label(provider),
            })}{' '}
        <CountryBadge code={find_provider(provider)?.siege} />
        {changes_dimension &&
          ` ${t('settings.benchmarks_settings.dimension_change', { from: String(from), to: String(to) })}`}
      </Paragraph>
      {is_admin && (
        <Paragraph slot="revectorisation-cout" heading="settings.benchmarks_settings.revectorization_cost_heading">
          {tokens === null
            ? t('settings.benchmarks_settings.volume_unknown')
            : t('settings.benchmarks_settings.token_estimate', { tokens: format_number(tokens) })}{' '}
          {cost
            ? t('settings.benchmarks_settings.cost_estimate', { amount: format_eur(cost.total_eur) })
            : t('settings.benchmarks_settings.cost_unavailable')}
        </Paragraph>
      )}
      <Paragraph slot="revectorisation-pendant" heading="settings.benchmarks_settings.during_heading">
        {t('settings.benchmarks_settings.during_help')}
      </Paragraph>
      <Paragraph slot="revectorisation-irreversible" heading="settings.benchmarks_settings.irreversible_heading">
        {t('settings.benchmarks_settings.irreversible_help')}
      </Paragraph>
    </>
  );
}

/**
 * `heading` is a text key that is translated here, while `children` must come already translated.
 */
function Paragraph({ slot, heading, children }: { slot: string; heading: TextKey; children: ReactNode }) {
  const t = useTranslate();
  return (
    <p data-slot={slot}>
      <strong className="font-semibold text-text-primary">{t(heading)}</strong> {children}
    </p>
  );
}
