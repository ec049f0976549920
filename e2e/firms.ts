import { createClient, type SupabaseClient } from '@supabase/supabase-js';
import { read_emails } from '#backend/auth/mailbox.ts';

export const PASSWORD = 'Motdepasse-2026';

/** The client library as the page uses it, without anything that outlives the test. */
export function make_client(origin: string): SupabaseClient {
  return createClient(origin, 'zelu-local', {
    auth: { persistSession: false, autoRefreshToken: false, detectSessionInUrl: false },
    realtime: { transport: class {} as never },
  });
}

/** The origin and data folder of a back end, in this process or another. */
type Reachable = { origin: string; data_folder: string };

/** The newest e-mail to an address. */
export function last_email(backend: Reachable, email: string) {
  const message = read_emails(backend.data_folder).find(({ to }) => to === email);
  if (!message) throw new Error(`no e-mail for ${email}`);
  return message;
}

/** Creates a firm and returns its administrator's signed-in client. */
export async function open_firm(backend: Reachable, firm_name: string, email: string): Promise<SupabaseClient> {
  const client = make_client(backend.origin);
  const signed_up = await client.auth.signUp({ email, password: PASSWORD, options: { data: { firm_name } } });
  if (signed_up.error) throw signed_up.error;
  const token = last_email(backend, email).code ?? '';
  const confirmed = await client.auth.verifyOtp({ email, token, type: 'signup' });
  if (confirmed.error) throw confirmed.error;
  return client;
}

/** Follows the link of the newest e-mail to an address, and agrees to sign in. */
export async function follow_link(backend: Reachable, email: string): Promise<SupabaseClient> {
  const token_hash = new URL(last_email(backend, email).link ?? '').searchParams.get('token') ?? '';
  const client = make_client(backend.origin);
  const { error } = await client.auth.verifyOtp({ type: 'invite', token_hash });
  if (error) throw error;
  return client;
}

/** Invites an ordinary member and returns their signed-in client. */
export async function join_firm(backend: Reachable, admin: SupabaseClient, email: string): Promise<SupabaseClient> {
  const invited = await admin.functions.invoke('invite-user', { body: { email, role: 'membre' } });
  if (invited.error) throw invited.error;
  const client = await follow_link(backend, email);
  const { error } = await client.auth.updateUser({ password: PASSWORD });
  if (error) throw error;
  return client;
}
