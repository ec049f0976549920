import { createContext, useContext, useEffect, useRef } from 'react';

/** "polite" waits until the screen reader has finished, "assertive" interrupts it. */
export type AnnouncePoliteness = 'polite' | 'assertive';
export type Announce = (message: string, politeness?: AnnouncePoliteness) => void;

/** Announces a text to screen readers; does nothing outside a provider. */
export const AnnouncerContext = createContext<Announce>(() => {});

export function useAnnouncer(): Announce {
  return useContext(AnnouncerContext);
}

/** Announces each new text once; an empty one is only remembered. */
export function useAnnounceOnChange(
  message: string,
  politeness: AnnouncePoliteness = 'polite',
  announce_first = false,
): void {
  const announce = useAnnouncer();
  const last_message = useRef(announce_first ? '' : message);

  useEffect(() => {
    if (message !== '' && message !== last_message.current) announce(message, politeness);
    last_message.current = message;
  }, [message, politeness, announce]);
}
