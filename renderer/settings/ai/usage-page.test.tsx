/*
 * Renders the AI usage settings against a test firm and checks what an administrator and a member
 * see. Each test fills the ledger with 1,500 calls of one run, more than the totals cover, so that
 * the totals and the cost of the run must differ.
 */
import { beforeEach, expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { fail_requests } from '#e2e/component/fail-requests.ts';
import { render_screen } from '#e2e/component/render-screen.tsx';
import { open_firm } from '#e2e/component/test-firm.ts';
import { reset_price_list } from '#renderer/app/clients/model-prices.ts';
import { QUERY_CLIENT } from '#renderer/app/root/query-client.ts';
import { AiUsageSettings } from './usage-page.tsx';

/**
 * Polls until the tiles match, since they fill in after the reads. French number formats contain
 * non-breaking spaces, which are replaced by plain ones for the comparison.
 */
const tiles = () =>
  expect.poll(() =>
    [...document.querySelectorAll('[data-slot="stat-value"]')].map((tile) => tile.textContent.replace(/\s/g, ' ')),
  );
const run_row = () => page.getByRole('row', { name: /Bail/ });

// The price list outlives a single render, so one test's prices would otherwise carry over to the
// next.
beforeEach(reset_price_list);

/** One run of 1,500 calls, of 10,000 tokens each. */
async function firm_with_calls(model: string) {
  const firm = await open_firm();
  const run_id = await firm.add_run(await firm.add_document({ title: 'Bail' }));
  await firm.sql(
    `insert into ai_usage_ledger (company_id, source, provider, model, prompt_tokens, run_id)
     select auth.company(), 'ingest_embeddings', 'mistral', $1, 10000, $2 from generate_series(1, 1500)`,
    [model, run_id],
  );
  return firm;
}

test('the totals cover the last 200 calls, and the cost of a run all of its calls', async () => {
  const firm = await firm_with_calls('mistral-embed');
  await render_screen(<AiUsageSettings />, { firm });
  // 200 calls of 10,000 tokens make 2,000,000, and 0.20 € for them means 0.10 € per million. The
  // 15,000,000 tokens of the whole run therefore cost 1.50 €.
  await tiles().toEqual(['2 000 000', '0', '0,20 €']);
  await expect.element(run_row()).toHaveTextContent(/15\s000\s000.*1,50\s€.*Estimé/);
});

test('calls without a price have no cost, and a failed read has no totals', async () => {
  const firm = await firm_with_calls('unknown');
  const network = fail_requests(/metrics/);
  await render_screen(<AiUsageSettings />, { firm });
  await expect.element(run_row()).toHaveTextContent('Non estimable');
  await expect.element(page.getByText('Impossible de lire le journal de consommation IA.').first()).toBeVisible();
  // Dashes, not zeros: a failed read says nothing about consumption. The run's row still shows, as
  // the journal is a separate read.
  await tiles().toEqual(['—', '—', '—']);

  network.mockRestore();
  await page.getByRole('button', { name: 'Réessayer' }).first().click();
  // The tokens are known after the retry, but no call has a price, so the cost stays a dash.
  await tiles().toEqual(['2 000 000', '0', '—']);
  await expect.element(page.getByText(/^Partiel/)).toBeVisible();
});

test('a member sees the runs, and no token count, cost, model or provider reaches the page', async () => {
  await render_screen(<AiUsageSettings />, { firm: await firm_with_calls('mistral-embed'), as: 'membre' });
  await expect.element(run_row()).toHaveTextContent('Réussi');
  await run_row().getByText('Bail').click();
  await expect.element(page.getByRole('term').filter({ hasText: 'Durée (s)' })).toBeVisible();
  expect(document.body.textContent).not.toMatch(/tokens|coût|€|estim|modèles|fournisseur|mistral/i);
  // The query cache is searched too, because data could reach the browser without being displayed.
  const answers = QUERY_CLIENT.getQueryCache().getAll();
  expect(JSON.stringify(answers.map(({ state }) => state.data))).not.toMatch(/mistral|prompt_tokens":/);
});
