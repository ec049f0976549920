/*
 * Drives the settings overlay in a browser: opening it at a section, the limits of a member,
 * unsaved input, failing requests and folds. Each test renders `Workspace`, whose button opens the
 * settings and which also draws the workspace tabs. Pages and data arrive after the click, so most
 * results are polled or awaited, not read at once. Requests are made to fail for part of a test
 * and restored with `mockRestore` before a retry is tried.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { fail_requests } from '#e2e/component/fail-requests.ts';
import { all, button } from '#e2e/component/find-elements.ts';
import { type RenderScreenOptions, render_screen } from '#e2e/component/render-screen.tsx';
import { open_firm } from '#e2e/component/test-firm.ts';
import { CACHE_IDENTITY_KEY } from '#renderer/app/backend/cache-identity.ts';
import { QUERY_CLIENT } from '#renderer/app/root/query-client.ts';
import { useShellActions, useWorkspaceTabs } from '#renderer/shell/state/shell-accessors.ts';
import { emettre_identifiant_mcp } from '../mcp/mcp-client.ts';
import { read_settings_folds, settings_folds_key } from './settings-folds.ts';
import { SettingsOverlay } from './settings-overlay.tsx';

/**
 * Tabs are drawn beside the overlay because a settings table can be opened in one; the label of
 * each region is the id of its tab.
 */
function Workspace({ section }: { section?: string }) {
  const { openSettings } = useShellActions();
  return (
    <>
      <button type="button" onClick={() => openSettings(section)}>
        Ouvrir
      </button>
      {useWorkspaceTabs().tabs.map(({ id, content }) => (
        <section key={id} aria-label={id} style={{ height: 400 }}>
          {content}
        </section>
      ))}
      <SettingsOverlay />
    </>
  );
}

const section_ids = () => all('[data-slot="settings-section"]').map(({ dataset }) => dataset.section);
/**
 * The prefix has 22 characters, so 'module-settings-block-extraction' gives 'extraction'.
 */
const blocks = () => all('[data-slot^="module-settings-block-"]').map(({ dataset }) => dataset.slot?.slice(22));

/**
 * Resolves after the click, not once the page has loaded, so callers wait for what they need.
 */
async function open_settings(section?: string, options?: RenderScreenOptions) {
  const screen = await render_screen(<Workspace section={section} />, options);
  await button('Ouvrir').click();
  return screen;
}

beforeEach(() => page.viewport(1280, 900));
// Also restores the spies of a test that failed before doing so itself, or the next test would run
// with them.
afterEach(() => void vi.restoreAllMocks());

test('an administrator lands on the block that was asked for, and Escape returns the focus', async () => {
  await open_settings('duplicatas');
  // 'duplicatas' is a block of the Documentation page, so that whole page opens and the focus goes
  // to the block within it.
  await expect.poll(blocks).toEqual(['extraction', 'duplicatas', 'lots-import', 'documentation_columns']);
  await expect
    .poll(() => document.activeElement?.closest('[data-slot="module-settings-block-duplicatas"]'))
    .toBeTruthy();
  // Also once the tables above it are filled.
  const top = () => document.activeElement?.getBoundingClientRect().top;
  await expect.poll(() => QUERY_CLIENT.isFetching()).toBe(0);
  // The viewport is 900 high, so a top below 700 means that the block is still in view after the
  // tables above it have grown.
  await expect.poll(top).toBeLessThan(700);
  expect(section_ids()).toContain('equipe');
  await userEvent.keyboard('{Escape}');
  await expect.element(button('Ouvrir')).toHaveFocus();
});

test('a member is offered no administration, even when asking for it', async () => {
  await open_settings('equipe', { as: 'membre' });
  await expect.element(page.getByRole('heading', { name: 'Cette page de Paramètres est indisponible.' })).toBeVisible();
  expect(section_ids()).not.toContain('equipe');
  await button('Documentation').click();
  // Of the four blocks that an administrator gets on this page, a member keeps two.
  await expect.poll(blocks).toEqual(['lots-import', 'documentation_columns']);

  await page.getByTitle('Modules', { exact: true }).first().click();
  await expect
    .element(page.getByRole('switch', { name: 'Module SEO' }))
    .toHaveAttribute('title', 'Réservé à un administrateur du cabinet.');
  // Members may open the page of modules but change nothing there: the title is checked on one
  // switch, the disabled state on all.
  expect(all('[role="switch"]:enabled')).toEqual([]);
});

