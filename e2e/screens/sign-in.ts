/*
 * Takes a person through the account forms and checks which firm a page is signed in to. Signing
 * up and signing in return right after the click, so the caller waits for what follows; signing
 * out waits for the sign-in form to be back.
 */
import type { Page } from 'playwright-core';
import { escape_until, SOON } from './keyboard.ts';
import { see } from './see.ts';

export type Person = { email: string; password: string };

export async function sign_up(page: Page, firm: string, { email, password }: Person): Promise<void> {
  await page.getByRole('button', { name: 'Créer un compte' }).click();
  await page.getByLabel('Nom du cabinet').fill(firm);
  await page.getByLabel('Adresse e-mail').fill(email);
  // Without `exact`, this label would also match "Confirmer le mot de passe", and Playwright
  // refuses to fill two fields at once.
  await page.getByLabel('Mot de passe', { exact: true }).fill(password);
  await page.getByLabel('Confirmer le mot de passe').fill(password);
  await page.getByRole('button', { name: 'Créer le compte' }).click();
}

export async function sign_in(page: Page, { email, password }: Person): Promise<void> {
  await page.getByLabel('Adresse e-mail', { exact: true }).fill(email);
  await page.getByLabel('Mot de passe', { exact: true }).fill(password);
  await page.getByRole('button', { name: 'Se connecter' }).click();
}

export async function sign_out(page: Page): Promise<void> {
  await page.locator('[data-slot="user-button"]').click();
  await page.getByRole('menuitem', { name: 'Se déconnecter' }).click();
  // The next person can sign in only once this form is back.
  await see(page.getByRole('button', { name: 'Se connecter' })).toBeVisible();
}

/** A signed-in page names its firm in the account menu. */
export async function see_firm(page: Page, firm: string): Promise<void> {
  await page.locator('[data-slot="user-button"]').click();
  await see(page.locator('[data-slot="user-tenant"]')).toHaveText(firm);
  // The menu is closed again so that it doesn't cover the page for the next step. `SOON` limits
  // each check to 5 seconds: with the usual 60, the first failed check would use up all the time
  // and Escape would not be pressed again.
  await escape_until(() => see(page.getByRole('menu')).toBeHidden(SOON), page);
}
