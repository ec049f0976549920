/** The error of a refused function call. */
export type EdgeError = { code?: string; message?: string; details?: unknown };

/** In the details of a refusal: the same request passes after a new sign-in. */
export const SIGN_IN_AGAIN = 'sign_in_again';

/** The body of a refused call of a back-end function: one of these two forms. */
export type EdgeErrorBody = { error: EdgeError } | { error: string; message?: string; details?: unknown };
