import { type ReactNode, useEffect, useRef } from 'react';
import { Message } from '#renderer/i18n/message.tsx';
import { describe_message, type TextKey } from '#renderer/i18n/translate.ts';
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { frame_band_classes } from '#renderer/manifest/types/frame-band.ts';
import { Button } from '#renderer/ui/button.tsx';
import { DestructiveConfirmDialog } from '#renderer/ui/destructive-confirm-dialog.tsx';
import { Icon } from '#renderer/ui/icons/icon.tsx';
import { InlineAlert } from '#renderer/ui/inline-alert.tsx';
import { merge_classes } from '#renderer/ui/merge-classes.ts';
import { Toast } from '#renderer/ui/toast.tsx';
import type { DashboardEditState } from './edit-state.ts';

type EditionProps = { edition: DashboardEditState };

type DashboardChromeProps = EditionProps & {
  title?: string;
  /** False while the dashboard's content cannot be shown. */
  corpsPresent?: boolean;
  children?: ReactNode;
};

/** The frame of every dashboard: its title, the edit buttons, and what there is to say about the stored layout. */
export function DashboardChrome({ edition, title, corpsPresent = true, children }: DashboardChromeProps) {
  const t = useTranslate();
  return (
    <div data-slot="dashboard-chrome" className="flex h-full min-h-0 min-w-0 flex-1 flex-col">
      <header data-slot="dashboard-band" className={merge_classes(frame_band_classes({ tone: 'structure' }), 'px-3')}>
        <h2 data-slot="dashboard-title" className="me-auto truncate font-semibold text-body text-text-primary">
          {title ?? t('core.dashboard_chrome.dashboard')}
        </h2>
        <EditButtons edition={edition} corpsPresent={corpsPresent} />
      </header>
      <div className="flex min-h-0 flex-1 flex-col gap-3 overflow-y-auto p-3">
        <LayoutAlerts edition={edition} />
        {children}
      </div>
      <Confirmations edition={edition} />
      <Notices edition={edition} />
    </div>
  );
}

function edit_obstacle({ persistance }: DashboardEditState, has_content: boolean): TextKey | undefined {
  if (persistance.isError) return 'core.dashboard_chrome.edit_load_unavailable';
  if (persistance.repriseError) return 'core.dashboard_chrome.edit_recovery_unavailable';
  return has_content ? undefined : 'core.dashboard_chrome.edit_content_unavailable';
}

function reset_hint(is_stored: boolean, has_content: boolean): TextKey {
  if (!has_content) return 'core.dashboard_chrome.reset_content_unavailable';
  return is_stored ? 'core.dashboard_chrome.delete_saved_layout' : 'core.dashboard_chrome.nothing_to_reset';
}

function EditButtons({ edition, corpsPresent }: EditionProps & { corpsPresent: boolean }) {
  const { editing } = edition;
  const { isMutating, isStored } = edition.persistance;
  const t = useTranslate();

  // The pressed button loses the focus when the mode changes, or when a write disables it: the focus is given back.
  const main_button = useRef<HTMLButtonElement>(null);
  const previous = useRef({ editing, isMutating });
  useEffect(() => {
    const has_changed = previous.current.isMutating || previous.current.editing !== editing;
    previous.current = { editing, isMutating };
    if (has_changed && !isMutating && document.activeElement === document.body) main_button.current?.focus();
  }, [editing, isMutating]);

  if (!editing) {
    const obstacle = edit_obstacle(edition, corpsPresent);
    return (
      <Button
        ref={main_button}
        variant="icon"
        data-slot="dashboard-edit"
        aria-label={t('core.dashboard_chrome.edit')}
        title={obstacle && t(obstacle)}
        tooltip={obstacle ? undefined : t('core.dashboard_chrome.edit')}
        disabled={!edition.editionPossible || isMutating || !corpsPresent}
        onClick={edition.commencer}
      >
        <Icon.Pencil />
      </Button>
    );
  }
  return (
    <div className="flex items-center gap-2">
      <Button
        variant="tertiary"
        size="sm"
        data-slot="dashboard-reset"
        title={t(reset_hint(isStored, corpsPresent))}
        disabled={!isStored || isMutating || !corpsPresent}
        onClick={() => edition.demanderReset(true)}
      >
        {t('core.dashboard_chrome.reset')}
      </Button>
      <Button
        ref={main_button}
        variant="primary"
        size="sm"
        data-slot="dashboard-edit-done"
        disabled={isMutating}
        onClick={edition.terminer}
      >
        {t(isMutating ? 'core.common.saving' : 'core.dashboard_chrome.done')}
      </Button>
    </div>
  );
}

