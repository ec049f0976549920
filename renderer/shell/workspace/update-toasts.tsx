import { useEffect } from 'react';
import '#bridge/protocol/objects.ts';
import type { InstallFailureReason } from '#bridge/protocol/payloads.ts';
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { useShellActions } from '#renderer/shell/state/shell-accessors.ts';
import { Button } from '#renderer/ui/button.tsx';
import { useNotice } from '#renderer/ui/notices.tsx';
import { Toast, ToastCloseButton } from '#renderer/ui/toast.tsx';
import {
  install_failure_message,
  remember_update_announced,
  update_already_announced,
  update_ready_message,
} from './update-announcements.ts';

/** On the desktop: announces a downloaded update once for each version, and reports a failed installation. */
export function UpdateToasts() {
  const t = useTranslate();
  const { openSettings } = useShellActions();
  const failure = useNotice<InstallFailureReason>();
  const ready = useNotice<{ version: string | null }>();

  // Older versions of the bridge report no installation states.
  useEffect(
    () => window.misesAJour?.surEtat?.((state) => failure.show(state.etat === 'echec' ? state.motif : null)),
    [failure.show],
  );
  useEffect(
    () =>
      window.misesAJour?.surPrete((version) => {
        if (update_already_announced(version)) return;
        remember_update_announced(version);
        ready.show({ version });
      }),
    [ready.show],
  );

  return (
    <>
      {failure.notice && (
        <Toast.Root {...failure.toastProps} type="foreground" tone="error" data-slot="mise-a-jour-echec">
          <Toast.Title>{t('core.update_install_failed.title')}</Toast.Title>
          <Toast.Description>{install_failure_message(t, failure.notice.value)}</Toast.Description>
          <ToastCloseButton />
        </Toast.Root>
      )}
      {ready.notice && (
        <Toast.Root {...ready.toastProps} type="background" tone="info" data-slot="mise-a-jour-prete">
          <Toast.Title>{t('core.update_ready_toast.title')}</Toast.Title>
          <Toast.Description>
            {update_ready_message(ready.notice.value.version)}
            <Toast.Action asChild altText={t('core.update_ready_toast.open_release_notes')}>
              <Button size="sm" className="mt-2 flex" onClick={() => openSettings('nouveautes')}>
                {t('core.update_ready_toast.view_release_notes')}
              </Button>
            </Toast.Action>
          </Toast.Description>
        </Toast.Root>
      )}
    </>
  );
}
