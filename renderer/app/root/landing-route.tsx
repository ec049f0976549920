import { useTenantName } from '#renderer/app/clients/tenant-name.ts';
import { EmptyState } from '#renderer/ui/empty-state.tsx';
import { Icon } from '#renderer/ui/icons/icon.tsx';

/** Where a signed-in user arrives. */
export function LandingRoute() {
  const firm = useTenantName();
  return (
    <main className="flex min-h-full items-center justify-center">
      {firm && <EmptyState icon={Icon.Building} headingLevel="h1" title={firm} />}
    </main>
  );
}
