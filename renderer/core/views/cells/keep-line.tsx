import { createContext, useContext, useLayoutEffect } from 'react';

/** Given by a virtual list: keeps the line with this key mounted until the returned function is called. */
export const KeepLineContext = createContext<((line_key: string) => () => void) | null>(null);

/** A text that is being typed or saved, or one that was refused and that the user has left as it is. */
export type HeldInput = 'active' | 'refused';

/** Given by a table: keeps the row of this line, even if it leaves the list, until the returned function is called. */
export const HoldRowContext = createContext<((line_key: string, input: HeldInput) => () => void) | null>(null);

export const LineKeyContext = createContext('');

/**
 * While it is mounted, a virtual list keeps the line around it mounted too, however far the user scrolls. With `input`, a
 * table does so even after the row has left the list.
 */
export function KeepLine({ input }: { input?: HeldInput }) {
  const keep = useContext(KeepLineContext);
  const hold = useContext(HoldRowContext);
  const line_key = useContext(LineKeyContext);
  useLayoutEffect(() => keep?.(line_key), [keep, line_key]);
  useLayoutEffect(() => (input ? hold?.(line_key, input) : undefined), [input, hold, line_key]);
  return null;
}
