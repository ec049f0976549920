import {
  type AuthError,
  isAuthRetryableFetchError,
  isAuthSessionMissingError,
  type Session,
} from '@supabase/supabase-js';
import { translate } from '#renderer/i18n/translate.ts';
import { API_ORIGIN } from './build-settings.ts';
import { backend_client } from './client.ts';
import { SESSION_KEY, session_storage } from './session-storage.ts';

export type FirmRole = 'admin' | 'membre';

/** Synchronous, because it is called inside authentication events, where the client must not be called. */
export function session_company_id(session: Session | null): string | null {
  const company_id: unknown = session?.user.app_metadata.company_id;
  return typeof company_id === 'string' && company_id !== '' ? company_id : null;
}

/** Set until a person who came by a link has chosen a password: "first" after an invitation, else "new". */
export type PasswordToChoose = 'first' | 'new' | null;

export function password_to_choose(session: Session | null): PasswordToChoose {
  const choice: unknown = session?.user.app_metadata['password_to_choose'];
  return choice === 'first' || choice === 'new' ? choice : null;
}

export async function sign_in_with_password(email: string, password: string): Promise<void> {
  const { error } = await backend_client.auth.signInWithPassword({ email, password });
  if (error) throw screen_error(error);
}

/** What the user typed before the code was asked for. */
export type TypedAccount = { password: string; firm_name?: string };

/** Sends `account` along with the code: a stranger may have signed up with the same address meanwhile. */
export async function verify_email_code(email: string, code: string, account?: TypedAccount): Promise<void> {
  const { error } = await backend_client.auth.verifyOtp({ email, token: code, type: 'signup', ...account });
  if (error) throw screen_error(error);
}

export async function resend_email_code(email: string): Promise<void> {
  const { error } = await backend_client.auth.resend({ email, type: 'signup' });
  if (error) throw screen_error(error);
}

/** The address of the page where the back end shows the e-mails that it keeps; null if it sends them out. */
export async function read_mailbox_address(): Promise<string | null> {
  const response = await fetch(`${API_ORIGIN}/auth/v1/settings`);
  const mailbox: unknown = response.ok ? (await response.json())?.mailbox : null;
  return typeof mailbox === 'string' && /^https?:\/\//.test(mailbox) ? mailbox : null;
}

/** Creates a firm. If the response has no session, the e-mail address must first be confirmed with a code. */
export async function sign_up_firm(
  email: string,
  password: string,
  firm_name: string,
): Promise<{ needs_confirmation: boolean }> {
  const { data, error } = await backend_client.auth.signUp({ email, password, options: { data: { firm_name } } });
  if (error) throw screen_error(error);
  return { needs_confirmation: data.session === null };
}

/** The message of its error is shown as it is. */
export async function set_invited_password(password: string): Promise<void> {
  // An earlier attempt may have stored it, and only its answer been lost: it is then asked for as the present password.
  const { error } = await backend_client.auth.updateUser({ password, current_password: password });
  if (!error) return;
  if (error.code === 'invalid_credentials') throw new Error(translate('app.auth.login.invalid_credentials'));
  // The invitation was revoked, or a password was chosen in another browser.
  if (isAuthSessionMissingError(error)) throw new Error(translate('app.session.link_expired'));
  throw isAuthRetryableFetchError(error) ? new Error(translate('app.invoke_errors.network_default')) : error;
}

/**
 * Signs out on this machine only. The session is cleared before the back end is called, so that sign-out works offline.
 * Fails if the back end could not be notified.
 */
export async function auth_sign_out(): Promise<void> {
  const access_token = stored_access_token();
  session_storage.removeItem(SESSION_KEY);
  await backend_client.auth.signOut({ scope: 'local' });
  if (!access_token) return;
  const { error } = await backend_client.auth.admin.signOut(access_token, 'local');
  if (error) throw error;
}

/** The member's role now, and not at the time of the sign-in; null for a user without a role. */
export async function get_role(): Promise<FirmRole | null> {
  const { data, error } = await backend_client.auth.getUser();
  if (error) throw error;
  const role: unknown = data.user.app_metadata.role;
  return role === 'admin' || role === 'membre' ? role : null;
}

export async function current_user_id(): Promise<string | null> {
  return (await read_current_session())?.user.id ?? null;
}

export async function read_current_session(): Promise<Session | null> {
  const { data } = await backend_client.auth.getSession();
  return data.session;
}

/** Screens identify failures by their message, which the client library leaves empty when there was no response. */
function screen_error(error: AuthError): Error {
  return isAuthRetryableFetchError(error) ? new Error('network failure', { cause: error }) : error;
}

/** For a call that can't wait for the client library. */
export function stored_access_token(): string | undefined {
  const session: unknown = JSON.parse(session_storage.getItem(SESSION_KEY) ?? 'null');
  if (typeof session !== 'object' || session === null || !('access_token' in session)) return undefined;
  return typeof session.access_token === 'string' ? session.access_token : undefined;
}
