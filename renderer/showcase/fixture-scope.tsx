import { type QueryClient, QueryClientProvider } from '@tanstack/react-query';
import type { ReactNode } from 'react';
import { CompanyIdProvider } from '#renderer/app/backend/company-id.tsx';

type FixtureScopeProps = { client: QueryClient; company_id: string; children: ReactNode };

/** Gives real screens a query cache and a made-up firm, in place of those of a signed-in user. */
export function FixtureScope({ client, company_id, children }: FixtureScopeProps) {
  return (
    <QueryClientProvider client={client}>
      <CompanyIdProvider company_id={company_id}>{children}</CompanyIdProvider>
    </QueryClientProvider>
  );
}
