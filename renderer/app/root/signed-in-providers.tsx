import type { ReactNode } from 'react';
import { useCompanyId } from '#renderer/app/backend/company-id.tsx';
import { EntityNatureLabelsProvider } from '#renderer/core/entities/nature-labels.tsx';
import { ShellProvider } from '#renderer/shell/state/shell-provider.tsx';

/**
 * The providers of the signed-in screens, inside the query cache, the firm's id and the router. Add a new provider
 * here, so that the application and `render_screen` both get it.
 */
export function SignedInProviders({ children }: { children: ReactNode }) {
  return (
    // Keyed by firm, so that no tab of one firm stays open in another.
    <ShellProvider key={useCompanyId()}>
      <EntityNatureLabelsProvider>{children}</EntityNatureLabelsProvider>
    </ShellProvider>
  );
}
