import { useQueryClient } from '@tanstack/react-query';
import { expect, onTestFinished, test } from 'vitest';
import { page } from 'vitest/browser';
import { render_screen } from '#e2e/component/render-screen.tsx';
import { open_firm } from '#e2e/component/test-firm.ts';
import { add_test_site } from '#e2e/component/test-site.ts';
import { set_locale } from '#renderer/i18n/locale.ts';
import { write_module_active } from '#renderer/manifest/runtime/module-flags.ts';
import { module_menu_tab, useModuleExplorers } from '#renderer/shell/state/module-explorers.ts';
import { useWorkspaceTabs } from '#renderer/shell/state/shell-accessors.ts';
import { TabPanels } from '#renderer/shell/workspace/tab-panels.tsx';
import { SeoExplorerProvider } from './seo-explorer.tsx';

const button = (name: string | RegExp) => page.getByRole('button', { name });

/**
 * Must be rendered inside SeoExplorerProvider, because it reads the menu from the context that the
 * provider fills.
 */
function Workspace() {
  const client = useQueryClient();
  const { tabs, activeTabId, openTab, tabBack } = useWorkspaceTabs();
  // With the module off the map has no 'seo' entry, and the empty list leaves only the two fixed
  // actions.
  const menu = useModuleExplorers().get('seo')?.menu ?? [];
  // Each pair is a label and its action. The label serves as both the React key and the accessible
  // name that the tests look up, so labels must differ.
  const actions = [
    ...menu.map((entry) => [entry.label, () => openTab(module_menu_tab(entry, 'seo'))] as const),
    ['Retour', () => tabBack(activeTabId ?? '')] as const,
    ['Désactiver', () => write_module_active('seo', false).then(() => client.invalidateQueries())] as const,
  ];
  // Ids are cut to nine characters in the tab list: 'seo:sites' fits whole, while the id of a
  // site's tab is reduced to its prefix 'seo:site:', so the expectations need not know the
  // generated part.
  return (
    <>
      <nav>
        {actions.map(([label, act]) => (
          <button key={label} type="button" onClick={() => void act()}>
            {label}
          </button>
        ))}
      </nav>
      <aside>{tabs.map(({ id, title }) => `${id.slice(0, 9)}=${title}`).join(' ')}</aside>
      <TabPanels tabs={tabs} activeTabId={activeTabId} />
    </>
  );
}

const WORKSPACE = (
  <SeoExplorerProvider>
    <Workspace />
  </SeoExplorerProvider>
);

test('the entries follow the language, and the maps lead a firm without a site to the sites', async () => {
  await render_screen(WORKSPACE, { as: 'membre' });
  await button('Cartes').click();
  await button('Connecter un site').click();
  await expect.element(page.getByText(/Demandez à un administrateur/)).toBeVisible();
  // query() looks once without waiting, so this check is meaningful only after the awaited message
  // above is visible. The anchors keep 'Connecter un site' from matching.
  expect(button(/^Connecter$/).query()).toBeNull();

  // Registered before the switch, so French comes back even if the expectation below fails.
  onTestFinished(() => set_locale('fr'));
  set_locale('en');
  await expect.element(page.getByRole('navigation')).toHaveTextContent('SitesProductionSEO dataMaps');
});

test('a site opens in place or in one tab of its own, and is no longer shown once the module is off', async () => {
  const firm = await open_firm();
  await add_test_site(firm);
  await render_screen(WORKSPACE, { firm });
  const heading = page.getByRole('heading', { name: 'Vitrine' });
  async function open_site(modifiers: 'Control'[]) {
    await page.getByRole('row', { name: /Vitrine/ }).hover();
    // Several buttons may start with 'Ouvrir', and a click on more than one match would fail.
    await button(/^Ouvrir/)
      .first()
      .click({ modifiers });
    await expect.element(heading).toBeVisible();
  }

  await button('Sites').click();
  await open_site([]);
  // A plain click reuses the tab: the id is still that of the sites, and only the title has become
  // the site's name.
  await expect.element(page.getByRole('complementary')).toHaveTextContent(/^seo:sites=Vitrine$/);
  await button('Retour').click();
  await open_site(['Control']);
  await button('Sites').click();
  await open_site(['Control']);
  // The site was opened with Control twice, yet it has a single tab, and the sites tab kept its
  // list.
  await expect.element(page.getByRole('complementary')).toHaveTextContent(/^seo:sites=Sites seo:site:=Vitrine$/);

  await button('Désactiver').click();
  await expect.element(page.getByRole('heading', { name: 'Module SEO désactivé' })).toBeVisible();
  // The text now starts with 'Retour', which proves that the module's entries, listed before it,
  // are gone.
  await expect.element(page.getByRole('navigation')).toHaveTextContent(/^Retour/);
});
