import { type ReactNode, useCallback, useState } from 'react';
import { type Announce, AnnouncerContext } from '#renderer/ui/announcer.ts';

const EMPTY_ANNOUNCEMENT = { text: '', nonce: 0 };

/** The live regions through which screens speak to screen readers. */
export function LiveAnnouncer({ children }: { children: ReactNode }) {
  const [{ polite, assertive }, set_announcements] = useState({
    polite: EMPTY_ANNOUNCEMENT,
    assertive: EMPTY_ANNOUNCEMENT,
  });
  const announce = useCallback<Announce>((text, politeness = 'polite') => {
    set_announcements((last) => ({ ...last, [politeness]: { text, nonce: last[politeness].nonce + 1 } }));
  }, []);

  // The nonce recreates the inner element, so that the same text announced twice is read twice.
  return (
    <AnnouncerContext value={announce}>
      {children}
      <div data-slot="live-polite" role="status" aria-live="polite" aria-atomic="true" className="sr-only">
        <span key={polite.nonce}>{polite.text}</span>
      </div>
      <div data-slot="live-assertive" role="alert" aria-live="assertive" aria-atomic="true" className="sr-only">
        <span key={assertive.nonce}>{assertive.text}</span>
      </div>
    </AnnouncerContext>
  );
}
