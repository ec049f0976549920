import { type ReactNode, useEffect, useState } from 'react';
import { type ViewStateIdentity, ViewStateIdentityContext } from '#renderer/core/views/saved/view-state.ts';

/**
 * Makes the tables below remember their view state under a made-up user, for this visit only. The stored identity of
 * the real user is never touched, so it is intact however the window ends.
 */
export function FixtureIdentity({ identity, children }: { identity: ViewStateIdentity; children: ReactNode }) {
  // Before the first table reads them: a window that was killed has left its states behind.
  useState(() => forget_view_states(identity));
  useEffect(() => {
    const forget = () => forget_view_states(identity);
    window.addEventListener('pagehide', forget);
    return () => {
      window.removeEventListener('pagehide', forget);
      forget();
    };
  }, [identity]);
  return <ViewStateIdentityContext value={identity}>{children}</ViewStateIdentityContext>;
}

function forget_view_states({ company_id }: ViewStateIdentity): void {
  try {
    for (const key of Object.keys(localStorage)) if (key.includes(company_id)) localStorage.removeItem(key);
  } catch {
    // A blocked storage holds none.
  }
}
