import { createContext, useContext, useLayoutEffect } from 'react';

/** Given by a virtual list: keeps the line with this key mounted until the returned function is called. */
export const KeepLineContext = createContext<((line_key: string) => () => void) | null>(null);

export const LineKeyContext = createContext('');

/** While it is mounted, a virtual list keeps the line around it mounted too, however far the user scrolls. */
export function KeepLine() {
  const keep = useContext(KeepLineContext);
  const line_key = useContext(LineKeyContext);
  useLayoutEffect(() => keep?.(line_key), [keep, line_key]);
  return null;
}
