/** The error of a refused function call. */
export type EdgeError = { code?: string; message?: string; details?: unknown };

/** The body of a refused call of a back-end function: one of these two forms. */
export type EdgeErrorBody = { error: EdgeError } | { error: string; message?: string; details?: unknown };
