import { stored_access_token } from './auth.ts';
import { backend_client } from './client.ts';
import { SESSION_KEY, session_storage } from './session-storage.ts';

const LOOK_AGAIN_MS = 500;

/** Whoever is signed in by now, also if another window has just changed it. */
export function stored_user_id(): string | null {
  const session: unknown = JSON.parse(session_storage.getItem(SESSION_KEY) ?? 'null');
  return Object(Object(session).user).id ?? null;
}

/** Waits while zelu asks this user for the password: a call would be refused, or made for somebody else. */
export async function wait_for_session(user_id: string | null, is_over: () => boolean): Promise<void> {
  while (user_id !== null && !is_over() && stored_user_id() !== user_id) {
    await new Promise((resolve) => setTimeout(resolve, LOOK_AGAIN_MS));
  }
}

/** Whether a call that was refused was made in a session that has ended. Without one, it was sent between two sessions. */
export async function has_session_ended(access_token: string | undefined): Promise<boolean> {
  // The page notices by this if the session was ended from elsewhere.
  await backend_client.auth.getUser();
  return stored_access_token() !== access_token;
}
