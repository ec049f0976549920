import { expect } from '@playwright/test';

/** Waits for a state of the page. The usual five seconds are too few while every journey runs at once. */
export const see = expect.configure({ timeout: 60_000 });
