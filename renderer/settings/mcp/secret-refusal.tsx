import { SIGN_IN_AGAIN } from '#contract/firm/mcp-credentials.ts';
import { CapabilityError } from '#renderer/app/errors/capability-error.ts';
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { sign_in_again } from '#renderer/shell/state/edited-tabs.ts';
import { Button } from '#renderer/ui/button.tsx';
import { InlineAlert } from '#renderer/ui/inline-alert.tsx';

/** In a low window the form scrolls, and would hide why nothing happened. */
const bring_into_view = (alert: HTMLElement | null) => void alert?.scrollIntoView({ block: 'nearest' });

type SecretRefusalProps = { error: Error; slot: string; onSignIn: () => void };

/** Why no secret was handed over. If that takes a new sign-in, the form stays as it is meanwhile. */
export function SecretRefusal({ error, slot, onSignIn }: SecretRefusalProps) {
  const t = useTranslate();
  const asks_sign_in = error instanceof CapabilityError && error.capability_error.details === SIGN_IN_AGAIN;
  function sign_in() {
    onSignIn();
    sign_in_again();
  }
  return (
    <div ref={bring_into_view}>
      <InlineAlert
        tone="error"
        slot={slot}
        action={asks_sign_in && <Button onClick={sign_in}>{t('app.auth.login.submit')}</Button>}
      >
        {error.message}
      </InlineAlert>
    </div>
  );
}
