/** What a password needs. The page shows it while one is typed, and the back end enforces it. */
export const PASSWORD = {
  min_length: 12,
  /** Only unaccented letters count. */
  characters: { lower: /[a-z]/, upper: /[A-Z]/, digit: /[0-9]/ },
};
