import { expect, test } from 'vitest';
import { in_firm, set_up_page_firm, sign_in } from '#e2e/page-firm.ts';
import { seo_sites_read } from '#renderer/app/clients/seo-sites.ts';
import { ValueConflict } from '#renderer/app/errors/value-conflict.ts';
import { run_declared_process } from '#renderer/core/processes/run-declared-process.ts';

set_up_page_firm({ neighbour: true });

const NOTHING = { wp_username: '', wp_application_password: '', gsc_property: '' };
const connect = (url: string, stored?: object) =>
  run_declared_process('seo_site_connect', { role: 'admin', stored }, { ...NOTHING, name: 'Cabinet', url });
async function sites() {
  const read = await seo_sites_read();
  return read.ok ? read.value : [];
}
const addresses = async () => (await sites()).map(({ url }) => url).sort();

test('a mistyped address is corrected once, in its own firm only', async () => {
  await connect('https://cabinte.fr');
  const [seen] = await sites();
  await connect('https://cabinet.fr/', seen);
  expect(await sites()).toMatchObject([{ id: seen?.id, url: 'https://cabinet.fr' }]);
  // Somebody whose list still shows the first address.
  await expect(connect('https://autre.fr', seen)).rejects.toBeInstanceOf(ValueConflict);
  await run_declared_process(
    'seo_site_connect',
    { role: 'admin', stored: seen },
    { ...NOTHING, name: 'Cabinet Keller', url: 'https://cabinte.fr' },
  );
  expect(await sites()).toMatchObject([{ url: 'https://cabinet.fr', name: 'Cabinet Keller' }]);

  const [stored] = await sites();
  await sign_in('zoe@voisins.fr');
  await connect('https://vol.fr', stored);
  expect(await addresses()).toEqual(['https://vol.fr']);
  await sign_in('anne@centre.fr');
  expect(await addresses()).toEqual(['https://cabinet.fr']);

  await in_firm((tx) => tx.run("update seo_sites set gsc_token_chiffre = 'x'"));
  await connect('https://nouveau.fr', stored);
  expect(await addresses()).toEqual(['https://cabinet.fr', 'https://nouveau.fr']);
});
