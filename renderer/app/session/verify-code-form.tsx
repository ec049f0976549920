/*
 * Asks for the code sent by email and confirms the address with it. Verifying goes through
 * useSignIn and resending through useOperation, so each has its own progress and error, and
 * starting one clears the result of the other. The form also remembers whether an answer was ever
 * lost, because a code that is refused after that may already have done its work.
 */
import { useCallback, useRef, useState } from 'react';
import {
  resend_email_code,
  sign_in_with_password,
  type TypedAccount,
  verify_email_code,
} from '#renderer/app/backend/auth.ts';
import { Message } from '#renderer/i18n/message.tsx';
import { describe_message } from '#renderer/i18n/translate.ts';
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { Button } from '#renderer/ui/button.tsx';
import { InlineAlert } from '#renderer/ui/inline-alert.tsx';
import { AuthCard, AuthField, AuthHeader } from './auth-card.tsx';
import { is_unreachable, verify_code_error_message } from './auth-messages.ts';
import { MailboxNotice } from './mailbox-notice.tsx';
import { useOperation } from './use-operation.ts';
import { useSignIn } from './use-sign-in.tsx';

export const OTP_CODE_LENGTH = 6;
const SENT_TO = describe_message('app.auth.verify_code.sent_to', { count: String(OTP_CODE_LENGTH) });

/**
 * Only a caller that has just taken the password can pass an account. Without one there is nothing
 * to sign in with after a lost answer, and the refusal is shown as it is.
 */
export type VerifyCodeFormProps = { email: string; account?: TypedAccount; onSwitchToLogin?: () => void };

/** Keeps the digits of the input, up to the length of a code. */
function code_digits(typed: string): string {
  // Other characters go before the cut, so separators in a pasted code cost no digits: "12 34-567"
  // becomes "123456".
  return typed.replace(/[^0-9]/g, '').slice(0, OTP_CODE_LENGTH);
}

export function VerifyCodeForm({ email, account, onSwitchToLogin }: VerifyCodeFormProps) {
  const t = useTranslate();
  const [code, set_code] = useState('');
  // A ref, since no render depends on it and the callback must read the latest value. It is never
  // reset, so it still counts after a new code has been requested.
  const is_unanswered = useRef(false);
  const verify = useSignIn(
    email,
    useCallback(async () => {
      try {
        await verify_email_code(email, code, account);
      } catch (error) {
        if (is_unreachable(error)) is_unanswered.current = true;
        // Three cases are thrown on: no answer this time, no answer lost earlier, or no account.
        // Otherwise, say when the first try got no answer and the second was refused, the password
        // is tried. If that fails too, the refusal of the code is reported, as it concerns what
        // the person typed, unless the server couldn't be reached.
        if (is_unreachable(error) || !is_unanswered.current || !account) throw error;
        // The code may have been accepted before, and only the answer lost: the account is then open.
        await sign_in_with_password(email, account.password).catch((failure: unknown) =>
          Promise.reject(is_unreachable(failure) ? failure : error),
        );
      }
    }, [email, code, account]),
  );
  // Sending a code signs nobody in, so other windows needn't be asked first.
  const resend = useOperation(useCallback(() => resend_email_code(email), [email]));
  const is_complete = code.length === OTP_CODE_LENGTH;

  function submit() {
    if (!is_complete) return;
    resend.forget();
    // The promise can be dropped because start catches the failure and keeps it in error.
    void verify.start();
  }
  function ask_again() {
    // This clears the error but not the warning, which useSignIn holds separately, so the next
    // submit for this address doesn't ask other windows again.
    verify.forget();
    void resend.start();
  }

  return (
    <AuthCard slot="verify-code" onSubmit={submit}>
      <AuthHeader title={t('app.auth.verify_code.title')}>
        <Message value={SENT_TO} parametres={{ email: <strong className="wrap-anywhere">{email}</strong> }} />
      </AuthHeader>
      <MailboxNotice />
      <AuthField
        id="verify-code-input"
        label={t('app.auth.verify_code.code')}
        required_mark
        name="one-time-code"
        autoComplete="one-time-code"
        inputMode="numeric"
        pattern="[0-9]*"
        required
        autoFocus
        disabled={verify.is_running}
        value={code}
        onChange={(event) => set_code(code_digits(event.target.value))}
        aria-describedby="verify-code-aide"
        className="text-center font-mono text-h3 tracking-[0.3em]"
        help={
          <p id="verify-code-aide" className="text-meta text-text-secondary">
            {t('app.auth.verify_code.expiry')}
          </p>
        }
      />
      {verify.warning}
      {verify.error !== undefined && (
        <InlineAlert tone="error" slot="verify-code-error">
          <Message value={verify_code_error_message(verify.error)} />
        </InlineAlert>
      )}
      {resend.is_done && (
        <InlineAlert tone="info" slot="verify-code-renvoye">
          {t('app.auth.verify_code.resent')}
        </InlineAlert>
      )}
      {resend.error !== undefined && (
        <InlineAlert tone="error" slot="verify-code-renvoi-erreur">
          <Message value={verify_code_error_message(resend.error)} />
        </InlineAlert>
      )}
      <div className="flex flex-col gap-1">
        <Button type="submit" variant="primary" size="lg" disabled={!is_complete || verify.is_running}>
          {t(verify.is_running ? 'app.auth.verify_code.pending' : 'app.auth.verify_code.submit')}
        </Button>
        <Button variant="tertiary" disabled={verify.is_running || resend.is_running} onClick={ask_again}>
          {t(resend.is_running ? 'app.auth.verify_code.resending' : 'app.auth.verify_code.resend')}
        </Button>
        {onSwitchToLogin && (
          <Button variant="tertiary" onClick={onSwitchToLogin}>
            {t('app.auth.verify_code.back_to_login')}
          </Button>
        )}
      </div>
    </AuthCard>
  );
}
