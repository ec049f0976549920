import { expect } from 'vitest';
import { page } from 'vitest/browser';

/** The button with exactly this name. */
export const button = (name: string | RegExp) => page.getByRole('button', { name, exact: true });

/** The first element with this `data-slot`. */
export const slot = (name: string) => document.querySelector<HTMLElement>(`[data-slot="${name}"]`);

export const all = (selector: string) => [...document.querySelectorAll<HTMLElement>(selector)];

export const texts = (selector: string) => all(selector).map((element) => element.textContent);

/** Waits until the text is visible. */
export const see = (text: string | RegExp) => expect.element(page.getByText(text).first()).toBeVisible();
