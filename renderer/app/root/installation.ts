import type { AuthChangeEvent, Session, SupabaseClient } from '@supabase/supabase-js';
import type { InstallationDeclaration } from '#contract/firm/installation-and-switches.ts';
import { STANDARD_UUID_FORM } from '#contract/kit/uuid-form.ts';
import { APP_VERSION } from '#renderer/app/backend/build-settings.ts';
import { VOCABULARY_VERSION } from '#renderer/app/backend/vocabulary-rules.ts';
import { read_invoke_error_body } from '#renderer/app/errors/invoke-errors.ts';

export const INSTALLATION_ID_KEY = 'zelu.installation_id';

const VERSION = /^\d{1,9}\.\d{1,9}\.\d{1,9}(-[A-Za-z0-9.-]{1,40})?(\+[A-Za-z0-9.-]{1,40})?$/;
const DECLARING_EVENTS: readonly AuthChangeEvent[] = ['INITIAL_SESSION', 'SIGNED_IN', 'TOKEN_REFRESHED'];
/** The procedure doesn't exist on the back end: don't retry before the next sign-in. */
const MISSING_PROCEDURE = 'PGRST202';

let id_of_this_page: string | undefined;

/** Identifies this browser profile or desktop installation; lasts as long as the page when nothing can be stored. */
export function installation_id(): string {
  try {
    const stored = window.localStorage.getItem(INSTALLATION_ID_KEY);
    if (stored && STANDARD_UUID_FORM.test(stored)) return stored;
    const drawn = id_of_this_page ?? crypto.randomUUID();
    window.localStorage.setItem(INSTALLATION_ID_KEY, drawn);
    return drawn;
  } catch {
    id_of_this_page ??= crypto.randomUUID();
    return id_of_this_page;
  }
}

export function installation_platform(): InstallationDeclaration['platform'] {
  return window.messageBridge ? 'desktop' : 'web';
}

/** Resolves to the error that the call reported; rejects when the body or the answer breaks its contract. */
export async function declare_installation(
  client: SupabaseClient,
  body: InstallationDeclaration,
): Promise<{ error: unknown }> {
  // Imported lazily, to keep the contracts out of the sign-in bundle.
  const { INSTALLATION_DECLARE_CALL: call } = await import('#contract/firm/installation-and-switches.ts');
  const { data, error } = await client.functions.invoke(call.path, { body: call.request.parse(body) });
  if (!error) call.response.parse(data);
  return { error: error ?? undefined };
}

/** Tells the back end, once for each access token, which version and platform the member uses. */
export function start_installation_declaration(client: SupabaseClient, version = APP_VERSION): () => void {
  const is_local_browser =
    installation_platform() === 'web' && ['localhost', '127.0.0.1'].includes(window.location.hostname);
  if (is_local_browser) return () => {};
  if (version.length > 100 || !VERSION.test(version)) {
    console.warn("app-installation: version de l'application invalide.");
    return () => {};
  }

  const watcher = new DeclarationWatcher(client, version);
  const { data } = client.auth.onAuthStateChange((event, session) => watcher.follow(event, session));
  return () => {
    watcher.stop();
    data.subscription.unsubscribe();
  };
}

class DeclarationWatcher {
  private readonly client: SupabaseClient;
  private readonly version: string;
  private declared_token: string | undefined;
  private latest_token: string | undefined;
  /** The tokens being declared, each with the generation that started it. */
  private readonly in_flight = new Map<string, number>();
  /** Incremented at each sign-out, so that late responses can be ignored. */
  private generation = 0;
  private is_stopped = false;
  private is_disabled = false;

  constructor(client: SupabaseClient, version: string) {
    this.client = client;
    this.version = version;
  }

  stop(): void {
    this.is_stopped = true;
  }

  follow(event: AuthChangeEvent, session: Session | null): void {
    if (this.is_stopped) return;
    if (event === 'SIGNED_OUT') {
      this.forget();
      return;
    }
    if (!DECLARING_EVENTS.includes(event) || !session) return;
    if (event === 'SIGNED_IN') this.is_disabled = false;
    if (this.is_disabled) return;

    const token = session.access_token;
    this.latest_token = token;
    if (token === this.declared_token || this.in_flight.get(token) === this.generation) return;
    const { generation } = this;
    this.in_flight.set(token, generation);
    // The client library must not be called from inside its own event handler.
    setTimeout(() => void this.declare(token, generation), 0);
  }

  private forget(): void {
    this.generation += 1;
    this.in_flight.clear();
    this.declared_token = undefined;
    this.latest_token = undefined;
    this.is_disabled = false;
  }

  private async declare(token: string, generation: number): Promise<void> {
    let body: InstallationDeclaration | undefined;
    try {
      if (this.is_stopped || generation !== this.generation) return;
      body = {
        installation_id: installation_id(),
        app_version: this.version,
        platform: installation_platform(),
        vocabulary_version: VOCABULARY_VERSION,
      };
      const { error } = await declare_installation(this.client, body);
      const code = error ? await error_code(error) : undefined;
      if (generation !== this.generation || token !== this.latest_token) return;
      if (!error) this.declared_token = token;
      else if (code === MISSING_PROCEDURE) this.is_disabled = true;
      else console.warn('app-installation: déclaration non enregistrée', code);
    } catch {
      console.warn(`app-installation: déclaration non enregistrée${body ? ' (réseau)' : ''}.`);
    } finally {
      if (this.in_flight.get(token) === generation) this.in_flight.delete(token);
    }
  }
}

/** The code that the error carries itself, or that the back end wrote into its answer. */
async function error_code(error: unknown): Promise<unknown> {
  const { code } = (await read_invoke_error_body(error)) ?? {};
  return code ?? (typeof error === 'object' && error !== null && 'code' in error ? error.code : undefined);
}
