/*
 * Tells a user what will happen to a deposit or a new version, and shows administrators the model,
 * provider, unit price and estimated input cost as well. The panel reads the pipeline plan, waits
 * for the price grid, then hands the same plan to the list of steps and to the cost line. Each
 * step that needs a model looks up its own line in that plan, and leaves the model out while there
 * is none. The text length and the file count come from the caller.
 */
import { useQuery } from '@tanstack/react-query';
import type { PipelinePlan } from '#contract/ai/process-models.ts';
import { QUERY_FRESHNESS } from '#renderer/app/backend/freshness.ts';
import { useQueryKeys } from '#renderer/app/backend/query-keys.ts';
import { format_unit_price } from '#renderer/app/clients/euro-amounts.ts';
import { model_price, usePricingGridStatus } from '#renderer/app/clients/model-prices.ts';
import { value_or_throw } from '#renderer/core/processes/writer-adapters.ts';
import { Message } from '#renderer/i18n/message.tsx';
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { find_provider } from '#renderer/manifest/registries/ai-providers.ts';
import { CountryBadge } from '#renderer/ui/country-badge.tsx';
import { InlineAlert } from '#renderer/ui/inline-alert.tsx';
import { read_pipeline_plan } from '../data/pipeline-plan.ts';
import {
  cost_message,
  INGEST_PLAN_BLOCK_LINKS,
  INGEST_PLAN_STEPS,
  type PlanStep,
  plan_line_for_step,
  step_label,
} from './ingest-plan.ts';

type IngestPlanPanelProps = {
  /**
   * Gates the request for the plan as well as its display: with false, the plan is not fetched
   * here, and neither the cost line nor a step's model appears.
   */
  admin: boolean;
  /** A new version of one document, rather than a new deposit. */
  version?: boolean;
  /** Null while the text has not been measured. */
  caracteres?: number | null;
  /**
   * Chooses the wording of the cost: 1 gives that of a deposit, 2 or more that of a batch. It does
   * not multiply the amount, so `caracteres` has to cover the whole batch.
   */
  documents?: number;
};

/** What will happen to a deposit. Models, prices and cost are read and shown for administrators only. */
export function IngestPlanPanel({ admin, version = false, caracteres = null, documents = 1 }: IngestPlanPanelProps) {
  const t = useTranslate();
  const read = useQuery({
    queryKey: useQueryKeys().pipelinePlan,
    staleTime: QUERY_FRESHNESS.liste,
    // A failure comes back inside the result, and value_or_throw turns it into a rejection.
    // Without the throw, `read.isError` would stay false and the error alert below would not show.
    queryFn: async () => value_or_throw(await read_pipeline_plan()),
    enabled: admin,
  });
  // Until the grid settles, a price that has not arrived looks the same as one that does not
  // exist, and a step would say that its model is not in the grid.
  const are_prices_settled = usePricingGridStatus(admin) !== 'pending';
  // A failed read is no longer pending, so it passes this test without a plan, and the cost line
  // then says that the plan is unavailable. The test on `admin` has to stay: a disabled query can
  // still return data cached by an earlier read.
  const is_priced = admin && are_prices_settled && !read.isPending;
  const plan = is_priced ? read.data : undefined;

  return (
    <div data-slot="ingest-plan" className="flex flex-col gap-3 text-small text-text-secondary">
      <p data-slot="ingest-plan-intro">
        {t(version ? 'documentation.ingest_plan_panel.intro_version' : 'documentation.ingest_plan_panel.intro_new')}
      </p>
      <section data-slot="ingest-plan-formats" className="flex flex-col gap-1">
        <h3 className="font-semibold text-text-primary">{t('documentation.ingest_plan_panel.formats_title')}</h3>
        <p>
          {t(
            version
              ? 'documentation.ingest_plan_panel.formats_version'
              : 'documentation.ingest_plan_panel.formats_list',
          )}
        </p>
        <p>{t('documentation.ingest_plan_panel.ocr_warning')}</p>
      </section>
      <section className="flex flex-col gap-2">
        <h3 className="font-semibold text-text-primary">{t('documentation.ingest_plan_panel.processes_title')}</h3>
        {admin && read.isError && (
          <InlineAlert tone="error" slot="ingest-plan-erreur">
            {t('documentation.ingest_plan_panel.processes_plan_unavailable')}
          </InlineAlert>
        )}
        {!admin && <p data-slot="ingest-plan-role">{t('documentation.ingest_plan_panel.processes_admin_only')}</p>}
        <ol data-slot="ingest-plan-etapes" className="flex list-decimal flex-col gap-2 pl-5">
          {INGEST_PLAN_STEPS.map((step) => (
            <Step key={step.id} step={step} plan={plan} />
          ))}
        </ol>
      </section>
      {is_priced && <IngestPlanCost plan={plan} caracteres={caracteres} documents={documents} />}
      <p data-slot="ingest-plan-arriere-plan">{t('documentation.ingest_plan_panel.background')}</p>
    </div>
  );
}

