import { createContext, type ReactNode } from 'react';

/** Whether the tables below spread the available width over their columns. */
export const AdaptiveWidthsContext = createContext(false);

export function AdaptiveWidthsProvider({ active = true, children }: { active?: boolean; children?: ReactNode }) {
  return <AdaptiveWidthsContext value={active}>{children}</AdaptiveWidthsContext>;
}
