import { type ReactNode, useContext } from 'react';
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { sign_out } from '#renderer/shell/frame/user-menu.tsx';
import { Button } from '#renderer/ui/button.tsx';
import { AcceptInvitePage } from './accept-invite-page.tsx';
import { PasswordChoiceContext } from './password-choice.ts';
import { PreSessionShell } from './pre-session-shell.tsx';

/**
 * The application, or until a person who came by a link has chosen a password, only the page where they do. Without the
 * password they couldn't come back.
 */
export function PasswordFirst({ children }: { children: ReactNode }) {
  const t = useTranslate();
  if (useContext(PasswordChoiceContext) === null) return children;
  return (
    <PreSessionShell>
      <main className="flex min-h-full flex-col justify-center">
        <AcceptInvitePage />
        <Button variant="tertiary" className="self-center" onClick={sign_out}>
          {t('core.user_menu.sign_out')}
        </Button>
      </main>
    </PreSessionShell>
  );
}
