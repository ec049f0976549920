import { useEffect, useState } from 'react';
import '#bridge/protocol/objects.ts';
import { type TextKey, translate } from '#renderer/i18n/translate.ts';
import { useTranslate } from '#renderer/i18n/use-translate.ts';
import { Button } from '#renderer/ui/button.tsx';
import { Icon } from '#renderer/ui/icons/icon.tsx';
import { Toast, type ToastTone } from '#renderer/ui/toast.tsx';
import { type OperationRun, watch_ended_runs } from './operations.ts';

type RunKind = 'done' | 'degraded' | 'failed';
type RunNotice = { run_id: string; title: string; kind: RunKind; document_id: string | null };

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

type RunToastsProps = {
  /** Undefined until the runs have been read in this session. */
  runs: readonly OperationRun[] | undefined;
  onOpen: (document_id: string | null, title: string) => void;
};

/** Announces each run that ends, once: with a toast and, on the desktop, a notification of the system. */
export function RunToasts({ runs, onOpen }: RunToastsProps) {
  const t = useTranslate();
  const [ended_runs] = useState(watch_ended_runs);
  const [notices, set_notices] = useState<readonly RunNotice[]>([]);

  useEffect(() => {
    const ended = runs ? ended_runs(runs).map(run_notice) : [];
    if (ended.length === 0) return;
    set_notices((shown) => [...shown, ...ended]);
    for (const notice of ended) notify_system(notice);
  }, [runs, ended_runs]);

  return notices.map((notice) => (
    <Toast.Root
      key={notice.run_id}
      type="background"
      tone={RUN_KINDS[notice.kind].tone}
      open
      onOpenChange={() => set_notices((shown) => shown.filter((other) => other !== notice))}
    >
      <Toast.Title>{t(RUN_KINDS[notice.kind].toast)}</Toast.Title>
      <Toast.Description>{notice.title}</Toast.Description>
      {notice.document_id ? (
        <Toast.Action asChild altText={t('core.notification_provider.open_document')}>
          <Button size="sm" onClick={() => onOpen(notice.document_id, notice.title)}>
            {t('core.notification_provider.open')}
          </Button>
        </Toast.Action>
      ) : (
        <Toast.Close asChild>
          <Button variant="icon" aria-label={t('core.common.close')}>
            <Icon.X />
          </Button>
        </Toast.Close>
      )}
    </Toast.Root>
  ));
}

function run_notice({ run_id, title, status, document_id }: OperationRun): RunNotice {
  const kind = status === 'failed' || status === 'degraded' ? status : 'done';
  return { run_id, title: title ?? translate('core.notification_provider.document'), kind, document_id };
}

/** Every window sees the run end; only the one that gets the run's lock tells the system. */
function notify_system({ run_id, title, kind, document_id }: RunNotice): void {
  const bridge = window.messageBridge;
  if (!bridge) return;
  const { native, body } = RUN_KINDS[kind];
  const send = () =>
    bridge.send('notify:show', { title: translate(native), body: translate(body, { title }), document_id });
  const claim = navigator.locks?.request(`zelu.notifications.${run_id}`, { ifAvailable: true }, async (lock) => {
    if (!lock) return;
    send();
    await new Promise((release) => setTimeout(release, NATIVE_CLAIM_MS));
  });
  // Where the page may not take locks, a notification twice is better than none.
  if (claim) claim.catch(send);
  else send();
}
