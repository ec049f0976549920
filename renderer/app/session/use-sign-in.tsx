import { type ReactNode, useCallback, useState } from 'react';
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { InlineAlert } from '#renderer/ui/inline-alert.tsx';
import { is_work_unsaved_elsewhere } from '#renderer/ui/unsaved-elsewhere.ts';
import { type Operation, useOperation } from './use-operation.ts';

/**
 * The operation that signs somebody in. Other windows may hold what the last user hasn't saved, and drop it for anybody else:
 * the first attempt then only says so, in `warning`.
 */
export function useSignIn(email: string, sign_in: () => Promise<void>): Operation & { warning: ReactNode } {
  const t = useTranslate();
  const [warned, set_warned] = useState<string | null>(null);
  const operation = useOperation(
    useCallback(async () => {
      if (warned !== email && (await is_work_unsaved_elsewhere(email))) set_warned(email);
      else await sign_in();
    }, [warned, email, sign_in]),
  );
  const warning = warned === email && (
    <InlineAlert tone="warning" slot="sign-in-unsaved">
      {t('app.auth.login.unsaved_elsewhere')}
    </InlineAlert>
  );
  return { ...operation, warning };
}
