/*
 * Renders one provider after another in the same tree and compares the whole text of the line,
 * including the words the badges add for assistive technology. It covers a provider with two
 * country codes, one whose inference has no country, and one that isn't registered.
 */
import { afterEach, expect, test } from 'vitest';
import { render } from 'vitest-browser-react';
import { set_locale } from '#renderer/i18n/locale.ts';
import { ProviderCountries } from './provider-countries.tsx';

// Runs even when an assertion fails halfway, so the English locale can't leak into another test.
afterEach(() => set_locale('fr'));

test('a provider is shown with its countries, in the language of the moment', async () => {
  const screen = await render(<ProviderCountries provider="mistral" />);
  const line = () => document.querySelector('[data-slot="provider-countries"]');
  const badges = [...document.querySelectorAll('[data-slot="country-badge"]')];
  expect(badges.map((badge) => [badge.getAttribute('data-country'), badge.getAttribute('title')])).toEqual([
    ['FR', 'France'],
    ['EU', 'Union européenne (pays non précisé)'],
  ]);
  expect(line()?.textContent).toBe('Siège FRPays : France· inférence EUPays : Union européenne (pays non précisé)');

  await screen.rerender(<ProviderCountries provider="bge_selfhost" />);
  expect(line()?.textContent).toMatch(/· inférence à l’adresse indiquée$/);
  set_locale('en');
  // Nothing is rendered again by hand after `set_locale`: the mounted line has to follow the
  // change by itself, hence the poll.
  await expect.poll(() => line()?.textContent).toMatch(/^Headquarters EUCountry: European Union· inference at the/);

  await screen.rerender(<ProviderCountries provider="unknown" />);
  expect(line()).toBeNull();
});
