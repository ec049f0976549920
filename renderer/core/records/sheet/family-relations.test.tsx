/*
 * Drives the relations block in a browser page against a test firm, from the database rows to what
 * a member sees, clicks and types. Each test opens a firm, adds documents and inserts proposed
 * mentions by SQL, then renders Host, which reads the relations through the hook and hands one
 * merged row to the block. The first two tests also change the database while the screen is open,
 * so the order of SQL and clicks matters. The third wraps fetch to record the reads, to make one
 * fail, and to show which changes on screen cause no new read.
 */
import { useEffect } from 'react';
import { expect, onTestFinished, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import type { RelationsReadRequest } from '#contract/directory/relation-reads.ts';
import { choose } from '#e2e/component/controlled.tsx';
import { render_screen } from '#e2e/component/render-screen.tsx';
import { open_firm, type TestFirm } from '#e2e/component/test-firm.ts';
import { merge_relation_rows } from '../relations/relation-cells.ts';
import { relation_table_descriptors } from '../relations/relation-descriptors.ts';
import { useRelationsLignes } from '../relations/relation-rows.ts';
import { LignesDeFamille } from './family-rows.tsx';

type HostProps = { ids: readonly string[]; template?: string; visibility?: Record<string, boolean> };

/** Reads the relations of some documents and shows those of the first. */
function Host({ ids, template = 'table', visibility }: HostProps) {
  const read = useRelationsLignes(
    'documents',
    ['document', 'document'],
    relation_table_descriptors,
    template,
    visibility,
  );
  const { onPageRowsChange } = read;
  // Tells the hook which rows are on screen, after the render. The effect depends on the identity
  // of the array, so a caller that built a new one on each render would report its rows each time.
  useEffect(() => onPageRowsChange(ids), [onPageRowsChange, ids]);
  // Only the first id becomes a row, while the count below covers the relations read for all ids.
  // The defaults keep an empty list of ids from failing.
  const [row = {}] = merge_relation_rows(
    [{ id: ids[0] ?? '' }],
    ({ id }) => id,
    read.relations,
    read.cellules_incompletes,
  );
  return (
    <div style={{ width: 400 }}>
      <LignesDeFamille famille="relations" regime="consultation" descriptors={read.descriptors} row={row} />
      <p>{`${read.relations.length} relations`}</p>
      {read.avertissement}
    </div>
  );
}

/** Every document mentions every company, as an analysis would propose it. */
async function propose_mentions(firm: TestFirm, documents: readonly string[], names: readonly string[]) {
  const create = (denomination: string) =>
    firm.call<{ noeud_id: string }>('entites/creer', {
      nature: 'personne_morale',
      chemin: 'creation',
      payload: { denomination },
    });
  const companies = (await Promise.all(names.map(create))).map(({ noeud_id }) => noeud_id);
  // The two unnest calls are not joined by a condition, so each document is paired with each
  // company: 1 document and 2 names give 2 proposals, 52 documents and 21 names give 1092.
  await firm.sql(
    `insert into relations (company_id, type_id, source_id, target_id, status, provenance)
     select $1, type.id, source, target, 'proposed', 'extraite'
     from types_relations as type, unnest($2::uuid[]) as source, unnest($3::uuid[]) as target where code = 'mentions'`,
    [firm.company_id, documents, companies],
  );
}

/**
 * Returns once the button that approves everything is visible, so callers can act on the proposals
 * without waiting first.
 */
async function show_proposals(...names: string[]) {
  const firm = await open_firm();
  const ids = [await firm.add_document({ title: 'Bail' })];
  await propose_mentions(firm, ids, names);
  await render_screen(<Host ids={ids} />, { firm, as: 'membre' });
  await expect.element(page.getByRole('button', { name: 'Tout approuver' })).toBeVisible();
  return firm;
}

/**
 * The accessible name must start with the company and end with the word for a proposal. A relation
 * that gets approved therefore stops matching, just like one that is gone.
 */
const proposal = (name: string) => page.getByRole('group', { name: new RegExp(`^${name}.*proposition$`) });
async function refuse(name: string) {
  await proposal(name).hover();
  await page.getByRole('button', { name: new RegExp(`^Refuser « ${name}`) }).click();
}

test('a member refuses a proposal, undoes that by keyboard, approves all and regroups', async () => {
  const firm = await show_proposals('Acme', 'Brume');
  await refuse('Acme');
  await expect.element(proposal('Acme')).not.toBeInTheDocument();
  // The refused proposal held the focus and has left the page, so the focus must land on its
  // neighbour for keyboard use to go on.
  await expect.element(page.getByRole('button', { name: /justification de « Brume/ })).toHaveFocus();

  await userEvent.keyboard('{F8}');
  // Moves the expiry an hour ahead, so that the undo cannot lapse while the keyboard steps run.
  await firm.sql("update recus_refus set expires_at = now() + interval '1 hour'");
  const undo = page.getByRole('button', { name: 'Annuler' }).element();
  // The number of stops before the undo button is not fixed, so up to three are tried. Enter goes
  // to whatever has the focus, so the steps after it also prove that the button was reached.
  for (let step = 0; step < 3 && document.activeElement !== undo; step += 1) await userEvent.tab();
  await userEvent.keyboard('{Enter}');
  await expect.element(page.getByText('Proposition restaurée', { exact: true })).toBeVisible();
  await expect.element(proposal('Acme')).toBeVisible();

  await page.getByRole('button', { name: 'Tout approuver' }).click();
  await expect.element(page.getByRole('button', { name: 'Tout approuver' })).not.toBeInTheDocument();
  // Two approved rows show that the undo brought the refused relation back in the database and not
  // just on the screen.
  expect(await firm.sql('select status from relations')).toEqual([{ status: 'approved' }, { status: 'approved' }]);

  // Relations start folded, and the choice of grouping is shown only while they are unfolded.
  await page.getByRole('button', { name: 'Relations', exact: true }).click();
  await expect.element(page.getByRole('group', { name: 'mentionne' })).toHaveTextContent('AcmeBrume');
  await choose(page.getByRole('button', { name: 'Regrouper les relations' }), 'Par type d’entité');
  await expect.element(page.getByRole('group', { name: 'Personnes morales' })).toHaveTextContent('Acme · mentionne');
});

test('nothing is announced as refused when a colleague approved first; a vanished relation is reported', async () => {
  const firm = await show_proposals('Acme', 'Brume');
  // Approves the relation behind the back of the open screen, which still offers it as a proposal
  // when it is refused below.
  await firm.sql(
    `update relations set status = 'approved' where target_id in (select id from noeuds where label = 'Acme')`,
  );
  await refuse('Acme');
  await expect.element(proposal('Acme')).not.toBeInTheDocument();
  await expect.element(page.getByText('Acme · mentionne')).toBeVisible();
  // Nothing was refused, so there must be nothing to undo.
  expect(document.querySelector('[data-slot="refus-annulation"]')).toBeNull();

  await firm.sql(`delete from relations where status = 'proposed'`);
  await refuse('Brume');
  // The delete took only the relation still proposed, so the approved one with Acme is the one
  // that remains.
  await expect.element(page.getByText('1 relations')).toBeVisible();
  await expect
    .element(page.getByText("Ces relations n'existent plus : la fiche a été actualisée.", { exact: true }))
    .toBeVisible();
});

test('reads follow the rows on screen and the visible columns; what is left out is counted and can be read', async () => {
  const firm = await open_firm();
  const documents = await Promise.all(
    Array.from({ length: 52 }, (_, index) => firm.add_document({ title: `Pièce ${index}` })),
  );
  await propose_mentions(
    firm,
    documents,
    Array.from({ length: 21 }, () => crypto.randomUUID().replaceAll('-', '')),
  );
  // These sort last, so all documents are in the first batch.
  const ids = [...documents, ...Array.from({ length: 60 }, () => `ffffffff${crypto.randomUUID().slice(8)}`)];

  const reads: RelationsReadRequest[] = [];
  // Kept before the spy is installed; the mock would otherwise call itself.
  const real_fetch = window.fetch;
  let offline = false;
  const spy = vi.spyOn(window, 'fetch').mockImplementation(async (input, init) => {
    const request = new Request(input, init);
    if (!request.url.endsWith('relations/lire')) return real_fetch(request);
    // Thrown before the request is recorded, so a failed attempt does not count in `reads`.
    if (offline) throw new TypeError('Failed to fetch');
    // A body can be consumed only once, so a clone is parsed and the request itself is sent on.
    reads.push(await request.clone().json());
    return real_fetch(request);
  });
  onTestFinished(() => spy.mockRestore());

  const visibility = { relation_table_natural_persons: false };
  const screen = await render_screen(<Host ids={ids} visibility={visibility} />, { firm });
  await expect.element(page.getByText(/les relations de 2 ligne\(s\)/)).toBeVisible();
  await expect.element(page.getByText(/limitées à 20 relations/)).toBeVisible();
  // 52 documents and 60 other ids make 112 rows, read as a batch of 100 and a batch of 12.
  expect(reads.map(({ ligne_ids }) => ligne_ids.length)).toEqual([100, 12]);
  expect(reads[0]?.tables).toContain('legal_persons');
  expect(reads[0]?.tables).not.toContain('natural_persons');

  offline = true;
  await page.getByRole('button', { name: 'Lire la suite' }).click();
  await expect.element(page.getByRole('button', { name: 'Réessayer' })).toBeVisible();
  offline = false;
  await page.getByRole('button', { name: 'Réessayer' }).click();
  // Each document has 21 relations but is cut at 20, so reading everything gives 52 × 20 = 1040
  // and not 1092.
  await expect.element(page.getByText('1040 relations')).toBeVisible();
  await expect.element(page.getByText(/Limite de lecture/)).not.toBeInTheDocument();

  await screen.rerender(<Host ids={ids.toReversed()} visibility={visibility} />);
  await expect.element(page.getByText('1040 relations')).toBeVisible();
  await screen.rerender(<Host ids={ids.slice(0, 1)} visibility={visibility} template="kanban" />);
  await expect.element(page.getByText('0 relations', { exact: true })).toBeVisible();
  // Two batches and the successful retry. Neither the reversed order nor the single row under the
  // other template asked for anything again.
  expect(reads).toHaveLength(3);
});
