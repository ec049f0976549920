/*
 * Renders the structure, actions and document panels in a browser page against a test firm and
 * checks which advice a reader gets. The cases differ in the document's status and in whether it
 * is in the trash. They hold the panels to one rule: a process is advised only where it can run.
 */
import { expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { see } from '#e2e/component/find-elements.ts';
import { render_screen } from '#e2e/component/render-screen.tsx';
import { open_firm } from '#e2e/component/test-firm.ts';
import { QUERY_CLIENT } from '#renderer/app/root/query-client.ts';
import { DocumentActionsPanel } from '../tracking/record-processes-panel.tsx';
import { DocumentView } from './document-view.tsx';
import { DocumentStructurePanel } from './outline-panel.tsx';

/**
 * Either wording counts as advice, so a case without advice must show neither.
 */
const RERUN_ADVICE = /confirmez la relance|Vous pouvez relancer/;
const RESTORE_FIRST = 'Ce document est dans la corbeille : restaurez-le d’abord.';
const TRASHED = { deleted_at: '2026-03-01T10:00:00Z' };

test('another extraction is advised only where it can run', async () => {
  const firm = await open_firm();
  const screen = await render_screen(null, { firm });
  for (const [document, text, is_advised] of [
    [{ title: 'Traité' }, /^Aucun extrait indexé/, true],
    [{ title: 'En échec', status: 'failed' }, /^Le traitement de ce document a échoué/, true],
    [{ title: 'En lecture', status: 'processing' }, /^Aucun extrait indexé/, false],
    [{ ...TRASHED, title: 'Jeté' }, RESTORE_FIRST, false],
    [{ ...TRASHED, title: 'Jeté en échec', status: 'failed' }, RESTORE_FIRST, false],
  ] as const) {
    await screen.rerender(<DocumentStructurePanel documentId={await firm.add_document(document)} />);
    await see(text);
    // The absence of advice proves something only once the reads are over, since the advice also
    // stays away while they are pending.
    await expect.poll(() => QUERY_CLIENT.isFetching()).toBe(0);
    await expect.poll(() => page.getByText(RERUN_ADVICE).elements()).toHaveLength(is_advised ? 1 : 0);
  }
});

test('a trashed document says why no process can run, and one that is being read why it has no text', async () => {
  const firm = await open_firm();
  const trashed = await firm.add_document(TRASHED);
  // The host brings a lock reason of its own, and the panel must still give the trash as the
  // reason.
  const host = { edit_permission: { writable: false, locked_reason: 'Droits insuffisants' } };
  const screen = await render_screen(<DocumentActionsPanel documentId={trashed} host={host} />, { firm });
  await see(RESTORE_FIRST);

  // Null content with this status stands for a text still to come, not for a failed one.
  const processing = await firm.add_document({ status: 'processing', content_markdown: null });
  await screen.rerender(<DocumentView documentId={processing} title="" />);
  await see(/^Le texte apparaîtra ici/);
});
