import { asks_sign_in } from '#renderer/app/errors/capability-error.ts';
import { InlineAlert } from '#renderer/ui/inline-alert.tsx';
import { SignInAgainButton } from '#renderer/ui/sign-in-again.tsx';

/** In a low window the form scrolls, and would hide why nothing happened. */
const bring_into_view = (alert: HTMLElement | null) => void alert?.scrollIntoView({ block: 'nearest' });

type SecretRefusalProps = { error: Error; slot: string; onSignIn: () => void };

/** Why no secret was handed over. If that takes a new sign-in, the form stays as it is meanwhile. */
export function SecretRefusal({ error, slot, onSignIn }: SecretRefusalProps) {
  return (
    <div ref={bring_into_view}>
      <InlineAlert tone="error" slot={slot} action={asks_sign_in(error) && <SignInAgainButton onClick={onSignIn} />}>
        {error.message}
      </InlineAlert>
    </div>
  );
}
