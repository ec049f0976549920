import { createContext, useContext } from 'react';
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { Button, type ButtonProps } from './button.tsx';

/** Asks for the password, while the screens wait with what was typed in them. The application provides it. */
export const SignInAgainContext = createContext<() => void>(() => {});

/** Offered beside a refusal that a new sign-in lifts (`asks_sign_in`). */
export function SignInAgainButton({ onClick, ...props }: ButtonProps) {
  const t = useTranslate();
  const sign_in_again = useContext(SignInAgainContext);
  return (
    <Button
      {...props}
      onClick={(event) => {
        onClick?.(event);
        sign_in_again();
      }}
    >
      {t('app.auth.login.submit')}
    </Button>
  );
}