type IngestPlanCostProps = { plan: PipelinePlan | undefined; caracteres: number | null; documents: number };

function IngestPlanCost({ plan, caracteres, documents }: IngestPlanCostProps) {
  return (
    <p data-slot="ingest-plan-cout-lot" className="text-text-primary">
      <Message value={cost_message(plan, caracteres, documents)} />
    </p>
  );
}

type StepProps = { step: PlanStep; plan: PipelinePlan | undefined };

function Step({ step, plan }: StepProps) {
  const t = useTranslate();
  // Undefined for a step without an entry in the table. React then omits `data-block`, and the
  // sentence about the block is left out.
  const link = INGEST_PLAN_BLOCK_LINKS[step.id];
  return (
    <li data-slot={`ingest-plan-etape-${step.id}`} data-block={link?.block}>
      <p className="font-medium text-text-primary">{step_label(step)}</p>
      <p>{step.description_courte}</p>
      {link && (
        <p data-slot="ingest-plan-lien-bloc">
          {t('documentation.ingest_plan_panel.processes_feeds_block', { block: t(link.key) })}
        </p>
      )}
      {step.modeles_requis.length === 0 ? (
        <p data-slot="ingest-plan-sans-modele">{t('documentation.ingest_plan_panel.processes_no_model')}</p>
      ) : (
        <IngestPlanStepModel step={step} plan={plan} />
      )}
    </li>
  );
}

/**
 * Shows nothing without a plan line, which covers a user who is not an administrator, a plan still
 * loading and a failed read. A line without an effective pair gives its reason in place of a
 * model.
 */
function IngestPlanStepModel({ step, plan }: StepProps) {
  const t = useTranslate();
  const line = plan_line_for_step(plan, step.id);
  if (!line) return null;
  if (!line.effective) {
    return (
      <p data-slot="ingest-plan-sans-couple">
        {t('documentation.ingest_plan_panel.model_none_can_run', { reason: line.reason })}
      </p>
    );
  }
  const { model, provider } = line.effective;
  // A provider that the registry does not know is shown under its raw id, and the badge gets no
  // country code.
  const registered = find_provider(provider);
  const price = model_price(provider, model);
  // The 0 just lets the formatter run when there is no price. That text is never shown, because
  // the branch without a price does not use `input`.
  const input = format_unit_price(price?.prompt_per_1m ?? 0);
  return (
    <p data-slot="ingest-plan-modele" className="flex flex-wrap items-center gap-x-1">
      {t('documentation.ingest_plan_panel.model_at_provider', { model, provider: registered?.label ?? provider })}
      <CountryBadge code={registered?.siege} />
      {price ? (
        <span data-slot="ingest-plan-tarif">
          {price.completion_per_1m > 0
            ? t('documentation.ingest_plan_panel.price_input_output', {
                input,
                output: format_unit_price(price.completion_per_1m),
              })
            : t('documentation.ingest_plan_panel.price_input', { price: input })}
        </span>
      ) : (
        <span data-slot="ingest-plan-non-tarife">{t('documentation.ingest_plan_panel.price_not_in_grid')}</span>
      )}
    </p>
  );
}
