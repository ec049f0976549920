import { useEffect, useEffectEvent, useState } from 'react';
import '#bridge/protocol/objects.ts';
import { type TextKey, translate } from '#renderer/i18n/translate.ts';
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { useShellActions } from '#renderer/shell/state/shell-accessors.ts';
import { Button } from '#renderer/ui/button.tsx';
import { Toast, ToastCloseButton, type ToastTone } from '#renderer/ui/toast.tsx';
import { type OperationRun, watch_ended_runs } from './operations.ts';
import { add_run_notices, type NoticedRun, pace_run_notices, type RunKind, type RunNotice } from './run-notices.ts';

const RUN_KINDS: Record<RunKind, { tone: ToastTone; toast: TextKey; native: TextKey; body: TextKey }> = {
  done: {
    tone: 'success',
    toast: 'core.notification_provider.toast_done',
    native: 'core.notification_provider.native_done',
    body: 'core.notification_provider.body_done',
  },
  degraded: {
    tone: 'warning',
    toast: 'core.notification_provider.toast_degraded',
    native: 'core.notification_provider.native_degraded',
    body: 'core.notification_provider.body_degraded',
  },
  failed: {
    tone: 'error',
    toast: 'core.notification_provider.toast_failed',
    native: 'core.notification_provider.native_failed',
    body: 'core.notification_provider.body_failed',
  },
};

/** Long enough for every other window to have polled, even a throttled one. */
const NATIVE_CLAIM_MS = 5 * 60_000;
/** Shorter, because all bursts share their lock. */
const SUMMARY_CLAIM_MS = 60_000;

type RunToastsProps = {
  /** Undefined until the runs have been read in this session. */
  runs: readonly OperationRun[] | undefined;
  onOpen: (document_id: string | null, title: string) => void;
  /** Called after each read in which a run has ended. */
  onEnded: () => void;
};

/** Announces the runs that end, once: with a toast and, on the desktop, a notification of the system. */
export function RunToasts({ runs, onOpen, onEnded }: RunToastsProps) {
  const [ended_runs] = useState(watch_ended_runs);
  const [notices_for] = useState(pace_run_notices);
  const [notices, set_notices] = useState<readonly RunNotice[]>([]);

  const announce = useEffectEvent((read: readonly OperationRun[]) => {
    const ended = ended_runs(read);
    if (ended.length === 0) return;
    onEnded();
    const added = notices_for(notices, ended, performance.now());
    set_notices((shown) => add_run_notices(shown, added));
    for (const notice of added) notify_system(notice);
  });
  useEffect(() => {
    if (runs) announce(runs);
  }, [runs]);

  return notices.map((notice) => (
    <Toast.Root
      key={notice_id(notice)}
      type="background"
      tone={RUN_KINDS[notice.kind].tone}
      open
      onOpenChange={() => set_notices((shown) => shown.filter((other) => other !== notice))}
    >
      {notice.run ? <OneRun kind={notice.kind} run={notice.run} onOpen={onOpen} /> : <SeveralRuns />}
    </Toast.Root>
  ));
}

function OneRun({ kind, run, onOpen }: { kind: RunKind; run: NoticedRun } & Pick<RunToastsProps, 'onOpen'>) {
  const t = useTranslate();
  return (
    <>
      <Toast.Title>{t(RUN_KINDS[kind].toast)}</Toast.Title>
      <Toast.Description>{run.title}</Toast.Description>
      {run.document_id ? (
        <Toast.Action asChild altText={t('core.notification_provider.open_document')}>
          <Button size="sm" onClick={() => onOpen(run.document_id, run.title)}>
            {t('core.notification_provider.open')}
          </Button>
        </Toast.Action>
      ) : (
        <ToastCloseButton />
      )}
    </>
  );
}

function SeveralRuns() {
  const t = useTranslate();
  const { openSettings } = useShellActions();
  return (
    <>
      <Toast.Title>{t('core.notification_provider.toast_several')}</Toast.Title>
      <Toast.Description>{t('core.notification_provider.several_done')}</Toast.Description>
      <Toast.Action asChild altText={t('core.notification_center.view_full_log')}>
        <Button size="sm" onClick={() => openSettings('journal')}>
          {t('core.notification_provider.open')}
        </Button>
      </Toast.Action>
    </>
  );
}

function notice_id({ run }: RunNotice): string {
  return run?.run_id ?? 'several';
}

/** Every window sees the run end; only the one that gets the notice's lock tells the system. */
function notify_system(notice: RunNotice): void {
  const bridge = window.messageBridge;
  if (!bridge) return;
  const { kind, run } = notice;
  const { native, body } = RUN_KINDS[kind];
  const message = run
    ? { title: translate(native), body: translate(body, { title: run.title }), document_id: run.document_id }
    : {
        title: translate('core.notification_provider.native_several'),
        body: translate('core.notification_provider.several_done'),
        document_id: null,
      };
  const send = () => bridge.send('notify:show', message);
  const lock_name = `zelu.notifications.${notice_id(notice)}`;
  const claim = navigator.locks?.request(lock_name, { ifAvailable: true }, async (lock) => {
    if (!lock) return;
    send();
    await new Promise((release) => setTimeout(release, run ? NATIVE_CLAIM_MS : SUMMARY_CLAIM_MS));
  });
  // Where the page may not take locks, a notification twice is better than none.
  if (claim) claim.catch(send);
  else send();
}