test('a table of any page shows its row panel inside the settings', async () => {
  const firm = await open_firm();
  // Created through the client before the settings open, so the first read of the list already
  // finds the one row that the heading counts.
  await emettre_identifiant_mcp('Portable');
  await open_settings('mcp', { firm });
  const heading = page.getByRole('heading', { name: 'Identifiants (1)' });
  await expect.element(heading).toBeVisible();
  heading.element().scrollIntoView();
  await page.getByRole('row').filter({ hasText: 'Portable' }).hover();
  await page.getByRole('button', { name: /^Aperçu/ }).click();
  await expect.poll(() => all('[data-slot="local-inspector"]')[0]?.textContent).toContain('Portable');
});

test('neither the button that closes the settings nor another section drops what is being typed', async () => {
  await open_settings('mcp');
  await page.getByRole('button', { name: 'Créer un identifiant MCP' }).click();
  const label = page.getByRole('textbox', { name: 'Libellé' });
  await label.fill('Portable');
  const close = button('Fermer les paramètres');
  const others = page.getByRole('navigation', { name: 'Sections des paramètres' }).getByRole('button');
  // Both ways out must ask the same question. Answering it with 'Continuer la saisie' leaves the
  // form as it was, which lets the second press start from the same text.
  for (const press of [close, others.last()]) {
    await press.click();
    await button('Continuer la saisie').click();
    await expect.element(label).toHaveValue('Portable');
  }
  // The first press and its confirmation discard the form but leave the settings open. With
  // nothing typed any more, the second press closes them without a question.
  await close.click();
  await button('Fermer et effacer').click();
  await expect.element(label).not.toBeInTheDocument();
  await close.click();
  await expect.element(close).not.toBeInTheDocument();
});

test('switching a module off removes its page; a failed change is reported until the next one', async () => {
  await open_settings('modules');
  const seo = page.getByRole('switch', { name: 'Module SEO' });
  await expect.element(page.getByRole('switch', { name: 'Module Documentation' })).toBeDisabled();
  // Silences the errors logged for the request that is made to fail next.
  vi.spyOn(console, 'error').mockImplementation(() => {});
  const network = fail_requests(/set_module_active/);
  await seo.click();
  await expect.element(page.getByRole('alert')).toHaveTextContent("Impossible d'enregistrer ce réglage.");
  // After the failure the switch must show the stored state, still on, and not the state that was
  // asked for.
  await expect.element(seo).toBeChecked();

  network.mockRestore();
  await seo.click();
  await expect.element(seo).not.toBeChecked();
  // The message goes away with the next successful change, without being dismissed.
  await expect.element(page.getByRole('alert')).not.toBeInTheDocument();
  expect(section_ids()).not.toContain('module:seo');
});

test('unreadable role and flags hide what depends on them, until a retry succeeds', async () => {
  await render_screen(<Workspace />);
  // Matches two requests, one for the module flags and one for the user, so two separate error
  // notices are expected.
  const network = fail_requests(/resolve_module_graph|auth\/v1\/user/);
  // The providers around the screen may have read them already.
  await QUERY_CLIENT.resetQueries();
  await button('Ouvrir').click();
  await expect.poll(() => all('[data-slot="role-error"], [data-slot="modules-error"]')).toHaveLength(2);
  // 'equipe' depends on the role and 'module:seo' on the flags. While either is unknown, its
  // section is hidden, not guessed at.
  expect(section_ids().filter((id) => id === 'equipe' || id === 'module:seo')).toEqual([]);

  network.mockRestore();
  // Each notice has its own retry button, and the last one reloads the flags. Once that succeeds a
  // single button is left, so the next click needs no `last()`.
  await button('Réessayer').last().click();
  await expect.poll(section_ids).toContain('module:seo');
  await button('Réessayer').click();
  await expect.poll(section_ids).toContain('equipe');
});

