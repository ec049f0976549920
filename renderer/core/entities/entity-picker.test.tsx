/*
 * Drives the entity picker and chip in a browser by typing, pressing keys and clicking, and checks
 * what is shown and which callbacks ran. The first test backs its source with the directory
 * clients, to follow a record from creation to search. The other picker tests pass stub sources,
 * so that they decide what is found, when an answer arrives and how it fails.
 */
import { expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { render_screen } from '#e2e/component/render-screen.tsx';
import { entites_creer, entites_rechercher } from '#renderer/app/clients/directory.ts';
import { QUERY_CLIENT } from '#renderer/app/root/query-client.ts';
import type { EntityPickerResults, EntityPickerSource } from '#renderer/core/views/model/entity-source.ts';
import { EntityChip } from './entity-chip.tsx';
import { EntityPicker, type EntityPickerProps } from './entity-picker.tsx';

const option = (name: string | RegExp) => page.getByRole('option', { name });
/**
 * The ids and names count from 0, so found(3) holds "Fiche 0" to "Fiche 2". It never claims to be
 * cut short, whatever the count.
 */
const found = (count: number): EntityPickerResults => ({
  items: Array.from({ length: count }, (_, index) => ({ id: `${index}`, nature: null, designation: `Fiche ${index}` })),
  tronque: false,
  degradations: [],
});

/**
 * The props come last, so a test can replace any default.
 */
function picker(source: EntityPickerSource, props: Partial<EntityPickerProps> = {}) {
  return (
    <EntityPicker source={source} anchor={<div />} label="Partie" onSelect={() => {}} onClose={() => {}} {...props} />
  );
}

test('an entity created from the picker is then found among the records of the firm', async () => {
  const nature = 'personne_morale';
  const source: EntityPickerSource = {
    async rechercherInternes(designation, signal) {
      const { resultats, tronque } = await entites_rechercher({ nature, designation }, signal);
      // The picker knows a record by its id, which the directory calls noeud_id.
      return { items: resultats.map((entity) => ({ ...entity, id: entity.noeud_id })), tronque, degradations: [] };
    },
    async creer(designation) {
      const created = await entites_creer({ nature, chemin: 'creation', payload: { denomination: designation } });
      return { id: created.noeud_id, nature, designation };
    },
  };
  const onSelect = vi.fn();
  await render_screen(picker(source, { onSelect }));
  await userEvent.fill(page.getByRole('combobox'), 'Atelier Morvan');
  // Enter has to wait for this: creation is offered only once the search has answered.
  await expect.element(page.getByText('Aucune fiche ne correspond.')).toBeVisible();
  await userEvent.keyboard('{Enter}');
  await expect.poll(() => onSelect.mock.calls.length).toBe(1);

  await userEvent.fill(page.getByRole('combobox'), 'atelier morvan');
  await userEvent.click(option(/^Personne morale :\s?Atelier Morvan/));
  // The second search differs in case and still finds the record. Equal ids show that the entity
  // was found and not created a second time.
  expect(onSelect.mock.calls[1]?.[0].id).toBe(onSelect.mock.calls[0]?.[0].id);
});

test('a chip opens and removes separately, and offers a retry when the natures cannot be read', async () => {
  const onOpen = vi.fn();
  const onRemove = vi.fn();
  await render_screen(
    <EntityChip nature="dossier" designation=" " statut="candidate" onOpen={onOpen} onRemove={onRemove} />,
  );
  // The designation is a single blank, so the name of the button has the text for a missing one,
  // between nature and status.
  const chip = page.getByRole('button', { name: /^Dossier :\s?Sans dénomination\s?Proposée$/ });
  await userEvent.click(chip);
  await userEvent.click(chip, { button: 'middle' });
  await userEvent.click(chip, { modifiers: ['Control'] });
  await userEvent.click(page.getByRole('button', { name: 'Retirer Sans dénomination' }));
  // The values are those of the plain, middle and Ctrl clicks, in that order. A fourth would mean
  // that removing had also opened the chip.
  expect([onOpen.mock.calls.flat(), onRemove.mock.calls.length]).toEqual([[false, true, true], 1]);

  // Requests fail only during the refetch. The mock is gone before the retry is clicked, so that
  // one can succeed.
  const network = vi.spyOn(window, 'fetch').mockRejectedValue(new TypeError('Failed to fetch'));
  await QUERY_CLIENT.refetchQueries({ predicate: ({ queryKey }) => queryKey.at(-1) === 'revision' });
  network.mockRestore();
  await userEvent.click(page.getByRole('button', { name: /indisponibles. Réessayer/ }));
  await expect.element(chip).toBeVisible();
});

test('neither creation nor registries are offered before the firm has answered for the exact term', async () => {
  // Left open on purpose: the test looks at the picker while the search for "Morv" is still
  // waiting.
  const answer = Promise.withResolvers<EntityPickerResults>();
  const source = {
    rechercherInternes: vi.fn((term: string) => (term === 'Mor' ? Promise.resolve(found(13)) : answer.promise)),
    rechercherOpenData: vi.fn().mockRejectedValue('offline'),
    creer: vi.fn().mockRejectedValue(new Error('Doublon probable.')),
  };
  await render(picker(source, { openDataActif: true }));
  await userEvent.fill(page.getByRole('combobox'), ' Mor ');
  await expect.element(page.getByText(/Trop de résultats/)).toBeVisible();
  // The stub knows only "Mor" without blanks, so the typed text was trimmed before the search. Of
  // its 13 records 12 are listed, and the message accounts for the rest.
  expect(option(/Fiche/).elements()).toHaveLength(12);

  await userEvent.fill(page.getByRole('combobox'), 'Morv');
  // The keys try both entries at the end of the list while the search is pending. Neither may
  // start anything yet.
  await userEvent.keyboard('{Enter}{ArrowUp}{Enter}');
  await expect.poll(() => source.rechercherInternes.mock.calls.length).toBe(2);
  // Creation and registries each hold their place with this text until the answer comes.
  expect(option('Recherche des fiches existantes…').elements()).toHaveLength(2);
  expect([source.creer.mock.calls, source.rechercherOpenData.mock.calls]).toEqual([[], []]);

  // A failed search counts as an answer too, so both offers open up after it.
  answer.reject(new Error('Index absent.'));
  await expect.element(page.getByRole('alert')).toHaveTextContent('Recherche impossible. Index absent.');
  await userEvent.click(option('Chercher dans les registres publics'));
  // The source rejects with a plain string, so a general text stands in; the Error thrown by creer
  // below has its own message shown.
  await expect.element(page.getByText('Registres publics indisponibles — Source indisponible.')).toBeVisible();
  await userEvent.click(option(/^Créer\s«\sMorv\s»$/));
  await expect.element(page.getByText('Doublon probable.')).toBeVisible();
  // What could not be created may exist by now.
  await expect.poll(() => source.rechercherInternes.mock.calls.length).toBe(3);
});

test('suggestions show before typing; Backspace removes the last entity only from an empty input', async () => {
  const onRemove = vi.fn();
  const onClose = vi.fn();
  const source = { rechercherInternes: vi.fn(), proposerSansSaisie: async () => found(1), rechercherOpenData: vi.fn() };
  // Dropping the first record leaves "Fiche 1" and "Fiche 2" as the selection, while "Fiche 0" is
  // the one suggested.
  const selection = found(3).items.slice(1);
  await render(picker(source, { selection, onRemove, onClose, openDataActif: true, nature: 'seo_sujet' }));
  await expect.element(option(/Fiche 0/)).toBeVisible();
  await expect.element(page.getByText(/ne sont pas interrogés/)).toBeVisible();
  // The first two Backspaces delete the two blanks. Only the third meets an empty input and
  // removes the last entry, "Fiche 2".
  await userEvent.keyboard('  {Backspace}{Backspace}{Backspace}{Escape}');
  expect(onRemove.mock.calls).toEqual([[selection[1]]]);
  expect(onClose).toHaveBeenCalledOnce();
});

test('a typed text that leads to no choice is said to be lost before a press outside counts', async () => {
  const send = vi.fn();
  // Without creer, the typed text can't become a new record, so picking an existing one is the
  // only choice.
  const source = { rechercherInternes: async () => found(1) };
  await render(
    <>
      <button type="button" onClick={send}>
        Envoyer
      </button>
      {picker(source)}
    </>,
  );
  await userEvent.fill(page.getByRole('combobox'), 'Régie');
  await userEvent.click(page.getByText('Envoyer'));
  await expect.element(page.getByText(/« Régie » n’est pas ajouté/)).toBeVisible();
  // The first press outside only brings up the notice and doesn't reach the button.
  expect(send).not.toHaveBeenCalled();
  // Whoever goes on there would be told again, but for the choice.
  await userEvent.keyboard('{End}');
  await userEvent.click(option(/Fiche 0/));
  await userEvent.click(page.getByText('Envoyer'));
  // Once a record is chosen no text is at stake, and the same press goes through the first time.
  expect(send).toHaveBeenCalledOnce();
});
