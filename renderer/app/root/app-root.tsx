/*
 * Nests the session gate and the waiting-screens cover inside the query provider, so that both
 * share `QUERY_CLIENT` and its persisted cache, with `AppProviders` around the whole.
 */
import { PersistQueryClientProvider } from '@tanstack/react-query-persist-client';
import { AppProviders } from './providers.tsx';
import { PERSIST_OPTIONS, QUERY_CLIENT } from './query-client.ts';
import { SessionGate } from './session-gate.tsx';
import { WaitingScreensCover } from './waiting-screens.tsx';

/** The root component of the application. */
export default function AppRoot() {
  return (
    <AppProviders>
      <PersistQueryClientProvider client={QUERY_CLIENT} persistOptions={PERSIST_OPTIONS}>
        <SessionGate />
        <WaitingScreensCover />
      </PersistQueryClientProvider>
    </AppProviders>
  );
}
