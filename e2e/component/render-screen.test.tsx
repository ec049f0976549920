/*
 * Checks the test helpers themselves against the real back end: who is signed in, where the router
 * starts, and which firm the data belongs to. A small component prints the firm, role and path as
 * one string, so a single text match proves all three.
 */
import { useQuery } from '@tanstack/react-query';
import { useLocation } from 'react-router';
import { expect, test } from 'vitest';
import { get_role } from '#renderer/app/backend/auth.ts';
import { read_search_facets } from '#renderer/app/clients/search.ts';
import { useTenantName } from '#renderer/app/clients/tenant-name.ts';
import { render_screen } from './render-screen.tsx';
import { open_firm } from './test-firm.ts';

function Whereabouts({ prefix = '' }) {
  const role = useQuery({ queryKey: ['role'], queryFn: get_role }).data;
  return <p>{`${prefix}${useTenantName()}, ${role}, ${useLocation().pathname}`}</p>;
}

test('a screen is signed in as the administrator of a new firm, or as the member of a given one', async () => {
  const first = await render_screen(<Whereabouts />);
  await expect.element(first.getByText('Cabinet du centre, admin, /')).toBeVisible();
  // The route element is fixed and the new component arrives by context, so the router keeps its
  // address.
  await first.rerender(<Whereabouts prefix="Ici : " />);
  await expect.element(first.getByText('Ici : Cabinet du centre, admin, /')).toBeVisible();
  // Both screens use the same `QUERY_CLIENT` and session, which the second render clears and
  // replaces.
  await first.unmount();

  const firm = await open_firm('Cabinet voisin');
  const second = await render_screen(<Whereabouts />, { firm, as: 'membre', path: '/annuaire' });
  await expect.element(second.getByText('Cabinet voisin, membre, /annuaire')).toBeVisible();
});

test('seeded data stays in its firm, and a refused seed fails the test', async () => {
  const firm = await open_firm();
  await firm.add_document({ title: 'Bail Dupont' });
  expect(await firm.sql('select title from documents')).toEqual([{ title: 'Bail Dupont' }]);
  expect((await read_search_facets()).ok).toBe(true);
  // `call` puts the answer's body in its error message, and `toThrow` with a string looks for a
  // part of that message.
  await expect(firm.call('invite-user', { email: 'sans adresse' })).rejects.toThrow('invalid_input');
  await expect(firm.sql('select from nowhere')).rejects.toThrow('nowhere');
  // The first firm's document still exists in the shared database, so an empty list shows that the
  // query is confined to the new firm.
  expect(await (await open_firm()).sql('select title from documents')).toEqual([]);
});
