/*
 * Serves sign-up, sign-in, sessions and links over HTTP, and leaves the rules themselves to the
 * imported functions. A body is first checked against its schema; then the caller's address or the
 * owner of the session is worked out where the operation needs it, and the result goes back as
 * JSON. Refusals are thrown, here or further down, and the error handler gives them one shape.
 * Hono tries handlers in the order of registration, so the catch-all has to stay behind the real
 * routes.
 */
import { Hono } from 'hono';
import { z } from 'zod';
import { EMAIL_ADDRESS } from '#contract/firm/team.ts';
import { trimmed_text } from '#contract/kit/text-limits.ts';
import type { Backend } from '../http/backend.ts';
import { caller_address } from '../http/caller-address.ts';
import { read_json } from '../http/json-body.ts';
import { refusal_of } from '../http/refusals.ts';
import { AuthError } from './auth-error.ts';
import { follow_link, read_link } from './links.ts';
import { mailbox_address } from './mailbox.ts';
import { end_sessions, read_user, refresh_session, require_session, type SessionOwner } from './sessions.ts';
import { set_password } from './set-password.ts';
import { confirm_address, resend_code, sign_in, sign_up } from './sign-up.ts';

/** These routes need no sign-in, so their bodies are kept small. */
const AUTH_BODY_MAX_BYTES = 16_000;

/** Bounded, because hashing time grows with the length. */
const PASSWORD = z.string().max(1000);
const FIRM_NAME = trimmed_text(1, 200);

const SignUpBody = z.object({
  email: EMAIL_ADDRESS,
  password: PASSWORD,
  data: z.object({ firm_name: FIRM_NAME }),
});
const PasswordBody = z.object({ email: EMAIL_ADDRESS, password: PASSWORD });
const RefreshBody = z.object({ refresh_token: z.string() });
/**
 * The password and firm name may come with the code, so that the person who holds the code decides
 * them, whoever signed up last with that address.
 */
const CodeBody = z.object({
  email: EMAIL_ADDRESS,
  token: z.string(),
  type: z.enum(['signup', 'email']),
  password: PASSWORD.optional(),
  firm_name: FIRM_NAME.optional(),
});
const ResendBody = z.object({ email: EMAIL_ADDRESS });
/**
 * Both are optional: a body without a password is valid and changes nothing.
 */
const UserBody = z.object({ password: PASSWORD.optional(), current_password: PASSWORD.optional() });
const LinkBody = z.object({ token_hash: z.string() });
/**
 * A missing or unknown scope isn't refused: catch turns it into 'global', so ?scope=abc counts as
 * no scope at all.
 */
const SCOPE = z.enum(['global', 'local', 'others']).catch('global');

