/**
 * Declares the build step for TypeScript callers; it resolves without a value.
 */
export function build_page(): Promise<void>;
