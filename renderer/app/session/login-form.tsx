/*
 * Signs a user in with an e-mail address and a password, and can remember the address for the next
 * visit. useSignIn runs the attempt and supplies its progress, error and warning, which the form
 * displays while its fields are disabled during the run. When the error says that the address
 * isn't confirmed, a button swaps the card for the code form, which receives the same address and
 * password. The sign-up button appears only if the caller passes a handler for it.
 */
import { type ReactNode, useCallback, useState } from 'react';
import { sign_in_with_password } from '#renderer/app/backend/auth.ts';
import { Message } from '#renderer/i18n/message.tsx';
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { Button } from '#renderer/ui/button.tsx';
import { Checkbox } from '#renderer/ui/checkbox.tsx';
import { InlineAlert } from '#renderer/ui/inline-alert.tsx';
import { Label } from '#renderer/ui/label.tsx';
import { AuthCard, AuthField, AuthHeader } from './auth-card.tsx';
import { is_email_not_confirmed, login_error_message } from './auth-messages.ts';
import { has_remembered_email, remember_email, remembered_email_or_empty } from './remembered-email.ts';
import { SelfHostNotice } from './self-host-notice.tsx';
import { useSignIn } from './use-sign-in.tsx';
import { VerifyCodeForm } from './verify-code-form.tsx';

export type LoginFormProps = {
  onSwitchToSignUp?: () => void;
  /** Something to know before signing in, such as why a link did not work. */
  notice?: ReactNode;
};

export function LoginForm({ onSwitchToSignUp, notice }: LoginFormProps) {
  const t = useTranslate();
  // The function itself is passed, not its result, so React calls it for the first render only and
  // later typing isn't overwritten.
  const [email, set_email] = useState(remembered_email_or_empty);
  const [password, set_password] = useState('');
  const [remembers, set_remembers] = useState(has_remembered_email);
  const [asks_code, set_asks_code] = useState(false);
  // Spaces around the address are dropped for signing in, remembering and the code form, while the
  // field keeps what was typed. The password is sent exactly as entered.
  const address = email.trim();

  const sign_in = useSignIn(
    address,
    useCallback(async () => {
      // Comes first so that an address is stored only after a successful sign-in: a failure throws
      // and leaves the remembered one as it was. With the box unticked, undefined is passed in
      // place of the address.
      await sign_in_with_password(address, password);
      remember_email(remembers ? address : undefined);
    }, [address, password, remembers]),
  );

  // This return has to come after the hooks, which React needs to run in the same order on every
  // render. LoginForm itself stays mounted meanwhile, so the address and password are still filled
  // in when the user comes back from the code form.
  if (asks_code)
    return <VerifyCodeForm email={address} account={{ password }} onSwitchToLogin={() => set_asks_code(false)} />;

  return (
    <AuthCard slot="login" onSubmit={sign_in.start} footer={<SelfHostNotice />}>
      <AuthHeader title="zelu">{t('app.auth.login.subtitle')}</AuthHeader>
      {notice}
      <AuthField
        id="login-email"
        label={t('app.auth.common.email')}
        type="email"
        name="email"
        autoComplete="email"
        required
        disabled={sign_in.is_running}
        value={email}
        onChange={(event) => set_email(event.target.value)}
      />
      <AuthField
        id="login-password"
        label={t('app.auth.common.password')}
        type="password"
        name="password"
        autoComplete="current-password"
        required
        disabled={sign_in.is_running}
        value={password}
        onChange={(event) => set_password(event.target.value)}
      />
      <div className="flex items-center gap-2">
        <Checkbox.Root
          id="login-remember"
          checked={remembers}
          disabled={sign_in.is_running}
          onCheckedChange={(checked) => set_remembers(checked === true)}
        />
        <Label.Root htmlFor="login-remember" className="font-normal">
          {t('app.auth.login.remember_email')}
        </Label.Root>
      </div>
      {sign_in.warning}
      {sign_in.error !== undefined && (
        <InlineAlert
          tone="error"
          slot="login-error"
          action={
            is_email_not_confirmed(sign_in.error) && (
              <Button data-slot="login-vers-code" onClick={() => set_asks_code(true)}>
                {t('app.auth.login.enter_code')}
              </Button>
            )
          }
        >
          <Message value={login_error_message(sign_in.error)} />
        </InlineAlert>
      )}
      <div className="flex flex-col gap-1">
        <Button type="submit" variant="primary" size="lg" disabled={sign_in.is_running}>
          {t(sign_in.is_running ? 'app.auth.login.pending' : 'app.auth.login.submit')}
        </Button>
        {onSwitchToSignUp && (
          <Button variant="tertiary" size="lg" disabled={sign_in.is_running} onClick={onSwitchToSignUp}>
            {t('app.auth.login.create_account')}
          </Button>
        )}
      </div>
      <p className="text-center text-small text-text-secondary">{t('app.auth.login.forgotten_password')}</p>
    </AuthCard>
  );
}