/** `/auth/v1`: sign-up, sign-in and sign-out, in the format that the client library expects. */
export function auth_route(backend: Backend): Hono {
  const { database } = backend;
  const app = new Hono();

  // Returns the parsed output and not the raw body, so keys that the schema doesn't name are
  // dropped before an operation sees them.
  async function body_of<S extends z.ZodType>(request: Request, schema: S): Promise<z.output<S>> {
    const parsed = schema.safeParse(await read_json(request, AUTH_BODY_MAX_BYTES));
    if (!parsed.success) throw new AuthError('validation_failed');
    return parsed.data;
  }
  // Turns the token of a request into the owner of a session. A readable token isn't enough,
  // because it can outlive its session, so require_session is asked as well. No token gives 401;
  // any other problem with it gives 403.
  async function signed_in(request: Request): Promise<SessionOwner> {
    const access = await backend.read_access(request.headers);
    if ('problem' in access) throw new AuthError(access.problem === 'missing' ? 'no_authorization' : 'bad_jwt');
    const { user_id, session_id } = access.member;
    // Access can be granted without a session. Such a caller is turned away here, since what
    // follows works on a session.
    if (session_id === null) throw new AuthError('session_not_found');
    await database.as_owner((tx) => require_session(tx, { user_id, session_id }));
    return { user_id, session_id };
  }

  // The page repeats its failed reads when this answers 200 again, so it must fail while the database is away.
  app.get('/health', async (context) => context.json({ name: 'zelu' }, (await database.is_reachable()) ? 200 : 503));
  app.get('/settings', (context) => context.json({ mailbox: mailbox_address(backend) }));

  app.post('/signup', async (context) => {
    const { email, password, data } = await body_of(context.req.raw, SignUpBody);
    return context.json(await sign_up(backend, { email, password, firm_name: data.firm_name }));
  });

  // One path for two operations: grant_type=refresh_token trades a token, and any other value, or
  // none, means a sign-in with a password. The choice comes first because the two bodies have
  // different schemas.
  app.post('/token', async (context) => {
    const caller = caller_address(backend, context);
    if (context.req.query('grant_type') === 'refresh_token') {
      const { refresh_token } = await body_of(context.req.raw, RefreshBody);
      return context.json(await refresh_session(backend, refresh_token, caller));
    }
    const { email, password } = await body_of(context.req.raw, PasswordBody);
    return context.json(await sign_in(backend, { email, caller }, password));
  });

  app.post('/verify', async (context) => {
    // The union takes the first schema that fits. A body with a token_hash is thus treated as a
    // link even if it also holds an address and a code, and those other keys are gone by the time
    // of the test below.
    const body = await body_of(context.req.raw, z.union([LinkBody, CodeBody]));
    if ('token_hash' in body) return context.json(await follow_link(backend, body.token_hash));
    const { email, token, password, firm_name } = body;
    const caller = caller_address(backend, context);
    return context.json(await confirm_address(backend, { email, caller }, { code: token, password, firm_name }));
  });

  // Tells the page about the link before the person agrees to anything; sending the same
  // token_hash to POST /verify is what follows it.
  app.post('/link', async (context) => {
    const { token_hash } = await body_of(context.req.raw, LinkBody);
    return context.json(await read_link(backend, token_hash));
  });

  app.post('/resend', async (context) => {
    const { email } = await body_of(context.req.raw, ResendBody);
    await resend_code(backend, email);
    return context.json({});
  });

  app.get('/user', async (context) => {
    const owner = await signed_in(context.req.raw);
    return context.json(await database.as_owner((tx) => read_user(tx, owner)));
  });

  app.put('/user', async (context) => {
    // The account to change comes from the token, never from the body.
    const owner = await signed_in(context.req.raw);
    const { password, current_password } = await body_of(context.req.raw, UserBody);
    const caller = caller_address(backend, context);
    if (password !== undefined) await set_password(backend, owner, { password, current_password }, caller);
    // Read after the change and in a transaction of its own, so the answer describes the account
    // as it stands now.
    return context.json(await database.as_owner((tx) => read_user(tx, owner)));
  });

  app.post('/logout', async (context) => {
    const { user_id, session_id } = await signed_in(context.req.raw);
    const scope = SCOPE.parse(context.req.query('scope'));
    // The session goes along with the scope because 'local' and 'others' mean something only
    // relative to the session that asks.
    await database.as_owner((tx) => end_sessions(tx, scope, user_id, session_id));
    return context.body(null, 204);
  });

  /** A link from an e-mail. It changes nothing yet: the page asks first, and mail programs open links too. */
  app.get('/verify', (context) => {
    // After the # the token stays in the browser and isn't sent with the request for the page.
    // URLSearchParams escapes it, so an odd value can't add parameters of its own.
    const arrival = new URLSearchParams({ type: 'invite', token_hash: context.req.query('token') ?? '' });
    // The redirect contains the token, so no cache may keep it.
    context.header('Cache-Control', 'no-store');
    return context.redirect(`/app/#${arrival}`, 303);
  });

  // Covers wrong methods as well as unknown paths: GET /token ends here. Throwing gives these
  // answers the same format as other refusals.
  app.all('/*', () => {
    throw new AuthError('not_found');
  });
  // An error that isn't an AuthError goes through refusal_of and is put under the same three keys,
  // so the client has one format to read.
  app.onError((error, context) => {
    if (error instanceof AuthError) return context.json(error.body, error.status);
    const refusal = refusal_of(error, context.req.path);
    return context.json({ code: refusal.status, error_code: refusal.code, msg: refusal.message }, refusal.status);
  });
  return app;
}
