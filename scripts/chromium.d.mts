/**
 * Declares the browser search for TypeScript callers, who must handle undefined.
 */
export function find_chromium(): string | undefined;