function LayoutAlerts({ edition }: EditionProps) {
  const { gesteEnEchec, messageEchec, is_contested, keep_other } = edition;
  const { isError, errorMessage, repriseError, isMutating, read_again } = edition.persistance;
  const t = useTranslate();
  return (
    <>
      {isError && (
        <InlineAlert
          tone="error"
          icon={false}
          slot="dashboard-layout-error"
          action={
            <Button size="sm" onClick={() => void read_again()}>
              {t('ui.error_state.retry')}
            </Button>
          }
        >
          {t('core.dashboard_chrome.layout_load_failed', {
            error: errorMessage ?? t('core.dashboard_chrome.unknown_error'),
          })}
        </InlineAlert>
      )}
      {repriseError && (
        <InlineAlert
          tone="error"
          icon={false}
          slot="dashboard-reprise-error"
          action={
            <Button
              size="sm"
              data-slot="dashboard-reprise-abandon"
              disabled={isMutating}
              onClick={() => edition.demanderAbandon(true)}
            >
              {t('core.dashboard_chrome.abandon_local')}
            </Button>
          }
        >
          {t('core.dashboard_chrome.recovery_failed', { error: repriseError })}
        </InlineAlert>
      )}
      {gesteEnEchec && !isMutating && (
        <InlineAlert
          tone="error"
          icon={false}
          slot="dashboard-write-error"
          action={
            is_contested && (
              <Button size="sm" onClick={() => void keep_other()}>
                {t('core.dashboard_chrome.keep_other')}
              </Button>
            )
          }
        >
          {t(gesteEnEchec === 'reset' ? 'core.dashboard_chrome.reset_failed' : 'core.dashboard_chrome.save_failed', {
            error: messageEchec,
          })}
        </InlineAlert>
      )}
    </>
  );
}

function Confirmations({ edition }: EditionProps) {
  const t = useTranslate();
  const bold = (key: TextKey) => <strong className="font-semibold">{t(key)}</strong>;
  return (
    <>
      <DestructiveConfirmDialog
        open={edition.confirmationReset}
        onOpenChange={edition.demanderReset}
        title={t('core.dashboard_chrome.reset_question')}
        description={
          <Message
            value={describe_message('core.dashboard_chrome.reset_description')}
            parametres={{
              removed: bold('core.dashboard_chrome.removed'),
              devices: bold('core.dashboard_chrome.all_devices'),
            }}
          />
        }
        confirmLabel={t('core.dashboard_chrome.delete_my_layout')}
        pending={edition.persistance.isMutating}
        onConfirm={edition.reinitialiser}
      />
      <DestructiveConfirmDialog
        open={edition.confirmationAbandon}
        onOpenChange={edition.demanderAbandon}
        title={t('core.dashboard_chrome.abandon_question')}
        description={
          <Message
            value={describe_message('core.dashboard_chrome.abandon_description')}
            parametres={{ device: bold('core.dashboard_chrome.this_device') }}
          />
        }
        confirmLabel={t('core.dashboard_chrome.delete_local_layout')}
        pending={edition.persistance.isMutating}
        onConfirm={edition.abandonner}
      />
    </>
  );
}

function Notices({ edition }: EditionProps) {
  const t = useTranslate();
  const is_reset = edition.gesteEnEchec === 'reset';
  return (
    <>
      <Toast.Root noticeId={edition.failure_count} open={edition.toastOuvert} onOpenChange={edition.fermerToast}>
        <Toast.Title>
          {t(is_reset ? 'core.dashboard_chrome.reset_impossible' : 'core.dashboard_chrome.layout_not_saved')}
        </Toast.Title>
        <Toast.Description className="text-error">{edition.messageEchec}</Toast.Description>
      </Toast.Root>
      <Toast.Root tone="info" type="background" open={edition.conflitRepris} onOpenChange={edition.acquitterConflit}>
        <Toast.Title>{t('core.dashboard_chrome.account_layout_applied')}</Toast.Title>
        <Toast.Description>{t('core.dashboard_chrome.account_layout_description')}</Toast.Description>
      </Toast.Root>
    </>
  );
}
