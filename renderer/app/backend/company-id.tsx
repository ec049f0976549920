import { createContext, type ReactNode, useContext } from 'react';

/** Undefined without a provider, null when the session carries no firm. */
export const CompanyIdContext = createContext<string | null | undefined>(undefined);

export type CompanyIdProviderProps = { company_id: string | null; children: ReactNode };

/** Gives the firm of the signed-in user to everything below it. */
export function CompanyIdProvider({ company_id, children }: CompanyIdProviderProps) {
  return <CompanyIdContext value={company_id}>{children}</CompanyIdContext>;
}

/** The firm's id. Throws outside a provider, and for a session without a firm. */
export function useCompanyId(): string {
  const company_id = useContext(CompanyIdContext);
  if (!company_id) {
    throw new Error('useCompanyId doit être utilisé sous <CompanyIdProvider> (contexte tenant non seedé).');
  }
  return company_id;
}

/** For components that also render outside the signed-in application. */
export function useOptionalCompanyId(): string | null {
  return useContext(CompanyIdContext) ?? null;
}
