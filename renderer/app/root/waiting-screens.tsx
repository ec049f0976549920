import { useSyncExternalStore } from 'react';
import { block_cache_writes, purge_persisted_cache } from '#renderer/app/backend/cache-persister.ts';
import { LoginForm } from '#renderer/app/session/login-form.tsx';
import { ScreensCover } from '#renderer/app/session/screens-cover.tsx';
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { InlineAlert } from '#renderer/ui/inline-alert.tsx';
import { QUERY_CLIENT, QUERY_PERSISTER } from './query-client.ts';

/** The address of the user whose screens wait, unseen, because they hold unsaved text. */
let waiting_for: string | null = null;
const listeners = new Set<() => void>();

function wait_for(email: string | null) {
  waiting_for = email;
  for (const listener of listeners) listener();
}

/** Nothing of the signed-out user stays on disk. */
export function keep_screens_waiting(email: string): void {
  block_cache_writes();
  Promise.resolve(QUERY_PERSISTER.removeClient()).catch((error: unknown) => {
    console.warn('The stored cache was not removed', error);
  });
  wait_for(email);
}

/** Somebody has signed in. The same user finds the screens again, and their data is read anew. */
export function end_waiting(is_same_user: boolean): void {
  if (waiting_for === null) return;
  wait_for(null);
  if (!is_same_user) return;
  purge_persisted_cache(QUERY_PERSISTER).catch((error: unknown) => console.warn('The cache was not purged', error));
  void QUERY_CLIENT.invalidateQueries();
}

function subscribe(listener: () => void) {
  listeners.add(listener);
  return () => void listeners.delete(listener);
}

/** Covers the screens of a signed-out user who has unsaved text, until somebody signs in. */
export function WaitingScreensCover() {
  const email = useSyncExternalStore(subscribe, () => waiting_for);
  return email !== null && <Cover email={email} />;
}

function Cover({ email }: { email: string }) {
  const t = useTranslate();
  return (
    <ScreensCover slot="waiting-screens" label={t('app.auth.login.submit')}>
      <LoginForm
        notice={
          <InlineAlert tone="warning" slot="waiting-text">
            {t('app.session.text_waits', { email })}
          </InlineAlert>
        }
      />
    </ScreensCover>
  );
}
