/*
 * Drives the approvals page in a browser against a test firm, then reads the firm's tables to see
 * what was really stored. Each test fills the queue with `show_queue`, opens a proposal by
 * clicking its cell or pressing Enter, and, where it decides, goes through the panel and then the
 * dialog. Failures, lost answers and a faster colleague are staged between opening a proposal and
 * confirming the decision, since that is the gap in which the page can hold outdated data.
 */
import { expect, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import type { ApprovalListResponse } from '#contract/workspace/approvals.ts';
import { fail_requests } from '#e2e/component/fail-requests.ts';
import { all, texts } from '#e2e/component/find-elements.ts';
import { lose_next_answer } from '#e2e/component/lost-answer.ts';
import { render_screen } from '#e2e/component/render-screen.tsx';
import { open_firm } from '#e2e/component/test-firm.ts';
import { QUERY_CLIENT } from '#renderer/app/root/query-client.ts';
import { ApprovalsPage } from './approvals-page.tsx';

/** A firm whose analysis found one company in each of `count` documents; "Acte 1" is the oldest finding. */
async function show_queue(count: number) {
  // The firm, its company and the relations must exist before the page is rendered, so that the
  // first read already finds them.
  const firm = await open_firm();
  const { noeud_id } = await firm.call<{ noeud_id: string }>('entites/creer', {
    nature: 'personne_morale',
    chemin: 'creation',
    payload: { denomination: 'Belair' },
  });
  // Rows go in one at a time, so a higher number is a newer finding and stands nearer the top.
  for (let number = 1; number <= count; number += 1) {
    await firm.sql(
      `insert into relations (company_id, type_id, source_id, target_id, status, provenance)
       select $1, id, $2, $3, 'proposed', 'extraite' from types_relations where code = 'mentions'`,
      [firm.company_id, await firm.add_document({ title: `Acte ${number}` }), noeud_id],
    );
  }
  await page.viewport(1280, 900);
  await render_screen(
    <div className="flex h-screen flex-col">
      <ApprovalsPage />
    </div>,
    { firm },
  );
  return firm;
}

/**
 * Looks in grid cells, so text in the panel or the dialog does not count. Callers end the pattern
 * with \b, or "Acte 1" would also match "Acte 10".
 */
const proposal = (text: RegExp) => page.getByRole('gridcell').getByText(text);

/**
 * The panel and the dialog use the same button text, so each click is scoped by role. The first
 * click opens the dialog and the second one sends the decision.
 */
async function decide(decision: string) {
  await page.getByRole('region').getByRole('button', { name: decision }).click();
  await page.getByRole('dialog').getByRole('button', { name: decision }).click();
}

test('deciding the only proposal of the last page records it and goes back a page', async () => {
  // With 50 rows to a page, 51 proposals put "Acte 51" to "Acte 2" on the first page and "Acte 1"
  // alone on the second.
  const firm = await show_queue(51);
  await expect.element(proposal(/Acte 51\b/)).toBeVisible();
  await page.getByRole('button', { name: /suivant/i }).click();
  await proposal(/Acte 1\b/).click();
  await decide('Approuver');
  await expect.element(page.getByText('Décision enregistrée.')).toBeVisible();
  // "Acte 51" is on the first page, so seeing it again shows that the emptied second page was
  // left.
  await expect.element(proposal(/Acte 51\b/)).toBeVisible();
  expect(await firm.sql(`select status from relations where status <> 'proposed'`)).toEqual([{ status: 'approved' }]);
});

test('a proposal that no longer reads as the user saw it is not decided, and the dialog says so', async () => {
  const firm = await show_queue(1);
  await proposal(/Acte 1\b/).click();
  // The panel is already open, so the decision carries the old title as its expected label and is
  // refused.
  await firm.sql(`update documents set title = 'Autre acte'`);
  await decide('Refuser');
  await expect.element(page.getByRole('dialog').getByRole('alert')).toHaveTextContent('Actualisez la file');
  // Cancelling closes the dialog but keeps the failure, which then appears on the page itself.
  await page.getByRole('button', { name: 'Annuler' }).click();
  await expect.element(page.getByRole('dialog')).not.toBeInTheDocument();
  await expect.element(page.getByRole('alert')).toHaveTextContent('Actualisez la file');
  expect(await firm.sql('select status from relations')).toEqual([{ status: 'proposed' }]);

  // Refreshing keeps the proposal open under the same id and gives it the new label, so the next
  // decision succeeds without another click on the row.
  await page.getByRole('button', { name: 'Actualiser' }).click();
  await expect.element(proposal(/Autre acte/)).toBeVisible();
  await decide('Refuser');
  await expect.element(page.getByText('Aucune proposition dans cette vue.')).toBeVisible();
});

test('a decision that failed is not told of another proposal', async () => {
  await show_queue(2);
  await proposal(/Acte 1\b/).click();
  // Set after the queue has loaded, and matched to the decide call, so the list itself still
  // works.
  fail_requests(/approvals\/decide/);
  await decide('Approuver');
  const failure = page.getByText('Le traitement a échoué côté serveur. Réessayez.');
  await expect.element(failure).toBeVisible();
  await page.getByRole('button', { name: 'Annuler' }).click();
  await proposal(/Acte 2\b/).click();
  await page.getByRole('region').getByRole('button', { name: 'Approuver' }).click();
  await expect.element(page.getByRole('dialog')).toHaveTextContent('Acte 2');
  // The failure belongs to "Acte 1" and must not appear in the dialog for "Acte 2".
  await expect.element(failure).not.toBeInTheDocument();
});

test('an open proposal stays when a colleague decides it, and a decision then says so', async () => {
  const firm = await show_queue(2);
  await proposal(/Acte 1\b/).click();
  // Fetches the item through the API, because the colleague's decision needs its codes and its
  // current labels.
  const { items } = await firm.call<ApprovalListResponse>('approvals/list', { status: 'proposed' });
  const [item] = items.filter(({ proposed_label }) => proposed_label?.startsWith('Acte 1'));
  await firm.sign_in('membre');
  await firm.call('approvals/decide', {
    ...{ approvable_code: item?.approvable_code, object_id: item?.object_id, decision: 'reject', confirmed: true },
    ...{ expected_proposed_label: item?.proposed_label, expected_target_label: item?.target_label },
  });
  // The page must act as a different person from the one who rejected, or the refusal would not
  // speak of someone else.
  await firm.sign_in('admin');
  // Makes the page read the list again. The row disappears from the table while the panel keeps
  // the proposal open.
  await QUERY_CLIENT.invalidateQueries();
  await expect.element(proposal(/Acte 1\b/)).not.toBeInTheDocument();
  await decide('Approuver');
  const refusal = page.getByRole('dialog').getByRole('alert');
  await expect.element(refusal).toHaveTextContent('Une autre personne a déjà refusé cette proposition.');
});

test('a decision whose answer was lost is sent again, and counts as saved', async () => {
  const firm = await show_queue(1);
  await proposal(/Acte 1\b/).click();
  // The first answer is dropped, so the saved message depends on the automatic second attempt.
  lose_next_answer('approvals/decide');
  await decide('Refuser');
  await expect.element(page.getByText('Décision enregistrée.')).toBeVisible();
  // The select names no columns because the number of rows is all that matters.
  expect(await firm.sql('select from relations where recu_id is not null')).toHaveLength(1);
});

test('Enter on a row leads to its decisions, whether the row was open or not, and decides nothing', async () => {
  await show_queue(2);
  const approve = page.getByRole('region').getByRole('button', { name: 'Approuver' });
  // This click opens "Acte 2", so the first Enter falls on a row that is already open. The second
  // one falls on the closed "Acte 1".
  await proposal(/Acte 2\b/).click();
  await userEvent.keyboard('{Enter}');
  await expect.element(approve).toHaveFocus();
  all('[data-row-id]:not([aria-current])')[0]?.focus();
  await userEvent.keyboard('{Enter}');
  await expect.poll(() => texts('[data-row-id][aria-current]')).toEqual([expect.stringContaining('Acte 1')]);
  await expect.element(approve).toHaveFocus();
  // Shows that the Enter that moved the focus did not also press the button that received it.
  await expect.element(page.getByRole('dialog')).not.toBeInTheDocument();
});