test('folds belong to a user, and the group of the selected section unfolds', async () => {
  // Changes only the cached identity, from which the folds take their user; nobody signs in.
  const become = (user_id: string) => localStorage.setItem(CACHE_IDENTITY_KEY, JSON.stringify({ user_id }));
  await render_screen(<Workspace section="apparence" />);
  become('anne');
  // 'general' stands for application and firm, 'rag' for services, and 'unknown' for nothing.
  // Opening 'apparence' then unfolds application, which leaves firm and services.
  localStorage.setItem(settings_folds_key('anne'), '["general","rag","unknown"]');
  await button('Ouvrir').click();
  await expect.element(button('Cabinet')).toHaveAttribute('aria-expanded', 'false');
  expect([...read_settings_folds('anne')]).toEqual(['firm', 'services']);

  become('marc');
  // Nothing has rendered since the user changed, so the click itself has to notice it. Marc has no
  // stored folds and ends with the one group that he folds, while Anne's list is untouched.
  await button('Application').click();
  await expect.element(button('Cabinet')).toHaveAttribute('aria-expanded', 'true');
  expect([[...read_settings_folds('marc')], [...read_settings_folds('anne')]]).toEqual([
    ['application'],
    ['firm', 'services'],
  ]);

  // In turn: broken JSON, a text where a list belongs, a list with a number in it, and 14 entries
  // where 13 is the limit. Each is refused whole, so even the valid 'firm' beside the number folds
  // nothing.
  for (const damaged of ['{', '"firm"', '["firm",1]', JSON.stringify(Array(14).fill('firm'))]) {
    localStorage.setItem(settings_folds_key('zoe'), damaged);
    expect(read_settings_folds('zoe').size).toBe(0);
  }
});

test('a table opens alone in a tab, even from a part that is closed at first', async () => {
  await open_settings('module:annuaire');
  await page.getByRole('button', { name: /Détails techniques/ }).click();
  // The fallback to the body is there for the type, since the first item of the list may be
  // undefined.
  const details = page.elementLocator(all('[data-slot="module-settings-technical-details"]')[0] ?? document.body);
  await details.getByRole('heading').hover();
  await details.getByRole('button', { name: /plein écran/i }).click();

  const tab = page.getByRole('region', { name: 'settings:module:annuaire:settings:module-slots-used:annuaire' });
  await expect.element(tab.getByText('dashboard.grid@1')).toBeVisible();
  // 'Natures' stands for the rest of the page, which must not come along into the tab. The
  // settings themselves close, as the missing dialog shows.
  await expect.element(tab.getByText('Natures')).not.toBeInTheDocument();
  await expect.element(page.getByRole('dialog')).not.toBeInTheDocument();
});

test('a journal that cannot be read says so, and only a successful read may call it empty', async () => {
  await render_screen(<Workspace section="journal" />);
  // Set before the settings open, so that the first read of the journal already fails.
  const network = fail_requests(/documents-read\/activity/);
  await button('Ouvrir').click();
  await expect.element(page.getByText('Erreur lors de la lecture des opérations récentes.')).toBeVisible();
  expect(page.getByText('Aucune opération').query()).toBeNull();

  network.mockRestore();
  await button('Réessayer').click();
  await expect.element(page.getByText('Aucune opération')).toBeVisible();
});

test('when every call is refused, no page shows a code or a message of the database', async () => {
  await open_settings();
  // Waiting for the rows comes before replacing `fetch`: refused reads of the role and flags would
  // hide sections, and the loop would then visit too few to prove anything.
  await expect.poll(() => all('[data-section]').length).toBeGreaterThan(20);
  const error = { code: 'CODE_DU_REFUS', message: 'Refusé.' };
  // Carries the refusal in two shapes, at the top level and inside `error`, so that code reading
  // either one meets a text that must not be shown.
  const answer = { code: '42501', message: 'permission denied for table noeuds', error };
  vi.spyOn(window, 'fetch').mockImplementation(async () => Response.json(answer, { status: 403 }));

  for (const section of all('[data-section]')) {
    section.click();
    await expect.poll(() => section.ariaCurrent).toBeTruthy();
    // A page may still be loading while no query runs, and the reverse. Adding the two counts
    // demands that both are zero in the same poll.
    const loading = () => all('[aria-label="Chargement de la section"]').length;
    await expect.poll(() => loading() + QUERY_CLIENT.isFetching()).toBe(0);
    // The section id is given as the message, so a failure names the page that showed the text.
    expect(document.body.textContent, section.dataset.section).not.toMatch(/CODE_DU_REFUS|permission denied/);
  }
});
