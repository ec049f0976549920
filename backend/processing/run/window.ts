/** How much of a text the analyses read. */
export const WINDOW_CHARACTERS = 50_000;
