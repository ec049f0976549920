/*
 * Collects a firm name, an address and a password typed twice, then creates the firm. The call
 * runs through useSignIn, so a first submit may end in a warning about other windows, and a second
 * one goes ahead. If the back end wants the address confirmed, the same component shows the code
 * form in place of the fields and hands it the password and firm name, which it still holds in
 * state.
 */
import { useCallback, useState } from 'react';
import { sign_up_firm } from '#renderer/app/backend/auth.ts';
import { Message } from '#renderer/i18n/message.tsx';
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { Button } from '#renderer/ui/button.tsx';
import { InlineAlert } from '#renderer/ui/inline-alert.tsx';
import { AuthCard, AuthField, AuthHeader } from './auth-card.tsx';
import { signup_error_message } from './auth-messages.ts';
import { password_is_valid } from './password-checks.ts';
import { PasswordRulesList } from './password-rules.tsx';
import { SelfHostNotice } from './self-host-notice.tsx';
import { useSignIn } from './use-sign-in.tsx';
import { VerifyCodeForm } from './verify-code-form.tsx';

/** The back end refuses longer ones without saying why. */
const FIRM_NAME_MAX = 200;
const EMAIL_MAX = 254;

/**
 * Without onSwitchToLogin, neither this form nor the code form shows a way back to sign-in.
 */
export type SignUpFormProps = { onSwitchToLogin?: () => void };

/** The form that creates a firm. */
export function SignUpForm({ onSwitchToLogin }: SignUpFormProps) {
  const t = useTranslate();
  const [firm_name, set_firm_name] = useState('');
  const [email, set_email] = useState('');
  const [password, set_password] = useState('');
  const [confirmation, set_confirmation] = useState('');
  // Nothing here sets this back to false, so the fields return only when the component is mounted
  // afresh.
  const [needs_code, set_needs_code] = useState(false);

  // The trimmed values are the ones checked, sent and handed to the code form, while the inputs
  // keep what was typed. The password isn't trimmed, because spaces may be part of it.
  const firm = firm_name.trim();
  const address = email.trim();
  // An empty confirmation isn't yet a mismatch, so the alert stays away until typing starts there.
  // With the password "abcd", it shows at "abc" and goes at "abcd".
  const differs = confirmation !== '' && confirmation !== password;
  const is_complete = firm !== '' && address !== '' && password_is_valid(password) && confirmation === password;

  // The warning belongs to one address: if the address changes after it, other windows are asked
  // again. The callback has to list all three values, or it would send those of an earlier render.
  const sign_up = useSignIn(
    address,
    useCallback(async () => {
      // If this throws, the next line isn't reached and useOperation keeps the error for the alert
      // below.
      const { needs_confirmation } = await sign_up_firm(address, password, firm);
      set_needs_code(needs_confirmation);
    }, [address, password, firm]),
  );

  // This return must stay below the hooks, since React needs the same ones to run in each render.
  if (needs_code)
    return <VerifyCodeForm email={address} account={{ password, firm_name: firm }} onSwitchToLogin={onSwitchToLogin} />;

  const field = { required: true, disabled: sign_up.is_running };
  return (
    <AuthCard slot="signup" onSubmit={() => is_complete && sign_up.start()} footer={<SelfHostNotice />}>
      <AuthHeader title={t('app.auth.signup.title')}>{t('app.auth.signup.subtitle')}</AuthHeader>
      <AuthField
        {...field}
        id="signup-company"
        label={t('app.auth.signup.firm_name')}
        name="organization"
        autoComplete="organization"
        maxLength={FIRM_NAME_MAX}
        value={firm_name}
        onChange={(event) => set_firm_name(event.target.value)}
      />
      <AuthField
        {...field}
        id="signup-email"
        label={t('app.auth.common.email')}
        type="email"
        name="email"
        autoComplete="email"
        maxLength={EMAIL_MAX}
        value={email}
        onChange={(event) => set_email(event.target.value)}
      />
      <AuthField
        {...field}
        id="signup-password"
        label={t('app.auth.common.password')}
        type="password"
        name="new-password"
        autoComplete="new-password"
        aria-describedby="signup-password-hint"
        value={password}
        onChange={(event) => set_password(event.target.value)}
        help={<PasswordRulesList id="signup-password-hint" value={password} />}
      />
      <AuthField
        {...field}
        id="signup-confirm"
        label={t('app.auth.common.confirm_password')}
        type="password"
        name="confirm-password"
        autoComplete="new-password"
        value={confirmation}
        onChange={(event) => set_confirmation(event.target.value)}
        help={
          differs && (
            <InlineAlert tone="error" slot="signup-mismatch" className="mt-1">
              {t('app.auth.signup.mismatch')}
            </InlineAlert>
          )
        }
      />
      {sign_up.warning}
      {sign_up.error !== undefined && (
        <InlineAlert tone="error" slot="signup-error">
          <Message value={signup_error_message(sign_up.error)} />
        </InlineAlert>
      )}
      <div className="flex flex-col gap-1">
        <Button type="submit" variant="primary" size="lg" disabled={!is_complete || sign_up.is_running}>
          {t(sign_up.is_running ? 'app.auth.signup.pending' : 'app.auth.signup.submit')}
        </Button>
        {onSwitchToLogin && (
          <Button variant="tertiary" size="lg" disabled={sign_up.is_running} onClick={onSwitchToLogin}>
            {t('app.auth.signup.already_registered')}
          </Button>
        )}
      </div>
    </AuthCard>
  );
}
