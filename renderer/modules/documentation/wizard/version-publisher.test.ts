import { expect, onTestFinished, test, vi } from 'vitest';
import { unique_text } from '#e2e/library-caller.ts';
import { anne, marc, set_up_page_firm } from '#e2e/page-firm.ts';
import { version_publisher } from './version-publisher.ts';

set_up_page_firm({ member: true });

test('a version replaces what a colleague has saved only at the second attempt, however late that was', async () => {
  const { data } = await anne.functions.invoke('ingest-document', {
    body: { title: 'Bail', content_markdown: unique_text() },
  });
  const { document_id } = data;
  const colleague_saves = () =>
    marc.functions.invoke('ingest-document', { body: { document_id, content_markdown: unique_text() } });
  const publish = version_publisher(document_id);
  const version = () => ({ document_id, content_markdown: unique_text() });
  const changed = { ok: false, error: { message: expect.stringContaining('a changé') } };
  expect(await publish(version())).toMatchObject({ ok: true });

  await colleague_saves();
  expect(await publish(version())).toMatchObject(changed);
  expect(await publish(version())).toMatchObject({ ok: true });

  // Between the comparison and the sending.
  const send = globalThis.fetch;
  let is_late = false;
  const network = vi.spyOn(globalThis, 'fetch').mockImplementation(async (url, init) => {
    if (String(url).endsWith('/ingest-document') && !is_late) {
      is_late = true;
      await colleague_saves();
    }
    return send(url, init);
  });
  onTestFinished(() => network.mockRestore());
  expect(await publish(version())).toMatchObject(changed);
  expect(await publish(version())).toMatchObject({ ok: true });
});
