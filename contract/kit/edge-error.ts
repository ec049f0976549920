/** The body of a refused call of a back-end function: one of these two forms. */
export type EdgeErrorBody =
  | { error: { code?: string; message?: string; details?: unknown } }
  | { error: string; message?: string; details?: unknown };
