import { Hono } from 'hono';
import { z } from 'zod';
import type { Backend } from '../http/backend.ts';
import { caller_address } from '../http/caller-address.ts';
import { read_json } from '../http/json-body.ts';
import { refusal_of } from '../http/refusals.ts';
import { AuthError } from './auth-error.ts';
import { accept_invitation } from './invitations.ts';
import { mailbox_address } from './mailbox.ts';
import { end_sessions, read_user, refresh_session, require_session, type SessionOwner } from './sessions.ts';
import { set_password } from './set-password.ts';
import { confirm_address, resend_code, sign_in, sign_up } from './sign-up.ts';

/** These routes need no sign-in, so their bodies are kept small. */
const AUTH_BODY_MAX_BYTES = 16_000;

const EMAIL = z
  .string()
  .trim()
  .toLowerCase()
  .max(254)
  .regex(/^[^@\s]+@[^@\s]+\.[^@\s]+$/);
/** Bounded, because hashing time grows with the length. */
const PASSWORD = z.string().max(1000);
const FIRM_NAME = z.string().trim().min(1).max(200);

const SignUpBody = z.object({
  email: EMAIL,
  password: PASSWORD,
  data: z.object({ firm_name: FIRM_NAME }),
});
const PasswordBody = z.object({ email: EMAIL, password: PASSWORD });
const RefreshBody = z.object({ refresh_token: z.string() });
const CodeBody = z.object({
  email: EMAIL,
  token: z.string(),
  type: z.enum(['signup', 'email']),
  password: PASSWORD.optional(),
  firm_name: FIRM_NAME.optional(),
});
const ResendBody = z.object({ email: EMAIL });
const UserBody = z.object({ password: PASSWORD.optional() });
const SCOPE = z.enum(['global', 'local', 'others']).catch('global');

/** `/auth/v1`: sign-up, sign-in and sign-out, in the format that the client library expects. */
export function auth_route(backend: Backend): Hono {
  const { database } = backend;
  const app = new Hono();

  async function body_of<S extends z.ZodType>(request: Request, schema: S): Promise<z.output<S>> {
    const parsed = schema.safeParse(await read_json(request, AUTH_BODY_MAX_BYTES));
    if (!parsed.success) throw new AuthError('validation_failed');
    return parsed.data;
  }
  async function signed_in(request: Request): Promise<SessionOwner> {
    const access = await backend.read_access(request.headers);
    if ('problem' in access) throw new AuthError(access.problem === 'missing' ? 'no_authorization' : 'bad_jwt');
    const { user_id, session_id } = access.member;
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
    const { email, token, password, firm_name } = await body_of(context.req.raw, CodeBody);
    const caller = caller_address(backend, context);
    return context.json(await confirm_address(backend, { email, caller }, { code: token, password, firm_name }));
  });

  app.post('/resend', async (context) => {
    const { email } = await body_of(context.req.raw, ResendBody);
    await resend_code(backend, email);
    return context.json({});
  });

  app.get('/user', async (context) => {
    const { user_id } = await signed_in(context.req.raw);
    return context.json(await database.as_owner((tx) => read_user(tx, user_id)));
  });

  app.put('/user', async (context) => {
    const owner = await signed_in(context.req.raw);
    const { password } = await body_of(context.req.raw, UserBody);
    if (password !== undefined) await set_password(backend, owner, password, caller_address(backend, context));
    return context.json(await database.as_owner((tx) => read_user(tx, owner.user_id)));
  });

  app.post('/logout', async (context) => {
    const { user_id, session_id } = await signed_in(context.req.raw);
    const scope = SCOPE.parse(context.req.query('scope'));
    await database.as_owner((tx) => end_sessions(tx, scope, user_id, session_id));
    return context.body(null, 204);
  });

  /** An invitation link redirects to the page, with a session or an error. */
  app.get('/verify', async (context) => {
    const session = await accept_invitation(backend, context.req.query('token') ?? '');
    context.header('Cache-Control', 'no-store');
    return context.redirect(`/app/#${new URLSearchParams(session ? arrival_of(session) : REFUSED_LINK)}`, 303);
  });

  app.all('/*', () => {
    throw new AuthError('not_found');
  });
  app.onError((error, context) => {
    if (error instanceof AuthError) return context.json(error.body, error.status);
    const refusal = refusal_of(error, context.req.path);
    return context.json({ code: refusal.status, error_code: refusal.code, msg: refusal.message }, refusal.status);
  });
  return app;
}

type Session = Awaited<ReturnType<typeof sign_in>>;

function arrival_of(session: Session): Record<string, string> {
  const { access_token, refresh_token, expires_in, expires_at, token_type } = session;
  const times = { expires_in: String(expires_in), expires_at: String(expires_at) };
  return { access_token, refresh_token, ...times, token_type, type: 'invite' };
}

const REFUSED_LINK = {
  error: 'access_denied',
  error_code: 'otp_expired',
  error_description: 'Ce lien d’invitation a expiré ou a déjà servi. Demandez-en un nouveau à votre cabinet.',
};
