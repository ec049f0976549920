import { PersistQueryClientProvider } from '@tanstack/react-query-persist-client';
import { Toast } from '#renderer/ui/toast.tsx';
import { Tooltip } from '#renderer/ui/tooltip.tsx';
import { PERSIST_OPTIONS, QUERY_CLIENT } from './query-client.ts';
import { SessionGate } from './session-gate.tsx';

/** The root of the application: what every screen stands in. */
export default function AppRoot() {
  return (
    <Tooltip.Provider>
      <Toast.Provider>
        <PersistQueryClientProvider client={QUERY_CLIENT} persistOptions={PERSIST_OPTIONS}>
          <SessionGate />
        </PersistQueryClientProvider>
        <Toast.Viewport />
      </Toast.Provider>
    </Tooltip.Provider>
  );
}
