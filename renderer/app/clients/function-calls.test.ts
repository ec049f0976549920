/*
 * Tests what callers see when a call fails, and how a creation whose answer was lost is recognised
 * when it is sent again. Failures are staged by replacing `globalThis.fetch`.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { MATTER_CREATE_PROCEDURE } from '#contract/documents/matters.ts';
import { APPROVAL_LIST_CALL } from '#contract/workspace/approvals.ts';
import { set_up_page_firm } from '#e2e/page-firm.ts';
import { invoke_function, post_procedure } from './function-calls.ts';

set_up_page_firm();

test('a failed call gives a message for the user, never that of the browser or the client library', async () => {
  const network = vi.spyOn(globalThis, 'fetch').mockRejectedValue(new TypeError('Failed to fetch'));
  onTestFinished(() => network.mockRestore());
  await expect(invoke_function(APPROVAL_LIST_CALL, {})).rejects.toThrow(/^Serveur injoignable/);
  const { error } = await post_procedure(MATTER_CREATE_PROCEDURE, { p_label: 'Morvan' });
  // A procedure returns its error where `invoke_function` throws. The empty code tells that no
  // answer came.
  expect(error).toEqual({ code: '', message: expect.stringMatching(/^Serveur injoignable/) });

  network.mockImplementation(async () => new Response('<h1>Bad Gateway</h1>', { status: 502 }));
  await expect(invoke_function(APPROVAL_LIST_CALL, {})).rejects.toThrow(/^Service indisponible/);
});

test('what was created without an answer is found when it is asked for again, and only then', async () => {
  const create = () => post_procedure(MATTER_CREATE_PROCEDURE, { p_label: 'Tilleuls' });
  const send = globalThis.fetch;
  // Only the first request loses its answer; the next ones pass through.
  const network = vi.spyOn(globalThis, 'fetch').mockImplementationOnce(async (...given) => {
    await send(...given);
    throw new TypeError('Failed to fetch');
  });
  onTestFinished(() => network.mockRestore());
  expect((await create()).error).toMatchObject({ code: '' });
  // The repeated request gets the matter that the first one created. Once that is answered, a
  // third request is a new creation, and fails with PostgreSQL's code for a duplicate.
  expect((await create()).error).toBeNull();
  expect((await create()).error).toMatchObject({ code: '23505' });
});
