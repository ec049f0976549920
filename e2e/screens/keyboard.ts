import type { Locator, Page } from 'playwright-core';
import { see } from './see.ts';

const MAX_TAB_STOPS = 200;

/** Presses a key until the control has the focus. */
export async function reach(control: Locator, key = 'Tab'): Promise<void> {
  await see(control).toBeEnabled();
  for (let presses = 0; presses < MAX_TAB_STOPS; presses += 1) {
    if (await control.evaluate((element) => element.matches(':focus'))) return;
    await control.page().keyboard.press(key);
  }
  throw new Error(`${control} cannot be reached with ${key}`);
}

export async function press(control: Locator, key = 'Tab'): Promise<void> {
  await reach(control, key);
  await control.page().keyboard.press('Enter');
}

export const SOON = { timeout: 5000 };

/** Presses Escape until it has had its effect: a notice that comes up at that moment is closed first. */
export async function escape_until(has_effect: () => Promise<void>, page: Page): Promise<void> {
  await see(async () => {
    await page.keyboard.press('Escape');
    await has_effect();
  }).toPass({ timeout: 60_000 });
}
