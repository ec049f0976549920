import { QueryClientProvider } from '@tanstack/react-query';
import { createContext, type ReactNode, Suspense, use } from 'react';
import { createMemoryRouter, RouterProvider } from 'react-router';
import { onTestFinished } from 'vitest';
import { render } from 'vitest-browser-react';
import type { FirmRole } from '#renderer/app/backend/auth.ts';
import { write_cache_identity } from '#renderer/app/backend/cache-identity.ts';
import { CompanyIdProvider } from '#renderer/app/backend/company-id.tsx';
import { SESSION_KEY } from '#renderer/app/backend/session-storage.ts';
import { AppProviders } from '#renderer/app/root/providers.tsx';
import { QUERY_CLIENT } from '#renderer/app/root/query-client.ts';
import { SignedInProviders } from '#renderer/app/root/signed-in-providers.tsx';
import { open_firm, type TestFirm } from './test-firm.ts';

export type RenderScreenOptions = {
  /** Who is signed in; the administrator by default. */
  as?: FirmRole;
  /** A firm that the test has opened and seeded; a new, empty one by default. */
  firm?: TestFirm;
  /** The router's first address. */
  path?: string;
};

const ScreenContext = createContext<ReactNode>(null);

// A failed read is tried again as in the application, but without the pause.
QUERY_CLIENT.setDefaultOptions({ queries: { ...QUERY_CLIENT.getDefaultOptions().queries, retryDelay: 0 } });

/** Renders a component as the application does: signed in against the real back end, inside all providers. */
export async function render_screen(ui: ReactNode, { as = 'admin', path = '/', ...given }: RenderScreenOptions = {}) {
  const firm = given.firm ?? (await open_firm());
  if (given.firm || as !== 'admin') await firm.sign_in(as);
  QUERY_CLIENT.clear();
  write_cache_identity({ user_id: firm[as].user_id, company_id: firm.company_id });

  const router = createMemoryRouter([{ path: '*', element: <Screen /> }], { initialEntries: [path] });
  const wrapper = ({ children }: { children: ReactNode }) => (
    <AppProviders>
      <QueryClientProvider client={QUERY_CLIENT}>
        <CompanyIdProvider company_id={firm.company_id}>
          <ScreenContext value={children}>
            <RouterProvider router={router} />
          </ScreenContext>
        </CompanyIdProvider>
      </QueryClientProvider>
    </AppProviders>
  );
  const screen = await render(ui, { wrapper });
  onTestFinished(async () => {
    await screen.unmount();
    for (const key of Object.keys(localStorage)) if (key !== SESSION_KEY) localStorage.removeItem(key);
    sessionStorage.clear();
  });
  return { ...screen, firm, router };
}

/** The routes are fixed, so the component under test arrives by context: `rerender` keeps its state. */
function Screen() {
  return (
    <SignedInProviders>
      <Suspense>{use(ScreenContext)}</Suspense>
    </SignedInProviders>
  );
}
