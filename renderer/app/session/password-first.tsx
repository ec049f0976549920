import { type ReactNode, useContext } from 'react';
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { useSignOut } from '#renderer/shell/state/sign-out.tsx';
import { Button } from '#renderer/ui/button.tsx';
import { unsaved_input } from '#renderer/ui/unsaved-input.ts';
import { AcceptInvitePage } from './accept-invite-page.tsx';
import { PasswordChoiceContext } from './password-choice.ts';
import { PreSessionShell } from './pre-session-shell.tsx';
import { ScreensCover } from './screens-cover.tsx';

/**
 * The application, or until a person who came by a link has chosen a password, only the page where they do. Without the
 * password they couldn't come back. If they opened the link in another window, unsaved text stays under the page.
 */
export function PasswordFirst({ children }: { children: ReactNode }) {
  const t = useTranslate();
  const { sign_out, question } = useSignOut();
  const is_password_missing = useContext(PasswordChoiceContext) !== null;
  const is_covered = is_password_missing && unsaved_input() !== null;
  const page = (
    <main className="flex min-h-full flex-col justify-center">
      <AcceptInvitePage />
      <Button variant="tertiary" className="self-center" onClick={sign_out}>
        {t('core.user_menu.sign_out')}
      </Button>
      {question}
    </main>
  );
  return (
    <>
      {(!is_password_missing || is_covered) && children}
      {is_covered && (
        <ScreensCover slot="password-first" label={t('app.auth.accept_invite.new_password')}>
          {page}
        </ScreensCover>
      )}
      {is_password_missing && !is_covered && <PreSessionShell>{page}</PreSessionShell>}
    </>
  );
}
