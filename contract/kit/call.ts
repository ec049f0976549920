import type { z } from 'zod';

/** Where a call is sent, what it takes and what it returns. The page's client and the back end's operation share it. */
export type CallContract<Request extends z.ZodType = z.ZodType, Response extends z.ZodType = z.ZodType> = {
  /** "settings-read/team", or the name of a procedure. */
  path: string;
  /** For a path that serves several calls: sent as the body's `action`, beside the fields of the request. */
  body_action?: string;
  request: Request;
  /** For a stream, the contract of each event. */
  response: Response;
  /** Adds a record that a person asked for. The page sends a creation key, by which the operation finds it again. */
  creates?: true;
  /**
   * The call writes over a value that people have entered. The page marks what the person saw there (`replaced_value`),
   * and the operation refuses if it is another value by now.
   */
  replaces?: true;
};

export type FunctionCall<Request extends z.ZodType = z.ZodType, Response extends z.ZodType = z.ZodType> = CallContract<
  Request,
  Response
> & { kind: 'function' };

export type ProcedureCall<Request extends z.ZodType = z.ZodType, Response extends z.ZodType = z.ZodType> = CallContract<
  Request,
  Response
> & { kind: 'procedure' };

/** Declares a call of `POST /functions/v1/<path>`. */
export function define_call<Request extends z.ZodType, Response extends z.ZodType>(
  contract: CallContract<Request, Response>,
): FunctionCall<Request, Response> {
  return { ...contract, kind: 'function' };
}

/** Declares a call of `POST /rest/v1/rpc/<path>`. */
export function define_procedure<Request extends z.ZodType, Response extends z.ZodType>(
  contract: CallContract<Request, Response>,
): ProcedureCall<Request, Response> {
  return { ...contract, kind: 'procedure' };
}
