import { useEffect, useState } from 'react';
import { came_by_refused_link } from '#renderer/app/backend/client.ts';
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { Button } from '#renderer/ui/button.tsx';
import { Icon } from '#renderer/ui/icons/icon.tsx';
import { InlineAlert } from '#renderer/ui/inline-alert.tsx';
import { Toast } from '#renderer/ui/toast.tsx';

let was_shown = !came_by_refused_link;

/** True for the first component that asks, until it unmounts, so that an expired link is explained only once. */
function useRefusedLink(): boolean {
  const [should_show] = useState(() => !was_shown);
  useEffect(() => {
    was_shown = true;
  }, []);
  return should_show;
}

/** On the sign-in card. */
export function RefusedLinkAlert() {
  const t = useTranslate();
  if (!useRefusedLink()) return null;
  return (
    <InlineAlert tone="warning" slot="refused-link">
      {t('app.session.link_expired')}
    </InlineAlert>
  );
}

/** For someone who is signed in already. */
export function RefusedLinkToast() {
  const t = useTranslate();
  if (!useRefusedLink()) return null;
  return (
    <Toast.Root tone="warning" duration={Number.POSITIVE_INFINITY} data-slot="refused-link">
      <Toast.Title>{t('app.session.link_expired')}</Toast.Title>
      <Toast.Close asChild>
        <Button variant="icon" aria-label={t('core.common.close')}>
          <Icon.X />
        </Button>
      </Toast.Close>
    </Toast.Root>
  );
}
