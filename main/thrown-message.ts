/** The raw message of anything that was thrown. */
export function thrown_message(error: unknown): string {
  return error instanceof Error ? error.message : String(error);
}
