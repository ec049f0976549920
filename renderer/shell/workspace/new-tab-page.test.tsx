/*
 * Runs the new-tab page in a browser with sample explorers and, where the journal matters, a firm
 * that has recorded consultations. Beside the page an `output` element prints the open tabs, so a
 * test can click a row and read which tab resulted. The cases cover the caps and reopening, a
 * journal without usable rows, the validation of journal rows, and both kinds of creation.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render_screen } from '#e2e/component/render-screen.tsx';
import { SampleModules, sample_entry } from '#e2e/component/sample-modules.tsx';
import { open_firm, type TestFirm } from '#e2e/component/test-firm.ts';
import { useWorkspaceTabs } from '#renderer/shell/state/shell-accessors.ts';
import type { ModuleExplorer } from '#renderer/shell/state/types.ts';
import { NewTabPage } from './new-tab-page.tsx';
import { valid_consultations } from './recent-consultations.ts';

/**
 * Numbers start at 0, so `entries(12, 'fiche')` runs from `fiche:0` to `fiche:11`.
 */
const entries = (count: number, name: string) =>
  Array.from({ length: count }, (_, n) => sample_entry(`${name}:${n}`, `${name} ${n}`));
const OpenTabs = () => (
  <output>{useWorkspaceTabs().tabs.map(({ id, key, moduleId }) => `${id} ${key} ${moduleId}`)}</output>
);
const open_tabs = () => document.querySelector('output')?.textContent;
afterEach(() => vi.restoreAllMocks());

function show(explorers: Record<string, ModuleExplorer>, firm?: TestFirm) {
  const ui = (
    <SampleModules explorers={explorers}>
      <NewTabPage />
      <OpenTabs />
    </SampleModules>
  );
  return render_screen(ui, { firm });
}

/**
 * Each call is awaited before the next, so the journal receives the targets in the order given.
 * The `Vu` prefix tells a title that came from the journal from the label of an explorer entry.
 */
async function firm_that_consulted(targets: string[]): Promise<TestFirm> {
  const firm = await open_firm();
  for (const cible of targets) {
    const event = {
      action: 'consultation.ouverture',
      session_id: 's',
      module: 'annuaire',
      icone: null,
      automatique: false,
    };
    await firm.call('shell-consultation', { ...event, cible, titre: `Vu ${cible}` });
  }
  return firm;
}

test('recent destinations and pinned views are capped, and reopen in their module', async () => {
  const menu = entries(12, 'fiche');
  // 13 targets are consulted, but `disparu` belongs to no module and is dropped. Of the 12 left, 8
  // are shown and 4 counted; of the 11 pinned views, 10 are shown and 1 counted.
  const firm = await firm_that_consulted([...menu.map(({ tabId }) => tabId), 'disparu']);
  const { router } = await show(
    { annuaire: { menu }, documentation: { menu: [], favorites: entries(11, 'vue') } },
    firm,
  );
  await expect.element(page.getByText('et 4 de plus')).toBeVisible();
  await expect.element(page.getByText("et 1 de plus — voir l'Explorateur")).toBeVisible();

  // `fiche:11` was consulted after the other entries and is still among the 8 rows shown, so the
  // cap must keep the latest ones.
  await page.getByRole('button', { name: 'Vu fiche:11 Annuaire' }).click();
  await expect.poll(open_tabs).toBe('fiche:11 fiche:11 annuaire');
  expect(router.state.location.pathname).toBe('/annuaire');
});

test('a journal that holds nothing reopenable says so', async () => {
  // The journal does return rows here, but none resolves to a module, which calls for another
  // message than an empty journal.
  await show({}, await firm_that_consulted(['search-results', 'disparu']));
  await expect.element(page.getByText('Aucun récent réouvrable')).toBeVisible();
});

test('an odd icon does not cost a row its place, but another shape does', () => {
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {});
  const row = { cible: 'a', module: 'm', titre: 'Bail', derniere_ouverture: '2026-01-05' };
  // The row with the unaccepted icon name stays with `icone` set to null, while the row with the
  // empty title is removed and counted in the warning.
  expect(
    valid_consultations([
      { ...row, icone: 'FileText' },
      { ...row, titre: '' },
    ]),
  ).toEqual([{ ...row, icone: null }]);
  expect(warn).toHaveBeenCalledWith(expect.stringContaining('[récents] 1 ligne(s)'));
});

test('creations open in a tab or ask for a name in place', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {});
  // Left pending on purpose, so that the first creation is still running when further key presses
  // arrive.
  const answer = Promise.withResolvers<boolean>();
  const onCreate = vi
    .fn()
    .mockReturnValueOnce(answer.promise)
    .mockRejectedValueOnce(new Error('panne'))
    .mockResolvedValue(true);
  await show({
    documentation: {
      menu: [sample_entry('table:baux', 'Baux')],
      creations: {
        dossiers: { kind: 'inline', label: 'Nom du dossier', onCreate },
        documents: { kind: 'tab', content: 'its table is not in the explorer' },
        baux: { kind: 'tab', content: 'formulaire', label: 'Baux', tabId: 'table:baux' },
      },
    },
  });
  const rows = page.getByRole('button', { name: /^Créer dans/ });
  // `documents` has neither label nor tab id and is not offered. The names shown are those of the
  // tables, not the field label `Nom du dossier`.
  expect(rows.elements().map(({ textContent }) => textContent)).toEqual(['Créer dans Dossiers', 'Créer dans Baux']);
  await rows.last().click();
  await expect.poll(open_tabs).toMatch(/^table:baux:create:[\da-f-]{36} table:baux documentation$/);

  await rows.first().click();
  const field = page.getByLabelText('Nom du dossier');
  // Enter on the empty field creates nothing, the name is trimmed, and the last Enter is ignored
  // because the first creation has not been answered. One call remains.
  await userEvent.keyboard('{Enter} Morvan {Enter}{Enter}');
  expect(onCreate.mock.calls).toEqual([['Morvan']]);
  // An answer of `false` is a refusal: the form stays open with an alert, and so it does after the
  // rejection that follows. Only `true` closes it and returns the focus to the row.
  answer.resolve(false);
  await expect.element(page.getByRole('alert')).toHaveTextContent('Création impossible');
  await expect.element(field).toHaveFocus();
  await userEvent.keyboard('{Enter}');
  await expect.poll(() => onCreate.mock.calls.length).toBe(2);
  await expect.element(field).toHaveFocus();
  await userEvent.keyboard('{Enter}');
  await expect.element(field).not.toBeInTheDocument();
  await expect.element(rows.first()).toHaveFocus();
});
