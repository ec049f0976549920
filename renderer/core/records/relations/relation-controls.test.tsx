/*
 * Runs the relation chips and the add panel in a browser page, and checks what is shown, where the
 * focus goes and what is written. Most panel tests go through one helper that holds the open
 * state, with a search that finds nothing and a write that succeeds unless the test passes its
 * own. Promises settled by hand let the panel go away while a write, a removal or a creation is
 * still running. Edits that then fail are caught through the context, and some are committed again
 * from there.
 */
import { expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { render_controlled } from '#e2e/component/controlled.tsx';
import { AppProviders } from '#renderer/app/root/providers.tsx';
import { KeepLeftEditContext, type LeftEdit } from '#renderer/core/views/cells/left-edits.ts';
import { has_unsaved_work } from '#renderer/ui/unsaved-input.ts';
import { RelationAddPanel } from './relation-add-panel.tsx';
import type { RelationAddCandidate, RelationAddInputs, RelationWriteResult } from './relation-add-state.ts';
import { type RelationEntry, RelationsTableau } from './relation-chips.tsx';

/**
 * Queries the page at each call, so that a poll sees the chips drawn since the last try.
 */
const slots = (name: string) => [...document.querySelectorAll<HTMLElement>(`[data-slot="${name}"]`)];

/**
 * The status is part of `cible_id`, so approved 0 and proposed 0 are different targets although
 * both are labelled "Société 0".
 */
const entries = (count: number, status: RelationEntry['status']): RelationEntry[] =>
  Array.from({ length: count }, (_, index) => ({
    ...{ type: 'cite', cible_id: `${status}${index}`, libelle: `Société ${index}`, nature: 'personne_morale' },
    ...{ typee: true, relation_ids: [], ids_proposees: [], status },
  }));

test('collapsed chips keep three lines with their button, follow the width, and never hide a proposal', async () => {
  const list = (width: number, proposals: number) => (
    <div style={{ width }}>
      <RelationsTableau rangees={[...entries(20, 'approved'), ...entries(proposals, 'proposed')]} />
    </div>
  );
  // Counts the distinct top offsets of the chips and the button: items on the same line share one
  // offset and count once.
  const lines = () =>
    new Set([...slots('relation-badge'), ...slots('relations-plus-autres')].map((chip) => chip.offsetTop)).size;
  const screen = await render(list(230, 0), { wrapper: AppProviders });
  // How many chips fit depends on the rendered text, so the number is measured instead of fixed.
  // The button must account for the rest: 8 chips drawn would require "+12 autres".
  const narrow = slots('relation-badge').length;
  expect([lines(), slots('relations-plus-autres')[0]?.textContent]).toEqual([3, `+${20 - narrow} autres`]);

  // Same mounted list in a wider box: more chips must appear without a remount. The poll leaves
  // time for the new measure.
  await screen.rerender(list(400, 0));
  await expect.poll(() => slots('relation-badge').length).toBeGreaterThan(narrow);
  expect(lines()).toBe(3);

  // The proposals come last in the props, yet all 15 must be drawn, even if that leaves no room
  // for an approved chip. The button then counts the whole 20 approved ones.
  await screen.rerender(list(400, 15));
  expect(slots('tag').map((chip) => chip.dataset.approbation)).toEqual(Array(15).fill('proposed'));
  await page.getByRole('button', { name: '+20 autres' }).click();
  // 20 approved and 15 proposed: expanding leaves nothing out.
  expect(slots('relation-badge')).toHaveLength(35);
});

/**
 * With this single relation type, choosing the candidate is enough for the panel to write; there
 * is no type to pick first.
 */
const ACME: RelationAddCandidate = {
  ...{ id: 'acme', noeud_id: 'acme', nature_code: 'personne_morale', designation: 'Acme', statut: null, ref_id: null },
  options: [{ type_code: 'cite', sens: 'sortant', libelle: 'cite' }],
};
/**
 * `ligne_noeud_id` must come back in the write request, where a test below expects 'row'.
 */
const FOUND_NOTHING = { candidats: [], tronque: false, degradations: [], ligne_noeud_id: 'row', bandeau: null };

/**
 * `inputs` comes after the defaults and so replaces them, but before `anchor` and `onClose`, which
 * stay with the helper. Closing sets the held value to false, which unmounts the panel; the tests
 * read it as `panel.value`.
 */
function open_panel(inputs: Partial<RelationAddInputs>, keep_edit: (edit: LeftEdit) => void = () => {}) {
  return render_controlled(true, (open, set_open) => (
    <KeepLeftEditContext value={keep_edit}>
      {open && (
        <RelationAddPanel
          libelleLigne="Bail"
          tables={[{ id: 'companies', label: 'Sociétés' }]}
          rechercher={async () => FOUND_NOTHING}
          ecrire={() => ({ ok: true, deja_posee: false })}
          {...inputs}
          anchor={<span>+</span>}
          onClose={() => set_open(false)}
        />
      )}
    </KeepLeftEditContext>
  ));
}

test('a relation that fails after its entity was created is tried again with that same entity', async () => {
  const creer = vi.fn(async () => ACME);
  // The first write is rejected with a blank message, so the panel has to show its own text,
  // "Écriture impossible.". Later writes succeed.
  const ecrire = vi
    .fn<RelationAddInputs['ecrire']>()
    .mockRejectedValueOnce(new Error(' '))
    .mockResolvedValue({ ok: true, deja_posee: false });
  const tables = [
    { id: 'people', label: 'Personnes' },
    { id: 'companies', label: 'Sociétés' },
  ];
  const panel = await open_panel({ tables, creer, ecrire, creation_tables: ['companies'] });

  await expect.element(page.getByRole('listbox', { name: 'Tables — Bail' })).toHaveFocus();
  // With two tables the panel asks for one first. ArrowUp has to reach the second, Sociétés, the
  // only one where creation is allowed.
  await userEvent.keyboard('{ArrowUp}{Enter}');
  await expect.element(page.getByRole('combobox', { name: /Sociétés — Bail/ })).toHaveFocus();
  await userEvent.keyboard('Acme');
  await page.getByRole('option', { name: /Créer.*Acme/ }).click();
  await expect.element(page.getByRole('alert')).toHaveTextContent('Écriture impossible.');
  // After the failure the focus is on the relation types and not on the search, so that Enter
  // further down repeats the write alone.
  await expect.element(page.getByRole('listbox', { name: 'Types de relation — Bail' })).toHaveFocus();
  // The press could send a form without the relation.
  document.body.dispatchEvent(new PointerEvent('pointerdown', { bubbles: true }));
  await expect.element(page.getByText(/« Acme » n’est pas ajouté/)).toBeVisible();
  await userEvent.keyboard('{Enter}');

  await expect.poll(() => panel.value).toBe(false);
  const request = { table: 'companies', candidat: ACME, option: ACME.options[0], ligne_noeud_id: 'row' };
  // One creation for two equal requests: the second try carries the entity that already exists and
  // does not create a duplicate.
  expect([creer.mock.calls.length, ecrire.mock.calls]).toEqual([1, [[request], [request]]]);
  expect(panel.announced).toEqual(['Relation ajoutée : Bail cite Acme']);
});

test('a relation that is refused after its record was left is kept, and can be written again', async () => {
  // The first promise is settled after the panel is gone, the second serves the new attempt.
  const answers = [Promise.withResolvers<RelationWriteResult>(), Promise.withResolvers<RelationWriteResult>()];
  // The running call is already in `mock.calls`, so call 1 takes answer 0 and call 2 takes answer
  // 1. A third call would be rejected.
  const ecrire = vi.fn(() => answers[ecrire.mock.calls.length - 1]?.promise ?? Promise.reject(new Error()));
  const kept: LeftEdit[] = [];
  const sheet = (is_open: boolean) => (
    <KeepLeftEditContext value={(edit) => void kept.push(edit)}>
      {is_open && (
        <RelationAddPanel
          libelleLigne="Bail"
          tables={[{ id: 'companies', label: 'Sociétés' }]}
          parcourir={async () => ({ ...FOUND_NOTHING, candidats: [ACME] })}
          rechercher={async () => FOUND_NOTHING}
          ecrire={ecrire}
          anchor={<span>+</span>}
          onClose={() => {}}
        />
      )}
    </KeepLeftEditContext>
  );
  const screen = await render(sheet(true), { wrapper: AppProviders });
  await page.getByRole('option', { name: /Acme/ }).click();
  await expect.poll(() => ecrire.mock.calls.length).toBe(1);
  // The parent takes the panel away while the write is pending, without passing through `onClose`.
  await screen.rerender(sheet(false));
  answers[0]?.resolve({ ok: false, message: 'Serveur injoignable.' });
  // A refusal arrives as a resolved answer with `ok: false`, not as a rejection, and must still
  // reach the context with its message.
  await expect.poll(() => kept).toMatchObject([{ value: 'Acme', reason: { message: 'Serveur injoignable.' } }]);
  answers[1]?.resolve({ ok: true, deja_posee: false });
  await kept[0]?.cell.onCommit?.('Acme');
  // Committing the kept edit has to send the very same request, although the panel that built it
  // no longer exists.
  expect(ecrire.mock.calls[1]).toEqual(ecrire.mock.calls[0]);

  // Same rule for a removal: Escape closes the panel before the answer, and the rejection then
  // adds a second kept edit. Its value says "Retirer Acme", which tells it from an addition.
  const removal = Promise.withResolvers<never>();
  const panel = await open_panel({ selection: [ACME], retirer: () => removal.promise }, (edit) => void kept.push(edit));
  await page.getByRole('button', { name: /Retirer.*Acme/ }).click();
  await userEvent.keyboard('{Escape}');
  await expect.poll(() => panel.value).toBe(false);
  removal.reject(new Error('À la corbeille.'));
  await expect.poll(() => kept[1]).toMatchObject({ value: 'Retirer Acme', reason: { message: 'À la corbeille.' } });
});

test('what is being created when the panel is left is added all the same, or kept with the reason', async () => {
  const answers = [Promise.withResolvers<RelationAddCandidate>(), Promise.withResolvers<RelationAddCandidate>()];
  const creer = vi.fn(() => answers[creer.mock.calls.length - 1]?.promise ?? Promise.reject(new Error()));
  const ecrire = vi.fn<RelationAddInputs['ecrire']>(() => ({ ok: true, deja_posee: false }));
  const kept: LeftEdit[] = [];
  // Leaves with Escape while the creation has no answer yet, and returns once the panel has
  // closed.
  async function create_and_leave() {
    const panel = await open_panel({ creer, ecrire }, (edit) => void kept.push(edit));
    await page.getByRole('combobox').fill('Acme');
    await page.getByRole('option', { name: /Créer.*Acme/ }).click();
    await userEvent.keyboard('{Escape}');
    await expect.poll(() => panel.value).toBe(false);
    return panel;
  }
  const panel = await create_and_leave();
  // There is no entity to relate yet, so nothing is written, but the pending creation must already
  // count as unsaved work.
  expect([ecrire.mock.calls.length, has_unsaved_work()]).toEqual([0, true]);
  answers[0]?.resolve(ACME);
  await expect.poll(() => panel.announced).toEqual(['Relation ajoutée : Bail cite Acme']);
  expect(has_unsaved_work()).toBe(false);

  // Second round with the same mocks: this creation is rejected after the panel has closed, so the
  // edit is kept.
  await create_and_leave();
  answers[1]?.reject(new Error('Serveur injoignable.'));
  await expect.poll(() => kept).toMatchObject([{ value: 'Acme', reason: { message: 'Serveur injoignable.' } }]);
  // From here a creation succeeds, so committing the kept edit has to do both steps, create and
  // then write.
  creer.mockResolvedValue(ACME);
  await kept[0]?.cell.onCommit?.('Acme');
  // Two writes in all: one from the first round, one from the kept edit. The rejected creation
  // wrote nothing.
  expect(ecrire.mock.calls).toEqual(Array(2).fill([expect.objectContaining({ candidat: ACME })]));
});

test('a failed removal and a candidate without type each lead back to the search; an error banner ends it', async () => {
  // Browsing offers a candidate without any relation type, while searching answers with a banner,
  // so the test meets each dead end in turn.
  const panel = await open_panel({
    selection: [ACME],
    retirer: () => Promise.reject(new Error('Verrouillée.')),
    parcourir: async () => ({ ...FOUND_NOTHING, candidats: [{ ...ACME, id: 'b', designation: 'Brume', options: [] }] }),
    rechercher: async () => ({ ...FOUND_NOTHING, bandeau: 'Ligne hors du graphe.' }),
  });
  await page.getByRole('button', { name: /Retirer.*Acme/ }).click();
  await expect.element(page.getByText('Verrouillée.')).toBeVisible();
  // This Escape leaves the failed removal and not the panel: the candidate on the next line can
  // still be clicked.
  await userEvent.keyboard('{Escape}');
  await page.getByRole('option', { name: /Brume/ }).click();
  await expect.element(page.getByText(/Aucun type de relation/)).toBeVisible();
  await page.getByRole('button', { name: 'Revenir à la recherche' }).click();
  // Typing calls `rechercher` in place of `parcourir`, which brings up the banner.
  await page.getByRole('combobox').fill('Acme');
  await expect.element(page.getByText('Ligne hors du graphe.')).toBeVisible();
  await page.getByRole('button', { name: 'Fermer' }).click();
  expect(panel).toEqual({ value: false, announced: [] });
});

test('without a table the panel closes at once', async () => {
  // No key or click is needed: the panel calls `onClose` by itself and announces nothing.
  expect(await open_panel({ tables: [] })).toEqual({ value: false, announced: [] });
});
