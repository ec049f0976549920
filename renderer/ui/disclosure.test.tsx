/*
 * Checks the Disclosure component in a browser: opening and closing by pointer and keyboard, and
 * the head of its row layout. Each test renders two sections and tells them apart by their
 * data-slot.
 */
import { expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { Disclosure } from './disclosure.tsx';

const content_of = (root: string) => document.querySelector(`[data-slot="${root}"] [data-slot="disclosure-content"]`);

test('a section opens by pointer and keyboard; a kept body survives hidden', async () => {
  const screen = await render(
    <>
      <Disclosure data-slot="plain" title="Couleurs">
        Accent
      </Disclosure>
      <Disclosure data-slot="kept" title="Technique" titleSuffix="lecture seule" variante="bandeau" keepMounted>
        <input aria-label="Nom" defaultValue="a" />
      </Disclosure>
    </>,
  );
  await screen.getByRole('button', { name: 'Couleurs' }).click();
  // Sections start open, so the first click closes. The fallback lets the check pass whether the
  // content element is gone or merely emptied.
  await expect.poll(() => content_of('plain')?.textContent ?? '').toBe('');
  await userEvent.keyboard('{Enter}');
  await expect.element(screen.getByText('Accent')).toBeVisible();

  const name = screen.getByLabelText('Nom');
  await name.fill('b');
  // The exact name matches only because the suffix is hidden from screen readers.
  const band = screen.getByRole('button', { name: 'Technique', exact: true });
  await band.click();
  await expect.element(name).not.toBeVisible();
  await band.click();
  // The field is uncontrolled: a remount would bring back its default "a".
  await expect.element(name).toHaveValue('b');
});

test('in a row, the title clicks the trigger once and names it, and an empty end section is not drawn', async () => {
  const on_change = vi.fn();
  const screen = await render(
    <div style={{ width: 260 }}>
      <Disclosure
        data-slot="empty-end"
        title="Résumé"
        metaPlacement="row"
        defaultOpen={false}
        onOpenChange={on_change}
        meta={[null, false, '']}
        actions={null}
      >
        Contenu
      </Disclosure>
      <Disclosure data-slot="long" title={'Très long titre '.repeat(9)} metaPlacement="row" meta="12 documents">
        Suite
      </Disclosure>
    </div>,
  );
  const trigger = screen.getByRole('button', { name: 'Résumé' });
  await screen.getByText('Résumé').click();
  await expect.element(trigger).toHaveAttribute('aria-expanded', 'true');
  // A second click reaching the trigger would add a false here and close the section again.
  expect(on_change.mock.calls).toEqual([[true]]);
  await trigger.click();
  expect(on_change.mock.calls).toEqual([[true], [false]]);

  // Only the long section draws an end: null, false and '' count as nothing, even inside an array.
  expect(document.querySelectorAll('[data-slot="disclosure-row-end"]')).toHaveLength(1);
  const head = document.querySelector('[data-slot="long"] [data-slot="disclosure-title"]')?.parentElement;
  // Equal widths mean that nothing overflows sideways within the 260 pixels.
  expect(head?.scrollWidth).toBe(head?.clientWidth);
});
